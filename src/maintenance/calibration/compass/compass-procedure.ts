import { Mutex } from 'async-mutex'
import { shallowReactive } from 'vue'
import type { SaveTarget } from '@/engine/files/save-file'
import { LogMap } from '@/instruments/logging/logger'
import { reportFailure } from '@/instruments/logging/report-failure'
import { reportSuccess } from '@/instruments/logging/report-success'
import type { Instrument } from '@/instruments/objects/class-lookup'
import type { OrvexInstrument } from '@/instruments/objects/orvex-instrument'
import { useRunningWork, type Work } from '@/instruments/running-work/running-work'
import { useInstrumentStore } from '@/instruments/stores/instrument-store'
import { magnetometerOf } from '../fit/magnetometers'
import { noOffset } from '../fit/points'
import { isReachable } from '../hard-iron'
import { createCalibrationStream } from './calibration-stream'
import { chooseCompassFile, loadSamples, saveSamples } from './compass-file'
import { createCompassTurn } from './compass-turn'
import { useInstrumentOffsets } from './instrument-offsets'

export enum Step {
  Start = 1,
  Collect,
  Update,
  Done,
}

export type CompassProcedure = ReturnType<typeof createCompassProcedure>

const sequence: Work = { name: 'calibration', needs: 'instrument', page: 'calibration', isBrief: true }

const procedures = new WeakMap<Instrument, CompassProcedure>()

/** For a tab that opens: the calibration that was left running on this instrument, or a new one. */
export function openCompassProcedure(instrument: Instrument): CompassProcedure {
  const running = procedures.get(instrument)
  const procedure = running ?? createCompassProcedure(instrument)
  procedures.set(instrument, procedure)
  procedure.state.isShown = true
  return procedure
}

/** For other pages and the ways out: completes when the stream has ended and the old offsets are back. */
export async function stopCompassCalibration(): Promise<void> {
  const instrumentStore = useInstrumentStore()
  const { instrument } = instrumentStore
  if (!instrument) return
  const running = procedures.get(instrument)
  if (running) await running.abandon()
  else if (await useInstrumentOffsets(instrument).putBack()) instrumentStore.isStreamingCalibration = false
}

