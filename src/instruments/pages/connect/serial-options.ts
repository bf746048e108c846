/*
 * Prepares baud rates and texts for a serial connection: a sorted copy of the options, the key of
 * the field's label, and a formatter for the progress of a scan.
 */
import type { Translate } from '@/i18n/messages'
import type { ScanStatusText } from '@/instruments/stores/connection/serial-step'
import { baudRateOptions } from '@/instruments/transports/baud-rates'

const unavailableForOndrel2 = [625_000, 921_600, 1_250_000]

/** The highest first; a star marks what the hint under the field speaks of. */
export const offeredBaudRates = baudRateOptions
  .toSorted((a, b) => b.value - a.value)
  .map(option => ({ ...option, label: option.label + (unavailableForOndrel2.includes(option.value) ? ' *' : '') }))

/**
 * Returns a message key, not a translated text. Automatic detection wins over a change of rate
 * when both are true.
 */
export function getBaudRateLabel(isAutoBaud: boolean, isChangingBaudRate: boolean): string {
  if (isAutoBaud) return 'connectDevice.baudRate.assumedBaudRate'
  return `connectDevice.baudRate.${isChangingBaudRate ? 'currentBaudRate' : 'baudRate'}`
}

export function createScanStatusText(t: Translate): ScanStatusText {
  return (baudRate, status, { current, of }) =>
    status === 'SUCCESS'
      ? t('connectDevice.baudRate.connectingWith', { baudrate: baudRate })
      : t('connectDevice.baudRate.checkingBaudRate', { baudRate, progress: current, total: of })
}
