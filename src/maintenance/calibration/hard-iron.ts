import { defineStore } from 'pinia'
import type { Instrument } from '@/instruments/objects/class-lookup'
import type { OrvexInstrument } from '@/instruments/objects/orvex-instrument'
import { readHardIron } from '@/instruments/objects/read-outs'
import { useInstrumentStore } from '@/instruments/stores/instrument-store'
import type { Offset } from './fit/points'

/** Whether commands reach this very instrument: `isConnected` is the link's, and true for its successor's too. */
export function isReachable(instrument: Instrument): instrument is OrvexInstrument {
  return instrument === useInstrumentStore().instrument && !instrument.isVirtual && instrument.isConnected.value
}

export async function readOffset(instrument: OrvexInstrument): Promise<Offset> {
  const { hardIronX = 0, hardIronY = 0, hardIronZ = 0 } = (await readHardIron(instrument)) ?? {}
  return [hardIronX, hardIronY, hardIronZ]
}

/** In force at once, but not saved. */
export async function sendOffset(instrument: OrvexInstrument, [hardIronX, hardIronY, hardIronZ]: Offset) {
  await instrument.configure({ user: { hardIronX, hardIronY, hardIronZ } }, false)
}

export const formatOffset = (offset: Offset) => `[${offset.map(value => value.toFixed(4)).join(', ')}]`

/**
 * A calibration zeroes the compass offsets while it runs. Until new ones are saved the old ones are owed to the
 * instrument: it would measure wrong headings without them, and the next SAVE,USER would make that permanent.
 */
export const useDisplacedOffsets = defineStore('displacedOffsets', () => {
  const debts = new Map<string, { instrument: OrvexInstrument; original: Offset; standIn: Offset }>()
  let restoring: Promise<void> | undefined
  const keyOf = ({ type, serialNumber }: Instrument) => `${type} ${serialNumber}`

  async function restore(instrument: OrvexInstrument) {
    const debt = debts.get(keyOf(instrument))
    if (!debt) return
    // Between two connections it may have been restarted, or calibrated elsewhere.
    const isStillOwed = debt.instrument === instrument || `${await readOffset(instrument)}` === `${debt.standIn}`
    if (isStillOwed) await sendOffset(instrument, debt.original)
    debts.delete(keyOf(instrument))
  }

  return {
    /** Sends `standIn`, and remembers what the instrument had before the first such change. */
    async displace(instrument: OrvexInstrument, before: Offset, standIn: Offset): Promise<void> {
      // First: a command whose reply is lost may have been carried out.
      debts.set(keyOf(instrument), { instrument, original: debts.get(keyOf(instrument))?.original ?? before, standIn })
      await sendOffset(instrument, standIn)
    },
    /** Writes back what is owed, if anything is. After a failure it stays owed. */
    putBack(instrument: OrvexInstrument): Promise<void> {
      return (restoring ??= restore(instrument).finally(() => (restoring = undefined)))
    },
    isOwed: (instrument: Instrument) => debts.has(keyOf(instrument)),
    /** The offsets in force are the wanted ones. */
    forget: (instrument: Instrument) => void debts.delete(keyOf(instrument)),
  }
})
