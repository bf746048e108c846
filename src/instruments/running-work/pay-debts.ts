import { createQueue } from '@/base/timing'
import { LogMap } from '../logging/logger'
import { reportSuccess } from '../logging/report-success'
import type { OrvexInstrument } from '../objects/orvex-instrument'
import { useInstrumentStore } from '../stores/instrument-store'
import { useOwedSettings } from './owed-settings'
import { useRunningWork } from './running-work'
import { sayOfWork, warnOfWork } from './work-texts'

const inTurn = createQueue()

/**
 * Gives an instrument that takes commands back what it is owed: when it comes back, and before a plan is made of settings
 * that a failed stop has left. The user is told, also of what stays owed.
 */
export const payDebts = (instrument: OrvexInstrument): Promise<void> => inTurn(() => pay(instrument))

async function pay(instrument: OrvexInstrument): Promise<void> {
  const owed = useOwedSettings()
  const isBack = !owed.isInHand(instrument)
  for (const { debtor, isSetUpAnew, leavesDefaults } of await owed.review(instrument)) {
    const event = isBack ? sayOfWork('leftUnfinished', debtor) : `${sayOfWork('notEnded', debtor)}.`
    const say = (key: string) => `${event} ${sayOfWork(key, debtor)}`
    if (isSetUpAnew) {
      await owed.strikeOut(instrument, [debtor])
      warnOfWork(say('leftAlone'))
      continue
    }
    const notTaken = await useRunningWork().run({ name: debtor, needs: 'instrument', isBrief: true }, () =>
      owed.giveBack(instrument, debtor),
    )
    if (notTaken?.length !== 0) {
      warnOfWork(say('notUndone'))
      // The card that then covers the other pages tries again: with a zeroed compass it would measure wrong headings.
      if (debtor === 'calibration') useInstrumentStore().isStreamingCalibration = true
    } else if (leavesDefaults) warnOfWork(say('defaultsLeft'))
    else reportSuccess(say('undone'), LogMap.COMMAND_OK)
  }
}
