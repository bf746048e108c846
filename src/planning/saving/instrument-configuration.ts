/*
 * Translates a planned deployment into the parameters of the instrument's setting commands. The
 * instrument type picks one builder, which copies field values into sections and spreads in the
 * optional ones only when their condition holds; spreading false adds no key. Within a section a
 * later entry replaces an earlier one of the same name, which several builders use to adjust the
 * shared sections. getConfigurationCommands finds a setter by each section's key, so a key unknown
 * to the protocol yields only a warning and no command.
 */
import { compareFirmwareVersions, type FirmwareVersionNumbers } from '@/base/versions'
import type { Deployment } from '../document/deployment'
import {
  averageSection,
  averageTelemetrySection,
  burstSection,
  concurrentPlanSection,
  soundVelocityOf,
  telemetryInterval,
  valuesOf,
  waveSections,
  type ConfigurationSection,
} from './configuration-sections'

/**
 * A plan as the instrument takes it: one section for each setting command (`plan` for `setPlan`), sent in the order of
 * the keys. What is not to be sent is left out, never undefined: the instrument object would take that for its setting.
 */
export type InstrumentConfiguration = { plan: ConfigurationSection } & Record<string, ConfigurationSection | string>

/**
 * Either number may be missing; isAtLeast then counts it as lower than any real one.
 */
type Firmware = Partial<FirmwareVersionNumbers> | undefined

/** Undefined for an instrument that can't be planned. Without a firmware version it is taken for the newest. */
export function buildInstrumentConfiguration(
  document: Deployment | undefined,
  firmware?: Firmware,
): InstrumentConfiguration | undefined {
  switch (document?.context.instrument.type.value) {
    case 'ondrel2':
      return buildOndrel2(document, firmware)
    case 'welm2':
      return buildWelm2(document, firmware)
    case 'horizontalProfiler2D':
      return buildHorizontalProfiler2D(document)
    case 'veyra':
      return buildVeyra(document)
    case 'pellix2':
      return buildPellix2(document)
    // A missing document ends here too, because the optional chain gives undefined.
    default:
      return undefined
  }
}

/**
 * High resolution and the average exclude each other: with it, the profile is switched off in the
 * plan and the average, its telemetry and the Z-cell are left out, while the burst and its high
 * resolution settings go along. Wave measurements alone add a burst beside the average.
 */
function buildOndrel2(document: Deployment, firmware: Firmware): InstrumentConfiguration {
  const { instrument, application } = document.context
  const { average, burstHR } = document.settings
  const highResolution = application.highResolution.value
  const hasBurst = application.waveMeasurements.value || highResolution
  const hasModem = instrument.modem.enable.value
  // The Z-cell is measured as part of the average, so it falls away with it, even when its field
  // is still ticked.
  const hasZCell = !highResolution && average.zCell.value
  // With high resolution the average's telemetry is not sent. Its ticked serial output must then
  // not count, or the plan would keep the plain records off a line that nothing else uses.
  const hasSerialTelemetry = !highResolution && average.telemetrySettings.serialOutput.value
  // In telemetryAvg the interval comes after the shared section in order to replace its value: an
  // average of 1 second is sent as 0, one of 60 as 60. The modem's output is named only when the
  // modem itself is configured.
  return {
    plan: concurrentPlanSection(document, !highResolution, hasBurst, hasSerialTelemetry),
    externalSensor: {
      enable: instrument.digitalInput.value,
      type: instrument.digitalInputType.value,
      powerOutput: instrument.powerOutput.value,
    },
    ...(isAtLeast(firmware, 10003, 9) && { softwareMetaData: document.info.swVersion }),
    ...(hasModem && { inductiveModem: valuesOf(instrument.modem, 'enable', 'deviceId', 'hostId', 'powerLevel') }),
    ...(!highResolution && {
      avg: { ...averageSection(document), zCell: Number(hasZCell) },
      telemetryAvg: {
        ...averageTelemetrySection(document),
        averageInterval: telemetryInterval(document),
        ...(hasModem && { inductiveModemOutput: average.telemetrySettings.immOutput.value }),
        ...valuesOf(average.telemetrySettings, 'correlationThreshold'),
      },
    }),
    ...(hasZCell && {
      avgZCell: valuesOf(average.zCellSettings, 'blankingDistance', 'cellSize', 'powerLevel', 'velocityRange'),
    }),
    ...(hasBurst && { burst: { ...burstSection(document), highResolution } }),
    ...(highResolution && {
      burstHR: valuesOf(burstHR, 'numCells', 'cellSize', 'blankingDistance', 'powerLevel', 'pulseLag'),
    }),
    ...waveSections(document, false),
  }
}

