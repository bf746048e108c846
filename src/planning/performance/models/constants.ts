/**
 * Every constant of the models. P: physics or a record layout. A: an assumption without a source, which makes the
 * results plausible but not right.
 */

/** P, m/s. */
export const soundSpeed = 1500
/** A: what a ping costs beyond the travel of its sound. */
export const pingOverheadS = 0.002
/** A: the average's share of the time while a burst runs beside it. */
export const sharedTime = 0.5
/** A: of the slanted beams against the instrument's axis. */
export const beamAngleDeg = 20
/** P: the correlation of two pulses without any noise. */
export const idealCorrelation = 0.5
/** P: the bandwidth at which the heads reach their nominal range, as a share of the frequency. */
export const nominalBandwidth = 0.25
/** A: bounds that cut no real profile, for an instrument that reports none. */
export const generousRange = { timesNominal: 2, highResolutionM: 10 }

/** A. */
export const sleepW = 0.002
/** A: while listening to a ping. */
export const listeningW = 1.5
/** A: to wake up, store and fall asleep again. */
export const wakeUpJ = 0.5

export interface Head {
  kiloHertz: number
  /** P: Francois and Garrison, at 10 °C, 35 ppt and pH 8 near the surface. */
  absorptionDbPerM: number
  /** A: reached at full power with cells of `nominalCellM`. */
  nominalRangeM: number
  nominalCellM: number
  /** A: per beam, at full power. */
  transmitW: number
  /** A. */
  maxBurstRateHz: number
}

export const heads: readonly Head[] = [
  [55, 0.0174, 800, 20, 200, 1],
  [100, 0.0334, 400, 10, 120, 1],
  [250, 0.0631, 180, 4, 60, 2],
  [333, 0.0797, 130, 4, 50, 2],
  [400, 0.0957, 90, 4, 40, 8],
  [500, 0.1242, 70, 2, 30, 8],
  [600, 0.1586, 50, 2, 20, 8],
  [1000, 0.3576, 25, 1, 10, 8],
  [2000, 1.2885, 10, 0.5, 4, 8],
].map(([kiloHertz, absorptionDbPerM, nominalRangeM, nominalCellM, transmitW, maxBurstRateHz]) => ({
  kiloHertz,
  absorptionDbPerM,
  nominalRangeM,
  nominalCellM,
  transmitW,
  maxBurstRateHz,
}))

/** P: the layouts of the profilers' records, in bytes. */
export const profileBytes = {
  header: 10,
  format3: 76,
  format7: 160,
  perBeamAndCell: 4,
  format7QualityPerCell: 3,
  altimeter: 8 + 12,
  rawAltimeter: 14,
  perRawSample: 2,
}
/**
 * A: the length of the altimeter's raw echo, and that it is stored with every sample of a burst. That errs on the safe
 * side: it makes up nearly all the memory of a Welm2's waves, and an instrument may store it far less often.
 */
export const rawAltimeterSamples = 2800

/** A, but for the frequency. */
export const pellix = { frequencyHz: 6e6, pingOverheadS: 0.0002, awakeW: 0.5, pingingW: 1.5 }

/** P: the blocks of the Pellix2's record, in bytes. */
export const pellixBytes = { head: 10 + 60, velocity: 28, pressure: 8, ahrs: 108, echo: 14, perBin: 2 }
/** A: the oxygen sensor's block stands for those of all sensors. */
export const pellixExternalSensorBytes = 16
