import { OrvexDataRecord, all, basic, cached, f32, hidden, record, u16, u8, word } from '@/records/kit'
import { capacityAndWakeUp, error, serialNumberAndClock, statusOffset, surroundings } from './common-head'

/** The distance to the bottom, straight below. */
export class DF30AltimeterData extends record(
  OrvexDataRecord,
  {
    version: u8(0, all('Version number of this Data Record Definition. Should be 1.')),
    offsetOfData: u8(1, hidden('Number of bytes from start of record to start of non-common data fields.', { unit: 'bytes' })),
    ...serialNumberAndClock,
    numBeams: u16(14, basic('Number of beams', { name: 'nBeams' })),
    error,
    status: cached(word(statusOffset, 4, capacityAndWakeUp)),
    ...surroundings(basic),
    altimeterDistance: f32(36, basic('Distance to bottom', { unit: 'm' })),
    altimeterQuality: u16(40, all('Quality parameter')),
  },
  { className: 'DF30AltimeterData', idLabels: { 33: 'Altimeter' } },
) {}
