/*
 * Turns the driver's commands into what the page can do, and keeps the state that it shows.
 * Opening wakes the sensor, reads its configuration and starts a timer that takes samples. Setting
 * defaults, clearing and starting share one runner, which refuses to begin while anything else is
 * busy and raises a flag for as long as the work lasts. The sampling timer looks at the same busy
 * state, so commands from the two do not meet on the line. A successful start ends with a
 * disconnect.
 */
import { computed, ref, shallowRef, type Ref } from 'vue'
import { messageOf } from '@/base/failures'
import { sleepUnlessAborted } from '@/base/timing'
import { LogMap } from '@/instruments/logging/logger'
import { reportFailure } from '@/instruments/logging/report-failure'
import { reportSuccess } from '@/instruments/logging/report-success'
import { useRunningWork } from '@/instruments/running-work/running-work'
import { toConfigurationNode, type ConfigurationNode } from './configuration-tree'
import { Sbe37Sm } from './driver/sbe37-sm'
import type { OpenConnection, SensorLink } from './use-sensor-link'

const sampleIntervalMs = 5000
/**
 * Thrown as an error message by clearStorage and recognized by that very text in run(), so both
 * must use this constant.
 */
const notCleared =
  'The CTD sensor may still hold its samples: it did not report an empty memory. Clear it again, or start it without clearing.'

/**
 * What the user does with a connected sensor, one thing at a time. Nothing here fails: the user has been told. Once the
 * connection is closed, whatever runs stops without a word and leaves the link alone, which may hold the next one by then.
 */
