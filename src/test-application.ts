import { IDBFactory } from 'fake-indexeddb'
import { createPinia, disposePinia } from 'pinia'
import { createPersistedState } from 'pinia-plugin-persistedstate'
import { Dialog, Lang, type QDialogOptions } from 'quasar'
import english from 'quasar/lang/en-US'
import { expect, onTestFinished, vi } from 'vitest'
import { createApp } from 'vue'
import { createMemoryHistory, createRouter } from 'vue-router'
import { sleep } from '@/base/timing'
import { pass } from '@/engine/firmware/test-instrument'
import { createAppI18n } from '@/i18n/create-i18n'
import { collectNotifications } from '@/instruments/logging/test-notifications'
import { useModeSteps } from '@/instruments/pages/connected/mode-steps'
import { useConnectionStore } from '@/instruments/stores/connection-store'
import { installTestHost } from '@/instruments/stores/connection/test-host'
import { useInstrumentStore } from '@/instruments/stores/instrument-store'
import { address, simulate } from '@/maintenance/test-bench'
import { reportLostLinks } from '@/shell/boot/lost-link'
import { mendUnfinishedWork } from '@/shell/boot/unfinished-work'
import { unwrapNmea } from '../simulator/peer/replies'

export type TestApplication = Awaited<ReturnType<typeof openApplication>>

export const settle = <T>(work: Promise<T>) => pass(work, 500)

/**
 * For tests that span features: the application without its pages, under fake time, with a user, a disk and a simulated
 * instrument, which has been given these commands before.
 */
export async function openApplication(family: string, commands: string[], link: 'serial' | 'network' = 'serial') {
  vi.useFakeTimers()
  for (const name of ['debug', 'log', 'warn', 'error'] as const) vi.spyOn(console, name).mockReturnValue()
  localStorage.clear()
  vi.stubGlobal('indexedDB', new IDBFactory())
  const simulated = simulate(family)
  for (const command of commands) expect(simulated.answer(command, false)).toContain('OK')
  const host = installTestHost(simulated)
  const user = installUser(collectNotifications())
  const files = installDisk()
  let run = launch()
  async function close() {
    if (!vi.isFakeTimers()) return
    await settle(useConnectionStore().disconnect())
    run.end()
    vi.useRealTimers().restoreAllMocks().unstubAllGlobals()
  }
  onTestFinished(close)

  /** An instrument that is found measuring is stopped. */
  async function connect() {
    const connection = useConnectionStore()
    await settle(connection.getPortList())
    connection.serialPortInfo = { ...connection.portList[0] }
    connection.networkHostName = address
    await settle(connection.connect(link, family, () => ''))
    if (!/Measurement|Confirmation/.test(useInstrumentStore().eState)) return
    await settle(run.setUp(() => useModeSteps({ dialogRef: { value: false }, onDialogOK() {} })).stopDeployment())
  }
  await connect()
  host.received.length = user.told.length = 0

  return {
    simulated,
    host,
    user,
    files,
    connect,
    close,
    setUp: <T>(use: () => T) => run.setUp(use),
    /** Only what the stores have put onto the disk is left. */
    restart() {
      run.end()
      run = launch()
    },
    listCommands: (from = 0) => host.received.slice(from).map(line => unwrapNmea(line) ?? line),
  }
}

function launch() {
  const pinia = createPinia().use(createPersistedState())
  const routes = ['connection', 'testInstrument'].map(name => ({ name, path: `/${name}`, component: {} }))
  const router = createRouter({ history: createMemoryHistory(), routes })
  const i18n = createAppI18n('en')
  const pages: { unmount(): void }[] = []

  /** Runs what belongs into a component's set-up. */
  function setUp<T>(use: () => T): T {
    let result: T
    const page = createApp({ setup: () => ((result = use()), () => undefined) })
    page.use(pinia).use(router).use(i18n).mount(document.createElement('div'))
    pages.push(page)
    return result!
  }
  for (const step of [reportLostLinks, mendUnfinishedWork]) setUp(step)

  function end() {
    for (const page of pages) page.unmount()
    disposePinia(pinia)
  }
  return { setUp, end }
}

function installUser(told: string[]) {
  const user = {
    /** Notifications, and dialogs with one button. */
    told,
    /** Titles of the questions about running work. */
    asked: [] as string[],
    /** Undefined leaves the question open. */
    goesOn: true as boolean | undefined,
    waits: true,
  }

  /** Undefined leaves the dialog open. */
  function pressesOk({ title = '', message = '', ok, cancel, progress, component }: QDialogOptions) {
    if (progress) return user.waits ? undefined : false
    if (/^(End it now|Continue anyway)$/.test(String(labelOf(ok)))) return (user.asked.push(title), user.goesOn)
    // Before a start, Yes means "I will see to that first".
    if (cancel || component) return labelOf(cancel) !== 'No'
    return void told.push(message)
  }

  function create(options: QDialogOptions) {
    const isOk = pressesOk(options)
    const when = (isDue: boolean) => (listener: () => void) => (isDue && setTimeout(listener, 100), dialog)
    const dialog: Record<string, unknown> = {
      onOk: when(isOk === true),
      onCancel: when(isOk === false),
      onDismiss: (listener: () => void) => ((dialog.hide = listener), when(isOk !== undefined)(listener)),
      hide() {},
    }
    return dialog
  }
  Object.assign(Dialog, { create })
  Object.assign(Lang, { props: english })
  return user
}

const labelOf = (button: unknown) => (button as { label?: string } | undefined)?.label

/** A slow one. Gives what has become of each file that was opened. */
function installDisk() {
  const files: ('open' | 'whole' | 'part' | 'dropped')[] = []
  const withPartName = new Set<number>()
  const open = async () => files.push('open') - 1
  Object.assign(window, {
    fileDialogBridge: {
      showSaveDialog: async ({ defaultPath }: { defaultPath: string }) => ({ filePath: `/data/${defaultPath}` }),
      showOpenDialog: async () => ({ filePaths: ['/data'] }),
    },
    fileWriterBridge: {
      exists: async () => false,
      openReplacement: open,
      openReplacementInDirectory: open,
      namePart: async (file: number) => void withPartName.add(file),
      write: () => sleep(1000),
      close: async (file: number) => void (files[file] = 'whole'),
      abort: async (file: number) => void (files[file] = withPartName.has(file) ? 'part' : 'dropped'),
    },
  })
  return files
}
