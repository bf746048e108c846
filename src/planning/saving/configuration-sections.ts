import { SoundVelocityMode } from '@/instruments/planning-types/enumerations'
import type { Deployment } from '../document/deployment'
import type { DeploymentField, FieldValue } from '../document/field'

/** The parameters of one setting command, in the order in which they are sent. */
export type ConfigurationSection = Record<string, FieldValue>

/** The values of some fields of a group, under their own names. */
export function valuesOf<Name extends string>(
  group: Record<NoInfer<Name>, DeploymentField<FieldValue>>,
  ...names: Name[]
): ConfigurationSection {
  return Object.fromEntries(names.map(name => [name, group[name].value]))
}

/** To the instrument, 0 means that it works the speed out itself. */
export function soundVelocityOf({ context: { environment } }: Deployment): number {
  return environment.soundVelocityType.value === SoundVelocityMode.Measured ? 0 : environment.soundVelocity.value
}

/**
 * The plan of an Ondrel2 or a Welm2. Telemetry on the serial line takes the place of the plain records there; what is
 * not written leaves the line to them.
 */
export function concurrentPlanSection(
  document: Deployment,
  profileEnabled: boolean,
  burstEnabled: boolean,
  hasSerialTelemetry: boolean,
) {
  const { average, burst } = document.settings
  return {
    profileInterval: average.measurementInterval.value,
    profileEnabled,
    salinity: document.context.environment.salinity.value,
    burstEnabled,
    burstInterval: burst.measurementInterval.value,
    soundVelocity: soundVelocityOf(document),
    filename: document.name.value,
    serialOutputEnabled: document.serialOutput.value && !hasSerialTelemetry,
  }
}

const cellSettings = [
  'numCells',
  'cellSize',
  'blankingDistance',
  'dataFormat',
  'coordinateSystem',
  'powerLevel',
] as const
const pingSettings = ['velocityRange', 'numPings', 'numBeams'] as const

export const averageSection = ({ settings }: Deployment) =>
  valuesOf(settings.average, ...cellSettings, 'averageInterval', ...pingSettings)

export const burstSection = ({ settings }: Deployment) =>
  valuesOf(settings.burst, ...cellSettings, 'numSamples', 'samplingRate', ...pingSettings)

/** What all families have of the average's telemetry. The first generation's formats have no place for correlations. */
export function averageTelemetrySection({ settings: { average } }: Deployment, legacyFormats = [600, 601, 602]) {
  const { enable, fileOutput, serialOutput, dataFormat } = average.telemetrySettings
  return {
    enable: enable.value,
    averageInterval: average.averageInterval.value,
    coordinateSystem: average.coordinateSystem.value,
    fileOutputEnabled: fileOutput.value,
    serialOutputEnabled: serialOutput.value,
    dataFormat: dataFormat.value,
    cellsDivisor: 1,
    profileDivisor: 1,
    storeVelocity: true,
    storeAmplitude: true,
    storeCorrelation: !legacyFormats.includes(dataFormat.value),
    disableTilt: false,
    discardPoorCorrelatedData: dataFormat.value === 7,
    enableVerticalBinMapping: dataFormat.value === 7,
  }
}

/** Ondrel2 and 2D profiler take 0 for the average of a single second. */
export function telemetryInterval({ settings: { average } }: Deployment): number {
  return average.averageInterval.value <= 1 ? 0 : average.averageInterval.value
}

/** Nothing without wave processing. */
export function waveSections(
  { context, settings }: Deployment,
  hasMethod: boolean,
): Record<string, ConfigurationSection> {
  if (!context.application.waveProcessing.value) return {}
  const { waveProcessing } = settings
  const telemetry = waveProcessing.telemetrySettings
  return {
    waveProcessing: {
      enableWaveProcessing: true,
      mountingHeight: waveProcessing.mountingHeight.value,
      ...(hasMethod && { method: waveProcessing.mode.value }),
      ...valuesOf(waveProcessing, 'bandSeparationFrequency', 'frequencyStart', 'frequencyStep', 'frequencyEnd'),
    },
    waveTelemetry: {
      enableWaveTelemetry: telemetry.enable.value,
      dataFormat: telemetry.dataFormat.value,
      enableFourierSpectrum: telemetry.fourierSpectrum.value,
      enableParameterEstimates: telemetry.waveParameterEstimates.value,
      enableTransmitWaveDirection: telemetry.transmitWaveDirection.value,
      enableWaveBandEstimates: telemetry.waveBandEstimates.value,
      enableEnergyDensitySpectrum: telemetry.energyDensitySpectrum.value,
      enableSerialOutput: telemetry.serialOutput.value,
      enableFileOutput: telemetry.fileOutput.value,
    },
  }
}
