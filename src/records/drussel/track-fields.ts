import { all, basic, cached, f32, flag, flags, type Describe, type Field, type View } from '@/records/kit'
import { emptyGroup, serialNumber, waterFields } from './common-data'

const beams = ['Beam1', 'Beam2', 'Beam3'] as const
const axes = ['X', 'Y', 'Z'] as const

/** Three floats in a row, one for each beam or axis; `lines` describes one of them by its number or letter. */
function three<N extends string, S extends string>(name: N, places: readonly S[], offset: number, unit: string, describe: Describe, lines: (place: string) => string | string[]) {
  const fields = places.map((place, i) => [name + place, f32(offset + 4 * i, describe(lines(place.replace('Beam', '')), { unit }))])
  return Object.fromEntries(fields) as Record<`${N}${S}`, Field<number, View>>
}

const uncertainty = 'Estimated velocity uncertainty reported as one standard deviation (Figure of merit - FOM)'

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
  ...three('velocity', beams, 36, 'm/s', basic, n => [`Velocity beam ${n}`, 'invalid estimates set to -32.768']),
  ...three('distance', beams, 48, 'm', basic, n => [`Vertical distance to bottom along beam ${n}`, 'invalid estimates set to 0.0']),
  ...three('fom', beams, 60, 'm/s', all, n => [`${uncertainty} for beam ${n}${n === '1' ? '.' : ''}`, 'invalid estimates set to 10.0']),
  ...three('dt', beams, 72, 's', all, () => beamTime),
  ...three('timeVel', beams, 84, 's', all, n => `Processed pulse length for velocity estimate for beam ${n}.`),
  ...three('velocity', axes, 96, 'm/s', basic, axis => [`Velocity ${axis}`, 'Invalid estimates set to -32.768']),
  ...three('fom', axes, 108, 'm/s', all, axis => [`${uncertainty} in ${axis} dimension.`, 'Invalid estimates set to 10.0']),
  dtXYZ: f32(120, all("Time from trigger to the center of Beam 1's bottom echo.", { unit: 's' })),
})
