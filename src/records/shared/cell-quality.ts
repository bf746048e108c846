import { anyBit, flag, flags } from '@/records/kit'

/** Why a cell was flagged, two bytes per cell. */
export const cellQuality = flags(0, 2, {
  fish: flag(1),
  correlation: flag(2),
  pressure: flag(3),
  sidelobe: flag(5),
  percentageGood: flag(6),
  binMapping: flag(8),
  tilt: flag(9),
  overall: anyBit(),
})