function createCompassProcedure(instrument: Instrument) {
  const magnetometer = magnetometerOf(instrument.type)
  const state = shallowReactive({
    step: Step.Start,
    verify: false,
    tiltCompensation: false,
    mode3D: false,
    /** For "Save data to file". */
    saveFile: undefined as SaveTarget | undefined,
    isReplaying: false,
    /** The name of the file that could not be loaded. */
    unreadableFile: undefined as string | undefined,
    isShown: true,
  })
  const { offsets, readOffsets, writeOffsets, zero, putBack, setFactoryDefaults } = useInstrumentOffsets(instrument)
  const stream = createCalibrationStream(instrument, putBack)
  const turn = createCompassTurn(magnetometer, () => {
    return { magnetometer, mode3D: state.mode3D, verify: state.verify, offsetZ: offsets.inForce[2] }
  })
  const { readings } = turn
  const levels = () => state.tiltCompensation && !state.mode3D
  let isReplayAborted = false

  // One action at a time, in the order asked for: Cancel may be pressed, and the tab left, in the middle of any other.
  const mutex = new Mutex()
  const queue = (action: () => Promise<unknown>) => mutex.runExclusive(async () => void (await action().finally(sumUp)))
  /** For the actions that talk to the instrument. The second half of a double click finds another step, and does nothing. */
  const send = (action: () => Promise<unknown>, step?: Step, phase?: Work['phase']) =>
    queue(async () => {
      if (step !== undefined && state.step !== step) return
      await (isReachable(instrument) ? useRunningWork().run({ ...sequence, phase }, action) : action())
    })

  void queue(async () => {
    if (instrument.isStreaming.value) return
    await putBack()
    await readOffsets()
  })

  function sumUp() {
    stream.coverOtherPages()
    if (!state.isShown && !stream.isOpen()) procedures.delete(instrument)
  }

  async function start() {
    if (instrument.isStreaming.value) return
    state.unreadableFile = undefined
    turn.clearCharts()
    if (isReachable(instrument)) await startStream(instrument)
    state.step = Step.Collect
  }

  async function startStream(live: OrvexInstrument) {
    turn.reset()
    const hasStarted = await stream.start(live, prepareOffsets, {
      take: sample => turn.take(sample, levels(), offsets.inForce),
      onEnd: () => queue(() => endStream({ judges: false })),
    })
    if (!hasStarted) return
    reportSuccess(`Compass ${state.verify ? 'verification' : 'calibration'} started`, LogMap.START_CALIBRATION_OK)
  }

  async function prepareOffsets() {
    if (state.verify) {
      if (!(await readOffsets())) throw new Error('The compass offsets could not be read')
      return
    }
    // With offsets still in force, the fit would find only what they leave over, and pass it for the whole.
    if (!(await zero(state.mode3D))) throw new Error('The compass offsets could not be zeroed')
    Object.assign(readings, { calculatedOffset: offsets.inForce, deviationText: '--.-' })
  }

  /** Every stream ends here: at Stop, at Cancel, on another page, or by itself. */
  async function endStream({ judges }: { judges: boolean }) {
    if (!stream.isOpen()) return
    try {
      const hasStopped = await stream.end()
      if (state.saveFile) await saveSamples(state.saveFile, turn.getRawSamples())
      turn.drawNewSamples()
      if (!hasStopped || !judges) return
      await turn.calculate()
      reportSuccess('Compass calibration stopped', LogMap.COMPASS_CALIBRATION_OK)
    } catch (failure) {
      reportFailure(failure, LogMap.COMPASS_CALIBRATION_FAILED)
    }
  }

  async function stop() {
    if (!stream.isOpen()) return
    await endStream({ judges: instrument.isStreaming.value })
    if (stream.isOpen()) return
    if (state.verify) state.step = Step.Done
    else if (readings.verdict !== 'negative') state.step = Step.Update
    else reportFailure(new Error('Compass calibration failed'), LogMap.COMPASS_CALIBRATION_FAILED)
  }

  async function update() {
    if (state.verify || instrument.isStreaming.value) return
    const [x, y, z] = readings.calculatedOffset
    if (await writeOffsets(x, y, state.mode3D ? z : undefined)) state.step = Step.Done
  }

  async function cancel() {
    if (state.step !== Step.Collect && state.step !== Step.Update) return
    await (stream.isOpen() ? endStream({ judges: instrument.isStreaming.value }) : putBack())
    if (!stream.isOpen()) await restart()
  }

  async function restart() {
    turn.reset()
    Object.assign(readings, { calculatedOffset: noOffset, deviationText: '--.-' })
    Object.assign(state, { saveFile: undefined, step: Step.Start })
    await readOffsets()
  }

  async function loadFile(file: File) {
    if (state.step !== Step.Start) return
    const loaded = await loadSamples(file, magnetometer, levels()).catch(failure => console.error(failure))
    state.unreadableFile = loaded ? undefined : file.name
    if (!loaded) return
    // Files hold the raw field, which gives offsets and verifies none.
    state.verify = false
    turn.reset(loaded.samples)
    turn.clearCharts(loaded.axisRange)
    await replaySamples()
  }

  async function replaySamples() {
    state.isReplaying = true
    isReplayAborted = false
    try {
      await turn.replay(() => isReplayAborted || !state.isShown)
      await turn.calculate()
      state.step = Step.Update
    } catch (failure) {
      reportFailure(failure, LogMap.COMPASS_CALIBRATION_FAILED)
    } finally {
      state.isReplaying = false
    }
  }

  return {
    instrument,
    magnetometer,
    state,
    offsets,
    turn,
    start: () => send(start, Step.Start, 'isStarting'),
    stop: () => send(stop, Step.Collect, 'isStopping'),
    update: () => send(update, Step.Update),
    cancel: () => send(cancel, undefined, 'isStopping'),
    abandon: () => send(() => (stream.isOpen() ? endStream({ judges: false }) : putBack()), undefined, 'isStopping'),
    restart: () => send(restart, Step.Done),
    loadFile: (file: File) => queue(() => loadFile(file)),
    abortReplay: () => void (isReplayAborted = true),
    setFactoryDefaults: () => send(async () => instrument.isStreaming.value || setFactoryDefaults(state.mode3D)),
    async setSaveDataToFile(isOn: boolean): Promise<void> {
      state.saveFile = isOn ? await chooseCompassFile(instrument.id) : undefined
    },
    async saveToFile(): Promise<void> {
      const samples = turn.getRawSamples()
      const file = await chooseCompassFile(instrument.id)
      if (file) await saveSamples(file, samples)
    },
    /** For a tab that closes. A stream goes on, and its samples are kept. */
    close(): void {
      state.isShown = false
      void queue(async () => {})
    },
  }
}
