import { fetchShippedFile } from '@/base/shipped-files'

/** How one instrument's magnetometer drifts: a polynomial over the temperature in °C for each axis. */
export interface CompensationEntry {
  InstrumentSerialNumber: string
  Px: number[]
  Py: number[]
  Pz: number[]
}

export class MissingCompensationError extends Error {
  constructor(readonly serialNumber: number) {
    super('No compensation data found for this instrument')
  }
}

const shippedFile = 'updates/MagTempComp.json'

/** The entries of the given file or, without one, of the application's own. */
export async function loadCompensationList(file?: Blob): Promise<CompensationEntry[]> {
  const content = JSON.parse(await (file ?? (await fetchShippedFile(shippedFile))).text()) as {
    records?: unknown
  } | null
  if (!Array.isArray(content?.records)) throw new Error('The compensation file has no list of "records"')
  return content.records as CompensationEntry[]
}

export function findCompensation(list: readonly CompensationEntry[], serialNumber: number): CompensationEntry {
  const entry = list.find(({ InstrumentSerialNumber }) => String(InstrumentSerialNumber) === String(serialNumber))
  if (!entry) throw new MissingCompensationError(serialNumber)
  // Anything else would be stored as a heading of 0 and as velocities without a value.
  const isSound = [entry.Px, entry.Py, entry.Pz].every(axis => Array.isArray(axis) && axis.every(Number.isFinite))
  if (!isSound) throw new Error(`The compensation data of instrument ${serialNumber} is not three lists of numbers`)
  return entry
}
