import { isPlainRecord } from '@/base/objects'
import type { ParameterLimit } from '@/commands/types'
import type { HardwareDescription, InstrumentConfig, LimitsTable } from '@/engine/files/instrument-file'
import type { RecorderState } from '@/instruments/objects/orvex-instrument'
import type { FieldValue } from './field'

/** The instrument as it was when its plan was built. Any section may be missing. */
export interface InstrumentSnapshot {
  /** Model id. */
  id: string
  headId: string
  serialNumber: string
  type: string
  /** With a capacity of 0 when the recorder was not read. */
  recorderState?: RecorderState
  hardware: HardwareDescription
  limits: LimitsTable
  config: InstrumentConfig
}

export function configuredValue(
  { config }: Pick<InstrumentSnapshot, 'config'>,
  section: string,
  parameter: string,
): FieldValue | undefined {
  const group = config[section]
  const value = isPlainRecord(group) ? group[parameter] : undefined
  const isUsable = typeof value === 'string' || typeof value === 'boolean' || Number.isFinite(value)
  return isUsable ? (value as FieldValue) : undefined
}

export function configuredNumber(
  snapshot: Pick<InstrumentSnapshot, 'config'>,
  section: string,
  parameter: string,
): number | undefined {
  const value = configuredValue(snapshot, section, parameter)
  return typeof value === 'number' ? value : undefined
}

/** Undefined also where the instrument refused to tell. */
export function reportedLimit(
  { limits }: Pick<InstrumentSnapshot, 'limits'>,
  section: string,
  parameter: string,
): ParameterLimit | undefined {
  return (limits[section] || undefined)?.[parameter] || undefined
}

/** The lower bound of the first range that the instrument reported. */
export function limitMin(
  snapshot: Pick<InstrumentSnapshot, 'limits'>,
  section: string,
  parameter: string,
): number | undefined {
  const min = reportedLimit(snapshot, section, parameter)?.ranges?.[0]?.min
  return typeof min === 'number' ? min : undefined
}

/** The upper bound of the first range that the instrument reported. */
export function limitMax(
  snapshot: Pick<InstrumentSnapshot, 'limits'>,
  section: string,
  parameter: string,
): number | undefined {
  const max = reportedLimit(snapshot, section, parameter)?.ranges?.[0]?.max
  return typeof max === 'number' ? max : undefined
}

/** A section whose limits the instrument refused counts as being there. */
export const hasAverageLimits = ({ limits }: InstrumentSnapshot) => limits.avg !== undefined

export const hasAverageSupport = (snapshot: InstrumentSnapshot) =>
  hasAverageLimits(snapshot) && snapshot.config.avg !== undefined

export const hasModemSupport = (snapshot: InstrumentSnapshot) =>
  hasParameter(snapshot, 'telemetryAvg', 'inductiveModemOutput')

export const hasSyncSupport = (snapshot: InstrumentSnapshot) => hasParameter(snapshot, 'sync', 'enable')

function hasParameter(snapshot: InstrumentSnapshot, section: string, parameter: string): boolean {
  return (
    reportedLimit(snapshot, section, parameter) !== undefined &&
    configuredValue(snapshot, section, parameter) !== undefined
  )
}
