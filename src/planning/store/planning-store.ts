import { defineStore } from 'pinia'
import { computed, markRaw, ref, shallowRef, toRaw } from 'vue'
import { writeTextFile } from '@/engine/files/file-access'
import { chooseFileToSave } from '@/engine/files/save-file'
import { LogMap, logger } from '@/instruments/logging/logger'
import { reportFailure } from '@/instruments/logging/report-failure'
import { isConnectedRealInstrument, type Instrument } from '@/instruments/objects/class-lookup'
import { runUnattended } from '@/instruments/objects/connected-instrument'
import { explainFailure } from '@/instruments/objects/explain-failure'
import type { RecorderState } from '@/instruments/objects/orvex-instrument'
import { useAppStore } from '@/instruments/stores/app-store'
import { useInstrumentStore } from '@/instruments/stores/instrument-store'
import { defaultDeployment, describeMoment, type Deployment, type PlanningStep } from '../document/deployment'
import { deepCopy, listFields, type DeploymentField } from '../document/field'
import { deploymentBuilder } from '../engine/deployment-builder'
import { getConfigurationCommands } from '../saving/configuration-commands'
import { isCommandReady } from '../saving/instrument-access'
import { buildInstrumentConfiguration, type InstrumentConfiguration } from '../saving/instrument-configuration'
import { holdsSeveralPlans, mergeDeploymentFile, readDeploymentFile, writeDeploymentFile } from './deployment-file'
import { readReadOuts, readRecorderState, takeSnapshot } from './instrument-readings'
import {
  describeMissingSections,
  listMissingSections,
  rereadMissingSections,
  selectNeededSections,
} from './missing-settings'

/** What the open plan was built from. */
interface PlanBasis {
  /** The very object: id and serial number are also those of its saved twin, and of itself after another connect. */
  instrument: Instrument
  settingsRevision: number
  recorderState: RecorderState | undefined
  missingSections: string[]
}

const summaryFigures = [
  'estimatedMaxLength',
  'batteryCapacity',
  'powerUsage',
  'memoryUsage',
  'recorderFreeSpace',
] as const
const settingsChanged = "The instrument's settings have changed. The plan now shows them: check it before you deploy."
const planKept =
  "The instrument's settings have changed. Your plan is kept, but the instrument does not have it until you save or start it."
const deploymentFiles = { description: 'Deployment Files', extensions: ['deploy'] }

