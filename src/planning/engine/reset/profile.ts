import { isCurrentMeterModel } from '@/instruments/planning-types/predicates'
import type { AverageSettings, BurstHrSettings, BurstSettings } from '../../document/deployment'
import type { DeploymentField } from '../../document/field'
import type { EngineContext } from '../engine-context'
import { applyLimits, labelDataFormats, removeOptions, setRequired, takeFromInstrument } from '../field-rules'
import { configuredProfileEnd, type ProfileSection } from '../ranges'

/** What the average and the bursts take from the instrument alike. */

/** A current meter has one cell behind its blanking; a profiler's user says where the profile begins and ends. */
export function initProfileFlags({ document }: EngineContext, profile: AverageSettings | BurstSettings): void {
  const isCurrentMeter = isCurrentMeterModel(document.context.instrument)
  profile.blankingDistance.required = isCurrentMeter
  setRequired(!isCurrentMeter, profile.cellSize, profile.profileStart, profile.profileEnd)
}

export function initProfile(
  { snapshot }: EngineContext,
  profile: AverageSettings | BurstSettings | BurstHrSettings,
  section: ProfileSection,
  rangeMax: number | undefined,
): void {
  const { blankingDistance, profileStart, profileEnd, numCells, cellSize, powerLevel } = profile
  takeFromInstrument(snapshot, section, { blankingDistance, numCells, cellSize, powerLevel })
  takeFromInstrument(snapshot, section, { blankingDistance: profileStart })
  const limit = { ranges: [{ min: profileStart.value, max: rangeMax }] }
  applyLimits(profileEnd, configuredProfileEnd(snapshot, section) ?? 100, limit)
}

type TelemetryOutputs = Record<'enable' | 'dataFormat' | 'fileOutput' | 'serialOutput', DeploymentField>

export function initTelemetry({ snapshot }: EngineContext, telemetry: TelemetryOutputs, section: string): void {
  const { enable, dataFormat, fileOutput: fileOutputEnabled, serialOutput: serialOutputEnabled } = telemetry
  takeFromInstrument(snapshot, section, { enable, dataFormat, fileOutputEnabled, serialOutputEnabled })
  labelDataFormats(dataFormat)
}

/** Of the first generation's formats, one is for profiles and two are for single cells. */
export function removeForeignLegacyFormats({ document }: EngineContext, dataFormat: DeploymentField): void {
  removeOptions(dataFormat, ...(isCurrentMeterModel(document.context.instrument) ? [600] : [601, 602]))
}
