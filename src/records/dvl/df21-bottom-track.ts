/*
 * Describes a record of 212 bytes: a common head of 36 bytes, then 44 floats in eleven rows of
 * four. Six rows hold a value for each beam, from offset 36, and five hold one for each axis, from
 * 132. The status word has a validity bit for each velocity, distance and figure of merit in bits
 * 0 to 19, and the shared capacity and wake-up members sit above them. One class serves two ids,
 * so some texts tell the two apart.
 */
import { OrvexDataRecord, all, cached, flag, hidden, record, u16, u8, word } from '@/records/kit'
import { inRow, uncertainty } from '@/records/shared/track'
import { capacityAndWakeUp, error, serialNumberAndClock, statusOffset, surroundings } from './common-head'

/**
 * Four labels at 4 bytes each make a row of 16 bytes, which is the step between the offsets below:
 * 36, 52, 68 and so on. Adding or removing a label means moving the rows behind it.
 */
const beams = ['Beam1', 'Beam2', 'Beam3', 'Beam4'] as const
/**
 * These rows reuse prefixes of the beam rows, such as velocity and dt1. The names stay distinct
 * because the label is part of them: velocityBeam1 and velocityX.
 */
const axes = ['X', 'Y', 'Z1', 'Z2'] as const

/**
 * Shared by the timeVel rows of beams and axes.
 */
const duration = 'Duration of velocity estimate for each beam.'
/**
 * For example, 0.002 s at a speed of sound of 1500 m/s gives 0.002 * 750 = 1.5 m. Only the beam
 * row carries this text.
 */
const cellSizeHint = 'To calculate cell size, multiply by half the speed of sound (e.g. 750 m/s). Velocity estimates are always referenced to the middle of this cell.'
/**
 * Used for dt1 and dt2 of the axes; the beam rows go without it.
 */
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
    ...inRow('velocity', beams, 36, n => all([`Velocity beam ${n}`, 'invalid estimates set to -32.768'], { unit: 'm/s' })),
    ...inRow('distance', beams, 52, n =>
      all([`Distance beam ${n}`, 'For DF21: Vertical Distance', 'For DF22: Distance along beam to start of water track cell', 'invalid estimates set to 0.0'], { unit: 'm' }),
    ),
    ...inRow('fom', beams, 68, n => all([`${uncertainty} for beam ${n}.`, 'invalid estimates set to 10.0'], { unit: 'm/s' })),
    ...inRow('dt1', beams, 84, n => all([`DT1 beam ${n}`], { unit: 's' })),
    ...inRow('dt2', beams, 100, n => all([`DT2 beam ${n}`], { unit: 's' })),
    ...inRow('timeVel', beams, 116, n => all([`Time Velocity Estimate beam ${n}`, duration, 'For DF22 only:', cellSizeHint], { unit: 's' })),
    ...inRow('velocity', axes, 132, axis => all([`Velocity ${axis}`, 'Invalid estimates set to -32.768'], { unit: 'm/s' })),
    ...inRow('fom', axes, 148, axis => all([`${uncertainty} in ${axis} dimension.`, 'Invalid estimates set to 10.0'], { unit: 'm/s' })),
    ...inRow('dt1', axes, 164, axis => all([`DT1 ${axis}`, timing], { unit: 's' })),
    ...inRow('dt2', axes, 180, axis => all([`DT2 ${axis}`, timing], { unit: 's' })),
    ...inRow('timeVel', axes, 196, axis => all([`Time Velocity Estimate beam ${axis}`, duration], { unit: 's' })),
  },
  { className: 'DF21BottomTrack', idLabels: { 27: 'Bottom Track', 29: 'Water Track' } },
) {}
