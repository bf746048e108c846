type FrameWork = (now: number) => void

/** What is left when this is used up comes first in the next frame: many charts never keep the pointer waiting. */
const budgetMs = 8

const waiting = new Set<FrameWork>()
let frame: number | undefined

/** Runs the work once, in the one animation frame that all charts share. */
export function requestFrame(work: FrameWork): void {
  waiting.add(work)
  frame ??= requestAnimationFrame(runFrame)
}

export function cancelFrame(work: FrameWork): void {
  waiting.delete(work)
  if (waiting.size > 0 || frame === undefined) return
  cancelAnimationFrame(frame)
  frame = undefined
}

function runFrame() {
  frame = undefined
  const now = Date.now()
  const deadline = performance.now() + budgetMs
  try {
    for (const work of [...waiting]) {
      if (waiting.delete(work)) work(now)
      if (performance.now() > deadline) break
    }
  } finally {
    if (waiting.size > 0) frame ??= requestAnimationFrame(runFrame)
  }
}
