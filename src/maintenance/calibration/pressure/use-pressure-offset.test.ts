// @vitest-environment happy-dom
import { expect, it } from 'vitest'
import { error } from '../../../../simulator/peer/replies'
import { connectBench, settle } from '../../test-bench'
import { usePressureOffset } from './use-pressure-offset'

const failed = 'Failed to set pressure offset'

it.each([
  [9, ['SETUSER,POFF=9', 'SAVE,USER'], 'Pressure offset set to 9'],
  [11, ['SETUSER,POFF=11', 'SAVE,USER'], 'Pressure offset set to 11'],
  [8.99, [], failed],
  [11.01, [], failed],
])('takes a reading of %d dBar as offset only in air, and once', async (pressure, commands, news) => {
  const { getInstrument, listChanges, told } = await connectBench('serial', 'welm2', `READABSPRESSURE VAL=${pressure}`)
  const { zeroPressure, setOffset, isBusy } = usePressureOffset(getInstrument)
  zeroPressure.value = true
  await settle(Promise.all([setOffset(), setOffset()]))
  expect([listChanges(), told, isBusy.value]).toEqual([commands, [news], false])
})

it('shows a stored 0, sends nothing for an empty field, and saves nothing that was refused', async () => {
  const { getInstrument, listChanges, told, host } = await connectBench('serial', 'welm2', 'USER POFF=0')
  const { offset, read, setOffset } = usePressureOffset(getInstrument)
  offset.value = ''
  await settle(setOffset())
  await settle(read())
  expect([offset.value, listChanges(), told]).toEqual([0, [], []])

  offset.value = 8.5
  host.conduct = command => (command.includes('SET') ? { refusal: error() } : undefined)
  await settle(setOffset())
  expect([listChanges(), told]).toEqual([['SETUSER,POFF=8.5'], [failed]])
})
