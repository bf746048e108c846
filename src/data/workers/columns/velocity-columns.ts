import { VelocityTransformer } from '@/base/velocity-transforms'
import { PreferredCoordinateSystem } from '@/data/workers/conversion-config'
import type { DataRecord, ExportConfigEntry } from '@/records/kit'
import { readZCellFlag, type SensorConfigTree } from '@/records/orvex/sensor-config'
import { TavrelDataFormat8 } from '@/records/pellix2/tavrel-data-format8'
import type { CurrentProfileDataV7 } from '@/records/profile/current-profile-data-v7'
import {
  axisLabelsFor,
  beamLabelsFor,
  coordinateSystemFromText,
  labelAt,
  recordCoordinateSystem,
  supportsCoordinateTransform,
  toPreferredCoordinateSystem,
} from './coordinate-systems'
import { getTransferMatrix } from './transfer-matrix'

/** A row for each beam or component, in each a value for each cell. */
export type Rows = number[][]

interface VelocityColumnOptions {
  namePrefix: string
  sensorConfig: SensorConfigTree
  col: Pick<ExportConfigEntry, 'path'>
  preferredCoordinateSystem: PreferredCoordinateSystem
}

interface VelocityColumns {
  rows: { name: string; values: number[] }[]
  nBeams: number
  nCells: number
  length: number
}

const zCellEntry = 'GETXFAVGZCELL'
/** Of those whose velocities are transformed. */
const averageIds = [22, 38]

/**
 * The named rows of any matrix column: velocities in the system asked for, all else as it is. A transform that can't be
 * made fails; nothing falls back to the recorded values.
 */
export function velocityColumns(matrix: Rows, record: DataRecord, options: VelocityColumnOptions): VelocityColumns {
  const { namePrefix, sensorConfig, col, preferredCoordinateSystem: target } = options
  const isVelocity = isVelocityColumn(col)
  const isTransformed = isVelocity && needsTransform(record, target)
  const rows = isTransformed ? transformVelocities(matrix, record, sensorConfig, target) : matrix
  const labels = isTransformed ? axisLabelsFor(target) : beamLabelsFor(record, isVelocity)
  const nCells = matrix[0]?.length ?? 0
  return {
    rows: rows.map((values, row) => ({ name: namePrefix + labelAt(labels, row), values })),
    nBeams: matrix.length,
    nCells,
    length: matrix.length * nCells,
  }
}

export function isVelocityColumn({ path }: Pick<ExportConfigEntry, 'path'>): boolean {
  return path.includes('velocityData') && !/velocityData\.(amplitude|correlation)/.test(path)
}

export function needsTransform(record: DataRecord, target: PreferredCoordinateSystem): boolean {
  return (
    target !== PreferredCoordinateSystem.ORIGINAL &&
    supportsCoordinateTransform(record.id) &&
    target !== systemOf(record)
  )
}

const systemOf = (record: DataRecord) => toPreferredCoordinateSystem(recordCoordinateSystem(record))

function transformVelocities(
  matrix: Rows,
  record: DataRecord,
  tree: SensorConfigTree,
  target: PreferredCoordinateSystem,
): Rows {
  if (hasZCell(record, tree)) return transformZCellVelocities(matrix, record, tree, target)
  const own = systemOf(record)
  if (own === PreferredCoordinateSystem.ENU && target === PreferredCoordinateSystem.SDU) return toSpeedDirection(matrix)
  if (own === PreferredCoordinateSystem.UNKNOWN) throw new Error('Unknown coordinate system')
  const isAttitudeNeeded = [own, target].some(system => earthSystems.includes(system))
  if (isAttitudeNeeded && record instanceof TavrelDataFormat8 && !record.includedData.eulerAnglesIncluded) {
    throw new Error('No AHRS data included')
  }
  return velocityComponents(buildVelocityTransformer(matrix, record, tree), target, matrix.length)
}

const earthSystems = [PreferredCoordinateSystem.ENU, PreferredCoordinateSystem.SDU]

/** The matrix tells of an instrument that can measure a z-cell: bursts have none, and a plan may switch it off. */
const hasZCell = (record: DataRecord, tree: SensorConfigTree) =>
  tree[zCellEntry] !== undefined && averageIds.includes(record.id) && readZCellFlag(tree) !== 0

