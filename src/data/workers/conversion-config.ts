import { ExportLevel } from '@/records/export-level'
import type { SensorConfigTree } from '@/records/orvex/sensor-config'

export type OutputFormat = 'CSV' | 'Zip' | 'Matlab'

/** The first four are those of `CoordinateSystem`. `VEHICLE` and `UNKNOWN` only describe records: nobody asks for them. */
export enum PreferredCoordinateSystem {
  ENU = 0,
  XYZ = 1,
  BEAM = 2,
  SDU = 3,
  VEHICLE = 4,
  ORIGINAL = 5,
  UNKNOWN = 6,
}

export enum ConversionState {
  loading = 0,
  canceled = 1,
  converting = 2,
  saving = 3,
  done = 4,
  failed = 5,
}

/** The settings of one job. */
export interface ConversionConfig {
  /** The lowest level that is written. */
  level: ExportLevel
  outputFormat: OutputFormat
  delimiter: string
  /** The record ids to convert; none: all. */
  validDatasetIds: readonly number[]
  /** Ids that the scan leaves out. */
  ignoreDatasetIds: readonly number[]
  /** Empty, or start and end, both included. */
  dateRange: readonly Date[]
  preferredCoordinateSystem: PreferredCoordinateSystem
  includeUnitsFile: boolean
  /** Numbers with all their digits, in place of each column's precision. */
  useAllDecimals: boolean
}

/** The settings as they come out of their JSON text. */
export type SentConversionConfig = Omit<ConversionConfig, 'dateRange'> & { dateRange: readonly (Date | string)[] }

export const defaultConversionConfig: Readonly<ConversionConfig> = {
  level: ExportLevel.basic,
  outputFormat: 'CSV',
  delimiter: ';',
  validDatasetIds: [],
  ignoreDatasetIds: [],
  dateRange: [],
  preferredCoordinateSystem: PreferredCoordinateSystem.ORIGINAL,
  includeUnitsFile: true,
  useAllDecimals: false,
}

/** For recordings without a configuration text. */
export const defaultSensorConfig: SensorConfigTree = { ID: { STR: 'Unknown Sensor', SN: 0 }, GETCLOCKSTR: { TIME: '' } }

export const STRING_DATA_ID = 160
/** Their complex samples fit into no table: only MAT-files take them. */
export const RAW_ECHOSOUNDER_IDS: readonly number[] = [35, 36]

/** Turns the ends of the date range back into dates, in place. */
export function normalizeConversionConfig(cfg: SentConversionConfig): ConversionConfig {
  if (cfg.dateRange.length === 2) cfg.dateRange = cfg.dateRange.map(end => new Date(end))
  return cfg as ConversionConfig
}
