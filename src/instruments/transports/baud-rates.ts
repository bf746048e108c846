import { sleep } from '@/base/timing'
import { identifyPlatform } from '@/engine/link/platform-identification'
import type { SerialOpenOptions, SerialPortObject } from '@/host/protocol'

export const baudRates: readonly number[] = [9600, 19200, 38400, 57600, 115200, 230400, 460800, 625000, 921600, 1250000]

export const baudRateOptions = baudRates.map(rate => ({ label: String(rate), value: rate, description: '' }))

export type AutoScanStatus = 'SCANNING' | 'FAILED' | 'SUCCESS'

/** Hears which rate is being tried, the how manieth of how many. */
export type ReportScan = (baudRate: number, status: AutoScanStatus, progress: { current: number; of: number }) => void

interface ScanOptions {
  /** Asks without a break, which would end the measurement of an instrument that it finds. */
  skipBreak?: boolean
  report?: ReportScan
  signal: AbortSignal
}

const pauseAfterCloseMs = 500

/** The port may still be closing somewhere: it is worth another attempt. */
export function isBusy(failure: unknown): boolean {
  return /failed to open serial port|the port is already open/i.test((failure as Error).message)
}

/**
 * Finds the rate at which an instrument answers, the preferred one first. The port is closed before and after.
 * Gives nothing when it was aborted, and fails at once when the port is busy.
 */
export async function scanBaudRate(
  port: SerialPortObject,
  options: SerialOpenOptions,
  { skipBreak, report = () => undefined, signal }: ScanOptions,
): Promise<number | undefined> {
  const preferred = baudRates.filter(rate => rate === options.baudRate)
  const order = [...preferred, ...baudRates.filter(rate => rate !== options.baudRate)]
  let reason: unknown
  for (const [index, baudRate] of order.entries()) {
    if (signal.aborted) return undefined
    const progress = { current: index + 1, of: order.length }
    report(baudRate, 'SCANNING', progress)
    try {
      await port.open({ ...options, baudRate })
    } catch (failure) {
      report(baudRate, 'FAILED', progress)
      // Not the rate's fault: going on would leave out the very rate that answers.
      if (isBusy(failure)) throw failure
      reason ??= failure
      continue
    }
    reason = new Error('Did not find any response for any baud rate')
    const isFound = !signal.aborted && (await hearsInstrument(port, signal, skipBreak))
    if (isFound) report(baudRate, 'SUCCESS', { current: 0, of: 0 })
    else report(baudRate, 'FAILED', progress)
    await port.close().catch(failure => console.error('Could not close the port after trying a rate:', failure))
    await sleep(pauseAfterCloseMs)
    if (isFound) return baudRate
  }
  throw reason
}

async function hearsInstrument(port: SerialPortObject, signal: AbortSignal, skipBreak?: boolean): Promise<boolean> {
  let endRead: (() => void) | undefined
  try {
    const { readable, writable } = port
    if (!readable || !writable) throw new Error('Readable or writable is null')
    const reader = readable.getReader()
    // Ends the wait for an answer, which may take eight seconds.
    endRead = () => void reader.cancel().catch(() => undefined)
    signal.addEventListener('abort', endRead)
    const { devicePlatform } = await identifyPlatform(reader, writable.getWriter(), skipBreak)
    return devicePlatform !== 'unknown'
  } catch (failure) {
    console.error('Could not try the rate:', failure)
    return false
  } finally {
    if (endRead) signal.removeEventListener('abort', endRead)
  }
}
