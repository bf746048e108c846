/*
 * Fills the performance sections of the document with the figures that describe the average and
 * the burst measurement, and marks which of them apply. Some values are copied from the settings,
 * some come from the calculator, and `describeProfile` works out the ranges for both measurements.
 * Values are often written even where a figure doesn't apply, so `required` and not the value
 * tells whether it counts. The settings must be up to date before these functions run, because
 * nothing here corrects them.
 */
import { WaterRegion } from '@/instruments/planning-types/enumerations'
import { profileEnd } from '@/instruments/planning-types/helpers'
import {
  hasWavePlan,
  isCurrentMeterModel,
  isPellixModel,
  isWaveCapableOndrel2,
  supportsWaveMeasurements,
} from '@/instruments/planning-types/predicates'
import type {
  AverageSettings,
  BurstHrSettings,
  BurstSettings,
  Deployment,
  PerformanceSection,
} from '../../document/deployment'
import { roundTo } from '../../document/rounding'
import { bandwidthValue, broadBandwidth } from '../../performance/module-inputs'
import type { PlanCalculator } from '../../performance/plan-calculator'
import type { EngineContext } from '../engine-context'
import { setRequired } from '../field-rules'
import { usesZCell } from './average'

/**
 * Either of the two sections, so that the helpers below can serve both measurements.
 */
type Effect = PerformanceSection['averageEffect' | 'burstEffect']

export function updateAverageFigures(context: EngineContext, calculator: PlanCalculator): void {
  const { document } = context
  const { instrument, application } = document.context
  const { average } = document.settings
  const effect = document.performance.averageEffect
  const hasProfile = !isCurrentMeterModel(instrument)
  // The average uses the bandwidth that the user selected, while the burst figures below use the
  // fixed broad one.
  describeProfile(context, effect, average, bandwidthValue(average.bandwidthSelection.value))
  showRanges(effect, hasProfile)
  setRequired(hasProfile, effect.numberOfCells, effect.firstCellPosition)

  effect.measurementLoad.value = average.measurementLoad.value
  effect.numberOfPings.value = average.numPings.value
  effect.velocityRange.value = average.velocityRange.value
  effect.configuredAverageInterval.value = average.averageInterval.value
  // The configured interval is what the settings say; this one is what the calculator finds for
  // the plan.
  effect.actualAverageInterval.value = calculator.getActualAverageInterval()
  // Scaled by 100 and rounded to two decimals, so 0.01234 is shown as 1.23. The vertical and
  // horizontal figures are taken from the calculator as they come.
  effect.velocityPrecision.value = roundTo(100 * calculator.getVelocityPrecisionAvg(), 2)
  effect.verticalPrecision.value = calculator.getVerticalPrecisionAvg()
  effect.horizontalPrecision.value = calculator.getHorizontalPrecisionAvg()
  // With high resolution the precisions of the average are filled in but not marked as required.
  showPrecisions(document, effect, !application.highResolution.value)

  effect.zCellPowerLevel.value = average.zCellSettings.powerLevel.value
  effect.zCellVelocityRange.value = average.zCellSettings.velocityRange.value
  effect.zCellHorizontalPrecision.value = calculator.getZCellHorizontalPrecisionAvg()
  setRequired(usesZCell(document), effect.zCellPowerLevel, effect.zCellVelocityRange)
  // Stricter than the other z-cell figures: high resolution hides the precision but leaves the
  // power level and the velocity range.
  effect.zCellHorizontalPrecision.required = usesZCell(document) && !application.highResolution.value
}

/** Those that only waves and the Pellix2 have. */
export function hideOccasionalBurstFigures({ performance: { burstEffect: effect } }: Deployment): void {
  // Has to run before `updateBurstFigures`, not after it: that function marks these figures as
  // required where they apply, but doesn't hide them again when waves are switched off.
  effect.rawAltimeterRecording.value = 0
  setRequired(false, effect.rawAltimeterRecording, effect.altimeterStart, effect.altimeterEnd)
  setRequired(false, effect.nyquistFrequency, effect.horzVelocityRange, effect.vertVelocityRange)
}

export function updateBurstFigures(context: EngineContext, calculator: PlanCalculator): void {
  const { instrument, application } = context.document.context
  const { burst } = context.document.settings
  const effect = context.document.performance.burstEffect
  effect.measurementLoad.value = burst.measurementLoad.value
  effect.numberOfPings.value = burst.numPings.value
  effect.firstCellPosition.required = !isCurrentMeterModel(instrument)
  // High resolution ends here, so the figures for waves aren't filled beside it.
  if (application.highResolution.value) return describeFineBurst(context, calculator)
  describePlainBurst(context, calculator)
  if (supportsWaveMeasurements(instrument) && application.waveMeasurements.value) describeWaves(context.document)
}

/** In dB: clear water gives weaker echoes. */
export function rangePowerOffset(modelId: string, geography: string): number {
  // This model gets no correction in any water.
  if (modelId === 'Veyra55') return 0
  // The result is added to the power level: a level of -2 counts as -7 in the open ocean and as
  // -12 in the arctic region. Other waters change nothing.
  return geography === WaterRegion.OpenOcean ? -5 : geography === WaterRegion.ArcticRegion ? -10 : 0
}

