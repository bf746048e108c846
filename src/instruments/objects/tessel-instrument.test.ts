/*
 * Runs a concrete two-letter-command instrument against a scripted peer that looks up its answers
 * by keyword. Each test gets a fresh link and instrument, and may change `link.answers` at any
 * moment, since the peer reads them anew for each command. `takeRaw` returns what arrived since
 * its last call, so tests call it once to discard earlier traffic before they check their own.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { skipWaiting } from '@/engine/link/test-channel'
import { ack, nack } from '../../../simulator/peer/replies'
import { writtenBack } from './configuration'
import { PellixInstrument } from './families/tessel'
import { linkTo, type TestLink } from './test-peer'

let link: TestLink
let instrument: PellixInstrument

beforeEach(async () => {
  skipWaiting()
  for (const level of ['error', 'warn', 'log'] as const) vi.spyOn(console, level).mockReturnValue()
  link = await linkTo(
    {
      II: ack('\x02\0'),
      GP: ack('\0'.repeat(48)),
      GH: ack('\0'.repeat(224)),
      GC: ack('\x07'.repeat(512)),
      RC: ack('\x06\x07\x04\x05\x26\x03'),
      BV: ack('\x10\x27'),
    },
    { tessel: true },
  )
  // These get a bare acknowledgement without data. A keyword missing from `answers` is refused by
  // the peer.
  for (const keyword of ['MC', 'CO', 'SR', 'SD', 'ST']) link.answers[keyword] = ack()
  instrument = new PellixInstrument(link.device, 'PEL')
})

afterEach(async () => {
  instrument.dispose()
  await link.close()
  vi.restoreAllMocks()
})

test('reads everything but what fails', async () => {
  link.answers.GC = nack()
  await instrument.initialize()
  // `II` comes first, as the state decides whether to go on; `GP` and `GH` fill the hardware
  // description. The other five come from the walk over the configuration, which goes on after the
  // refused `GC` and just leaves out its key.
  expect(link.takeRaw()).toEqual(['II', 'GP', 'GH', 'RC', 'GC', 'GH', 'GP', 'BV'])
  expect(Object.keys(instrument.config.value)).toEqual(['clock', 'headConfig', 'hardwareConfig', 'batteryVoltage'])
  expect(instrument.config.value).toMatchObject({ clock: new Date('2026-03-04T05:06:07Z'), batteryVoltage: 10000 })
  expect(await instrument.getClockAsString()).toBe('2026-03-04T05:06:07.000Z')
  expect(instrument).toMatchObject({ id: 'Pellix', isInitialized: true })
})

test('sets the clock in binary digits and starts now or at the configured time', async () => {
  await instrument.initialize()
  link.takeRaw()
  const answer = vi.fn(() => ack())
  // The command holds no comma, so the peer takes all eight bytes as the keyword: this answer is
  // found only if the digits match exactly, with 2026 sent as 26.
  link.answers['SC\x26\x03\x04\x05\x06\x07'] = answer
  await instrument.setClock(new Date(Date.UTC(2026, 2, 4, 5, 6, 7)), true)
  expect(answer).toHaveBeenCalled()
  link.takeRaw()
  await instrument.deploy(new Date(Date.now() - 1000))
  await instrument.deploy(new Date(Date.now() + 10_000))
  expect(link.takeRaw()).toEqual(['SR', 'SD'])
})

test('takes a deployment out of a file as the bytes that it was', () => {
  // JSON turns the byte array into an object with the keys 0, 1 and 2, from which the bytes must
  // be rebuilt. The clock isn't written back.
  const config = { clock: new Date(0), deploymentConfig: Uint8Array.of(7, 0, 255) }
  const { deploymentConfig } = config
  expect(writtenBack(JSON.parse(JSON.stringify(config)), false)).toEqual({ deploymentConfig })
})

test('enters command mode with a second try, and names what it can’t do', async () => {
  link.peer.behave({ refusal: nack() }, 1)
  await instrument.setMode('Command')
  // The single refusal hits the first `MC`; `II` follows because the instrument hasn't been
  // initialized yet.
  expect(link.takeRaw().slice(0, 3)).toEqual(['MC', 'MC', 'II'])
  expect(instrument.eState.value).toBe('Command')
  await instrument.setMode('Measurement')
  await expect(instrument.setMode('Confirmation')).rejects.toThrow('Unknown mode Confirmation in setMode')
  await expect(instrument.setMode('upgrade')).rejects.toThrow('Not implemented')
  await expect(instrument.getBatteryVoltageMv()).rejects.toThrow('Instrument is not in command mode')
})

test.each([
  [-1, 'Interval can not be negative'],
  [2 ** 32, 'Interval can not be larger than 0xffffffff'],
  [65_536, 'Value is larger than 65,535.'],
])('refuses a measurement interval of %i', async (interval, message) => {
  // Without a known command state the guard would refuse first, and hide the message about the
  // interval.
  await instrument.inquireState()
  await expect(instrument.setMeasurementInterval(interval)).rejects.toThrow(message)
})