export function createSensorSession(link: SensorLink, { port, closed }: OpenConnection) {
  const sensor = new Sbe37Sm(port, closed)
  const tree = shallowRef<ConfigurationNode[]>([])
  const sample = shallowRef({ valid: false, temperature: -1, conductivity: -1, pressure: -1, time: new Date(0) })
  const isPlaying = ref(false)
  const isSampling = ref(false)
  const isResetting = ref(false)
  const isSettingDefaults = ref(false)
  const isDeploying = ref(false)
  const isBusy = computed(
    () => link.isConnecting || [isSampling, isResetting, isSettingDefaults, isDeploying].some(flag => flag.value),
  )
  let timer: ReturnType<typeof setInterval> | undefined
  let hasSampleFailed = false
  closed.addEventListener('abort', pause)

  async function open(): Promise<void> {
    try {
      await sensor.wakeUp()
      await readConfiguration()
      // The link may already hold the next connection, which must not be marked as connected by
      // this one.
      closed.throwIfAborted()
      link.isConnected = true
      // Must come before play(): while the link is connecting, isBusy is true and the first sample
      // would be skipped until the next tick.
      link.isConnecting = false
      play()
    } catch (failure) {
      if (closed.aborted) return
      reportFailure(failure, LogMap.CTD_CONNECT_ERROR, 'Error when reading configuration of sensor')
      await link.disconnect()
    }
  }

  async function readConfiguration(): Promise<void> {
    const sections = {
      Config: sensor.getConfigData,
      Status: sensor.getStatusData,
      Hardware: sensor.getHardwareData,
      Calibration: sensor.getCalibrationData,
      Events: sensor.getEventData,
    }
    tree.value = []
    // One after another, since the line carries one command at a time. The tree gets a new array
    // for each section because a shallowRef only notices a replaced value, so sections appear as
    // they are read.
    for (const [name, read] of Object.entries(sections)) {
      const node = toConfigurationNode(name, await read())
      tree.value = [...tree.value, node]
    }
  }

  function play(): void {
    // Clears an earlier timer, so that calling play() twice does not leave two running.
    pause()
    if (closed.aborted) return
    isPlaying.value = true
    timer = setInterval(() => void takeSample(), sampleIntervalMs)
    void takeSample()
  }

  function pause(): void {
    clearInterval(timer)
    isPlaying.value = false
  }

  async function takeSample(): Promise<void> {
    // A tick that meets other work is dropped, not queued; the next one comes 5 s later.
    if (isBusy.value) return
    isSampling.value = true
    try {
      sample.value = { valid: true, ...(await sensor.takeSample()) }
      hasSampleFailed = false
    } catch (failure) {
      // Once: a sensor that sends more than our instruments read fails every time.
      const notice = 'Error whe reading a sample. "Set Tavrel parameters" sets what the sensor sends.'
      if (!closed.aborted && !hasSampleFailed) reportFailure(failure, LogMap.CTD_COMMAND_ERROR, notice)
      hasSampleFailed = true
      // Keeps the last measured values and only marks them as not valid.
      sample.value = { ...sample.value, valid: false }
    } finally {
      isSampling.value = false
    }
  }

  const setDefaults = () =>
    run(isSettingDefaults, 'Error when setting Tavrel defaults', async () => {
      await sensor.setTavrelDefaults()
      await readConfiguration()
      reportSuccess('CTD sensor set for Tavrel instruments', LogMap.CTD_COMMAND_OK)
    })

  const clearMemory = () =>
    run(isResetting, 'Error when resetting events', async () => {
      await clearStorage()
      await readConfiguration()
      reportSuccess('CTD memory cleared', LogMap.CTD_COMMAND_OK)
    })

  async function clearStorage(): Promise<void> {
    await sensor.resetEventData()
    await sensor.initLogging()
    // One of the two lines that clear it may be lost, and it need not answer them.
    const status = JSON.stringify(await sensor.getStatusData().catch(() => ''))
    // The parser leaves values as text, so "0" and "000000" pass while "4712" does not. A failed
    // read has become an empty string, which does not match either: only a reported zero counts as
    // cleared.
    if (!/"Samples":"0+"/.test(status)) throw new Error(notCleared)
  }

  /** `ask` gives nothing when the user declines. True when the sensor was started, and is disconnected. */
  async function start(ask: () => Promise<{ isStorageCleared: boolean } | undefined>): Promise<boolean> {
    if (!isFree('Error when preparing deployment')) return false
    pause()
    const choice = await ask()
    if (!choice || closed.aborted) return false
    // Sampling may have been resumed while the question was open, as nothing marks the session
    // busy during it.
    pause()
    const isStarted = await run(isDeploying, 'Error when starting Tavrel CTD', async () => {
      if (choice.isStorageCleared) await clearStorage()
      await sensor.startSyncSampling()
      // A connection lost within this second still makes the start fail, before success is
      // reported.
      await sleepUnlessAborted(1000, closed)
      closed.throwIfAborted()
    })
    if (!isStarted) return false
    void link.disconnect()
    reportSuccess('CTD sensor started', LogMap.CTD_COMMAND_OK)
    return true
  }

  /** Cut short, it leaves the sensor half set. */
  async function run(isRunning: Ref<boolean>, notice: string, work: () => Promise<void>): Promise<boolean> {
    if (!isFree(notice)) return false
    isRunning.value = true
    try {
      await useRunningWork().run({ name: 'ctdSensor', needs: 'window', cancel: () => void link.disconnect() }, work)
      return true
    } catch (failure) {
      // A memory that was not cleared gets its own advice; any other failure gets the notice of
      // the action that ran.
      const message = messageOf(failure) === notCleared ? notCleared : notice
      if (!closed.aborted) reportFailure(failure, LogMap.CTD_COMMAND_ERROR, message)
      return false
    } finally {
      isRunning.value = false
    }
  }

  function isFree(notice: string): boolean {
    if (!closed.aborted && !isBusy.value) return true
    const obstacle = closed.aborted ? 'CTD sensor not connected' : 'Is busy with other commands'
    reportFailure(new Error(obstacle), LogMap.CTD_COMMAND_ERROR, notice)
    return false
  }

  return {
    tree,
    sample,
    isPlaying,
    isResetting,
    isSettingDefaults,
    isDeploying,
    isBusy,
    open,
    play,
    pause,
    setDefaults,
    clearMemory,
    start,
  }
}
