/** The texts decide: a plan counts as an average, burst or wave plan by holding "Average", "Burst" or "Wave". */
export enum MeasurementPlan {
  None = 'None',
  Average = 'Average',
  AverageFine = 'Fine profile',
  AverageCoarse = 'Coarse profile',
  AverageSlowBT = 'Average - Slow Bottom Track',
  AverageFastBT = 'Average - Fast Bottom Track',
  AverageIceDrift = 'Average with ice drift',
  AverageIceDriftDraft = 'Average with ice drift and ice draft (keel)',
  Burst4Beams = 'Burst using 4 beams',
  Burst5Beams = 'Burst using 5 beams',
  BurstVerticalBeam = 'Burst using vertical beams',
  WaveHeight = 'Wave height',
  WaveHeightDirection = 'Wave height and direction',
  WavesBurst5Beams = 'Wave and burst using 5 beams',
  IceDraft = 'Ice draft',
  Echosounder = 'Echo sounder',
}
