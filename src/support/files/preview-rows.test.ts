/*
 * Checks which rows are listed for each instrument family, which previews open and which files the
 * zip file will hold.
 */
import { expect, it } from 'vitest'
import { listPreviewRows } from './preview-rows'

const [opens, missing, serialOnly] = [undefined, 'noPreviewAvailable', 'onlySerialConnection']

// The first three rows are the two application files and the settings; the logs of the family
// follow, so `ondrel2` has 3 + 3 = 6 and `pellix2` 3 + 2 = 5.
it.each([
  [undefined, false, false, [opens, opens, missing]],
  ['ondrel2', false, false, [opens, opens, missing, missing, missing, missing]],
  ['welm2', true, true, [opens, opens, opens, opens, opens, opens]],
  ['horizontalProfiler2D', true, false, [opens, opens, opens]],
  ['pellix2', true, true, [serialOnly, serialOnly, serialOnly, serialOnly, serialOnly]],
] as const)('previews of %s (real: %s, on the network: %s)', (type, hasRealInstrument, isOnNetwork, refusals) => {
  const rows = listPreviewRows({ type, hasRealInstrument, isOnNetwork })
  expect(rows.map(({ refusal }) => refusal)).toEqual(refusals)
  // A preview refused for the link says nothing against the file itself, which is still included.
  expect(rows.map(({ status }) => status === 'includedInZipFile')).toEqual(refusals.map(refusal => refusal !== missing))
})

it('promises no log of an instrument that takes no commands', () => {
  const situation = { type: 'welm2', hasRealInstrument: true, isOnNetwork: false } as const
  const rows = listPreviewRows({ ...situation, logObstacle: 'deployedOrBusy' })
  const leftOut = rows.filter(({ status }) => status === 'deployedOrBusy')
  // The settings don't appear here, as an obstacle touches the logs only.
  expect(leftOut.map(({ fileName }) => fileName)).toEqual(['System Log', 'Instrument Log', 'Deployment Log'])
})
