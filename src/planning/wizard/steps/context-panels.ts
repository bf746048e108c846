/*
 * Builds the panels for the instrument, the application and the environment from the context of a
 * deployment. `pickRows` hands over the plan's own fields, so an edit in a panel lands in the
 * plan, while `shownAs` puts a locked view before a few of them. The instrument decides which
 * equipment panels and which choices come up. The sensor panels are taken from the hardware panels
 * by name, so both lists show the same fields.
 */
import { isZCellModel } from '@/instruments/planning-types/predicates'
import type { ApplicationGroup, Deployment } from '../../document/deployment'
import { hasRows, pickRows, shownAs, type Panel } from './panel'

/** The panels of the first three steps: which instrument, what it is to measure, and where. */

const locked = { readonly: true }

export function listHardwarePanels({ context: { instrument } }: Deployment): Panel[] {
  const identity: Panel = {
    name: 'InstrumentSettings',
    label: 'hardwareStep.instrument',
    icon: 'instrument',
    tables: [
      [
        instrument.id,
        shownAs(instrument.headId, locked),
        shownAs(instrument.serialNumber, locked),
        ...pickRows(instrument, 'frequency', 'headType', 'depthRating', 'recorder'),
      ],
    ],
  }
  // Shared by the two sensor panels, of which `isPellix` lets through one.
  const sensor = { label: 'context.instrument.externalSensor', icon: 'fa-thin fa-sensor' }
  const isPellix = instrument.type.value === 'pellix2'
  const equipment: (Panel | false)[] = [
    !isPellix && {
      name: 'ExternalSensorSettings',
      ...sensor,
      tables: [pickRows(instrument, 'digitalInput', 'digitalInputType', 'powerOutput')],
    },
    isPellix && {
      name: 'ExternalSensorASettings',
      ...sensor,
      tables: [pickRows(instrument.externalSensorA, 'enable', 'id', 'type', 'samplingRate')],
    },
    instrument.type.value === 'ondrel2' &&
      !isZCellModel(instrument) && {
        name: 'ModemSettings',
        label: 'hardwareStep.modem',
        icon: 'inductive-modem',
        tables: [pickRows(instrument.modem, 'enable', 'deviceId', 'hostId', 'powerLevel')],
      },
    isPellix && {
      name: 'SyncSettings',
      label: 'hardwareStep.sync',
      icon: 'inductive-modem',
      tables: [pickRows(instrument.sync, 'enable', 'mode', 'type')],
    },
  ]
  // The false entries have to go first, because `hasRows` reads the tables of a panel; it then
  // drops panels without a required row.
  const fitted = equipment.filter(panel => panel !== false).filter(panel => hasRows(panel.tables))
  return [identity, ...fitted.map((panel): Panel => ({ ...panel, frame: 'closed' }))]
}

/** To be read before a start: nobody misses a sensor that was never sampled until the season is over. */
export function listSensorPanels(deployment: Deployment): Panel[] {
  // The prefix matches the sensor panel of either kind of instrument; under another name it would
  // drop out of this list without an error. `fixed` replaces the `closed` that the hardware list
  // has set.
  const panels = listHardwarePanels(deployment).filter(({ name }) => name.startsWith('ExternalSensor'))
  return panels.map(panel => ({ ...panel, frame: 'fixed' }))
}

type Choice = keyof ApplicationGroup

/**
 * The order here is the order of the rows. A type without an entry gives undefined and falls back
 * to `otherChoices`.
 */
const choicesByFamily: Record<string, Choice[] | undefined> = {
  ondrel2: ['averageProfile', 'burstProfile', 'zCell', 'highResolution', 'waveMeasurements', 'waveProcessing'],
  welm2: ['averageProfile', 'burstProfile', 'waveMeasurements', 'waveProcessing'],
  pellix2: ['burstProfile', 'echosounder'],
  horizontalProfiler2D: ['averageProfile'],
}
// prettier-ignore
const otherChoices: Choice[] = [
  'type', 'mainPlan', 'concurrentPlan', 'alternatingPlan', 'averageProfile', 'burstProfile', 'waveMeasurements',
  'waveProcessing', 'highResolution', 'highResolutionBeam5', 'echosounder',
]

export function listApplicationPanels({ context: { instrument, application } }: Deployment): Panel[] {
  // The spread makes a new group, so the lock on `averageProfile` stays out of the plan; the other
  // choices are still its own fields.
  const choices = { ...application, averageProfile: shownAs(application.averageProfile, locked) }
  const names = choicesByFamily[instrument.type.value] ?? otherChoices
  return [{ name: 'ApplicationSettings', tables: [pickRows(choices, ...names)] }]
}

export function listEnvironmentPanels({ context: { environment } }: Deployment): Panel[] {
  const rows = [
    ...pickRows(environment, 'soundVelocityType', 'soundVelocity', 'salinity', 'mounting', 'geography', 'orientation'),
    ...pickRows(environment, 'profileRange', 'mountingDepth', 'waveClimate', 'tidalRange'),
  ]
  return [{ name: 'EnvironmentSettings', tables: [rows] }]
}