/** The plan that the user edits. Pages change its fields in place and then call `update`, which replaces all of it. */
export const usePlanningStore = defineStore('planning', () => {
  const appStore = useAppStore()
  const instrumentStore = useInstrumentStore()

  const deployment = ref(deepCopy(defaultDeployment))
  const step = ref<PlanningStep>('hardware')
  const inductiveModemImpedance = ref(deepCopy(defaultDeployment.info.inductiveModemImpedance))
  const isSavingDeploymentConfiguration = ref(false)
  const performanceRows = ref<DeploymentField[]>([])
  const summaryDrawerHeight = ref(40)
  const stepsContainerHeight = ref(500)

  const basis = shallowRef<PlanBasis>()
  const currentBasis = () => {
    const { instrument, settingsRevision } = instrumentStore
    const isCurrent = basis.value?.instrument === instrument && basis.value?.settingsRevision === settingsRevision
    return isCurrent ? basis.value : undefined
  }
  let building = Promise.resolve()
  /** The values that the plan was first shown with: a plan with others is the user's work. */
  let untouchedValues: string | undefined
  const isEdited = () => untouchedValues !== undefined && untouchedValues !== describeValues(deployment.value)

  /**
   * Reads the recorder, and builds the plan anew when forced or for another instrument. Settings that were replaced
   * meanwhile, as by diagnostics, take the place only of a plan that the user has not worked on.
   */
  function initializeDeploymentBuilder(force = false): Promise<void> {
    // One after the other: there is only one engine.
    building = building.then(() => build(force)).catch(failure => reportFailure(failure, LogMap.PLANNING_LOAD_ERROR))
    return building
  }

  async function build(force: boolean) {
    const { instrument } = instrumentStore
    if (!instrument) return
    const former = basis.value?.instrument === instrument ? basis.value : undefined
    const read = isCommandReady(instrument) ? await readRecorderState(instrument) : undefined
    const recorderState = read ?? former?.recorderState
    const wasMadeUp = former && selectNeededSections(instrument.type, former.missingSections).length > 0
    const { settingsRevision } = instrumentStore
    const isOutdated = former?.settingsRevision !== settingsRevision

    if (force || !former || (wasMadeUp && isCommandReady(instrument)) || (isOutdated && !isEdited())) {
      await rebuild(instrument, recorderState)
    } else {
      basis.value = { ...former, settingsRevision, recorderState }
      if (recorderState) deploymentBuilder.setRecorderState(recorderState)
      if (isOutdated) tell(planKept)
    }
    deployment.value.useUTC.value = appStore.useUTC
  }

  async function rebuild(instrument: Instrument, recorderState: RecorderState | undefined) {
    if (isCommandReady(instrument)) await rereadMissingSections(instrument)
    const readOuts = isCommandReady(instrument) ? await readReadOuts(instrument) : undefined
    const { settingsRevision } = instrumentStore
    const snapshot = takeSnapshot(instrument, recorderState)
    // The reset overrules settings that the mode doesn't offer.
    followSoftwareMode()
    await deploymentBuilder.initialize(snapshot, toRaw(deployment.value), readOuts)
    deploymentBuilder.reset(instrument.isVirtual)
    takeEnginesDocument()
    untouchedValues = undefined
    // The line check was that of another instrument's modem.
    if (basis.value && basis.value.instrument !== instrument) {
      inductiveModemImpedance.value = deepCopy(defaultDeployment.info.inductiveModemImpedance)
    }
    if (basis.value?.instrument === instrument && basis.value.settingsRevision !== settingsRevision) {
      tell(settingsChanged)
    }
    basis.value = { instrument, settingsRevision, recorderState, missingSections: listMissingSections(snapshot) }

    const needed = selectNeededSections(instrument.type, basis.value.missingSections)
    if (needed.length > 0 && isCommandReady(instrument)) {
      reportFailure(new Error(describeMissingSections(needed)), LogMap.COMMAND_ERROR)
    }
  }

  function takeEnginesDocument() {
    deployment.value = deepCopy(deploymentBuilder.getDeployment()!)
  }

  /** Replaces the plan by a copy of another one for the same instrument. */
  function initializeDeployment(document: Deployment): void {
    deployment.value = deepCopy(document)
    untouchedValues = ''
  }

  /** Derives all that follows from an edit on the open step. `force` starts over from the first step's defaults. */
  function update(force = false): void {
    if (force) step.value = 'hardware'
    runEngine(step.value, force)
  }

  /** An update that no step caused: on those of application and environment `update` would bring defaults back. */
  function refresh(): void {
    runEngine('hardware', false)
  }

  function runEngine(section: PlanningStep, force: boolean) {
    followSoftwareMode()
    const isVirtual = basis.value?.instrument.isVirtual ?? false
    if (deploymentBuilder.update(section, toRaw(deployment.value), isVirtual, force)) takeEnginesDocument()
    untouchedValues ??= describeValues(deployment.value)
    const { useUTC, performance } = deployment.value
    appStore.useUTC = useUTC.value
    performanceRows.value = summaryFigures.map(name => ({ ...performance[name], readonly: true, hint: undefined }))
  }

  function followSoftwareMode() {
    const { showDeveloper, showAdvanced } = appStore
    deployment.value.info.swMode = showDeveloper ? 'developer' : showAdvanced ? 'advanced' : 'user'
    if (showAdvanced) return
    // What the user can't see must not reach the instrument.
    deployment.value.customCommands.value = ''
    deployment.value.serialOutput.value = false
  }

  /** The last touch before every save. */
  function updateDeploymentInfo(): void {
    const { instrument } = instrumentStore
    const isOnline = isConnectedRealInstrument(instrument)
    Object.assign(deployment.value.info, describeMoment(new Date()), {
      hash: '',
      swVersion: appStore.swVersionString,
      connectionType: (isOnline && instrument.device.connectionType) || 'OFFLINE',
      inductiveModemImpedance: deepCopy(inductiveModemImpedance.value),
    })
    followSoftwareMode()
  }

  /** Undefined for a kind of instrument that can't be planned. Fails for a plan that does not rest on this instrument. */
  function getInstrumentConfiguration(): InstrumentConfiguration | undefined {
    const current = currentBasis()
    if (!current) throw new Error('The plan was not made for this instrument')
    const { instrument, missingSections } = current
    const firmware = instrument.isVirtual ? undefined : instrumentStore.fwVersion
    const configuration = buildInstrumentConfiguration(deployment.value, firmware)
    const needed = selectNeededSections(instrument.type, missingSections, Object.keys(configuration ?? {}))
    if (needed.length > 0) throw new Error(describeMissingSections(needed))
    return configuration
  }

  const getCommands = (configuration: InstrumentConfiguration | undefined) =>
    getConfigurationCommands(configuration, instrumentStore.instrument)

  const getDeploymentFile = (commands: readonly string[]) => writeDeploymentFile(deployment.value, commands)

  /** Tells the user of any failure itself. */
  async function saveToFile(): Promise<void> {
    try {
      updateDeploymentInfo()
      const configuration = getInstrumentConfiguration()
      if (!configuration) throw new Error('Deployments of this kind of instrument cannot be planned')
      const text = await getDeploymentFile(getCommands(configuration))
      const suggestedName = `${deployment.value.name.value || 'Untitled'}.deploy`
      const target = await chooseFileToSave({ title: 'Save to file', suggestedName, types: [deploymentFiles] })
      if (!target) throw new Error('The plan was not saved: no file was chosen')
      await writeTextFile(target, text)
    } catch (failure) {
      reportFailure(failure, LogMap.PLANNING_SAVE_ERROR)
    }
  }

  /** After a failure, which is the caller's to report, the open plan is as it was. */
  async function loadFromFile(file: Pick<Blob, 'text'>): Promise<void> {
    const text = await file.text()
    const content = await readDeploymentFile(text)
    if (!currentBasis()) await initializeDeploymentBuilder()
    if (!currentBasis()) throw new Error('There is no instrument to load the plan for')
    initializeDeployment(mergeDeploymentFile(deployment.value, content))
    refresh()
    if (holdsSeveralPlans(text)) tell('The file holds more than one plan. The last one was loaded.')
  }

  /** Resets the instrument, if it takes commands, and the plan. */
  async function setDefaults(): Promise<void> {
    // In the midst of a save it would wipe the sections sent so far, and the save would still end well.
    if (isSavingDeploymentConfiguration.value) return
    await resetInstrument(instrumentStore.instrument)
    await initializeDeploymentBuilder(true)
    update(true)
  }

  return {
    deployment,
    step,
    inductiveModemImpedance,
    isSavingDeploymentConfiguration,
    performanceRows,
    summaryDrawerHeight,
    stepsContainerHeight,
    deploymentBuilder: markRaw(deploymentBuilder),

    /** The plan was built for the current instrument, whose settings were not replaced since. */
    isValid: computed(() => currentBasis() !== undefined),
    isAnyPerformanceIssues: computed(() => performanceRows.value.some(({ alert }) => alert !== undefined)),

    initializeDeploymentBuilder,
    initializeDeployment,
    update,
    refresh,
    updateDeploymentInfo,
    setDefaults,
    getInstrumentConfiguration,
    getCommands,
    getDeploymentFile,
    saveToFile,
    loadFromFile,
  }
})

/** Without the figures, which also move with the recorder's free space. */
function describeValues(document: Deployment): string {
  return JSON.stringify(listFields({ ...document, performance: {} }).map(({ value }) => value))
}

function tell(text: string) {
  runUnattended(logger.genericLog(text, { level: 'DEBUG', notifyUser: true }))
}

async function resetInstrument(instrument: Instrument | undefined) {
  if (!isCommandReady(instrument)) return
  try {
    await instrument.setDefault()
    await instrument.saveSettings()
    await instrument.refreshLimits()
    await instrument.refreshConfig()
    const options = { code: LogMap.SET_DEFAULTS_OK, notifyUser: true }
    runUnattended(logger.genericLog('Instrument configuration set to defaults', options))
  } catch (failure) {
    const reason = await explainFailure(instrument, failure)
    reportFailure(failure, LogMap.SET_DEFAULTS_FAILED, `Could not reset to defaults. ${reason}`)
  }
}
