import { f32, type Doc, type Field, type View } from '@/records/kit'

/** Floats in a row, one for each beam or axis; `describe` gets the beam's number or the axis's name. */
export function inRow<N extends string, P extends string>(name: N, places: readonly P[], offset: number, describe: (place: string) => Doc) {
  const fields = places.map((place, i) => [name + place, f32(offset + 4 * i, describe(place.replace('Beam', '')))])
  return Object.fromEntries(fields) as Record<`${N}${P}`, Field<number, View>>
}

export const uncertainty = 'Estimated velocity uncertainty reported as one standard deviation (Figure of merit - FOM)'
