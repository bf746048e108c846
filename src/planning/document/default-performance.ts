/*
 * Lays out the result figures of a plan with starting values, which stand until computed ones
 * replace them. Small factories wrap `field`, adding the unit and the `locked` attributes, and the
 * groups for average and burst are put together from their results. Both groups use the same keys
 * in places, such as 'velocityPrecision', so a key alone does not identify a figure; its place in
 * the object does.
 */
import { fieldsUnder, locked, notRequired, type Attributes } from './field-notation'

/**
 * Bound once for the whole module. The keys are therefore flat under 'performance.', without the
 * name of the group they end up in.
 */
const { field } = fieldsUnder('performance.')

/**
 * The caller's attributes come last, so they can add to the unit and to `locked` or override them.
 * The value is typed as a number; a figure that may turn into a text needs `decimalFigure`.
 */
const figure = (key: string, value: number, units: string, attributes?: Attributes) =>
  field(key, value, { units, ...locked, ...attributes })

/** A figure that becomes a text, so that it keeps its decimals. */
const decimalFigure = (key: string, value: number, units: string, attributes?: Attributes) =>
  field<number | string>(key, value, { units, ...locked, ...attributes })

/**
 * A function, not a constant, so that average and burst each get a field from a call of their own.
 * With one shared object, a count written for one would show in the other.
 */
const numberOfPings = () => field('numberOfPings', 1, { tooltip: 'performance.tooltips.numberOfPings', ...locked })
const numberOfCells = () => field('numberOfCells', 1, locked)

/** The figures that the engine computes. */
export function makeDefaultPerformance() {
  // Some keys differ from their property: `powerUsage` has the key 'energyUsage' and is an energy
  // in Wh.
  return {
    estimatedMaxLength: decimalFigure('estimatedMaxLength', 1, 'days', {
      tooltip: 'performance.tooltips.estimatedMaxLength',
    }),
    internalBatteryCapacity: figure('internalBatteryCapacity', 0, 'Wh'),
    externalBatteryCapacity: figure('externalBatteryCapacity', 0, 'Wh'),
    batteryCapacity: figure('batteryCapacity', 0, 'Wh'),
    powerUsage: figure('energyUsage', 0, 'Wh'),
    recorderCapacity: figure('recorderCapacity', 16_000_000, 'MB'),
    memoryUsage: figure('memoryUsage', 0, 'MB'),
    recorderFreeSpace: figure('recorderFreeSpace', 0, 'MB'),
    averageEffect: {
      measurementLoad: figure('averageMeasurementLoad', 1, '%'),
      numberOfPings: numberOfPings(),
      numberOfCells: numberOfCells(),
      powerLevel: figure('averagePowerLevel', 1, 'dB'),
      zCellPowerLevel: figure('zCellPowerLevel', 1, 'dB'),
      zCellVelocityRange: figure('zCellVelocityRange', 2.5, 'm/s'),
      zCellHorizontalPrecision: figure('zCellHorizontalPrecision', 1, 'cm/s'),
      ...makePrecisionsAndRanges(),
      firstCellPosition: decimalFigure('firstCellPosition', 10, 'm'),
      configuredAverageInterval: figure('configuredAverageInterval', 1, 's'),
      actualAverageInterval: figure('actualAverageInterval', 1, 's'),
    },
    burstEffect: {
      measurementLoad: figure('averageMeasurementLoad', 1, '%'),
      numberOfPings: numberOfPings(),
      numberOfCells: numberOfCells(),
      powerLevel: figure('averagePowerLevel', 0, 'dB'),
      ...makePrecisionsAndRanges(),
      rawAltimeterRecording: figure('rawAltimeterRecording', 0, 'm'),
      altimeterStart: figure('altimeterStart', 1, 'm'),
      altimeterEnd: figure('altimeterEnd', 10, 'm'),
      firstCellPosition: decimalFigure('firstCellPosition', 10, 'm'),
      nyquistFrequency: figure('nyquistFrequency', 1, 'Hz'),
      horzVelocityRange: figure('horzVelocityRange', 1, 'm/s', notRequired),
      vertVelocityRange: figure('vertVelocityRange', 1, 'm/s', notRequired),
    },
  }
}

/**
 * Called once for each effect group, and spread into the middle of it. A member of the same name
 * written after the spread would replace the one from here.
 */
function makePrecisionsAndRanges() {
  return {
    velocityPrecision: figure('velocityPrecision', 1, 'cm/s'),
    verticalPrecision: figure('verticalPrecision', 1, 'cm/s'),
    horizontalPrecision: figure('horizontalPrecision', 1, 'cm/s'),
    velocityRange: figure('velocityRange', 2.5, 'm/s'),
    desiredRange: figure('desiredRange', 10, 'm'),
    configuredRange: figure('configuredRange', 10, 'm'),
    estimatedRange: figure('estimatedRange', 10, 'm'),
  }
}
