/*
 * Builds the starting settings for each kind of measurement, with the limits, steps, units and
 * choices of their fields. Attribute sets such as `distance` and field factories such as
 * `powerLevel` hold what groups have in common, and each `make` function combines them with fields
 * of its own. Nearly all groups use one flat key prefix, so equal keys occur in several groups and
 * only the place in the object tells the fields apart. Limits describe one field at a time;
 * relations between fields, such as profile start and end, are not expressed here.
 */
import { Bandwidth } from '@/instruments/planning-types/enumerations'
import { fieldsUnder, locked, notRequired, whole } from './field-notation'

/**
 * Used by the factories below and by each group except the echosounder, which binds helpers to a
 * deeper prefix.
 */
const { field, number, checkbox, select, selectNumber } = fieldsUnder('settings.measurement.')

const tooltip = (key: string) => ({ tooltip: `settings.measurement.tooltips.${key}` })
/**
 * Spread this first and put exceptions after it: `{ ...distance, step: 0.05 }` keeps 1 to 20 m but
 * moves in steps of 0.05.
 */
const distance = { min: 1, max: 20, step: 0.1, units: 'm' }
/**
 * The fields that use this start at 0 dB, the upper limit, so a user can only lower them.
 */
const level = { min: -20, max: 0, step: 1, units: 'dB' }
/**
 * Mostly spread after the limits, so what `whole` brings wins over an equal attribute written
 * before it.
 */
const seconds = { units: 's', ...whole }
const df = { units: 'DF' }

// Fields that several groups have alike.
const cellSize = () => number('cellSize', 1, { ...distance, hint: 'min: 1, max: 20' })
/**
 * The start differs by use: 'ENU' for averages and burst telemetry, 'BEAM' for the burst itself.
 * The parameter is a plain string, so the compiler would accept a start that is not among the
 * three choices.
 */
const coordinateSystem = (value: string) => select('coordinateSystem', value, ['ENU', 'XYZ', 'BEAM'])
/**
 * The shared fields are functions so that each group makes its own. As one constant, a power level
 * changed for averages would change for bursts too.
 */
const powerLevel = () => number('powerLevel', 0, { ...level, ...tooltip('powerLevel') })
const measurementInterval = () => number('measurementInterval', 10, { min: 1, max: 20, step: 1, ...seconds })
/**
 * `makeBurst` calls this twice, for the burst and for its telemetry. Both start at 1024 under the
 * same key, yet are separate fields.
 */
const numSamples = () => number('numSamples', 1024, { min: 1, max: 2_000_000, ...whole })
/**
 * Only for bursts and waves. The AHRS has limits of its own, 0 to 64 Hz, and the echosounder a
 * fixed list of rates.
 */
const samplingRate = () => number('samplingRate', 1, { min: 1, max: 8, units: 'Hz' })
const autoMeasurementLoad = () => checkbox('autoMeasurementLoad', true, tooltip('autoMeasurementLoad'))
/**
 * Stands beside `autoMeasurementLoad` in averages, bursts and waves. That checkbox starts on, so
 * the 50 % here is the start of the manual value.
 */
const measurementLoad = () =>
  number('measurementLoad', 50, { min: 0, max: 100, step: 1, units: '%', ...tooltip('measurementLoad') })
const numBeams = () => field('numBeams', 3, { min: 1, max: 5, ...whole })
/**
 * Averages start narrow and bursts broad. Typed by the enum, so a start outside the choices does
 * not compile.
 */
const bandwidthSelection = (value: Bandwidth) => select('bandwidthSelection', value, Object.values(Bandwidth))

/** How each kind of measurement is set up. */
export function makeDefaultSettings() {
  // Type aliases such as `AverageSettings` and `BurstHrSettings` are taken from these members by
  // name, so renaming one breaks them.
  return {
    average: makeAverage(),
    burst: makeBurst(),
    burstHR: makeBurstHr(),
    waves: makeWaves(),
    waveProcessing: makeWaveProcessing(),
    echosounder: makeEchosounder(),
  }
}

