import { createQueue } from '@/base/timing'

/** Runs the discoveries of all pages and stores one after the other: their port serves one at a time. */
export const takeDiscoveryTurn = createQueue()
