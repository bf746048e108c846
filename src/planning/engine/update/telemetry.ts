/*
 * Settles which outputs carry the telemetry, and then which of its settings show. Modem, average,
 * burst, waves and attitude each have a switch of their own, and the fields below it follow that
 * switch. Values are forced before the flags are set, since the flags read the switches that the
 * modem or an absent sensor may have changed.
 */
import { isPellixModel } from '@/instruments/planning-types/predicates'
import type { Deployment, InstrumentGroup } from '../../document/deployment'
import type { DeploymentField } from '../../document/field'
import { isDeveloperMode, type EngineContext } from '../engine-context'
import { lockAt, setReadonly, setRequired } from '../field-rules'

type Outputs = Record<'enable' | 'fileOutput' | 'serialOutput', DeploymentField<boolean>>

/** It is always told to write the telemetry file, and never a threshold. */
const isVeyra = ({ type }: InstrumentGroup) => type.value === 'veyra'

/** What goes out while the instrument measures, and by which way. */
export function updateTelemetry({ document }: EngineContext): void {
  updateModemFlags(document)
  updateTelemetryOutputs(document)
  updateAverageTelemetryFlags(document)
  updateBurstTelemetryFlags(document)
  updateWaveTelemetryFlags(document)
  updateAhrsTelemetryFlags(document)
}

function updateModemFlags({ context }: Deployment) {
  const { enable, deviceId, hostId, powerLevel } = context.instrument.modem
  setRequired(enable.value, deviceId, hostId, powerLevel)
}

function updateTelemetryOutputs(document: Deployment) {
  const { average, burst, waveProcessing } = document.settings
  const hasModem = document.context.instrument.modem.enable.value
  // Written on every update, so the switch is free again as soon as the modem is off.
  average.telemetrySettings.enable.readonly = hasModem
  if (hasModem) average.telemetrySettings.enable.value = true
  // Follows the modem both ways: locked on with it and locked off without it.
  lockAt(hasModem, average.telemetrySettings.immOutput)
  // The modem counts as an output, so the file may stay off beside it.
  keepOneOutput(average.telemetrySettings, hasModem)
  // Has to follow keepOneOutput, which would otherwise unlock the file again.
  if (isVeyra(document.context.instrument)) lockAt(true, average.telemetrySettings.fileOutput)

  keepOneOutput(burst.telemetrySettings)
  // Even where that leaves the burst without any output.
  if (!isDeveloperMode(document)) {
    burst.telemetrySettings.fileOutput.value = false
    burst.telemetryAhrsSettings.serialOutput.value = false
  }
  // Attitude data can't go out while the sensor is off.
  if (!burst.ahrs.value) burst.telemetryAhrsSettings.enable.value = false

  const waves = waveProcessing.telemetrySettings
  const extras = [
    waves.fourierSpectrum,
    waves.transmitWaveDirection,
    waves.waveBandEstimates,
    waves.energyDensitySpectrum,
  ]
  keepOneOutput(waves)
  // The wave parameters go along whenever wave telemetry is on. The extras are free to choose
  // then, and are cleared and locked without it.
  lockAt(waves.enable.value, waves.waveParameterEstimates)
  if (waves.enable.value) setReadonly(false, ...extras)
  else lockAt(false, ...extras)
}

/** The file is the output that is left when there is no other. */
function keepOneOutput({ enable, fileOutput, serialOutput }: Outputs, hasOtherOutput = false) {
  setReadonly(!enable.value, fileOutput, serialOutput)
  if (!enable.value) serialOutput.value = false
  // A switched-off telemetry has just lost its serial output, so its file is set as well and an
  // output is ready when it is switched on again. With the serial output on, the file stays as
  // chosen.
  if (!serialOutput.value && !hasOtherOutput) fileOutput.value = true
}

function updateAverageTelemetryFlags({ context: { instrument }, settings }: Deployment) {
  const { enable, dataFormat, fileOutput, serialOutput, immOutput, correlationThreshold } =
    settings.average.telemetrySettings
  setRequired(enable.value, dataFormat, fileOutput, serialOutput)
  immOutput.required = enable.value && instrument.type.value === 'ondrel2'
  correlationThreshold.required = enable.value && !isPellixModel(instrument) && !isVeyra(instrument)
}

function updateBurstTelemetryFlags(document: Deployment) {
  // The file output is taken out of the group because it needs developer mode on top of the
  // switch; the rest follow the switch alone.
  const { enable, fileOutput, ...others } = document.settings.burst.telemetrySettings
  setRequired(enable.value, ...Object.values(others))
  fileOutput.required = enable.value && isDeveloperMode(document)
}

function updateWaveTelemetryFlags({ settings }: Deployment) {
  const { enable, ...others } = settings.waveProcessing.telemetrySettings
  setRequired(enable.value, ...Object.values(others))
}

function updateAhrsTelemetryFlags(document: Deployment) {
  const { enable, dataFormat, fileOutput, serialOutput } = document.settings.burst.telemetryAhrsSettings
  setRequired(enable.value, dataFormat, fileOutput)
  // Only developers see the serial output here; for the burst's own telemetry it is the file that
  // is kept for them.
  serialOutput.required = enable.value && isDeveloperMode(document)
}
