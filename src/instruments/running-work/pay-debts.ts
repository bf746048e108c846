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
  const runningWork = useRunningWork()
  const isBack = !owed.isInHand(instrument)
  if (await owed.strikeOutUnreadable(instrument)) {
    warnOfWork(`${sayOfWork('leftUnfinished', 'settings')} ${sayOfWork('leftAlone', 'settings')}`)
  }
  for (const { debtor, isUnjudged, isSetUpAnew, leavesDefaults } of await owed.review(instrument)) {
    const event = isBack ? sayOfWork('leftUnfinished', debtor) : `${sayOfWork('notEnded', debtor)}.`
    const say = (key: string) => `${event} ${sayOfWork(key, debtor)}`
    const isCalibration = debtor === 'calibration' || debtor === 'calibrationPlan'
    const notUndone = say(isCalibration ? 'calibration.cost' : 'notUndone')
    if (isUnjudged) {
      warnOfWork(notUndone)
      continue
    }
    if (isSetUpAnew) {
      await owed.strikeOut(instrument, [debtor])
      warnOfWork(say('leftAlone'))
      continue
    }
    const giveBack = async () => (await owed.giveBack(instrument, debtor)).length === 0
    if (await runningWork.run({ name: debtor, needs: 'instrument', isBrief: true }, giveBack)) {
      // A plan that was made while it was owed shows the calibration's settings.
      if (debtor === 'calibrationPlan') useInstrumentStore().settingsRevision++
      if (leavesDefaults) warnOfWork(say('defaultsLeft'))
      else reportSuccess(say('undone'), LogMap.COMMAND_OK)
      continue
    }
    warnOfWork(notUndone)
    // The card that then covers the other pages tries again: with a zeroed compass it would measure wrong headings.
    if (isCalibration) useInstrumentStore().isStreamingCalibration = true
    // So does every way out.
    runningWork.keep(
      { name: debtor, needs: 'link', stop: giveBack },
      () => instrument.isConnected.value && owed.isOwed(instrument, debtor),
    )
  }
}
