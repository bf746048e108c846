/*
 * Fills the average section of a plan from an instrument's configuration and limits.
 * `initAverageSettings` sets which profile fields are asked for, copies the configured values, and
 * then tightens them by rules that read what was just copied. Telemetry and the Z-Cell follow as
 * sections of their own. The context's document is changed in place and nothing is returned, so
 * the order of the calls matters.
 */
import { hasAverageSupport, hasModemSupport } from '../../document/snapshot'
import type { EngineContext } from '../engine-context'
import { labelDataFormats, takeFromInstrument } from '../field-rules'
import { allowedAveragePings, boundPings } from '../pings'
import { maxAverageRange } from '../ranges'
import { limitAverageInterval, updateZCellFlags } from '../update/average'
import { initProfile, initProfileFlags, initTelemetry, removeForeignLegacyFormats } from './profile'

export function initAverageSettings(context: EngineContext): void {
  const { document, snapshot } = context
  const { average } = document.settings
  initProfileFlags(context, average)
  // The flags above are set even for an instrument without averaging; its other average fields
  // keep their defaults.
  if (!hasAverageSupport(snapshot)) return

  initProfile(context, average, 'avg', maxAverageRange(snapshot))
  const { averageInterval, numPings, velocityRange, numBeams, coordinateSystem, dataFormat } = average
  takeFromInstrument(snapshot, 'plan', { profileInterval: average.measurementInterval })
  takeFromInstrument(snapshot, 'avg', { averageInterval, numPings, velocityRange, numBeams })
  takeFromInstrument(snapshot, 'avg', { coordinateSystem, dataFormat })
  // Needs both intervals in place: with a profile interval of 5, the averaging interval ends up
  // with a maximum of 5.
  limitAverageInterval(average)
  boundPings(average, allowedAveragePings(context))
  labelDataFormats(dataFormat)

  const { telemetrySettings } = average
  initTelemetry(context, telemetrySettings, 'telemetryAvg')
  removeForeignLegacyFormats(context, telemetrySettings.dataFormat)
  const { immOutput, correlationThreshold } = telemetrySettings
  takeFromInstrument(snapshot, 'telemetryAvg', { correlationThreshold })
  if (hasModemSupport(snapshot)) takeFromInstrument(snapshot, 'telemetryAvg', { inductiveModemOutput: immOutput })
  initZCellSettings(context)
}

function initZCellSettings(context: EngineContext) {
  const { zCell, zCellSettings } = context.document.settings.average
  takeFromInstrument(context.snapshot, 'avg', { zCell })
  // The limits spell the section with a small c.
  takeFromInstrument(context.snapshot, 'avgZCell', zCellSettings, 'avgZcell')
  updateZCellFlags(context)
}
