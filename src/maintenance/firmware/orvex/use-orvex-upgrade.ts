import { Lang } from 'quasar'
import { computed, onScopeDispose, reactive, ref, shallowRef, toRef } from 'vue'
import { Advice, messageOf } from '@/base/failures'
import { sleep } from '@/base/timing'
import type { FirmwareVersionNumbers } from '@/base/versions'
import { confirmDialog } from '@/components/confirm-dialog'
import type { FirmwareFile, FirmwareFileType } from '@/engine/firmware/firmware-file'
import { createStepFlags } from '@/engine/firmware/firmware-update'
import type { Translate } from '@/i18n/messages'
import { commandLineTool, LogMap } from '@/instruments/logging/logger'
import { reportFailure } from '@/instruments/logging/report-failure'
import { hasOpenLink } from '@/instruments/objects/class-lookup'
import type { OrvexInstrument } from '@/instruments/objects/orvex-instrument'
import { requireSameInstrument } from '@/instruments/running-work/same-instrument'
import { useAppStore } from '@/instruments/stores/app-store'
import { advise } from '@/instruments/stores/connection/advice'
import { useConnectionStore } from '@/instruments/stores/connection-store'
import { useInstrumentStore } from '@/instruments/stores/instrument-store'
import { beginUpgrade, endFailedUpgrade, endUpgrade, waitForReboot } from '../reboot'
import { useCompassReset } from './compass-reset'
import {
  assertUpgraded,
  findFileKind,
  findVersionQuestion,
  isImageGood,
  mayImageBeCut,
  readImage,
  readRunningVersion,
} from './firmware-choice'
import { tell } from './tell'

const formatLimitMs = 10_000
const afterSavingMs = 5000

/** Those for which `firmwarePageState` was written: the file in it is for no other. */
const provided = new WeakSet<OrvexInstrument>()

const createState = () => ({
  /** 1: choose the file, 2: upload, 3: done. */
  step: 1,
  /** The file's version is newer, or the user has agreed to it. */
  showFileInfo: false,
  hasStarted: false,
  /** The network board has installed the image, and the instrument is not back yet. */
  isAwaitingReboot: false,
  programmingError: '',
  /** The failure's own words. */
  errorCause: '',
  isRetrying: false,
  abort: false,
  /** The advanced user's choice, in place of the instrument's own kind. */
  chosenKind: undefined as FirmwareFileType | undefined,
})

export type OrvexUpgrade = ReturnType<typeof useOrvexUpgrade>

