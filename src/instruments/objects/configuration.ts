import { isPlainRecord } from '@/base/objects'
import type { InstrumentConfig } from '@/engine/files/instrument-file'

/** How to measure: all that a file may bring to any instrument of its family. */
const measurementSettings = [
  ...['plan', 'alternatingPlan', 'seasonalSampling', 'deploymentConfig', 'instrument', 'trigger', 'trigger1', 'sync'],
  ...['avg', 'avgZCell', 'burst', 'burstHR', 'lADCP', 'velocity', 'velocityMisc', 'dvl', 'currentProfile'],
  ...['bottomTrack', 'altimeter', 'echo', 'echoMisc', 'spectrumSettings', 'spectrumSettings1', 'probe'],
  ...['ahrs', 'sensor', 'fastPressure', 'externalSensor', 'externalSensorA', 'additionalOnlineDataFormats'],
  ...['waveProcessing', 'waveProcessing1', 'waveTelemetry', 'waveTelemetry1', 'telemetryAvg', 'telemetryBurst'],
  ...['telemetryAltimeter', 'telemetryBt', 'telemetryVelocity', 'telemetryAhrs'],
]

/** What the user found out about one unit, or gave to it. */
const unitSettings = [
  ...['user', 'userMajorAngle', 'userMajorOffset', 'userMinorAngle', 'userMinorOffset', 'userTwoWayAngle'],
  ...['gainCalibration', 'inductiveModem'],
]

/**
 * What of a file's configuration may be written to an instrument. Never its identity, clock, file counter, factory
 * calibration, boards and network address: they stand in the file as well, and are right only in the instrument.
 */
export function writtenBack(config: InstrumentConfig, isSameUnit: boolean): InstrumentConfig {
  const names = isSameUnit ? [...measurementSettings, ...unitSettings] : measurementSettings
  const written: InstrumentConfig = {}
  for (const [name, group] of Object.entries(config)) {
    if (names.includes(name) && isPlainRecord(group)) written[name] = restoreGroup(name, group)
  }
  return written
}

function restoreGroup(name: string, group: Record<string, unknown>): unknown {
  // Bytes come out of JSON as an object of numbered members.
  if (name === 'deploymentConfig') return Uint8Array.from(Object.values(group) as number[])
  if (name !== 'instrument') return group
  // The file's line settings would cut the link that is in use.
  const { baudRate: _rate, serialProtocol: _protocol, ...rest } = group
  return rest
}

/** `getUser` and `setUser` both go by `user`; undefined for a function with another beginning. */
export function nameOfSetting(apiName: string, beginnings: readonly string[]): string | undefined {
  const beginning = beginnings.find(text => apiName.startsWith(text) && apiName.length > text.length)
  if (beginning === undefined) return undefined
  return apiName[beginning.length].toLowerCase() + apiName.slice(beginning.length + 1)
}

export function setterOf(name: string): string {
  return `set${name.charAt(0).toUpperCase()}${name.slice(1)}`
}

/** The form in which a setter takes a group: one with a single parameter wants the value alone. */
export function bareOrWhole(parameters: unknown, parameterCount: number): unknown {
  if (parameterCount !== 1 || !isPlainRecord(parameters)) return parameters
  const values = Object.values(parameters)
  return values.length === 1 ? values[0] : parameters
}

/** A group after a setter was called with `written`; undefined when that names no parameters. */
export function mergeWritten(group: unknown, written: unknown): unknown {
  if (written instanceof Uint8Array) return written.slice()
  if (!isPlainRecord(written)) return undefined
  return { ...(isPlainRecord(group) ? group : {}), ...written }
}
