export function sleep(ms: number): Promise<void> {
  return new Promise(resolve => setTimeout(resolve, ms))
}

/** Ends early, without a failure, when the signal fires. */
export function sleepUnlessAborted(ms: number, signal: AbortSignal): Promise<void> {
  return new Promise(resolve => {
    if (signal.aborted) return resolve()
    const end = () => {
      clearTimeout(timer)
      signal.removeEventListener('abort', end)
      resolve()
    }
    const timer = setTimeout(end, ms)
    signal.addEventListener('abort', end)
  })
}

/**
 * The operation's result, or a plain error with the failure as text ("Error: Timed out in 500 ms.").
 * The operation itself goes on after the limit; its late result is dropped.
 */
export async function withTimeout<T>(
  ms: number,
  operation: Promise<T>,
  timeoutMessage = `Timed out in ${ms} ms.`,
): Promise<T> {
  let timer: ReturnType<typeof setTimeout> | undefined
  const expiry = new Promise<never>((_, reject) => {
    timer = setTimeout(() => reject(new Error(timeoutMessage)), ms)
  })
  try {
    return await Promise.race([operation, expiry])
  } catch (failure) {
    throw new Error(String(failure))
  } finally {
    clearTimeout(timer)
  }
}

/** Runs what it is given one after the other. A failure goes to whoever gave the work, and the next begins all the same. */
export function createQueue() {
  let last: Promise<unknown> = Promise.resolve()
  return <Result>(work: () => Result | Promise<Result>): Promise<Result> => {
    const done = last.then(work)
    last = done.catch(() => undefined)
    return done
  }
}
