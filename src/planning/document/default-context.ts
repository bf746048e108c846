/*
 * Builds the starting values for the context of a plan: instrument, application, environment,
 * duration and batteries. Each builder gets its field helpers from `fieldsUnder` with a prefix of
 * its own, and returns a plain object of fields. The `Deployment` type is inferred from these
 * objects, and their member order goes into deployment files and their hash. Adding, renaming or
 * moving a member therefore changes the type or the stored form.
 */
import {
  FrequencyType,
  HeadType,
  LookingDirection,
  MountingType,
  PlanType,
  RecorderSize,
  SoundVelocityMode,
  SyncMode,
  TriggerEdge,
  WaterRegion,
  WaveClimate,
} from '@/instruments/planning-types/enumerations'
import { toOptions } from '@/instruments/planning-types/helpers'
import { BatteryPack } from './batteries'
import { fieldsUnder, locked, notRequired, whole } from './field-notation'
import { MeasurementPlan } from './measurement-plans'

/** Which instrument measures what, where, for how long and on which batteries. */
export function makeDefaultContext() {
  // Both batteries choose from the same packs. The start is one alkaline pack inside and none
  // outside, for which `findBatteryPack` gives 50 Wh and 0 Wh.
  const { number, select } = fieldsUnder('context.')
  return {
    instrument: makeInstrument(),
    application: makeApplication(),
    environment: makeEnvironment(),
    length: number('length', 30, { min: 1, units: 'days' }),
    internalBattery: select('internalBattery', BatteryPack.Alkaline50, Object.values(BatteryPack)),
    externalBattery: select('externalBattery', BatteryPack.None, Object.values(BatteryPack)),
  }
}

/**
 * Property names and field keys are two separate namings here: `id` has the key 'modelName', and
 * `digitalInput` has 'externalSensor'. Code reads the property, so look up both before renaming
 * either. Where `locked` or `notRequired` is spread last, its attributes win over equal ones
 * written before it.
 */
function makeInstrument() {
  const { field, text, number, popup, checkbox, select } = fieldsUnder('context.instrument.')
  // Takes the name of the property, not the field's key: `digitalInput` has the key
  // 'externalSensor', but its tooltip is 'context.instrument.tooltips.digitalInput'. The path is
  // written in full because it does not pass through the prefix of `fieldsUnder`.
  const tooltip = (key: string) => ({ tooltip: `context.instrument.tooltips.${key}` })
  const frequencies = toOptions(Object.values(FrequencyType))
  // 'NOSENSOR' is a choice of its own beside the `enable` checkbox. The field starts at
  // 'AQUAPHOX', not at the first entry.
  const sensors = ['NOSENSOR', 'AQUAPHOX', 'RINKO_EC', 'SEAPOINT_STM_S']
  return {
    id: field('modelName', 'Ondrel', locked),
    headId: text('sensorHead', '', locked),
    serialNumber: text('serialNumber', '', locked),
    type: field('type', 'ondrel2', { options: toOptions(['ondrel2', 'welm2', 'veyra']), ...locked }),
    frequency: field('frequency', 2000, { options: frequencies, units: 'kHz', ...locked }),
    headType: field<HeadType>('head', HeadType.HeadCurrentMeter, notRequired),
    /** Without a value where the instrument tells nothing of its pressure sensor. */
    depthRating: field<number | undefined>('depthRating', 300, { min: 0, units: 'm', ...locked }),
    recorder: select('recorderCapacity', RecorderSize.Recorder16GB, Object.values(RecorderSize)),
    digitalInput: checkbox('externalSensor', false, tooltip('digitalInput')),
    digitalInputType: select('externalSensorType', 'MicroCAT', ['MicroCAT', 'STM-S']),
    powerOutput: select('powerOutput', 'OFF', ['OFF', '5V', '12V'], tooltip('powerOutput')),
    modem: {
      enable: checkbox('modem.enable', false),
      deviceId: number('modem.deviceId', 0, { min: 0, max: 99, step: 1, ...whole }),
      hostId: popup('modem.hostId', '*', { length: 64 }),
      powerLevel: select('modem.powerLevel', 'LOW', ['LOW', 'HIGH']),
    },
    externalSensorA: {
      enable: checkbox('externalSensorA.enable', false),
      id: number('externalSensorA.id', 0, { min: 1, max: 247, step: 1, ...whole }),
      type: select('externalSensorA.type', 'AQUAPHOX', sensors),
      samplingRate: number('externalSensorA.samplingRate', 0, { min: 0, max: 64, units: 'Hz', ...notRequired }),
    },
    sync: {
      enable: checkbox('sync.enable', false),
      mode: select('sync.mode', SyncMode.MasterPellix, Object.values(SyncMode)),
      type: select('sync.type', TriggerEdge.Rising, Object.values(TriggerEdge)),
    },
  }
}

/**
 * Starts as a single plan that measures averages, with the concurrent and alternating plans at
 * None. The three plan fields share one list of choices, so None is offered for the main plan too.
 */
function makeApplication() {
  const { checkbox, select } = fieldsUnder('context.application.')
  const plans = Object.values(MeasurementPlan)
  return {
    type: select('type', PlanType.Single, Object.values(PlanType)),
    mainPlan: select('mainPlan', MeasurementPlan.Average, plans),
    concurrentPlan: select('concurrentPlan', MeasurementPlan.None, plans),
    alternatingPlan: select('alternatingPlan', MeasurementPlan.None, plans),
    averageProfile: checkbox('currentsAverage', true),
    burstProfile: checkbox('currentsBurst', true, { ...locked, ...notRequired }),
    waveMeasurements: checkbox('wavesPUV', false),
    waveProcessing: checkbox('waveProcessing', false),
    highResolution: checkbox('highResolution', false),
    highResolutionBeam5: checkbox('highResolutionBeam5', false),
    echosounder: checkbox('echoSounder', false),
    zCell: checkbox('zCell', false, notRequired),
  }
}

/**
 * The keys of four choices end in '.label', though their properties are flat: `orientation` is
 * read as `environment.orientation`, never through a `label` member. `waveClimate` has a key
 * without that ending.
 */
function makeEnvironment() {
  const { number, select } = fieldsUnder('context.environment.')
  return {
    soundVelocityType: select('soundVelocityType.label', SoundVelocityMode.Measured, Object.values(SoundVelocityMode)),
    soundVelocity: number('soundVelocity', 1500, { min: 1300, max: 1700, step: 1, stray: 0, units: 'm/s' }),
    salinity: number('salinity', 35, { min: 0, max: 50, units: 'ppt' }),
    orientation: select('orientation.label', LookingDirection.UpLooking, Object.values(LookingDirection)),
    mountingDepth: number('mountingDepth', 20, { min: 0, units: 'm' }),
    profileRange: number('profileRange', 20, { min: 0, units: 'm' }),
    mounting: select('mounting.label', MountingType.FixedFrame, Object.values(MountingType)),
    geography: select('geography.label', WaterRegion.OpenOcean, Object.values(WaterRegion)),
    waveClimate: select('waveClimate', WaveClimate.NormalWaves, Object.values(WaveClimate), notRequired),
    tidalRange: number('tidalRange', 1, { min: 0, units: 'm', ...notRequired }),
  }
}
