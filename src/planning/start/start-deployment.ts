import { splitTimeSpan } from '@/base/dates'
import { messageOf } from '@/base/failures'
import { parseInstant } from '@/components/fields/date-time-text'
import { isRefusal } from '@/engine/replies/reply-lines'
import type { Translate } from '@/i18n/messages'
import { toLocalWallClock } from '@/instruments/objects/clock-fields'
import type { OrvexInstrument } from '@/instruments/objects/orvex-instrument'
import { readInstrumentClock } from '@/instruments/objects/read-clock'
import { requireSameInstrument } from '@/instruments/running-work/same-instrument'
import { ledWordOf, type Deployment } from '../document/deployment'
import { preChecks, type Questions } from './pre-checks'

export interface Start extends Questions {
  /** Whether the instrument is still the current one, and takes commands. */
  isReady(): boolean
  /** All questions are answered; from here on the instrument is written to. */
  onChecked(): Promise<void>
  /** Writes the plan and its file to the instrument. False: declined, or failed and already reported. */
  save(): Promise<boolean>
}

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
  const readTime = () => (plan.startNow.value ? undefined : readPlannedTime(plan, start.t))
  readTime()
  const requireReady = () => {
    if (!start.isReady()) throw new Error('The instrument is no longer connected.')
  }

  for (const check of preChecks) {
    if (!(await check(instrument, plan, start))) return undefined
    requireReady()
  }

  // It may have passed during the questions.
  const plannedTime = readTime()
  await start.onChecked()
  await requireSameInstrument(instrument)
  await instrument.setLed(ledWordOf(plan))
  if (!(await start.save())) return undefined
  requireReady()

  return plannedTime ? startLater(instrument, plan, plannedTime, start.t) : startNow(instrument, plan, start.t)
}

/** "1 day and 5 minutes". */
export function describeTimeToStart(startTime: Date, t: Translate, language: string, now = new Date()): string {
  const parts = splitTimeSpan(startTime, now).map(({ unit, value }) =>
    t(`planningContent.duration.${unit}`, { count: value }),
  )
  return new Intl.ListFormat(language, { style: 'long', type: 'conjunction' }).format(parts)
}

async function startNow(instrument: OrvexInstrument, { syncClock, useUTC }: Deployment, t: Translate): Promise<Date> {
  const now = new Date()
  // A clock that was not set may be hours or years behind ours, and the instrument would wait that long.
  const time = syncClock.value && instrument.type !== 'pellix2' ? now : undefined
  await awaitStartReply(instrument.deploy(time, useUTC.value, { timeout: immediateStartTimeoutMs }), t)
  return now
}

async function startLater(instrument: OrvexInstrument, plan: Deployment, time: Date, t: Translate): Promise<Date> {
  const isUtc = plan.useUTC.value
  // The instrument waits for these figures on its own clock, which does not follow a change to summer time or back.
  const figures = (date: Date) => (isUtc ? date : toLocalWallClock(date)).getTime()
  const clock = plan.syncClock.value ? figures(new Date()) : (await readInstrumentClock(instrument, true)).getTime()
  const startTime = new Date(Date.now() + figures(time) - clock)
  await awaitStartReply(instrument.deploy(time, isUtc), t)
  return startTime
}

/** Only a refusal proves that the instrument is not measuring. */
async function awaitStartReply(reply: Promise<unknown>, t: Translate): Promise<void> {
  try {
    await reply
  } catch (failure) {
    if (isRefusal(failure)) throw failure
    const reason = messageOf(failure).replace(/\.$/, '')
    throw new Error(`${reason}. ${t('planningContent.mayHaveStarted')}`, { cause: failure })
  }
}

function readPlannedTime({ time, syncClock }: Deployment, t: Translate): Date {
  if (time.value.trim() === '') throw new Error(t('planningContent.missingStartTime'))
  const instant = parseInstant(time.value.trim(), false)
  if (instant === undefined) throw new Error(t('planningContent.invalidStartTime', { time: time.value }))
  // An instrument that keeps its own clock is the judge itself.
  if (syncClock.value && instant < Date.now()) {
    throw new Error(t('planningContent.passedStartTime', { time: time.value }))
  }
  return new Date(instant)
}
