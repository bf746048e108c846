import { basic, f32, record } from '@/records/kit'
import { DrusselCommonData, inVariablePart, pressureLines } from './common-data'

/** One value of the pressure sensor's fast output. */
export class FastPressureData extends record(
  DrusselCommonData,
  { pressure: inVariablePart(f32(0, basic(pressureLines, { unit: 'bar' }))) },
  { className: 'FastPressureData', idLabels: { 150: 'FastPressure' } },
) {}
