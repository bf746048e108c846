import { VelocityTransformer } from '@/base/velocity-transforms'
import { coordinateSystemFromText } from '@/data/workers/columns/coordinate-systems'
import { getTransferMatrix } from '@/data/workers/columns/transfer-matrix'
import type { SensorConfigTree } from '@/records/orvex/sensor-config'

/** One row for each component, one value for each cell, in m/s. */
export type Velocities = readonly (readonly number[])[]

/** How a record's velocities are to be understood. Angles are in degrees. */
interface VelocitySettings {
  pitch: number
  roll: number
  heading: number
  orient: string
  coordinateSystemUsed: string
  nBeams: number
  nCells: number
}

/** Earth velocities as they would have come out with another heading. */
export function turnToHeading(
  enu: Velocities,
  settings: VelocitySettings,
  heading: number,
  tree: SensorConfigTree,
): number[][] {
  // The way through the instrument's axes would spread a missing value over its whole cell, though a heading mixes
  // only east and north.
  const filled = enu.map(row => row.map(value => (Number.isFinite(value) ? value : 0)))
  const xyz = velocitiesInXyz(filled, settings, tree)
  const turned = velocitiesInEnu(xyz, { ...settings, heading, coordinateSystemUsed: 'XYZ' }, tree)
  const isKnown = (row: number, cell: number) => Number.isFinite(row < 2 ? enu[0][cell] + enu[1][cell] : enu[row][cell])
  return turned.map((values, row) => values.map((value, cell) => (isKnown(row, cell) ? value : NaN)))
}

export function velocitiesInXyz(velocities: Velocities, settings: VelocitySettings, tree: SensorConfigTree) {
  const { velocityX, velocityY, velocityZ1, velocityZ2 } = buildRepairTransformer(velocities, settings, tree)
  return [velocityX, velocityY, velocityZ1, velocityZ2].slice(0, settings.nBeams)
}

export function velocitiesInEnu(velocities: Velocities, settings: VelocitySettings, tree: SensorConfigTree) {
  const { velocityEast, velocityNorth, velocityUp1, velocityUp2 } = buildRepairTransformer(velocities, settings, tree)
  return [velocityEast, velocityNorth, velocityUp1, velocityUp2].slice(0, settings.nBeams)
}

export function buildRepairTransformer(
  velocities: Velocities,
  { pitch, roll, heading, orient, coordinateSystemUsed, nBeams, nCells }: VelocitySettings,
  tree: SensorConfigTree,
): VelocityTransformer {
  const matrix = getTransferMatrix(tree, undefined, nBeams)
  const transformer = Object.assign(new VelocityTransformer(matrix, nBeams), { pitch, roll, heading, nCells })
  transformer.orientationDown = orient === 'ZDOWN' || orient === 'DOWN'
  transformer.coordinateSystemUsed = coordinateSystemFromText(coordinateSystemUsed)
  transformer.xyzz2Enuu = nBeams === 4
  transformer.addVelocityOnAllCoordinates(([] as number[]).concat(...velocities))
  return transformer
}
