import { Dialog, Lang } from 'quasar'
import { sleep } from '@/base/timing'
import { confirmDialog } from '@/components/confirm-dialog'
import { useRunningWork, type RunningWork } from './running-work'
import { sayOfWork, warnOfWork, type WorkName } from './work-texts'

/** What is about to end. A break ends the instrument as the link's end does, but is meant for work that has it. */
export type WayOut = 'link' | 'break' | 'window'

/** Time for cancelled work to close or remove its file. */
const cancelLimitMs = 3000
/** A shorter wait would only make its dialog flash. */
const untilShownMs = 300

/**
 * Before every way out: asks about the work that it would cut, then stops and undoes the streams, and tells whether to go
 * on. After a No all is as it was. After a Yes nothing of that work is here any more, and the caller must leave at once.
 */
export async function mayLeave(way: WayOut): Promise<boolean> {
  const store = useRunningWork()
  const listAffected = () => store.all.filter(({ needs }) => way === 'window' || needs !== 'window')
  const ended = new Set<RunningWork>()
  /** By name: a stream and its stop are one to the user. */
  const givenUp = new Set<WorkName>()
  const listOpen = () => listAffected().filter(work => !ended.has(work) && !givenUp.has(work.name))

  // Anew after each one: the end of a start is the beginning of a stream.
  for (let work = findNext(listOpen()); work; work = findNext(listOpen())) {
    if (endsSoundly(work) && (await end(work))) ended.add(work)
    else if (await mayCut(work, way)) givenUp.add(work.name)
    else return false
  }

  await Promise.all(listAffected().map(work => cut(work, way)))
  return true
}

const endsSoundly = ({ isBrief, stop }: RunningWork) => isBrief || stop !== undefined

/** Questions come first, for a No must find the streams running; a stream is stopped when nothing else is sent. */
function findNext(all: RunningWork[]): RunningWork | undefined {
  return all.find(work => !endsSoundly(work)) ?? all.find(({ isBrief }) => isBrief) ?? all[0]
}

const end = ({ name, stop, ended }: RunningWork) => waitInView(name, stop ? stop() : ended.then(() => true))

async function mayCut(work: RunningWork, way: WayOut): Promise<boolean> {
  // The expert's way out of a sequence: the rest of it would be sent while he reads the question.
  if (way === 'break' && work.needs === 'instrument') return true
  const say = (key: string) => sayOfWork(key, work.name)
  const [title, cost] = [say(endsSoundly(work) ? 'notEnded' : 'notFinished'), say(`${work.name}.cost`)]
  return confirmDialog(title, cost, say('goOn'), Lang.props.label.cancel, { isDestructive: true })
}

async function cut(work: RunningWork, way: WayOut): Promise<void> {
  if (way === 'break') warnOfWork(sayOfWork('cutByBreak', work.name))
  if (work.cancel) {
    work.cancel()
    await Promise.race([work.ended, sleep(cancelLimitMs)])
  }
  work.drop()
}

/** False too when the user won't wait: a silent instrument takes half a minute to fail. */
function waitInView(name: WorkName, ending: Promise<boolean>): Promise<boolean> {
  return new Promise(resolve => {
    let dialog: ReturnType<typeof Dialog.create> | undefined
    const timer = setTimeout(() => {
      dialog = Dialog.create({
        title: sayOfWork('beingEnded', name),
        message: sayOfWork('pleaseWait', name),
        progress: { color: 'secondary' },
        persistent: true,
        ok: false,
        cancel: { label: sayOfWork('dontWait', name), color: 'primary', outline: true, noCaps: true },
      }).onCancel(() => resolve(false))
    }, untilShownMs)
    void ending.then(resolve).finally(() => {
      clearTimeout(timer)
      dialog?.hide()
    })
  })
}