/**
 * Telemetry fields need keys of their own because the prefix is flat: 'dataFormat' already belongs
 * to the recorded format, so the telemetry one is 'telemetryFormat'. For the same reason the keys
 * of the Z cell carry 'zCell.' before names such as 'cellSize'.
 */
function makeAverage() {
  return {
    profileStart: number('profileStart', 1, distance),
    profileEnd: number('profileEnd', 10, distance),
    numCells: number('numCells', 1, { min: 1, max: 256 }),
    cellSize: cellSize(),
    blankingDistance: number('blankingDistance', 1, { ...distance, ...tooltip('blankingDistance') }),
    dataFormat: selectNumber('dataFormat', 7, [2, 3, 7], { ...df, ...notRequired }),
    coordinateSystem: coordinateSystem('ENU'),
    powerLevel: powerLevel(),
    averageInterval: number('averageInterval', 1, { min: 1, max: 20, ...seconds }),
    measurementInterval: measurementInterval(),
    velocityRange: number('velocityRange', 2.5, { min: 1, max: 5, units: 'm/s' }),
    autoMeasurementLoad: autoMeasurementLoad(),
    measurementLoad: measurementLoad(),
    numPings: number('numPings', 1, locked),
    numBeams: numBeams(),
    bandwidthSelection: bandwidthSelection(Bandwidth.Narrow),
    telemetrySettings: {
      enable: checkbox('telemetryOutput', false),
      dataFormat: selectNumber('telemetryFormat', 100, [3, 100, 101, 102, 103, 104, 150], df),
      fileOutput: checkbox('fileOutput', true),
      serialOutput: checkbox('serialOutput', false),
      immOutput: checkbox('immOutput', false),
      correlationThreshold: number('correlationThreshold', 50, { min: 0, max: 90, step: 1, units: '%' }),
    },
    zCell: checkbox('zCell', true),
    zCellSettings: {
      cellSize: number('zCell.cellSize', 1, distance),
      blankingDistance: number('zCell.blankingDistance', 1, { ...distance, step: 0.05 }),
      powerLevel: number('zCell.powerLevel', 0, { ...level, ...locked }),
      velocityRange: number('zCell.velocityRange', 1, { min: 1, max: 20, units: 'm/s' }),
    },
  }
}

/**
 * Resembles `makeAverage`, but the two differ in details, so compare before merging them. The
 * blanking distance here has no step, for example, and the velocity range moves in steps of 0.01.
 */
