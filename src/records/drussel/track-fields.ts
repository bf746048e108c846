/*
 * Builds the field table of a track record, in which the caller chooses only the text of the dt
 * fields. From offset 36 on, rows of three 4-byte floats follow without a gap, at 36, 48, 60, 72,
 * 84, 96 and 108, and dtXYZ at 120 ends the table at 124. Beam rows and axis rows share the
 * prefixes velocity and fom; the appended label keeps their keys apart.
 */
import { all, basic, cached, f32, flag, flags } from '@/records/kit'
import { inRow, uncertainty } from '@/records/shared/track'
import { emptyGroup, serialNumber, waterFields } from './common-data'

/**
 * A label becomes the end of a field name, as in velocityBeam1, and the text callback gets '1' for
 * it. The row offsets are fixed numbers, so a fourth label would run into the row that follows.
 */
const beams = ['Beam1', 'Beam2', 'Beam3'] as const
/**
 * The order is that of the bytes: X velocity at 96, Y at 100, Z at 104.
 */
const axes = ['X', 'Y', 'Z'] as const

/**
 * Speed over ground or through water. An estimate that failed has a fixed value (velocity -32.768, distance 0, figure
 * of merit 10), which stays as it is: the status tells which values are valid.
 */
export const trackFields = (beamTime: string) => ({
  status: cached(
    flags(12, 4, {
      beam1VelocityValid: flag(0, all('Beam 1 velocity valid')),
      beam2VelocityValid: flag(1, all('Beam 2 velocity valid')),
      beam3VelocityValid: flag(2, all('Beam 3 velocity valid')),
      beam1DistanceValid: flag(3, all('Beam 1 distance valid')),
      beam2DistanceValid: flag(4, all('Beam 2 distance valid')),
      beam3DistanceValid: flag(5, all('Beam 3 distance valid')),
      beam1FomValid: flag(6, all('Beam 1 figure of merit (FOM) valid')),
      beam2FomValid: flag(7, all('Beam 2 figure of merit (FOM) valid')),
      beam3FomValid: flag(8, all('Beam 3 figure of merit (FOM) valid')),
      xVelocityValid: flag(9, all('X velocity valid')),
      yVelocityValid: flag(10, all('Y velocity valid')),
      zVelocityValid: flag(11, all('Z velocity valid')),
      xFomValid: flag(12, all('X figure of merit (FOM) valid')),
      yFomValid: flag(13, all('Y figure of merit (FOM) valid')),
      zFomValid: flag(14, all('Z figure of merit (FOM) valid')),
      pressureValid: flag(16, all('Pressure valid')),
      temperatureValid: flag(17, all('Temperature valid')),
    }),
  ),
  serialNumber,
  error: emptyGroup,
  ...waterFields(basic, basic),
  ...inRow('velocity', beams, 36, n => basic([`Velocity beam ${n}`, 'invalid estimates set to -32.768'], { unit: 'm/s' })),
  ...inRow('distance', beams, 48, n => basic([`Vertical distance to bottom along beam ${n}`, 'invalid estimates set to 0.0'], { unit: 'm' })),
  ...inRow('fom', beams, 60, n => all([`${uncertainty} for beam ${n}${n === '1' ? '.' : ''}`, 'invalid estimates set to 10.0'], { unit: 'm/s' })),
  ...inRow('dt', beams, 72, () => all(beamTime, { unit: 's' })),
  ...inRow('timeVel', beams, 84, n => all(`Processed pulse length for velocity estimate for beam ${n}.`, { unit: 's' })),
  ...inRow('velocity', axes, 96, axis => basic([`Velocity ${axis}`, 'Invalid estimates set to -32.768'], { unit: 'm/s' })),
  ...inRow('fom', axes, 108, axis => all([`${uncertainty} in ${axis} dimension.`, 'Invalid estimates set to 10.0'], { unit: 'm/s' })),
  dtXYZ: f32(120, all("Time from trigger to the center of Beam 1's bottom echo.", { unit: 's' })),
})
