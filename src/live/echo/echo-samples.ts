import type { SpectrumSample } from '@/charts/dashboards/spectrum/spectrum-state'
import { toFloat32Array } from '../records/columns'
import type { Columns, Df8Record } from '../records/records'
import type { GetRangeAxis } from '../velocity/velocity-samples'

/** The echo of one record as a spectrum over the distance in mm; undefined for a record without one. */
export function buildEchoSample(
  batch: Pick<Columns<Df8Record>, 'dateTime' | 'includedData' | 'echosounderData'>,
  index: number,
  getRangeAxis: GetRangeAxis,
): SpectrumSample | undefined {
  const { echoAmplitude, nSamplesPerBeam, blanking = 0, binSize = 0 } = batch.echosounderData[index]
  if (!batch.includedData[index].echosounderIncluded || !echoAmplitude?.length) return undefined
  const count = nSamplesPerBeam ?? echoAmplitude[0].length
  return {
    ts: batch.dateTime[index]?.getTime() ?? Date.now(),
    frequency: getRangeAxis(count, blanking * 1000, binSize * 1000),
    amplitudes: echoAmplitude.map(row => toFloat32Array(row, count)),
  }
}
