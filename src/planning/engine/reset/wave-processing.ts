/*
 * Fills the wave processing settings of a plan when it is reset. The processing method comes from
 * the instrument and the mounting, and the end frequency is computed from the document, before the
 * fields go to `takeFromInstrument` for two sections of the snapshot. Labelling the data formats
 * comes last. A snapshot without average support leaves these settings untouched.
 */
import { MountingType } from '@/instruments/planning-types/enumerations'
import { isWaveCapableOndrel2 } from '@/instruments/planning-types/predicates'
import { hasAverageSupport } from '../../document/snapshot'
import type { EngineContext } from '../engine-context'
import { labelDataFormats, lockAt, takeFromInstrument } from '../field-rules'
import { maxWaveFrequency } from '../waves'

const buoys: readonly string[] = [MountingType.SurfaceBuoy, MountingType.SubsurfaceBuoy]

export function initWaveSettings({ document, snapshot }: EngineContext): void {
  if (!hasAverageSupport(snapshot)) return
  const { instrument, environment } = document.context
  // `enable` and `mode` are split off because the snapshot knows them as `enableWaveProcessing`
  // and `method`; the rest can be passed on under their own names.
  const { enable, mode, telemetrySettings: telemetry, ...sameNamed } = document.settings.waveProcessing
  if (isWaveCapableOndrel2(instrument)) lockAt('PUV', mode)
  else mode.value = buoys.includes(environment.mounting.value) ? 'SUV' : 'MLMST'
  sameNamed.frequencyEnd.value = maxWaveFrequency(document)

  takeFromInstrument(snapshot, 'waveProcessing', { ...sameNamed, enableWaveProcessing: enable, method: mode })
  takeFromInstrument(snapshot, 'waveTelemetry', {
    enableWaveTelemetry: telemetry.enable,
    dataFormat: telemetry.dataFormat,
    enableFileOutput: telemetry.fileOutput,
    enableSerialOutput: telemetry.serialOutput,
    enableFourierSpectrum: telemetry.fourierSpectrum,
    enableParameterEstimates: telemetry.waveParameterEstimates,
    enableTransmitWaveDirection: telemetry.transmitWaveDirection,
    enableWaveBandEstimates: telemetry.waveBandEstimates,
    enableEnergyDensitySpectrum: telemetry.energyDensitySpectrum,
  })
  labelDataFormats(telemetry.dataFormat)
}
