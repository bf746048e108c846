import { computed, ref, type Ref } from 'vue'
import { useRouter } from 'vue-router'
import { sleep } from '@/base/timing'
import { LogMap } from '@/instruments/logging/logger'
import { reportFailure } from '@/instruments/logging/report-failure'
import { useConnectionStore } from '@/instruments/stores/connection-store'
import { useInstrumentStore } from '@/instruments/stores/instrument-store'

type ModeDialog = 'ConfirmModeDialog' | 'BootLoaderModeDialog' | 'CommandModeDialog'

interface ModeFacts {
  /** A link is open. */
  isConnectedDevice: boolean
  confirmModeDetected: boolean
  /** The instrument's state by name. */
  eState: string
}

/** What to ask about an instrument that is not ready for commands; a later dialog opens above an earlier one. */
export function chooseModeDialogs({ isConnectedDevice, confirmModeDetected, eState }: ModeFacts): ModeDialog[] {
  // A virtual instrument may be chosen while a link for the command line is open.
  if (!isConnectedDevice || eState === 'VIRTUAL') return []
  const dialogs: ModeDialog[] = confirmModeDetected ? ['ConfirmModeDialog'] : []
  if (eState === 'Command') return dialogs
  return [...dialogs, eState === 'Bootloader' ? 'BootLoaderModeDialog' : 'CommandModeDialog']
}

const afterCommandMs = 500
const afterBreakMs = 1000
const noCommandMode = 'Failed to change to command mode'

interface OpenDialog {
  /** Holds nothing any more when the dialog has gone. */
  dialogRef: { readonly value: unknown }
  onDialogOK(): void
}

/** The ways out of a mode that the dialogs offer. Each closes its dialog when it succeeds, and tells the user if not. */
export function useModeSteps({ dialogRef, onDialogOK }: OpenDialog) {
  const connectionStore = useConnectionStore()
  const instrumentStore = useInstrumentStore()
  const router = useRouter()
  const isSending = ref(false)
  const isDisconnecting = ref(false)

  async function run(flag: Ref<boolean>, failureText: string, work: () => Promise<unknown>): Promise<void> {
    flag.value = true
    try {
      await work()
      // An earlier step, or the end of the link, may have closed it.
      if (dialogRef.value) onDialogOK()
    } catch (failure) {
      reportFailure(failure, LogMap.COMMAND_ERROR, failureText)
    } finally {
      flag.value = false
    }
  }

  return {
    isSending,
    isDisconnecting,
    isBusy: computed(() => isSending.value || isDisconnecting.value),

    /** Past the protocol: an instrument that waits for a confirmation answers nothing that could be awaited. */
    sendCommandMode: () =>
      run(isSending, noCommandMode, async () => {
        await connectionStore.device.writeText('MC\r\n')
        await sleep(afterCommandMs)
        connectionStore.confirmModeDetected = false
      }),

    /** Ends the measurement; the instrument then tells all that it could not tell while it measured. */
    async stopDeployment(): Promise<void> {
      const { instrument } = instrumentStore
      if (!instrument || instrument.isVirtual || instrument.type === 'drussel') return
      await run(isSending, noCommandMode, async () => {
        await instrument.break()
        await sleep(afterBreakMs)
        await instrument.setMode('Command')
        instrumentStore.refreshInstrument()
      })
    },

    disconnect: (failureText = 'Failed to disconnect') =>
      run(isDisconnecting, failureText, async () => {
        await connectionStore.disconnect()
        await router.push({ name: 'connection' })
      }),
  }
}