function makeBurst() {
  // `telemetrySettings` and `telemetryAhrsSettings` use the same keys for output and format, and
  // differ in the one format each offers: 700 and 750. The lowest altimeter end, 1.5, lies 1 above
  // the lowest start, 0.5.
  return {
    profileStart: number('profileStart', 1, distance),
    profileEnd: number('profileEnd', 10, distance),
    numCells: number('numCells', 1, { min: 1, max: 256 }),
    cellSize: cellSize(),
    blankingDistance: number('blankingDistance', 1, { min: 1, max: 20, units: 'm', ...tooltip('blankingDistance') }),
    dataFormat: selectNumber('dataFormat', 7, [2, 3, 7], df),
    coordinateSystem: coordinateSystem('BEAM'),
    powerLevel: powerLevel(),
    continuous: checkbox('continuous', false),
    numSamples: numSamples(),
    samplingRate: samplingRate(),
    duration: number('duration', 60, { min: 0, max: 3600, step: 1, ...seconds, hint: 'min: 0, max: 3600' }),
    samplingVolume: number('samplingVolume', 1, { min: 0.5, max: 10, units: 'mm' }),
    transmitLength: number('transmitLength', 1, { min: 0.5, max: 100, units: 'mm' }),
    receiveLength: number('receiveLength', 1, { min: 0.5, max: 100, units: 'mm' }),
    measurementInterval: measurementInterval(),
    velocityRange: number('velocityRange', 2.5, { min: 1, max: 5, step: 0.01, units: 'm/s' }),
    extendedVelocityRange: checkbox('extendedVelocityRange', false, notRequired),
    autoMeasurementLoad: autoMeasurementLoad(),
    measurementLoad: measurementLoad(),
    numPings: number('numPings', 1, { min: 1, max: 256, ...locked }),
    numBeams: numBeams(),
    bandwidthSelection: bandwidthSelection(Bandwidth.Broad),
    altimeter: checkbox('altimeter', false, notRequired),
    rawAltimeterRecording: number('rawAltimeterRecording', 0, { min: 0, max: 65535 }),
    altimeterStart: number('altimeterStart', 1, { min: 0.5, max: 60 }),
    altimeterEnd: number('altimeterEnd', 5, { min: 1.5, max: 60 }),
    telemetrySettings: {
      enable: checkbox('telemetryOutput', false),
      numSamples: numSamples(),
      coordinateSystem: coordinateSystem('ENU'),
      fileOutput: checkbox('fileOutput', false),
      serialOutput: checkbox('serialOutput', false),
      dataFormat: selectNumber('telemetryFormat', 700, [700], df),
    },
    velocity: checkbox('enableVelocity', true),
    ahrs: checkbox('enableAhrs', false),
    ahrsSettings: {
      samplingRate: number('ahrs.samplingRate', 0, { min: 0, max: 64, units: 'Hz' }),
      dataFormat: selectNumber('ahrs.dataFormat', 8, [8], df),
      algorithm: select('ahrs.algorithm', 'STATIC', ['STATIC', 'DYNAMIC', 'IMU']),
    },
    telemetryAhrsSettings: {
      enable: checkbox('telemetryOutput', false),
      fileOutput: checkbox('fileOutput', false),
      serialOutput: checkbox('serialOutput', false),
      dataFormat: selectNumber('telemetryFormat', 750, [750], df),
    },
  }
}

/**
 * Works on a finer scale than the other profiles, so it does not use the shared `cellSize`: its
 * lower limit of 1 m would exclude the whole range here. From 0.02 to 0.25 m in steps of 0.01
 * there are 24 sizes.
 */
function makeBurstHr() {
  // Only the step changes, from 0.1 to 0.01; the limits stay 1 to 20 m.
  const fineDistance = { ...distance, step: 0.01 }
  // Shared by both pulse lags, tooltip included; `pulseLag5` only adds `notRequired`.
  const lag = { min: 1, max: 10, step: 0.01, units: 'm', ...tooltip('pulseLag') }
  // The start of 0.1 m is also the lower limit, which `distance` with its minimum of 1 would not
  // allow.
  const blanking = { min: 0.1, max: 4, units: 'm', ...tooltip('blankingDistance') }
  return {
    profileStart: number('profileStart', 1, fineDistance),
    profileEnd: number('profileEnd', 10, fineDistance),
    numCells: number('numCells', 100, { min: 1, max: 256, ...notRequired }),
    cellSize: number('cellSize', 0.02, { min: 0.02, max: 0.25, step: 0.01, units: 'm', hint: 'min: 0.02, max: 0.25' }),
    blankingDistance: number('blankingDistance', 0.1, { ...blanking, ...notRequired }),
    processingOption: number('processing', 0, { min: 0, max: 2, units: 'm', ...notRequired }),
    pulseLag: number('pulseLag', 2, lag),
    pulseLag5: number('pulseLag5', 2, { ...lag, ...notRequired }),
    sideCorrelators: number('sideCorrelators', 6, { min: 1, max: 6, units: 'm', ...notRequired }),
    powerLevel: powerLevel(),
    extendedVelocityRange: checkbox('extendedVelocityRange', false),
  }
}

/**
 * Takes its fields from the shared factories except the power level, which has the usual range and
 * tooltip but sets no step.
 */
function makeWaves() {
  return {
    powerLevel: number('powerLevel', 0, { min: -20, max: 0, units: 'dB', ...tooltip('powerLevel') }),
    measurementInterval: measurementInterval(),
    numSamples: numSamples(),
    samplingRate: samplingRate(),
    autoMeasurementLoad: autoMeasurementLoad(),
    measurementLoad: measurementLoad(),
  }
}

