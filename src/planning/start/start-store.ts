import { defineStore } from 'pinia'
import { ref } from 'vue'
import { useRunningWork } from '@/instruments/running-work/running-work'
import type { WorkName } from '@/instruments/running-work/work-texts'

/** What of a start, a test, a save or a reset is under way. Not the page's own: each goes on when the user leaves and comes back. */
export const useStartStore = defineStore('deploymentStart', () => {
  /** From the click to the end, questions included. */
  const isRunning = ref(false)
  /** Light, save and start command. */
  const deploying = ref(false)
  const testing = ref(false)
  const resetting = ref(false)

  /** Does nothing while another run is under way. No other page sends anything meanwhile. */
  async function runAlone(name: WorkName, task: () => Promise<unknown>): Promise<void> {
    if (isRunning.value) return
    isRunning.value = true
    try {
      await useRunningWork().run({ name, needs: 'instrument', page: 'planning' }, task)
    } finally {
      isRunning.value = deploying.value = testing.value = resetting.value = false
    }
  }

  return { isRunning, deploying, testing, resetting, runAlone }
})
