/*
 * Builds the telemetry panels and the panel with the deployment's own fields. Telemetry starts
 * from one velocity panel, of the burst or the average according to the instrument, and puts at
 * most one other beside it. The deployment panel changes with its reader: the flags for advanced
 * fields and for reading decide which rows are required, which can be edited and whether the start
 * time is there. `startAfterClockChange` yields the shifted start as text or undefined, and
 * changes nothing in the plan.
 */
import { formatInstant, parseInstant } from '@/components/fields/date-time-text'
import { supportsWaveProcessing } from '@/instruments/planning-types/predicates'
import type { Deployment } from '../../document/deployment'
import { pickRows, shownAs, type Panel } from './panel'

/** The panels of the last two steps: what is sent while measuring, and the deployment's own fields. */

const headed = (label: string) => ({ label, icon: 'telemetry', frame: 'fixed' }) as const

/** Velocity telemetry needs a heading only beside a second kind. */
export function listTelemetryPanels(deployment: Deployment): Panel[] {
  const { instrument, application } = deployment.context
  const isPellix = instrument.type.value === 'pellix2'
  const velocity = isPellix ? burstTelemetry(deployment) : averageTelemetry(deployment)
  const beside = (other: Panel) => [{ ...velocity, ...headed('telemetryStep.telemetry') }, other]
  // This return comes first, so a Pellix with AHRS data never gets the wave panel.
  if (isPellix && deployment.settings.burst.ahrs.value) return beside(ahrsTelemetry(deployment))
  if (supportsWaveProcessing(instrument) && application.waveProcessing.value) return beside(waveTelemetry(deployment))
  return [velocity]
}

export function listDeploymentPanels(
  deployment: Deployment,
  showAdvanced: boolean,
  isForReading = false,
  startHint?: string,
): Panel[] {
  const { comments, customCommands, serialOutput, startNow } = deployment
  // Custom commands that are not empty are shown to a reader even without the advanced fields, and
  // empty ones are not shown even with them; an editor sees them by `showAdvanced` alone.
  // `serialOutput` follows `showAdvanced` in both cases.
  const rows = [
    deployment.name,
    isForReading ? shownAs(comments, { control: undefined }) : comments,
    shownAs(customCommands, { required: isForReading ? customCommands.value !== '' : showAdvanced }),
    deployment.led,
    shownAs(serialOutput, { required: showAdvanced }),
    ...pickRows(deployment, 'startNow', 'useUTC'),
    // Nobody shall confirm a time that the start will ignore.
    ...(isForReading && startNow.value
      ? []
      : [shownAs(deployment.time, { hint: startHint, readonly: startNow.value })]),
    deployment.syncClock,
  ]
  return [{ name: 'DeploymentSettings', tables: [rows] }]
}

/**
 * The planned start by the clocks of its day, where they will have changed by then. The instrument is set by today's, and
 * does not follow them.
 */
export function startAfterClockChange(deployment: Deployment, now = new Date()): string | undefined {
  const { startNow, syncClock, useUTC, time } = deployment
  const planned = parseInstant(time.value, false)
  // The shift matters only for a planned local start on an instrument whose clock is synchronised.
  // A time that cannot be read gives undefined as well.
  if (startNow.value || !syncClock.value || useUTC.value || planned === undefined) return undefined
  // `getTimezoneOffset` is negative east of UTC: in Oslo -60 in December and -120 in April, so the
  // shift is -60 + 120 = 60 minutes and a start planned for 12:00 becomes 13:00. The slice cuts
  // off the seconds.
  const shiftMinutes = now.getTimezoneOffset() - new Date(planned).getTimezoneOffset()
  return shiftMinutes === 0 ? undefined : formatInstant(planned + 60_000 * shiftMinutes, false).slice(0, -3)
}

/**
 * The threshold comes up only while telemetry is on; otherwise the list of advanced tables is
 * empty.
 */
function averageTelemetry({ settings }: Deployment): Panel {
  const telemetry = settings.average.telemetrySettings
  return {
    name: 'TelemetrySettings',
    tables: [pickRows(telemetry, 'enable', 'dataFormat', 'fileOutput', 'serialOutput', 'immOutput')],
    advancedTables: telemetry.enable.value ? [[telemetry.correlationThreshold]] : [],
  }
}

function burstTelemetry({ settings }: Deployment): Panel {
  const telemetry = settings.burst.telemetrySettings
  const rows = pickRows(
    telemetry,
    'enable',
    'numSamples',
    'coordinateSystem',
    'dataFormat',
    'fileOutput',
    'serialOutput',
  )
  return { name: 'TelemetryBurstSettings', tables: [rows] }
}

function waveTelemetry({ settings }: Deployment): Panel {
  const telemetry = settings.waveProcessing.telemetrySettings
  const rows = [
    ...pickRows(telemetry, 'enable', 'dataFormat', 'fileOutput', 'serialOutput', 'waveParameterEstimates'),
    ...pickRows(telemetry, 'waveBandEstimates', 'fourierSpectrum', 'transmitWaveDirection', 'energyDensitySpectrum'),
  ]
  return { name: 'TelemetryWaveSettings', ...headed('telemetryStep.telemetryWave'), tables: [rows] }
}

function ahrsTelemetry({ settings }: Deployment): Panel {
  const rows = pickRows(settings.burst.telemetryAhrsSettings, 'enable', 'dataFormat', 'fileOutput', 'serialOutput')
  return { name: 'TelemetryAhrsSettings', ...headed('telemetryStep.telemetryAhrs'), tables: [rows] }
}
