import { defineStore } from 'pinia'
import type {} from 'pinia-plugin-persistedstate'
import { computed, ref, watch } from 'vue'
import { maskPasswords } from '@/engine/masking'
import { useRunningWork } from '@/instruments/running-work/running-work'
import { useAppStore } from '@/instruments/stores/app-store'
import { useConnectionStore } from '@/instruments/stores/connection-store'
import { useInstrumentStore } from '@/instruments/stores/instrument-store'

const historyLimit = 100

/** The input line with its history, and what the lines sent so far may have done to the instrument. */
export const useCommandLineToolStore = defineStore(
  'commandLineTool',
  () => {
    const appStore = useAppStore()
    const connectionStore = useConnectionStore()
    const instrumentStore = useInstrumentStore()
    const runningWork = useRunningWork()

    const command = ref('')
    /** Oldest first. */
    const commandHistory = ref<string[]>([])
    const useNMEA = ref(true)
    /** The instrument's settings may no longer be those that the application has read. */
    const instrumentNeedsUpdating = ref(false)
    /** Its identity may have changed. */
    const instrumentNeedsReconnect = ref(false)
    /** A typed line is being executed. */
    const working = ref(false)
    /** Counted from the end, so that it needn't know when the history is restored: 0 is past the newest entry. */
    let stepsBack = 0

    function recall(steps: number): void {
      const { length } = commandHistory.value
      stepsBack = Math.max(0, Math.min(steps, length))
      command.value = commandHistory.value[length - stepsBack] ?? ''
    }

    watch(
      () => connectionStore.isConnectedDevice,
      isConnected => {
        if (isConnected) working.value = false
      },
    )

    return {
      command,
      commandHistory,
      useNMEA,
      instrumentNeedsUpdating,
      instrumentNeedsReconnect,
      working,

      isRunningScript: computed(() => runningWork.holder?.name === 'script'),
      /** Not while the instrument streams or other work has it, nor while a connect is still finding out what it is. */
      isEnabled: computed(() => {
        if (!connectionStore.isConnectedDevice || appStore.isUpdatingFw || runningWork.holder) return false
        if (connectionStore.isConnectedWithoutInstrument) return true
        return instrumentStore.instrument !== undefined && !instrumentStore.isStreaming
      }),

      addCommandToHistory(): void {
        if (!command.value) return
        commandHistory.value = [...commandHistory.value, command.value].slice(-historyLimit)
        stepsBack = 0
      },
      getPreviousCommand: () => recall(stepsBack + 1),
      getNextCommand: () => recall(stepsBack - 1),
    }
  },
  {
    persist: {
      key: 'quorvaneCommandLineToolStore',
      pick: ['commandHistory', 'useNMEA'],
      serializer: {
        // A line with a password can be recalled until the application ends, and is never stored.
        serialize: ({ commandHistory, useNMEA }) =>
          JSON.stringify({
            commandHistory: commandHistory.filter((line: string) => maskPasswords(line) === line),
            useNMEA,
          }),
        deserialize: JSON.parse,
      },
    },
  },
)
