import type { Deployment } from '../document/deployment'
import { MeasurementPlan } from '../document/measurement-plans'
import { buildInstrumentConfiguration } from './instrument-configuration'

/** What the plan shows but no command carries, as a message key; nothing when all of it reaches the instrument. */
export function findUnwrittenChoices(document: Deployment): string | undefined {
  const configuration = buildInstrumentConfiguration(document)
  if (!configuration) return 'unwritten.all'
  if (document.context.instrument.type.value === 'veyra' && isMoreThanAverage(document))
    return 'unwritten.allButAverage'
  const hasTelemetry = document.settings.average.telemetrySettings.enable.value
  const isFine = 'burstHR' in configuration
  return hasTelemetry && isFine ? 'unwritten.telemetry' : undefined
}

function isMoreThanAverage({ context: { application } }: Deployment): boolean {
  const { mainPlan, concurrentPlan, alternatingPlan } = application
  const { waveMeasurements, waveProcessing, highResolution, highResolutionBeam5, echosounder } = application
  return (
    mainPlan.value !== MeasurementPlan.Average ||
    [concurrentPlan, alternatingPlan].some(({ value }) => value !== MeasurementPlan.None) ||
    [waveMeasurements, waveProcessing, highResolution, highResolutionBeam5, echosounder].some(({ value }) => value)
  )
}
