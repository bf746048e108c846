import { Dialog, Lang } from 'quasar'
import { sleep } from '@/base/timing'
import { confirmDialog } from '@/components/confirm-dialog'
import { useInstrumentStore } from '../stores/instrument-store'
import { useRunningWork, type RunningWork } from './running-work'
import { sayOfWork, warnOfWork, type WorkName } from './work-texts'

/** What is about to end. A break ends the instrument as the link's end does, but is meant for work that has it. */
export type WayOut = 'link' | 'break' | 'window'

type Outcome = 'ended' | 'givenUp' | 'kept'

/** Time for cancelled work to close or remove its file. */
const cancelLimitMs = 3000
/** A shorter wait would only make its dialog flash. */
const untilShownMs = 300

let asked: Promise<boolean> | undefined

/**
 * Before every way out: asks about the work that it would cut, then stops and undoes the streams, and tells whether to go
 * on. After a No all is as it was. After a Yes nothing of that work is here any more, and the caller must leave at once.
 */
export const mayLeave = (way: WayOut): Promise<boolean> => askInTurn(() => decide(way))

/** A second way out waits for the answer to the first, and a No holds for both. */
export async function askInTurn(ask: () => Promise<boolean>): Promise<boolean> {
  while (asked) if (!(await asked)) return false
  asked = ask().finally(() => (asked = undefined))
  return asked
}

async function decide(way: WayOut): Promise<boolean> {
  const store = useRunningWork()
  const listAffected = () => store.all.filter(({ needs }) => way === 'window' || needs !== 'window')
  const ended = new Set<RunningWork>()
  /** By name: a stream and its stop are one to the user. */
  const givenUp = new Set<WorkName>()
  const listOpen = () => listAffected().filter(work => !ended.has(work) && !givenUp.has(work.name))

  // Anew after each one: the end of a start is the beginning of a stream.
  for (let work = findNext(listOpen()); work; work = findNext(listOpen())) {
    const outcome = await (endsSoundly(work) ? end(work, way) : askWhileItRuns(work, way))
    if (outcome === 'kept') return false
    if (outcome === 'ended') ended.add(work)
    else givenUp.add(work.name)
  }

  const { isStreaming, isStreamingTestData } = useInstrumentStore()
  const measuresOn = isStreaming && isStreamingTestData && !givenUp.has('functionTest')
  if (measuresOn && way !== 'break' && !(await tellThatItMeasuresOn(way))) return false

  const left = listAffected()
  if (way === 'break') new Set(left.map(({ name }) => name)).forEach(name => warnOfWork(sayOfWork('cutByBreak', name)))
  await Promise.all(left.map(cut))
  return true
}

/** A stream of the user's own settings needs no undoing, but it empties the battery. False when he would rather stay. */
async function tellThatItMeasuresOn(way: WayOut): Promise<boolean> {
  const say = (key: string) => sayOfWork(key, 'settings')
  // A notification would go with the window.
  if (way === 'window') return confirmDialog(say('measuresOn'), '', say('goOn'), Lang.props.label.cancel)
  warnOfWork(say('measuresOn'))
  return true
}

const endsSoundly = ({ isBrief, stop }: RunningWork) => isBrief || stop !== undefined

/**
 * Questions come first, for a No must find the streams running; a stream is stopped when nothing else is sent. What was
 * begun last has changed the settings that the others had made.
 */
function findNext(all: RunningWork[]): RunningWork | undefined {
  return all.find(work => !endsSoundly(work)) ?? all.find(({ isBrief }) => isBrief) ?? all.at(-1)
}

async function end(work: RunningWork, way: WayOut): Promise<Outcome> {
  const ending = work.stop ? work.stop() : work.ended.then(() => true)
  const wentWell = await waitInView(work.name, ending)
  if (wentWell !== undefined) return wentWell ? 'ended' : ask(work, way, 'notEnded')

  // It goes on behind the question, which is no longer true once it has ended well.
  const done = new AbortController()
  void ending.then(wentWell => wentWell && done.abort())
  const answer = await ask(work, way, 'notFinished', done.signal)
  return done.signal.aborted ? 'ended' : answer
}

/** Work that ends behind the question takes it back, which counts as a No: the user has yet to read how it ended. */
function askWhileItRuns(work: RunningWork, way: WayOut): Promise<Outcome> {
  const done = new AbortController()
  void work.ended.then(() => done.abort())
  return ask(work, way, 'notFinished', done.signal)
}

async function ask(
  work: RunningWork,
  way: WayOut,
  title: 'notFinished' | 'notEnded',
  signal?: AbortSignal,
): Promise<Outcome> {
  // The expert's way out of a sequence: the rest of it would be sent while he reads the question.
  if (way === 'break' && work.needs === 'instrument') return 'givenUp'
  const say = (key: string) => sayOfWork(key, work.name)
  // Of work that still runs, "Continue" and "Cancel" would be read the wrong way round.
  const [message, ok, cancel] =
    title === 'notFinished'
      ? [say('mayEndNow'), say('endNow'), say('letFinish')]
      : [say(`${work.name}.cost`), say('goOn'), Lang.props.label.cancel]
  const goesOn = await confirmDialog(say(title), message, ok, cancel, { isDestructive: true, signal })
  return goesOn ? 'givenUp' : 'kept'
}

async function cut(work: RunningWork): Promise<void> {
  if (work.cancel) {
    work.cancel()
    await Promise.race([work.ended, sleep(cancelLimitMs)])
  }
  work.drop()
}

/** Undefined when the user won't wait: a silent instrument takes half a minute to fail. */
function waitInView(name: WorkName, ending: Promise<boolean>): Promise<boolean | undefined> {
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
      }).onCancel(() => {
        // One that is gone can't be hidden.
        dialog = undefined
        resolve(undefined)
      })
    }, untilShownMs)
    void ending.then(resolve).finally(() => {
      clearTimeout(timer)
      dialog?.hide()
    })
  })
}