/** The first cell is measured by two level beams of its own: it has its own matrix and no third component. */
export function transformZCellVelocities(
  matrix: Rows,
  record: DataRecord,
  tree: SensorConfigTree,
  target: PreferredCoordinateSystem,
): Rows {
  if (matrix.length !== 3 || matrix[0].length < 1) {
    throw new Error('Invalid Z-cell velocity data, expected 3 beams and at least 1 cell')
  }
  const transform = (cells: Rows, matrixName: string) => {
    const options = { matrixName, numberOfBeams: cells.length, numberOfCells: cells[0].length }
    return velocityComponents(buildVelocityTransformer(cells, record, tree, options), target, cells.length)
  }
  const [first, second] = transform([[matrix[0][0]], [matrix[1][0]]], zCellEntry)
  const behind = matrix.map(row => row.slice(1))
  const others = behind[0].length > 0 ? transform(behind, 'GETXFAVG') : behind
  return [first, second, [0]].map((start, row) => start.concat(others[row]))
}

interface TransformerOptions {
  matrixName?: string
  numberOfBeams?: number
  numberOfCells?: number
}

/** A transformer that holds the record's velocities in all systems. */
export function buildVelocityTransformer(
  velocities: Rows,
  record: DataRecord,
  tree: SensorConfigTree,
  options: TransformerOptions = {},
): VelocityTransformer {
  if (!('status' in record)) throw new Error('Dataset does not have status')
  const measured =
    record instanceof TavrelDataFormat8 ? describePoint(record) : describeProfile(record as CurrentProfileDataV7)
  const beams = options.numberOfBeams ?? measured.numberOfBeams
  const transformer = new VelocityTransformer(getTransferMatrix(tree, options.matrixName, beams), beams)
  transformer.pitch = measured.pitch
  transformer.roll = measured.roll
  transformer.heading = measured.heading
  transformer.orientationDown = measured.isDown
  transformer.coordinateSystemUsed = coordinateSystemFromText(measured.coordinateSystem)
  transformer.nCells = options.numberOfCells ?? measured.numberOfCells
  transformer.xyzz2Enuu = beams === 4
  transformer.addVelocityOnAllCoordinates(([] as number[]).concat(...velocities))
  return transformer
}

function describePoint(record: TavrelDataFormat8) {
  if (!record.includedData.velocityIncluded) throw new Error('No velocity data included')
  const { pitch = 0, roll = 0, heading = 0 } = record.eulerAnglesData
  const { numberOfBeams, coordinateSystem } = record.status
  return { pitch, roll, heading, isDown: false, numberOfBeams, coordinateSystem, numberOfCells: 1 }
}

function describeProfile({ pitch, roll, heading, status, beamsCoordsCells }: CurrentProfileDataV7) {
  const { numberOfBeams, coordinateSystem, numberOfCells } = beamsCoordsCells
  // Data format 3 has the first word for it, format 7 the second.
  const isDown = status.orientation === 'ZDOWN' || status.orientation === 'DOWN'
  return { pitch, roll, heading, isDown, numberOfBeams, coordinateSystem, numberOfCells }
}

export function velocityComponents(
  transformer: VelocityTransformer,
  system: PreferredCoordinateSystem,
  beams: number,
): Rows {
  const take = (...components: Rows) => components.slice(0, Math.max(beams, 2))
  switch (system) {
    case PreferredCoordinateSystem.BEAM:
      return take(transformer.velocity1, transformer.velocity2, transformer.velocity3, transformer.velocity4)
    case PreferredCoordinateSystem.XYZ:
      return take(transformer.velocityX, transformer.velocityY, transformer.velocityZ1, transformer.velocityZ2)
    case PreferredCoordinateSystem.ENU:
      return take(transformer.velocityEast, transformer.velocityNorth, transformer.velocityUp1, transformer.velocityUp2)
    case PreferredCoordinateSystem.SDU:
      return toSpeedDirection(velocityComponents(transformer, PreferredCoordinateSystem.ENU, beams))
    default:
      throw new Error('Unknown coordinate system')
  }
}

/** East and North become speed and direction, in degrees from north towards east; further rows stay. */
export function toSpeedDirection(rows: Rows): Rows {
  const [east = [], north = [], ...others] = rows
  const speed = east.map((value, cell) => Math.sqrt(value ** 2 + north[cell] ** 2))
  // The mark of a missing velocity is an infinity, which has an angle too: that of a current that nobody measured.
  const direction = east.map((value, cell) =>
    Number.isFinite(speed[cell]) ? ((Math.atan2(value, north[cell]) * 180) / Math.PI + 360) % 360 : NaN,
  )
  return [speed, direction, ...others].slice(0, rows.length)
}
