import type { CurrentProfileSample } from '@/charts/dashboards/current-profile/current-profile-state'
import { getSpeedAndDirectionSafe } from '@/charts/dashboards/current-profile/speed-and-direction'
import { toFloat32Array } from '../records/columns'
import type { BeamRows, Columns, Df8Record, ProfileRecord } from '../records/records'

/** Its `ts` is the reading of the instrument's clock, not yet chart time. */
export type VelocityChartSample = CurrentProfileSample

export type GetRangeAxis = (cells: number, blanking: number, cellSize: number) => Float64Array

type ProfileFields = Pick<
  ProfileRecord,
  'beamsCoordsCells' | 'amplitudeData' | 'correlationData' | 'velocityData' | 'blanking' | 'cellSize'
> & { dateTime?: Date }

/** For DF7 records too. Undefined for a record without cells or amplitudes. */
export function buildDf3VelocitySample(
  record: ProfileFields,
  getRangeAxis: GetRangeAxis,
): VelocityChartSample | undefined {
  const { amplitudeData: amplitude, correlationData: correlation, velocityData: velocity } = record
  const { numberOfCells, numberOfBeams, coordinateSystem } = record.beamsCoordsCells
  if (numberOfCells <= 0 || !amplitude?.length || amplitude.length < Math.min(3, numberOfBeams)) return undefined
  const range = getRangeAxis(numberOfCells, record.blanking, record.cellSize)
  return toSample(record.dateTime, range, coordinateSystem, { amplitude, correlation, velocity })
}

const pointRange = new Float64Array(1)

/** Undefined for a record without velocities. */
export function df8VelocitySample(batch: Columns<Df8Record>, index: number): VelocityChartSample | undefined {
  const beams = batch.velocityData[index]
  if (!batch.includedData[index].velocityIncluded || !beams.velocity || !beams.amplitude) return undefined
  return toSample(batch.dateTime[index], pointRange, batch.status[index].coordinateSystem, beams)
}

/** Samples of the same geometry share one axis. */
export function createRangeAxisCache(): { getRangeAxis: GetRangeAxis; reset(): void } {
  let kept: { blanking: number; cellSize: number; axis: Float64Array } | undefined
  return {
    getRangeAxis(cells, blanking, cellSize) {
      if (kept?.axis.length !== cells || kept.blanking !== blanking || kept.cellSize !== cellSize) {
        const axis = Float64Array.from({ length: cells }, (_, cell) => blanking + cell * cellSize)
        kept = { blanking, cellSize, axis }
      }
      return kept.axis
    },
    reset: () => void (kept = undefined),
  }
}

function toSample(
  dateTime: Date | undefined,
  range: Float64Array,
  coordinateSystem: string,
  { amplitude, correlation, velocity }: { amplitude?: BeamRows; correlation?: BeamRows; velocity?: BeamRows },
): VelocityChartSample {
  // Of two beams, the second stands for the third.
  const threeBeams = (rows?: BeamRows) =>
    [rows?.[0], rows?.[1], rows?.[2] ?? rows?.[1]].map(row => toFloat32Array(row, range.length))
  const [amplitudeBeam1, amplitudeBeam2, amplitudeBeam3] = threeBeams(amplitude)
  const [correlationBeam1, correlationBeam2, correlationBeam3] = threeBeams(correlation)
  const [velocityBeam1, velocityBeam2, velocityBeam3] = threeBeams(velocity)
  return {
    ts: dateTime?.getTime() ?? Date.now(),
    range,
    coordinateSystem,
    amplitudeBeam1,
    amplitudeBeam2,
    amplitudeBeam3,
    correlationBeam1,
    correlationBeam2,
    correlationBeam3,
    velocityBeam1,
    velocityBeam2,
    velocityBeam3,
    ...getSpeedAndDirectionSafe(velocityBeam1, velocityBeam2, coordinateSystem),
  }
}