/**
 * The average is always on here, and wave measurements add a burst with its own telemetry. That
 * burst always runs the altimeter, and its telemetry always goes to a file, whatever the document
 * says. Unlike for an Ondrel2, the software version is a named parameter and the wave processing
 * includes its method.
 */
function buildWelm2(document: Deployment, firmware: Firmware): InstrumentConfiguration {
  const { average, burst } = document.settings
  const hasWaves = document.context.application.waveMeasurements.value
  // The burst's telemetry is sent only with waves, so without them its serial output must not take
  // the line from the plain records.
  const hasSerialTelemetry =
    average.telemetrySettings.serialOutput.value || (hasWaves && burst.telemetrySettings.serialOutput.value)
  return {
    plan: concurrentPlanSection(document, true, hasWaves, hasSerialTelemetry),
    avg: averageSection(document),
    telemetryAvg: {
      ...averageTelemetrySection(document),
      ...valuesOf(average.telemetrySettings, 'correlationThreshold'),
    },
    ...(isAtLeast(firmware, 9002, 4) && { softwareMetaData: { softwareVersion: document.info.swVersion } }),
    ...(hasWaves && {
      burst: {
        ...burstSection(document),
        altimeter: true,
        ...valuesOf(burst, 'altimeterStart', 'altimeterEnd'),
        rawAltimeterRecording: 1,
      },
      telemetryBurst: {
        enable: burst.telemetrySettings.enable.value,
        coordinateSystem: burst.coordinateSystem.value,
        fileOutputEnabled: true,
        serialOutputEnabled: burst.telemetrySettings.serialOutput.value,
        dataFormat: burst.telemetrySettings.dataFormat.value,
      },
    }),
    ...waveSections(document, true),
  }
}

/**
 * Only the average is measured, so the plan has no burst parameters at all. The shorter list of
 * formats makes 602 store correlations here, unlike in the other families, and an interval of 1
 * second is sent as 0.
 */
function buildHorizontalProfiler2D(document: Deployment): InstrumentConfiguration {
  // The same serial output field has two effects: it goes into the telemetry section, and it
  // switches the plain records off in the plan.
  const { measurementInterval, telemetrySettings } = document.settings.average
  return {
    plan: {
      profileInterval: measurementInterval.value,
      profileEnabled: true,
      salinity: document.context.environment.salinity.value,
      soundVelocity: soundVelocityOf(document),
      filename: document.name.value,
      serialOutputEnabled: document.serialOutput.value && !telemetrySettings.serialOutput.value,
    },
    avg: averageSection(document),
    telemetryAvg: {
      ...averageTelemetrySection(document, [600, 601]),
      averageInterval: telemetryInterval(document),
      ...valuesOf(telemetrySettings, 'correlationThreshold'),
    },
  }
}

/**
 * The file output is set after the shared telemetry section, so it is on whatever the field holds.
 * The telemetry's serial output does not affect the plan's here, and an average interval of 1
 * second stays 1.
 */
function buildVeyra(document: Deployment): InstrumentConfiguration {
  return {
    plan: {
      profileInterval: document.settings.average.measurementInterval.value,
      profileEnabled: true,
      salinity: document.context.environment.salinity.value,
      burstEnabled: false,
      soundVelocity: soundVelocityOf(document),
      filename: document.name.value,
      serialOutputEnabled: document.serialOutput.value,
    },
    avg: averageSection(document),
    telemetryAvg: { ...averageTelemetrySection(document), fileOutputEnabled: true },
  }
}

