/*
 * Finds the coordinate system of a record's velocities and the names for the rows of a matrix. The
 * record's own text becomes a `PreferredCoordinateSystem` to compare with the target, and a
 * `CoordinateSystem` for the transformer. Transformed rows are named by the target's axes,
 * untouched ones by the record's labels or by beam.
 */
import { CoordinateSystem } from '@/base/velocity-transforms'
import { PreferredCoordinateSystem } from '@/data/workers/conversion-config'
import { beamLabels, exportedValueReader, type DataRecord } from '@/records/kit'

const transformableIds = [200, 38, 21, 22]

export const supportsCoordinateTransform = (id: number): boolean => transformableIds.includes(id)

const systemReaders = ['beamsCoordsCells', 'configuration', 'status'].map(group =>
  exportedValueReader(`${group}.coordinateSystem`),
)

/** The system of a record's velocities, in the record's own words. */
export function recordCoordinateSystem(record: DataRecord): string {
  // The order decides: a string under `beamsCoordsCells` hides one under `configuration` or
  // `status`.
  for (const read of systemReaders) {
    const system = read(record)
    if (typeof system === 'string') return system
  }
  return 'UNKNOWN'
}

const systemsOfRecords = new Map([
  ['ENU', PreferredCoordinateSystem.ENU],
  ['XYZ', PreferredCoordinateSystem.XYZ],
  ['BEAM', PreferredCoordinateSystem.BEAM],
  ['SDU', PreferredCoordinateSystem.SDU],
  ['VEHICLE', PreferredCoordinateSystem.VEHICLE],
])

/**
 * Case doesn't count: `enu` gives ENU. Unlisted text gives UNKNOWN, which `transformVelocities`
 * refuses.
 */
export function toPreferredCoordinateSystem(text: string): PreferredCoordinateSystem {
  return systemsOfRecords.get(text.toUpperCase()) ?? PreferredCoordinateSystem.UNKNOWN
}

/**
 * Stricter than the lookup above: lower case throws, and so does `VEHICLE`.
 */
export function coordinateSystemFromText(text: string): CoordinateSystem {
  if (text === 'ENU' || text === 'XYZ' || text === 'BEAM' || text === 'SDU') return CoordinateSystem[text]
  throw new Error('No coordinate system found')
}

const axisLabels: Partial<Record<PreferredCoordinateSystem, readonly string[]>> = {
  [PreferredCoordinateSystem.ENU]: ['East', 'North', 'Up', 'Up2'],
  [PreferredCoordinateSystem.XYZ]: ['X', 'Y', 'Z', 'Z2'],
  [PreferredCoordinateSystem.BEAM]: beamLabels,
  [PreferredCoordinateSystem.SDU]: ['Speed', 'Direction', 'Up', 'Up2'],
}

export function axisLabelsFor(system: PreferredCoordinateSystem): readonly string[] {
  // ORIGINAL, VEHICLE and UNKNOWN have no entry and throw.
  const labels = axisLabels[system]
  if (!labels) throw new Error(`Unknown coordinate system ${system}`)
  return labels
}

const readLabels = exportedValueReader('coordinateSystemLabels')

/** The names of the rows of a matrix as the record has it: axes for velocities, beams for all else. */
export function beamLabelsFor(record: DataRecord, isVelocity = false): readonly string[] {
  const labels = (readLabels(record) as string[] | undefined) ?? []
  // A lone label serves any matrix. Several serve velocities alone, so amplitudes beside East,
  // North and Up are named by beam.
  return labels.length === 1 || (isVelocity && labels.length > 0) ? labels : beamLabels
}

/** Rows and elements beyond the labels go on counting as beams. */
export const labelAt = (labels: readonly string[], index: number): string => labels[index] ?? `Beam${index + 1}`
