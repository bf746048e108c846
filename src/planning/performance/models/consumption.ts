/*
 * Adds up what a profiler's measurements cost in memory and power. Each measurement gives its
 * bytes or joules for one interval, and `sumPerSecond` spreads them over the length of that
 * interval. The two exported totals then scale the sum, to megabytes per hour or to milliwatts on
 * top of the sleeping power.
 */
import { nearestHead, pingTime, pulseTime, type Cells } from './acoustics'
import { listeningW, profileBytes, rawAltimeterSamples, sleepW, wakeUpJ } from './constants'

/** What a profiler does once in every measurement interval. */
export interface Measurement extends Cells {
  intervalS: number
  beams: number
  /** Records written. */
  records: number
  pingsPerRecord: number
  powerLevel: number
  dataFormat: number
  hasAltimeter?: boolean
  /** The altimeter's whole echo is stored as well. */
  hasRawAltimeter?: boolean
}

export function megabytesPerHour(measurements: readonly Measurement[]): number {
  return (3600 * sumPerSecond(measurements, bytesOf)) / 1e6
}

export function milliwatts(kiloHertz: number, measurements: readonly Measurement[]): number {
  const { transmitW } = nearestHead(kiloHertz)
  return 1000 * (sleepW + sumPerSecond(measurements, measurement => joulesOf(measurement, transmitW)))
}

function sumPerSecond(measurements: readonly Measurement[], costOf: (measurement: Measurement) => number): number {
  // An interval below 1 s, 0 included, counts as 1 s, which keeps the division finite. An empty
  // list gives 0.
  return measurements.reduce((sum, measurement) => sum + costOf(measurement) / Math.max(1, measurement.intervalS), 0)
}

function bytesOf({ records, beams, cells, dataFormat, hasAltimeter, hasRawAltimeter }: Measurement): number {
  const { header, format3, format7, format7QualityPerCell, perBeamAndCell } = profileBytes
  // In format 7, 20 cells and 3 beams take 10 + 160 + 3 × 20 bytes here and 4 × 3 × 20 below, 470
  // in all. Any other format counts as format 3.
  const fixed = header + (dataFormat === 7 ? format7 + format7QualityPerCell * cells : format3)
  const altimeter = hasAltimeter ? profileBytes.altimeter : 0
  const rawEcho = hasRawAltimeter ? profileBytes.rawAltimeter + profileBytes.perRawSample * rawAltimeterSamples : 0
  return records * (fixed + perBeamAndCell * beams * cells + altimeter + rawEcho)
}

function joulesOf(measurement: Measurement, transmitW: number): number {
  const { records, pingsPerRecord, beams, cellSize, powerLevel } = measurement
  // The level is in dB: 0 is full power, -10 a tenth of it. Transmitting lasts for the pulse
  // alone, listening for the whole ping.
  const pingJ = beams * transmitW * 10 ** (powerLevel / 10) * pulseTime(cellSize) + listeningW * pingTime(measurement)
  // Waking up is paid once per interval, however many records it holds.
  return records * pingsPerRecord * pingJ + wakeUpJ
}
