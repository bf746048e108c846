import { defineStore } from 'pinia'
import { ref } from 'vue'

/** What of a start, a test or a reset is under way. Not the page's own: each goes on when the user leaves and comes back. */
export const useStartStore = defineStore('deploymentStart', () => {
  /** From the click to the end, questions included. */
  const isRunning = ref(false)
  /** Light, save and start command. */
  const deploying = ref(false)
  const testing = ref(false)
  const resetting = ref(false)

  /** Does nothing while another run is under way. */
  async function runAlone(work: () => Promise<void>): Promise<void> {
    if (isRunning.value) return
    isRunning.value = true
    try {
      await work()
    } finally {
      isRunning.value = deploying.value = testing.value = resetting.value = false
    }
  }

  return { isRunning, deploying, testing, resetting, runAlone }
})
