import { OrvexDataRecord, basic, f32, record } from '@/records/kit'

/** A depth and nothing else. Live streams only: in files its id belongs to the GNSS record. */
export class FastPressureDataDF41 extends record(
  OrvexDataRecord,
  { depth: f32(0, basic('Depth below the Surface.', { unit: 'm' })) },
  { className: 'FastPressureDataDF41', idLabels: { 65: 'DF41 FastPressureData' } },
) {}
