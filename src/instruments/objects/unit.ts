import type { Instrument } from './class-lookup'

/** Names the very unit, in every connection and every run. An instrument tells its serial number once it takes commands. */
export const unitOf = ({ type, id, serialNumber }: Pick<Instrument, 'type' | 'id' | 'serialNumber'>) =>
  `${type} ${id} ${serialNumber}`
