import { splitTimeSpan } from '@/base/dates'
import { parseInstant } from '@/components/fields/date-time-text'
import type { Translate } from '@/i18n/messages'
import type { OrvexInstrument } from '@/instruments/objects/orvex-instrument'
import { LedMode } from '@/instruments/planning-types/enumerations'
import type { Deployment } from '../document/deployment'
import { preChecks, type Questions } from './pre-checks'

export interface Start extends Questions {
  /** Whether the instrument is still the current one, and takes commands. */
  isReady(): boolean
  /** All questions are answered; from here on the instrument is written to. */
  onChecked(): void
  /** Writes the plan and its file to the instrument. False: declined, or failed and already reported. */
  save(): Promise<boolean>
}

const ledSettings: Record<string, string | undefined> = { [LedMode.ON]: 'ON', [LedMode.ON24H]: 'ON24H' }
const immediateStartTimeoutMs = 10_000

/**
 * The last station of planning: all questions, then the light, the save and the start command. Gives the time at which
 * the instrument will begin to measure, or nothing when it was not started; throws when a command fails.
 */
export async function startDeployment(
  instrument: OrvexInstrument,
  plan: Deployment,
  start: Start,
): Promise<Date | undefined> {
  // Before anything is asked or sent: a start command without its time would start at once.
  const plannedTime = plan.startNow.value ? undefined : readPlannedTime(plan, start.t)
  const requireReady = () => {
    if (!start.isReady()) throw new Error('The instrument is no longer connected.')
  }

  for (const check of preChecks) {
    if (!(await check(instrument, plan, start))) return undefined
    requireReady()
  }

  start.onChecked()
  await instrument.setLed(ledSettings[plan.led.value] ?? 'OFF')
  if (!(await start.save())) return undefined
  requireReady()

  if (plannedTime) {
    await instrument.deploy(plannedTime, plan.useUTC.value)
    return plan.useUTC.value ? plannedTime : toTimeOfStandingClock(plannedTime)
  }
  // Only now: the save may have taken a minute.
  const now = new Date()
  const options = { timeout: immediateStartTimeoutMs }
  if (instrument.type === 'pellix2') await instrument.deploy(undefined, undefined, options)
  else await instrument.deploy(now, plan.useUTC.value, options)
  return now
}

/** "1 day and 5 minutes". */
export function describeTimeToStart(startTime: Date, t: Translate, language: string, now = new Date()): string {
  const parts = splitTimeSpan(startTime, now).map(({ unit, value }) =>
    t(`planningContent.duration.${unit}`, { count: value }),
  )
  return new Intl.ListFormat(language, { style: 'long', type: 'conjunction' }).format(parts)
}

function readPlannedTime({ time }: Deployment, t: Translate): Date {
  const instant = parseInstant(time.value.trim(), false)
  if (instant === undefined) throw new Error(t('planningContent.invalidStartTime', { time: time.value }))
  return new Date(instant)
}

/** A clock that was set to local time does not follow the change to summer time, or back: it gets there an hour off. */
function toTimeOfStandingClock(time: Date): Date {
  const shiftMinutes = new Date().getTimezoneOffset() - time.getTimezoneOffset()
  return new Date(time.getTime() + shiftMinutes * 60_000)
}
