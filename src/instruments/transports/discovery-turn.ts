/** Completes when the port of the discovery is free. */
let freed: Promise<unknown> = Promise.resolve()

/** Runs the discoveries of all pages and stores one after the other: their port serves one at a time. */
export function takeDiscoveryTurn<Result>(discover: () => Promise<Result>): Promise<Result> {
  const done = freed.then(discover)
  freed = done.catch(() => undefined)
  return done
}