function describeFineBurst(context: EngineContext, calculator: PlanCalculator) {
  const { document } = context
  const effect = document.performance.burstEffect
  // The profile comes from the high resolution settings, although the load and the ping count were
  // taken from the plain burst settings.
  describeProfile(context, effect, document.settings.burstHR, broadBandwidth)
  effect.numberOfCells.required = true
  showRanges(effect, true)
  effect.velocityRange.value = calculator.getVelocityRangeHR()
  effect.velocityPrecision.value = roundTo(100 * calculator.getVelocityPrecisionBurstHR(), 2)
  effect.verticalPrecision.value = calculator.getVerticalPrecisionBurstHR()
  effect.horizontalPrecision.value = calculator.getHorizontalPrecisionBurstHR()
  // The precisions are filled in but not marked as required, unlike those of a plain burst.
  showPrecisions(document, effect, false)
}

function describePlainBurst(context: EngineContext, calculator: PlanCalculator) {
  const { document } = context
  const { instrument, application } = document.context
  const { burst } = document.settings
  const effect = document.performance.burstEffect
  // There is no profile to describe for a current meter, nor for a wave-capable Ondrel2 with a
  // wave plan. Their cell count and ranges are hidden, though the values are still written.
  const hasProfile = !isCurrentMeterModel(instrument) && !(isWaveCapableOndrel2(instrument) && hasWavePlan(application))
  describeProfile(context, effect, burst, broadBandwidth)
  effect.numberOfCells.required = hasProfile
  showRanges(effect, hasProfile)
  effect.velocityRange.value = burst.velocityRange.value
  effect.velocityPrecision.value = roundTo(100 * calculator.getVelocityPrecisionBurst(), 2)
  effect.verticalPrecision.value = calculator.getVerticalPrecisionBurst()
  effect.horizontalPrecision.value = calculator.getHorizontalPrecisionBurst()
  // For a Pellix model the precisions aren't required.
  showPrecisions(document, effect, !isPellixModel(instrument))
  if (!isPellixModel(instrument)) return

  // A Pellix model has separate velocity ranges for the horizontal and the vertical, which take
  // the place of the single one.
  effect.velocityRange.required = false
  effect.horzVelocityRange.value = calculator.getPellixHorzVelRange()
  effect.vertVelocityRange.value = calculator.getPellixVertVelRange()
  setRequired(true, effect.horzVelocityRange, effect.vertVelocityRange)
}

function describeWaves({ context, settings: { burst }, performance: { burstEffect: effect } }: Deployment) {
  // A wave-capable Ondrel2 has no altimeter figures: its three fields are set to 0 and hidden, so
  // that values from the settings don't show up in the plan.
  const hasAltimeter = !isWaveCapableOndrel2(context.instrument)
  for (const name of ['rawAltimeterRecording', 'altimeterStart', 'altimeterEnd'] as const) {
    effect[name].value = hasAltimeter ? burst[name].value : 0
    effect[name].required = hasAltimeter
  }
  // Half the sampling rate is the highest frequency that the samples can resolve: 2 Hz gives 1 Hz.
  effect.nyquistFrequency.value = burst.samplingRate.value / 2
  effect.nyquistFrequency.required = true
}

function describeProfile(
  { document, modules }: EngineContext,
  effect: Effect,
  profile: AverageSettings | BurstSettings | BurstHrSettings,
  bandwidth: number,
) {
  const { instrument, environment } = document.context
  const [blanking, cells, cellSize] = [profile.blankingDistance.value, profile.numCells.value, profile.cellSize.value]
  // The correction for the water goes into the range estimate only; the power level shown below is
  // the one from the settings.
  const level = profile.powerLevel.value + rangePowerOffset(instrument.id.value, environment.geography.value)
  effect.numberOfCells.value = cells
  effect.powerLevel.value = profile.powerLevel.value
  effect.desiredRange.value = profile.profileEnd.value
  // The desired range is the end that was asked for. This one is worked out from the blanking, the
  // cell count and the cell size, which are what the instrument is told, so the two can differ.
  effect.configuredRange.value = profileEnd(blanking, cells, cellSize)
  effect.estimatedRange.value = roundTo(
    modules.calcNominalRange(instrument.frequency.value, cellSize, level, bandwidth),
    2,
  )
  // One cell size beyond the blanking: 0.5 and 1 give '1.50'. `toFixed` makes this a text with two
  // decimals, unlike the rounded number above.
  effect.firstCellPosition.value = (blanking + cellSize).toFixed(2)
}

function showRanges(effect: Effect, isShown: boolean) {
  setRequired(isShown, effect.desiredRange, effect.configuredRange, effect.estimatedRange)
}

/** Two level beams give no vertical velocity: their precision is told along the beam. */
function showPrecisions({ context }: Deployment, effect: Effect, isShown: boolean) {
  const isLevel = context.instrument.type.value === 'horizontalProfiler2D'
  // The figure along the beam and the vertical and horizontal pair exclude each other, and when
  // `isShown` is false none of the three is required.
  effect.velocityPrecision.required = isShown && isLevel
  setRequired(isShown && !isLevel, effect.verticalPrecision, effect.horizontalPrecision)
}
