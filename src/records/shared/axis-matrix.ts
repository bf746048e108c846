import { matrix, type Doc } from '@/records/kit'

/** Nine floats that turn or scale a vector, row after row: a row for each axis that comes out, a column for each that goes in. */
export const axisMatrix = (offset: number, doc: Doc) => matrix('f32', 3, 3, { ...doc, storage: () => ({ dimensions: ['time', 'output', 'input'], attributes: { beamLabels: undefined } }) }, { offset })
