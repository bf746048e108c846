/** One profile, with one value per cell in every list. A two-beam record repeats beam 2 as beam 3. */
export interface CurrentProfileSample {
  /** Chart time in milliseconds. */
  ts: number
  /** Metres, ascending and equally spaced; a single 0 for data of one point. */
  range: ArrayLike<number>
  amplitudeBeam1: ArrayLike<number>
  amplitudeBeam2: ArrayLike<number>
  amplitudeBeam3: ArrayLike<number>
  correlationBeam1: ArrayLike<number>
  correlationBeam2: ArrayLike<number>
  correlationBeam3: ArrayLike<number>
  velocityBeam1: ArrayLike<number>
  velocityBeam2: ArrayLike<number>
  velocityBeam3: ArrayLike<number>
  speed?: ArrayLike<number>
  direction?: ArrayLike<number>
  coordinateSystem: string
}

export const defaultCurrentProfileDashboardState = {
  showAmplitude: true,
  showCorrelation: true,
  showVelocity: true,
  showSpeed: false,
  showDirection: false,
  showProfile: false,
  showHeatmap: false,
  showTimeSeries: true,
  amplitudeMin: 0,
  amplitudeMax: 100,
  correlationMin: 0,
  correlationMax: 110,
  velocityMin: -6,
  velocityMax: 6,
  speedMin: 0,
  speedMax: 12,
  directionMin: 0,
  directionMax: 360,
}
export type CurrentProfileDashboardState = typeof defaultCurrentProfileDashboardState
