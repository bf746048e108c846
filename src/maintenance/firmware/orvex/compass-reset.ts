import { defineStore } from 'pinia'
import { messageOf } from '@/base/failures'
import { createQueue } from '@/base/timing'
import { compareFirmwareVersions, type FirmwareVersionNumbers } from '@/base/versions'
import type { FamilyId } from '@/commands/types'
import { maintenanceMessages } from '@/i18n/maintenance/maintenance-messages'
import { createTranslator } from '@/i18n/translator'
import { LogMap, logger } from '@/instruments/logging/logger'
import { reportFailure } from '@/instruments/logging/report-failure'
import type { OrvexInstrument } from '@/instruments/objects/orvex-instrument'
import { unitOf } from '@/instruments/objects/unit'
import { createDebtBook } from '@/instruments/running-work/debt-book'
import { requireSameInstrument } from '@/instruments/running-work/same-instrument'
import { useAppStore } from '@/instruments/stores/app-store'
import type { Offset } from '../../calibration/fit/points'
import { formatOffset, readOffset } from '../../calibration/hard-iron'
import { readRunningVersion } from './firmware-choice'
import { tell } from './tell'

const lastAffected: Partial<Record<FamilyId, FirmwareVersionNumbers>> = {
  ondrel2: { dsp: 10002, dspMinor: 8 },
  horizontalProfiler2D: { dsp: 10002, dspMinor: 1 },
}

/** Whether hard-iron offsets that were found under this firmware are no longer valid after it. */
export function isCompassResetDue(type: FamilyId, before: FirmwareVersionNumbers): boolean {
  const major = String(before.dsp)
  if (major.startsWith('9')) return compareFirmwareVersions(before, { dsp: 9001, dspMinor: 7 }) < 0
  const last = lastAffected[type]
  return last !== undefined && major.startsWith('10') && compareFirmwareVersions(before, last) <= 0
}

interface OldOffsets {
  /** The firmware under which they were found. */
  version: FirmwareVersionNumbers
  /** Unknown when the instrument did not tell them. */
  offset?: Offset
}

/**
 * The reset of the compass that an instrument is owed after an upgrade. It is on the disk before the upgrade begins, for
 * that may fail, or end with the link or with this run, and the new firmware run all the same.
 */
export const useCompassReset = defineStore('compassReset', () => {
  const book = createDebtBook<OldOffsets>('compassReset')
  const inTurn = createQueue()

  async function settle(instrument: OrvexInstrument): Promise<void> {
    const unit = unitOf(instrument)
    const old = (await book.read())[unit]
    const running = readRunningVersion(instrument)
    // It stays owed to one that runs its old firmware: the new one may be installed, and start with the next power-up.
    if (!old || !running || compareFirmwareVersions(running, old.version) === 0) return
    // The offsets of another one would pass for its new ones.
    await requireSameInstrument(instrument)
    const present = await askForOffset(instrument)
    if (isFoundSince(old, present)) return book.write(unit, undefined)

    const t = createTranslator(maintenanceMessages, useAppStore().locale)
    const title = t('orvexFirmware.compassReset')
    await tell(title, t('orvexFirmware.recalibrationNeeded'))
    // He may have read it for hours.
    await requireSameInstrument(instrument)
    await instrument.configure({ user: { hardIronX: 0, hardIronY: 0, hardIronZ: 0 } }, false)
    await instrument.saveUserCalibration()
    await book.write(unit, undefined)
    await tell(title, t('orvexFirmware.compassResetSuccess'))
    const before = present ?? old.offset
    const values = before ? formatOffset(before) : 'unknown'
    await logger.genericLog(`Compass offset set to ${values}`, { code: LogMap.GENERIC_LOG })
  }

  return {
    /** Before an upgrade. One that waits in its bootloader tells nothing, and is owed what it was before. */
    async owe(instrument: OrvexInstrument): Promise<void> {
      const version = readRunningVersion(instrument)
      if (instrument.readiness.value !== 'ready' || !version || !isCompassResetDue(instrument.type, version)) return
      const offset = await askForOffset(instrument)
      const isZero = offset?.every(value => value === 0)
      await book.write(unitOf(instrument), isZero ? undefined : { version, offset })
    },

    /** For an instrument that takes commands. Never fails: what can't be done now stays owed. */
    settle: (instrument: OrvexInstrument): Promise<void> =>
      inTurn(() => settle(instrument)).catch(failure => {
        console.error('Failed to reset compass:', failure)
        reportFailure(failure, LogMap.GENERIC_ERROR, `Failed to reset compass: ${messageOf(failure)}`)
      }),
  }
})

/** A lost reply is no zero. */
const askForOffset = (instrument: OrvexInstrument) => readOffset(instrument).catch(() => undefined)

/** Zeros are no calibration: they may be those of a reset that was cut off before it was saved. */
const isFoundSince = (old: OldOffsets, present?: Offset) =>
  old.offset && present?.some((value, axis) => value !== 0 && value !== old.offset?.[axis])
