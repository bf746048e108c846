/*
 * Runs the scan on fake timers against a bridge whose port can be held by one user at a time.
 * `init` takes the port and `dispose` frees it, so `isBound` shows whether a scan has cleaned up
 * after itself. Tests play the instruments by calling `answer` once discovery has started.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import type { DiscoveredInstrument, InstrumentIdentity, UdpConfigurator } from '@/host/protocol'
import { LogMap, logger } from '@/instruments/logging/logger'
import { createInstrumentScan } from './instrument-scan'

/** A port that can be bound once. */
let isBound: boolean
/**
 * The callback of the latest discovery; unset until a scan has got that far.
 */
let report: (discovered: DiscoveredInstrument) => void
let finishBinding: (() => void) | undefined

const bridge = {
  async init() {
    if (isBound) throw new Error('bind EADDRINUSE 0.0.0.0:20043')
    isBound = true
    // Any function put in `finishBinding` makes the binding pause here, and is replaced by the one
    // that lets it go on. The port already counts as taken meanwhile.
    if (finishBinding) await new Promise<void>(resolve => (finishBinding = resolve))
    return {
      startDiscovery: async found => {
        report = found
        return true
      },
      stopDiscovery: async () => true,
      dispose: async () => {
        // Frees the port a moment later, so a scan that doesn't wait for the disposal would find
        // it taken.
        await Promise.resolve()
        isBound = false
        return true
      },
    } as UdpConfigurator
  },
}

beforeEach(() => {
  vi.useFakeTimers()
  isBound = false
  finishBinding = undefined
  vi.stubGlobal('window', { udpConfiguratorBridge: bridge })
})
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
  vi.restoreAllMocks()
})

const answer = (ident: number, instrumentType: string) =>
  report({ ident, instrument: { dataVersion: 2, instrumentType, firmwareVersion: '' } as InstrumentIdentity })
/**
 * Lets pending promises run without moving the clock.
 */
const settle = () => vi.advanceTimersByTimeAsync(0)

it('lists each supported instrument once and ends by itself', async () => {
  const { scanForInstruments, instruments, isScanning } = createInstrumentScan(String, () => false)
  void scanForInstruments()
  await settle()
  answer(1, 'ondrel2')
  answer(2, 'veyra')
  // The same `ident` again: the first entry stays, even though the type differs.
  answer(1, 'welm2')
  expect(instruments.value.map(({ ident, instrument }) => [ident, instrument.instrumentType])).toEqual([[1, 'ondrel2']])
  // One millisecond short of the six seconds after which the scan ends.
  await vi.advanceTimersByTimeAsync(5999)
  expect([isScanning.value, isBound]).toEqual([true, true])
  await vi.advanceTimersByTimeAsync(1)
  expect([isScanning.value, isBound]).toEqual([false, false])
  expect(instruments.value).toHaveLength(1)
})

it('frees the port when the page leaves, also while it is being bound, so that the next page can search', async () => {
  const notified = vi.spyOn(logger, 'genericError')
  finishBinding = () => undefined
  const left = createInstrumentScan(String, () => false)
  void left.scanForInstruments()
  await settle()
  left.stop()
  const next = createInstrumentScan(String, () => false)
  void next.scanForInstruments()
  await settle()
  // Taken out and cleared before it is called, so that the binding of the second scan doesn't
  // pause as well. That scan must have waited: binding while the first held the port would have
  // thrown and notified the user.
  const bind = finishBinding
  finishBinding = undefined
  bind()
  await settle()
  answer(3, 'ondrel2')
  expect(next.instruments.value).toHaveLength(1)
  next.stop()
  await settle()
  expect(isBound).toBe(false)
  expect(notified).not.toHaveBeenCalled()
})

it('tells the user when the port is taken, and can be tried again', async () => {
  const notified = vi.spyOn(logger, 'genericError').mockResolvedValue()
  const { scanForInstruments, isScanning } = createInstrumentScan(String, () => false)
  // Stands for another program that holds the port.
  isBound = true
  await scanForInstruments()
  expect(isScanning.value).toBe(false)
  expect(notified).toHaveBeenCalledExactlyOnceWith(expect.any(Error), {
    code: LogMap.NETWORK_UDP_FAILED,
    notifyUser: true,
    notifyOptions: { message: 'connectDevice.desktop.udpNotDiscoverable' },
  })
  isBound = false
  void scanForInstruments()
  await settle()
  expect(isBound).toBe(true)
  // Lets the scan run to its end, so that no timer is left over.
  await vi.advanceTimersByTimeAsync(6000)
})