function makeWaveProcessing() {
  // Fixes the step at 0.01 Hz for all frequencies of this group. The starting band from 0.02 to
  // 0.99 Hz thus covers 98 frequencies, both ends counted. Equal limits, as for `frequencyStep`,
  // leave one possible value.
  const hertz = (min: number, max: number) => ({ min, max, step: 0.01, units: 'Hz' })
  // File output and parameter estimates start ticked although `enable` starts off.
  return {
    enable: checkbox('enable', false),
    mountingHeight: number('mountingHeight', 0.5, { min: 0.1, max: 100, step: 0.1, units: 'm' }),
    mode: select('mode', 'MLMST', ['MLMST', 'PUV', 'SUV']),
    bandSeparationFrequency: number('bandSeparationFrequency', 0.2, hertz(0.04, 0.97)),
    frequencyStart: number('frequencyStart', 0.02, hertz(0.02, 0.49)),
    frequencyStep: number('frequencyStep', 0.01, hertz(0.01, 0.01)),
    frequencyEnd: number('frequencyEnd', 0.99, hertz(0.1, 0.99)),
    telemetrySettings: {
      enable: checkbox('telemetryOutput', false),
      dataFormat: selectNumber('telemetryFormat', 500, [500, 501, 502], df),
      fileOutput: checkbox('fileOutput', true),
      serialOutput: checkbox('serialOutput', false),
      fourierSpectrum: checkbox('fourierSpectrum', false),
      waveParameterEstimates: checkbox('waveParameterEstimates', true),
      transmitWaveDirection: checkbox('transmitWaveDirection', false),
      waveBandEstimates: checkbox('waveBandEstimates', false),
      energyDensitySpectrum: checkbox('energyDensitySpectrum', false),
    },
  }
}

function makeEchosounder() {
  // These names hide the module's helpers, so keys here go under 'echoSounder.'. The shared
  // factories still use the outer prefix: calling `powerLevel()` in this function would give a key
  // outside the group.
  const { number, checkbox, selectNumber } = fieldsUnder('settings.measurement.echoSounder.')
  // Equal limits make 6000 kHz the only value for both frequencies.
  const frequency = { min: 6000, max: 6000, step: 1, units: 'kHz' }
  const rawInterval = { min: 0, max: 100, step: 1, ...seconds }
  // The fields ending in 1 and 2 describe two channels with the same limits and starts. Change
  // them in pairs to keep the channels alike.
  return {
    samplingRate: selectNumber('samplingRate', 1, [1, 2, 4, 8, 16, 32, 64], { units: 'Hz' }),
    numBins: number('numBins', 10, { min: 1, max: 1600, ...whole }),
    binSize: number('binSize', 2, { min: 2, max: 10, step: 0.1, units: 'mm' }),
    blankingDistance: number('blankingDistance', 0.01, { min: 0.01, max: 0.2, step: 0.01, units: 'm' }),
    dataFormat: selectNumber('dataFormat', 8, [8], df),
    frequency1: number('frequency1', 6000, frequency),
    transmissionLenFreq1: selectNumber('transmissionLenFreq1', 2, [2, 4, 6, 8], { units: 'mm' }),
    powerLevel1: number('powerLevel1', 0, level),
    pulseCompressionFreq1: checkbox('pulseCompressionFreq1', false),
    channelFreq1: selectNumber('channelFreq1', 4, [4], { units: 'Hz' }),
    rawRecordingIntervalFreq1: number('rawRecordingIntervalFreq1', 0, rawInterval),
    frequency2: number('frequency2', 6000, frequency),
    transmissionLenFreq2: selectNumber('transmissionLenFreq2', 2, [2, 4, 6, 8], { units: 'mm' }),
    powerLevel2: number('powerLevel2', 0, level),
    pulseCompressionFreq2: checkbox('pulseCompressionFreq2', false),
    channelFreq2: selectNumber('channelFreq2', 4, [4], { units: 'Hz' }),
    rawRecordingIntervalFreq2: number('rawRecordingIntervalFreq2', 0, rawInterval),
  }
}
