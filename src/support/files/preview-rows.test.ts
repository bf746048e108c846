import { expect, it } from 'vitest'
import { listPreviewRows } from './preview-rows'

const [opens, missing, serialOnly] = [undefined, 'noPreviewAvailable', 'onlySerialConnection']

it.each([
  [undefined, false, false, [opens, opens, missing]],
  ['ondrel2', false, false, [opens, opens, missing, missing, missing, missing]],
  ['welm2', true, true, [opens, opens, opens, opens, opens, opens]],
  ['horizontalProfiler2D', true, false, [opens, opens, opens]],
  ['pellix2', true, true, [serialOnly, serialOnly, serialOnly, serialOnly, serialOnly]],
] as const)('previews of %s (real: %s, on the network: %s)', (type, hasRealInstrument, isOnNetwork, refusals) => {
  const rows = listPreviewRows({ type, hasRealInstrument, isOnNetwork })
  expect(rows.map(({ refusal }) => refusal)).toEqual(refusals)
  expect(rows.map(({ isIncluded }) => isIncluded)).toEqual(refusals.map(refusal => refusal !== missing))
})