/** An upgrade through the bootloader or the network board, from the choice of the file to the default settings. */
export function useOrvexUpgrade(getInstrument: () => OrvexInstrument, t: Translate) {
  const appStore = useAppStore()
  const connectionStore = useConnectionStore()
  const instrumentStore = useInstrumentStore()
  const compassReset = useCompassReset()
  /** What the instrument ran when the tab was opened. */
  const versionBefore = readRunningVersion(getInstrument())
  const state = reactive(createState())
  const image = shallowRef<FirmwareFile>()
  const progress = ref(0)
  const updateFlags = ref(createStepFlags())

  const fileKind = computed({
    get: () => state.chosenKind ?? findFileKind(getInstrument()),
    set: kind => (state.chosenKind = kind),
  })
  const fwIsGood = computed(() => image.value !== undefined && isImageGood(image.value))
  const mayBeCut = computed(() => image.value !== undefined && mayImageBeCut(image.value))
  const isInBootloader = computed(() => getInstrument().readiness.value === 'bootloader')
  const isOnNetwork = () => getInstrument().device.connectionType === 'NETWORK'

  function keepFile(fwFile?: File): void {
    appStore.firmwarePageState = { fwFile, fwFileName: fwFile?.name }
    provided.add(getInstrument())
  }

  function reset(): void {
    Object.assign(state, createState())
    updateFlags.value = createStepFlags()
    image.value = undefined
    keepFile()
  }

  async function chooseFile(file: File | undefined): Promise<void> {
    keepFile(file)
    if (!file) return
    const kind = fileKind.value
    const read = await readImage(file, kind, isOnNetwork()).catch(failure =>
      reportFailure(failure, LogMap.FIRMWARE_FILE_FAILURE, `Failed to load ${kind} file`),
    )
    if (!read || appStore.firmwarePageState.fwFile !== file) return
    const question = isInBootloader.value ? undefined : findVersionQuestion(versionBefore, read.bbpVersion)
    if (question && !(await ask(question))) return reset()
    image.value = read
    state.showFileInfo = true
  }

  function ask(question: string): Promise<boolean> {
    const { ok, cancel } = Lang.props.label
    return confirmDialog(t('orvexFirmware.confirm'), t(question), ok, cancel, { isPersistent: true })
  }

  async function start(): Promise<void> {
    const file = image.value
    if (!file || !fwIsGood.value || state.hasStarted) return
    const upgraded = getInstrument()
    const replaced = readRunningVersion(upgraded)
    const isNetworkLink = isOnNetwork()
    Object.assign(state, { hasStarted: true, step: 2 })
    progress.value = 0
    beginUpgrade()
    try {
      await upload(upgraded, file)
    } catch (failure) {
      // The network board may be rebooting: the page stays until Retry, so that the store looks for it.
      return fail('Got an error while uploading firmware.', failure, !isNetworkLink)
    }
    try {
      await (isNetworkLink ? finishAfterReboot : finishOnSerialLink)(upgraded, replaced, file)
    } catch (failure) {
      await fail('Failed to finish firmware update.', failure, true)
    }
  }

  async function upload(instrument: OrvexInstrument, file: FirmwareFile): Promise<void> {
    // It formats the recorder.
    if (!isOnNetwork() && !isInBootloader.value) await requireSameInstrument(instrument)
    await compassReset.owe(instrument)
    commandLineTool.pause()
    try {
      await instrument.updateFirmware({ file, progress, abort: toRef(state, 'abort'), updateFlags })
    } finally {
      commandLineTool.resume()
      keepFile()
    }
  }

  /** The upload has formatted the recorder and saved the defaults itself. */
  async function finishOnSerialLink(
    instrument: OrvexInstrument,
    replaced: FirmwareVersionNumbers | undefined,
    file: FirmwareFile,
  ) {
    await instrument.initialize()
    // Plans are made of the settings and limits from before.
    instrumentStore.settingsRevision++
    instrumentStore.refreshInstrument()
    // It is away for a frame, in which a page that is not upgrading would be taken down.
    await new Promise(resolve => requestAnimationFrame(resolve))
    assertUpgraded(instrument, t, replaced, file.bbpVersion)
    const news = [t('orvexFirmware.done'), t('orvexFirmware.instrumentWasSuccessfullyUpgraded')] as const
    await succeed(instrument)
    void tell(...news)
  }

  async function finishAfterReboot(
    upgraded: OrvexInstrument,
    replaced: FirmwareVersionNumbers | undefined,
    file: FirmwareFile,
  ) {
    state.isAwaitingReboot = true
    const instrument = await waitForReboot(upgraded).finally(() => (state.isAwaitingReboot = false))
    if (!instrument) return reset()
    console.log('Reconnected (ORVEX)!')
    assertUpgraded(instrument, t, replaced, file.bbpVersion)
    const flags = updateFlags.value
    flags.verifiedFw = true
    await instrument.formatRecorder({ timeout: formatLimitMs })
    flags.formatted = true
    await instrument.setDefault()
    flags.loadedDefault = true
    await instrument.saveSettings()
    flags.savedConfig = true
    await sleep(afterSavingMs)
    // What was read at the reconnect are the settings from before the defaults.
    await instrumentStore.updateInstrument()
    flags.done = true
    await succeed(instrument)
  }

  async function succeed(instrument: OrvexInstrument): Promise<void> {
    Object.assign(state, { step: 3, hasStarted: false })
    await endUpgrade()
    await compassReset.settle(instrument)
  }

  async function fail(message: string, failure: unknown, freesPage: boolean): Promise<void> {
    reportFailure(failure, LogMap.FIRMWARE_UPGRADE_FAILURE, undefined, false)
    if (freesPage) {
      await endFailedUpgrade(message)
      state.hasStarted = false
    }
    state.programmingError = message
    state.errorCause = messageOf(failure)
  }

  /** A failed upload may have left it in its bootloader, from where the next one has to begin, or with the new firmware. */
  async function findInstrumentAgain(): Promise<void> {
    const instrument = getInstrument()
    try {
      await instrument.device.sendBreak()
      await instrumentStore.updateInstrument()
    } catch (failure) {
      // Cut off by the user's own Disconnect, it tells nothing of the instrument.
      if (!hasOpenLink(instrument)) return
      const isSilent = !(failure instanceof Advice)
      reportFailure(failure, LogMap.UNEXPECTED_DISCONNECT, isSilent ? advise('silentAfterUpgrade') : undefined)
      // The next connect finds out what has become of it.
      return connectionStore.disconnect()
    }
    if (instrument.readiness.value === 'ready') void compassReset.settle(instrument)
  }

  async function retry(): Promise<void> {
    if (state.isRetrying) return
    state.isRetrying = true
    const isLinkGone = await endUpgrade()
    if (!isLinkGone) await findInstrumentAgain()
    reset()
  }

  // The user may leave the error without pressing Retry.
  onScopeDispose(() => {
    if (state.programmingError && !state.isRetrying && getInstrument().device.isConnected) void findInstrumentAgain()
  })

  // He may have chosen the file before he went to download his data. Another instrument is not offered it.
  const fwFile = provided.has(getInstrument()) ? appStore.firmwarePageState.fwFile : undefined
  void chooseFile(fwFile?.name.toLowerCase().endsWith(`.${fileKind.value}`) ? fwFile : undefined)

  return reactive({
    state,
    image,
    progress,
    updateFlags,
    fileKind,
    fwIsGood,
    mayBeCut,
    isInBootloader,
    chooseFile,
    start,
    reset,
    retry,
  })
}
