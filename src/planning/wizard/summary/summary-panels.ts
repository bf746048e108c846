/*
 * Lists the panels that show what a plan yields and the settings that can be changed beside it,
 * and gives the short name of the instrument and the state of the drawer. The effect rows come
 * from `performance`, one panel for each profile that is chosen in the application. The functions
 * read their arguments alone and keep no state, so the caller has to remember whether the drawer
 * was open.
 */
import type { Deployment } from '../../document/deployment'
import { pickRows, type Panel } from '../steps/panel'

/** What the plan gives: a panel for the average and one for the burst, as far as they are measured. */
export function listEffectPanels({ context: { application }, performance }: Deployment): Panel[] {
  const { averageEffect: average, burstEffect: burst } = performance
  // The literal types let `pickRows` check each name against both effects.
  const ranges = ['desiredRange', 'configuredRange', 'estimatedRange', 'firstCellPosition'] as const
  const precisions = ['velocityPrecision', 'horizontalPrecision', 'verticalPrecision', 'velocityRange'] as const
  const effort = ['measurementLoad', 'numberOfPings', 'numberOfCells', 'powerLevel'] as const
  const panels: Panel[] = []
  if (application.averageProfile.value) {
    const rows = [
      ...pickRows(average, ...ranges, 'configuredAverageInterval', 'actualAverageInterval', ...precisions, ...effort),
      ...pickRows(average, 'zCellPowerLevel', 'zCellHorizontalPrecision', 'zCellVelocityRange'),
    ]
    panels.push({ name: 'AverageEffect', label: 'summaryDrawer.avgEffect', icon: 'current', tables: [rows] })
  }
  if (application.burstProfile.value) {
    const rows = [
      ...pickRows(burst, ...ranges, ...precisions, 'horzVelocityRange', 'vertVelocityRange', ...effort),
      ...pickRows(burst, 'altimeterStart', 'altimeterEnd', 'nyquistFrequency'),
    ]
    const isWaves = application.waveMeasurements.value
    // Waves win over high resolution when both are chosen; the kind changes only the heading, not
    // the rows.
    const kind = isWaves ? 'waves' : application.highResolution.value ? 'highResolution' : 'burst'
    panels.push({ name: 'BurstEffect', label: `summaryDrawer.${kind}Effect`, icon: 'wave', tables: [rows] })
  }
  return panels
}

export function listSettingsPanels({ context }: Deployment, isForReading = false): Panel[] {
  const tables = [pickRows(context, 'length', 'internalBattery', 'externalBattery')]
  const frame = isForReading ? 'fixed' : undefined
  return [{ name: 'EditableSettings', label: 'summaryDrawer.settings', icon: 'fa-thin fa-gear', frame, tables }]
}

export function describeInstrument({ context: { instrument } }: Deployment): string {
  const { id, serialNumber } = instrument
  // An empty part is filtered out, so without a serial number the id stands alone, with no `SN` or
  // space after it.
  return [id.value, serialNumber.value && `SN ${serialNumber.value}`].filter(Boolean).join(' ')
}

/** Between the two widths the drawer stays as it is. */
export function isOpenAtWidth(windowWidth: number, wasOpen: boolean): boolean {
  return windowWidth >= 1150 || (wasOpen && windowWidth >= 900)
}
