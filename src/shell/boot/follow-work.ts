import { useRunningWork } from '@/instruments/running-work/running-work'
import type { BootStep } from './boot-context'

/** What the running work has to know of the window and its pages. */
export const followWork: BootStep = ({ router }) => {
  const runningWork = useRunningWork()
  // The system's own close button passes ours by. All that a page can do about it is to have the browser ask.
  window.addEventListener('beforeunload', event => {
    if (runningWork.all.length > 0) event.preventDefault()
  })
  router.afterEach((to, from, failure) => {
    if (!failure && to.name !== from.name) runningWork.notePageLeft()
  })
}
