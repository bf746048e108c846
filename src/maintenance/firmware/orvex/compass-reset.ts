import type { FamilyId } from '@/commands/types'
import type { FirmwareVersion } from '@/engine/firmware/firmware-file'
import type { Translate } from '@/i18n/messages'
import { LogMap, logger } from '@/instruments/logging/logger'
import { reportFailure } from '@/instruments/logging/report-failure'
import type { OrvexInstrument } from '@/instruments/objects/orvex-instrument'
import { compareFirmware } from './firmware-choice'
import { tell } from './tell'

const lastAffected: Partial<Record<FamilyId, FirmwareVersion>> = {
  ondrel2: { major: 10002, minor: 8 },
  horizontalProfiler2D: { major: 10002, minor: 1 },
}

/** Whether hard-iron offsets that were found under this firmware are no longer valid after it. */
export function isCompassResetDue(type: FamilyId, before: FirmwareVersion): boolean {
  const major = String(before.major)
  if (major.startsWith('9')) return compareFirmware(before, { major: 9001, minor: 7 }) < 0
  const last = lastAffected[type]
  return last !== undefined && major.startsWith('10') && compareFirmware(before, last) <= 0
}

/** Never fails: the upgrade is done whatever becomes of the compass. */
export async function resetCompassIfDue(instrument: OrvexInstrument, before: FirmwareVersion, t: Translate) {
  const user = (instrument.config.value.user ?? {}) as Partial<Record<string, number>>
  const offsets = [user.hardIronX ?? 0, user.hardIronY ?? 0, user.hardIronZ ?? 0]
  if (!isCompassResetDue(instrument.type, before) || offsets.every(offset => offset === 0)) return
  // The component that lends the translator may be gone when the user has answered.
  const [title, success] = [t('orvexFirmware.compassReset'), t('orvexFirmware.compassResetSuccess')]
  try {
    await tell(title, t('orvexFirmware.recalibrationNeeded'))
    await instrument.configure({ user: { hardIronX: 0, hardIronY: 0, hardIronZ: 0 } }, false)
    await instrument.saveUserCalibration()
    await tell(title, success)
    const values = offsets.map(offset => offset.toFixed(4)).join(', ')
    await logger.genericLog(`Compass offset set to [${values}]`, { code: LogMap.GENERIC_LOG })
  } catch (failure) {
    console.error('Failed to reset compass:', failure)
    reportFailure(failure, LogMap.GENERIC_ERROR)
  }
}