/**
 * Everything is measured in the burst, so there is no average section and the plan has no profile.
 * The sections for the AHRS, synchronization and the external sensor are sent even when these are
 * off, with the state in a flag, whereas the echo section goes only with the echosounder. The
 * spectrum is never used, yet its settings are sent with fixed values.
 */
function buildPellix2(document: Deployment): InstrumentConfiguration {
  const { instrument, application, environment } = document.context
  const { burst, echosounder } = document.settings
  const { telemetrySettings: telemetry, telemetryAhrsSettings: ahrsTelemetry } = burst
  // Velocity and AHRS telemetry share these three outputs; what differs between them is added at
  // each place of use.
  const outputsOf = ({ fileOutput, serialOutput, dataFormat }: typeof ahrsTelemetry) => ({
    fileOutputEnabled: fileOutput.value,
    serialOutputEnabled: serialOutput.value,
    dataFormat: dataFormat.value,
  })
  // Where valuesOf is called several times in one section, the calls keep the parameters in the
  // order in which they are sent, with renamed ones in between.
  return {
    plan: {
      burstEnabled: true,
      salinity: environment.salinity.value,
      soundVelocity: soundVelocityOf(document),
      filename: document.name.value,
      serialOutputEnabled: document.serialOutput.value,
    },
    burst: {
      ...valuesOf(burst, 'measurementInterval', 'duration'),
      useVelocity: burst.velocity.value,
      useEcho: application.echosounder.value,
      useSpectrum: false,
      altimeter: false,
      externalSensor: instrument.externalSensorA.enable.value,
      useAhrs: burst.ahrs.value,
      useProbeCheck: false,
    },
    spectrumSettings: {
      samplingRate: 1,
      bandwidth: 'BROAD',
      decimateRawData: false,
      numberOfFrequencyBins: 1024,
      numberOfBeams: 3,
      useBeamWhenFull: 3,
      useBeams: 123,
    },
    velocity: {
      ...valuesOf(burst, 'samplingRate', 'powerLevel', 'dataFormat', 'transmitLength', 'receiveLength'),
      ...valuesOf(burst, 'velocityRange', 'coordinateSystem'),
      numberOfPings: burst.numPings.value,
      bandwidth: burst.bandwidthSelection.value,
    },
    ahrs: valuesOf(burst.ahrsSettings, 'samplingRate', 'dataFormat', 'algorithm'),
    sync: {
      enable: instrument.sync.enable.value,
      function: instrument.sync.mode.value,
      type: instrument.sync.type.value,
    },
    externalSensorA: valuesOf(instrument.externalSensorA, 'enable', 'id', 'type', 'samplingRate'),
    telemetryVelocity: {
      enable: telemetry.enable.value,
      numberOfSamples: telemetry.numSamples.value,
      coordinateSystem: telemetry.coordinateSystem.value,
      ...outputsOf(telemetry),
    },
    telemetryAhrs: { enable: ahrsTelemetry.enable.value, ...outputsOf(ahrsTelemetry) },
    ...(application.echosounder.value && {
      echo: {
        ...valuesOf(echosounder, 'samplingRate', 'numBins', 'binSize', 'blankingDistance'),
        dataformat: echosounder.dataFormat.value,
        ...valuesOf(echosounder, 'frequency1', 'transmissionLenFreq1', 'powerLevel1', 'pulseCompressionFreq1'),
        ...valuesOf(echosounder, 'channelFreq1', 'rawRecordingIntervalFreq1'),
      },
    }),
  }
}

/**
 * Decides whether a command that came with a certain firmware can be sent.
 */
function isAtLeast(firmware: Firmware, dsp: number, dspMinor: number): boolean {
  // No version at all means the newest, so everything is sent. An empty object is different: both
  // its numbers are missing, and it fails every threshold used here.
  if (!firmware) return true
  // With -1 for a missing number, 10003 without a minor one stays below 10003.9, while 10004
  // without one is still above it.
  return compareFirmwareVersions({ dsp: firmware.dsp ?? -1, dspMinor: firmware.dspMinor ?? -1 }, { dsp, dspMinor }) >= 0
}
