import { OrvexDataRecord, all, cached, f32, flag, hidden, record, u16, u8, word, type Field, type View } from '@/records/kit'
import { capacityAndWakeUp, error, serialNumberAndClock, statusOffset, surroundings } from './common-head'

const beams = ['Beam1', 'Beam2', 'Beam3', 'Beam4'] as const
const axes = ['X', 'Y', 'Z1', 'Z2'] as const

/** Four floats in a row, one for each beam or axis; `lines` describes one of them by its number or name. */
function four<N extends string, S extends string>(name: N, places: readonly S[], offset: number, unit: string, lines: (place: string) => string[]) {
  const fields = places.map((place, i) => [name + place, f32(offset + 4 * i, all(lines(place.replace('Beam', '')), { unit }))])
  return Object.fromEntries(fields) as Record<`${N}${S}`, Field<number, View>>
}

const uncertainty = 'Estimated velocity uncertainty reported as one standard deviation (Figure of merit - FOM)'
const duration = 'Duration of velocity estimate for each beam.'
const cellSizeHint = 'To calculate cell size, multiply by half the speed of sound (e.g. 750 m/s). Velocity estimates are always referenced to the middle of this cell.'
const timing = 'See Timing Information section for more details'

/**
 * Speed over ground or through water. An estimate that failed has a fixed value (velocity -32.768, distance 0, figure
 * of merit 10), which stays as it is: the status tells which values are valid.
 */
export class DF21BottomTrack extends record(
  OrvexDataRecord,
  {
    version: u8(0, all('Version number of the Data Record Definition. Should be 3')),
    offsetOfData: u8(1, hidden('Number of bytes from start of the record to start of the actual data.', { unit: 'bytes' })),
    ...serialNumberAndClock,
    numBeams: u16(14, all('Number of beams')),
    error,
    status: cached(
      word(statusOffset, 4, {
        beam1VelocityValid: flag(0, all('Beam 1 Velocity Valid')),
        beam2VelocityValid: flag(1, all('Beam 2 Velocity Valid')),
        beam3VelocityValid: flag(2, all('Beam 3 Velocity Valid')),
        beam4VelocityValid: flag(3, all('Beam 4 Velocity Valid')),
        beam1DistanceValid: flag(4, all('Beam 1 Distance Valid')),
        beam2DistanceValid: flag(5, all('Beam 2 Distance Valid')),
        beam3DistanceValid: flag(6, all('Beam 3 Distance Valid')),
        beam4DistanceValid: flag(7, all('Beam 4 Distance Valid')),
        beam1FomValid: flag(8, all('Beam 1 Figure of Merit Valid')),
        beam2FomValid: flag(9, all('Beam 2 Figure of Merit Valid')),
        beam3FomValid: flag(10, all('Beam 3 Figure of Merit Valid')),
        beam4FomValid: flag(11, all('Beam 4 Figure of Merit Valid')),
        xVelocityValid: flag(12, all('X Velocity Valid')),
        yVelocityValid: flag(13, all('Y Velocity Valid')),
        z1VelocityValid: flag(14, all('Z1 Velocity Valid')),
        z2VelocityValid: flag(15, all('Z2 Velocity Valid')),
        xFomValid: flag(16, all('X Figure of Merit Valid')),
        yFomValid: flag(17, all('Y Figure of Merit Valid')),
        z1FomValid: flag(18, all('Z1 Figure of Merit Valid')),
        z2FomValid: flag(19, all('Z2 Figure of Merit Valid')),
        ...capacityAndWakeUp,
      }),
    ),
    ...surroundings(all),
    ...four('velocity', beams, 36, 'm/s', n => [`Velocity beam ${n}`, 'invalid estimates set to -32.768']),
    ...four('distance', beams, 52, 'm', n => [`Distance beam ${n}`, 'For DF21: Vertical Distance', 'For DF22: Distance along beam to start of water track cell', 'invalid estimates set to 0.0']),
    ...four('fom', beams, 68, 'm/s', n => [`${uncertainty} for beam ${n}.`, 'invalid estimates set to 10.0']),
    ...four('dt1', beams, 84, 's', n => [`DT1 beam ${n}`]),
    ...four('dt2', beams, 100, 's', n => [`DT2 beam ${n}`]),
    ...four('timeVel', beams, 116, 's', n => [`Time Velocity Estimate beam ${n}`, duration, 'For DF22 only:', cellSizeHint]),
    ...four('velocity', axes, 132, 'm/s', axis => [`Velocity ${axis}`, 'Invalid estimates set to -32.768']),
    ...four('fom', axes, 148, 'm/s', axis => [`${uncertainty} in ${axis} dimension.`, 'Invalid estimates set to 10.0']),
    ...four('dt1', axes, 164, 's', axis => [`DT1 ${axis}`, timing]),
    ...four('dt2', axes, 180, 's', axis => [`DT2 ${axis}`, timing]),
    ...four('timeVel', axes, 196, 's', axis => [`Time Velocity Estimate beam ${axis}`, duration]),
  },
  { className: 'DF21BottomTrack', idLabels: { 27: 'Bottom Track', 29: 'Water Track' } },
) {}
