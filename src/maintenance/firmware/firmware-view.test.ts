import { expect, it } from 'vitest'
import { chooseFirmwareView, type FirmwareFacts } from './firmware-view'

const connected: FirmwareFacts = {
  instrument: { type: 'welm2', isVirtual: false },
  isConnectedInstrument: true,
  isUpdatingFw: false,
  isReconnecting: false,
  baudRate: 115_200,
}

it.each<[Partial<FirmwareFacts>, string]>([
  [{ baudRate: 9600 }, 'wrongBaudRate'],
  [{ isConnectedInstrument: false }, 'noInstrument'],
  [{ isConnectedInstrument: false, isUpdatingFw: true, isReconnecting: true }, 'upgrade'],
  [{ instrument: { type: 'welm2', isVirtual: true } }, 'virtual'],
  [{ instrument: { type: 'ondrel', isVirtual: false }, baudRate: 9600 }, 'notSupported'],
])('%o shows %s', (facts, view) => {
  expect(chooseFirmwareView({ ...connected, ...facts })).toBe(view)
})
