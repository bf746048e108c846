import { computed, onScopeDispose, reactive, shallowRef } from 'vue'
import { settings } from '@/base/settings'
import { sleep } from '@/base/timing'
import { confirmDialog } from '@/components/confirm-dialog'
import type { Translate } from '@/i18n/messages'
import { LogMap } from '@/instruments/logging/logger'
import { reportSuccess } from '@/instruments/logging/report-success'
import type { OrvexInstrument } from '@/instruments/objects/orvex-instrument'
import { useAppStore } from '@/instruments/stores/app-store'
import { advise } from '@/instruments/stores/connection/advice'
import { useConnectionStore } from '@/instruments/stores/connection-store'
import { useInstrumentStore } from '@/instruments/stores/instrument-store'
import { createSocketTransport } from '@/instruments/transports/socket-transport'
import { beginUpgrade, endFailedUpgrade, endUpgrade, waitForReboot } from '../reboot'
import { UpdateImageClient, type UpdateImageOptions } from './update-image-client'

const formatLimitMs = 20_000
/** The instrument tells nothing of a format's progress: the bar shows the time that one usually takes. */
const usualFormatMs = 22_000
const afterSavingMs = 2000
const starting = 'Starting update...'
const notFoundAgain =
  'The image was installed, but the instrument was not found after its reboot. ' +
  'Its recorder was not formatted, and no defaults were loaded.'

/** The upgrade of a Pellix2, which takes an update image over HTTP. */
export function useImageUpdate(t: Translate) {
  const appStore = useAppStore()
  const connectionStore = useConnectionStore()
  const instrumentStore = useInstrumentStore()

  const form = reactive({
    hostName: findConnectedName() || connectionStore.networkHostName || (settings.defaultHostName as string),
    port: 8080,
    path: '',
    timeoutSeconds: 120,
    ssl: 'insecure' as UpdateImageOptions['ssl'],
  })
  const image = shallowRef<File>()
  const state = reactive({
    status: '',
    outcome: undefined as 'success' | 'failure' | undefined,
    progress: 0,
    progressLabel: '',
    isBusy: false,
    isAwaitingReboot: false,
  })
  const isFormComplete = computed(() => form.hostName !== '' && form.port > 0 && form.timeoutSeconds > 0)
  let isShown = true
  onScopeDispose(() => (isShown = false))

  /** The name from the discovery list, unless the link was made to another address than that row's. */
  function findConnectedName(): string | undefined {
    const { hostName, hostNameAddress, networkHostName } = connectionStore
    return (hostNameAddress ?? networkHostName) === networkHostName ? hostName : undefined
  }

  function show(status: string, outcome?: typeof state.outcome): void {
    Object.assign(state, { status, outcome })
  }

  function showProgress(percent: number, progressLabel = `${percent}%`): void {
    Object.assign(state, { progress: percent / 100, progressLabel })
  }

  function chooseImage(file: File | undefined): void {
    image.value = file
    show(file ? '' : 'No file selected')
  }

  async function update(): Promise<void> {
    const swuFile = image.value
    if (!swuFile) return show('Please select a file to upload.')
    const isConnectedOne = [findConnectedName(), connectionStore.networkHostName].includes(form.hostName)
    const isAgreed = await confirmDialog(
      t('orvexFirmware.confirm'),
      t(`orvexFirmware.${isConnectedOne ? 'downloadedAllRecordedDataFiles' : 'upgradingDifferentInstrument'}`),
      t('orvexFirmware.yes'),
      t('orvexFirmware.no'),
      { isDestructive: true, isOkSafe: true },
    )
    if (!isAgreed || !isShown || appStore.isUpdatingFw) return

    beginUpgrade()
    state.isBusy = true
    try {
      if (!(await install(swuFile))) return await fail(`Update failed.${await adviseOnName()}`)
      await (isConnectedOne ? finishAfterReboot() : succeed())
    } catch (failure) {
      await fail(`Update error: ${failure}`)
    }
  }

  async function install(swuFile: File): Promise<boolean> {
    show(starting)
    showProgress(0)
    const client = new UpdateImageClient({ swuFile, ...form })
    const isInstalled = await client.update(form.timeoutSeconds * 1000, (text, percent) => {
      if (percent === undefined) return
      show(text.startsWith('Uploading') ? 'Uploading image...' : 'Installing update...')
      showProgress(percent, text)
    })
    showProgress(0)
    return isInstalled
  }

  /** The browser does not tell why a request failed. A UDP socket looks the name up too, and sends nothing. */
  async function adviseOnName(): Promise<string> {
    const { hostName, port } = form
    // A name that led to the instrument at first may be gone with it.
    if (state.status !== starting) return ''
    const lookUp = createSocketTransport('udp').connect(hostName, port)
    const failure = await lookUp.then(link => link.disconnect(), String)
    return /ENOTFOUND|EAI_AGAIN/.test(failure ?? '') ? ` ${advise('unknownName', { host: hostName })}` : ''
  }

  async function finishAfterReboot(): Promise<void> {
    const upgraded = instrumentStore.instrument
    if (!upgraded) throw new Error('Not connected to instrument')
    // The device's, not the store's: that would be the user's own disconnect, after which nobody reconnects.
    if (!connectionStore.isReconnecting) await connectionStore.device.disconnect()
    show('Rebooting. Please wait...')
    state.isAwaitingReboot = true
    const instrument = await waitForReboot(upgraded).finally(() => (state.isAwaitingReboot = false))
    if (!instrument) return fail(notFoundAgain)
    console.log('Reconnected with instrument available!')

    try {
      await format(instrument)
    } catch (failure) {
      console.error('Format recorder failed:', failure)
      return fail(`Format recorder failed: ${failure}`)
    }
    try {
      show('Setting factory defaults...')
      await instrument.setDefault()
      await instrument.saveSettings()
      await sleep(afterSavingMs)
      // What was read at the reconnect are the settings from before the defaults.
      await instrumentStore.updateInstrument()
    } catch (failure) {
      console.error('Failed to finish firmware update:', failure)
      return fail(`Failed to finish firmware update: ${failure}`)
    }
    await succeed()
  }

  async function format(instrument: OrvexInstrument): Promise<void> {
    show('Formatting the recorder...')
    let percent = 0
    const advance = () => {
      showProgress(percent, `Formatting recorder... ${percent}%`)
      percent = Math.min(percent + 1, 100)
    }
    advance()
    const timer = setInterval(advance, usualFormatMs / 100)
    await instrument.formatRecorder({ timeout: formatLimitMs, skipBreak: true }).finally(() => clearInterval(timer))
    state.isBusy = false
    showProgress(100)
  }

  async function succeed(): Promise<void> {
    state.isBusy = false
    showProgress(100)
    show('Update successful!', 'success')
    // Another host name may stand for the connected instrument, whose reboot then takes the page away.
    reportSuccess(state.status, LogMap.GENERIC_LOG)
    await endUpgrade()
  }

  async function fail(status: string): Promise<void> {
    await endFailedUpgrade(status)
    state.isBusy = false
    show(status, 'failure')
  }

  return { form, image, state, isFormComplete, chooseImage, update }
}
