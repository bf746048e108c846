import { defineStore } from 'pinia'
import { computed, markRaw, ref, shallowRef, toRaw } from 'vue'
import { Advice } from '@/base/failures'
import { createQueue } from '@/base/timing'
import { parseInstant } from '@/components/fields/date-time-text'
import { writeTextFile } from '@/engine/files/file-access'
import { chooseFileToSave } from '@/engine/files/save-file'
import { listScriptLines } from '@/engine/link/script'
import type { Translate } from '@/i18n/messages'
import { planningMessages } from '@/i18n/planning/planning-messages'
import { createTranslator } from '@/i18n/translator'
import { LogMap, logger } from '@/instruments/logging/logger'
import { reportFailure } from '@/instruments/logging/report-failure'
import { reportSuccess } from '@/instruments/logging/report-success'
import { isConnectedRealInstrument, type Instrument } from '@/instruments/objects/class-lookup'
import { runUnattended } from '@/instruments/objects/connected-instrument'
import { explainFailure } from '@/instruments/objects/explain-failure'
import type { RecorderState } from '@/instruments/objects/orvex-instrument'
import { payDebts } from '@/instruments/running-work/pay-debts'
import { useRunningWork } from '@/instruments/running-work/running-work'
import { requireSameInstrument } from '@/instruments/running-work/same-instrument'
import { useAppStore } from '@/instruments/stores/app-store'
import { useInstrumentStore } from '@/instruments/stores/instrument-store'
import { defaultDeployment, describeMoment, type Deployment, type PlanningStep } from '../document/deployment'
import { deepCopy, type DeploymentField } from '../document/field'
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
import { createOwnPlans, describeValues, withValuesOf } from './own-plans'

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
  /** There is only one engine. */
  const inTurn = createQueue()
  /** The values that the plan was first shown with: one with others is the user's own. Empty, it is his in any case. */
  let untouchedValues: string | undefined
  /** Lines of custom commands that came with a file, and that the user has not confirmed yet. */
  const fileCommands = new Set<string>()
  const ownPlans = createOwnPlans()
  const isOwnPlanUnwritten = ref(false)
  const isOwnPlanReduced = ref(false)

  /**
   * Reads the recorder, and builds the plan anew when forced, for another instrument, or when its settings were replaced
   * meanwhile, as by diagnostics. Unless forced, the user's own plan for this unit then takes its place.
   */
  const initializeDeploymentBuilder = (force = false): Promise<void> =>
    inTurn(() => build(force)).catch(failure => reportFailure(failure, LogMap.PLANNING_LOAD_ERROR))

  async function build(force: boolean) {
    const { instrument } = instrumentStore
    if (!instrument) return
    // No plan is made of settings that a failed stop has left.
    if (isCommandReady(instrument) && !useRunningWork().holder) await payDebts(instrument)
    const former = basis.value?.instrument === instrument ? basis.value : undefined
    const recorderState = (await readRecorderState(instrument)) ?? former?.recorderState
    const isUsable =
      former?.settingsRevision === instrumentStore.settingsRevision && !(isCommandReady(instrument) && isMadeUp(former))

    if (force || !isUsable) {
      await rebuild(instrument, recorderState, force)
    } else {
      basis.value = { ...former, recorderState }
      if (recorderState) deploymentBuilder.setRecorderState(recorderState)
    }
    deployment.value.useUTC.value = appStore.useUTC
  }

  async function rebuild(instrument: Instrument, recorderState: RecorderState | undefined, force: boolean) {
    await rereadMissingSections(instrument)
    const readOuts = await readReadOuts(instrument)
    const { settingsRevision } = instrumentStore
    const snapshot = takeSnapshot(instrument, recorderState)
    // The reset overrules settings that the mode doesn't offer.
    followSoftwareMode()
    await ownPlans.isRead
    await deploymentBuilder.initialize(snapshot, toRaw(deployment.value), readOuts)
    deploymentBuilder.reset(instrument.isVirtual)

    const former = basis.value
    if (former && isOwn() && !isMadeUp(former)) ownPlans.keep(former.instrument, toRaw(deployment.value))
    if (force) runUnattended(ownPlans.drop(instrument))
    takeEnginesDocument()
    untouchedValues = undefined
    const current = { instrument, settingsRevision, recorderState, missingSections: listMissingSections(snapshot) }
    basis.value = current
    // The line check was that of another instrument's modem.
    if (former && former.instrument !== instrument) {
      inductiveModemImpedance.value = deepCopy(defaultDeployment.info.inductiveModemImpedance)
    }

    const ownPlan = ownPlans.find(instrument)
    if (ownPlan) bringBack(ownPlan)
    else if (former?.instrument === instrument && former.settingsRevision !== settingsRevision) tell(settingsChanged)
    isOwnPlanUnwritten.value =
      ownPlan !== undefined && !isMadeUp(current) && !ownPlans.isWritten(instrument, deployment.value)

    const needed = selectNeededSections(instrument.type, current.missingSections)
    if (needed.length > 0 && isCommandReady(instrument)) {
      reportFailure(new Error(describeMissingSections(needed)), LogMap.COMMAND_ERROR)
    }
  }

  const isOwn = () => untouchedValues !== undefined && untouchedValues !== describeValues(deployment.value)

  function bringBack(ownPlan: Deployment) {
    const nextTime = deployment.value.time.value
    deployment.value = withValuesOf(ownPlan, deployment.value)
    const { startNow, time, useUTC } = deployment.value
    // A planned start that has passed is the user's to plan anew.
    if ((parseInstant(time.value, false) ?? 0) < Date.now()) time.value = startNow.value ? nextTime : ''
    useUTC.value = appStore.useUTC
    refresh()
    const { customCommands, serialOutput } = deployment.value
    isOwnPlanReduced.value =
      customCommands.value !== ownPlan.customCommands.value || serialOutput.value !== ownPlan.serialOutput.value
    untouchedValues = ''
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

  const say: Translate = (key, named) => createTranslator(planningMessages, appStore.locale)(key, named)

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
      reportSuccess(say('planSaved', { name: target.name }), LogMap.PLANNING_SAVE_OK)
    } catch (failure) {
      reportFailure(failure, LogMap.PLANNING_SAVE_ERROR)
    }
  }

  /** After a failure, which is the caller's to report, the open plan is as it was. */
  async function loadFromFile(file: Pick<File, 'name' | 'text'>): Promise<void> {
    const text = await file.text()
    const content = await readDeploymentFile(text)
    if (!currentBasis()) await initializeDeploymentBuilder()
    if (!currentBasis()) throw new Error('There is no instrument to load the plan for')
    const merged = mergeDeploymentFile(deployment.value, content)
    const commands = listScriptLines(merged.customCommands.value)
    commands.forEach(line => fileCommands.add(line))
    initializeDeployment(merged)
    refresh()
    const outcome = commands.length === 0 ? '' : hasFileCommands() ? 'WithCommands' : 'WithoutCommands'
    reportSuccess(say(`planLoaded${outcome}`, { name: file.name }), LogMap.PLANNING_LOAD_OK)
    if (holdsSeveralPlans(text)) tell('The file holds more than one plan. The last one was loaded.')
  }

  const hasFileCommands = () =>
    listScriptLines(deployment.value.customCommands.value).some(line => fileCommands.has(line))

  /** A save begins to change the instrument, which may have half of the plan until `noteWritten`. */
  async function noteWriting(instrument: Instrument, document: Deployment): Promise<void> {
    untouchedValues = ''
    const customCommands = { ...document.customCommands }
    // In the next run they would pass for the user's own.
    if (hasFileCommands()) customCommands.value = ''
    await ownPlans.noteWriting(instrument, { ...document, customCommands })
  }

  async function noteWritten(instrument: Instrument): Promise<void> {
    isOwnPlanUnwritten.value = false
    await ownPlans.noteWritten(instrument)
  }

  /** Shows what the instrument is set to in place of the user's own plan. */
  async function dropOwnPlan(): Promise<void> {
    const { instrument } = instrumentStore
    // After a save that was cut off they are not known.
    if (isCommandReady(instrument)) await instrumentStore.updateInstrument()
    await initializeDeploymentBuilder(true)
    refresh()
  }

  /** Resets the instrument, if it takes commands, and the plan. */
  async function setDefaults(): Promise<void> {
    // In the midst of a save it would wipe the sections sent so far, and the save would still end well.
    if (isSavingDeploymentConfiguration.value) return
    if (!(await resetInstrument(instrumentStore.instrument))) return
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
    /** The open plan is the user's own from before, and the instrument is not set to it. */
    isOwnPlanUnwritten,
    /** It came back without what the present mode doesn't show. */
    isOwnPlanReduced,
    isAnyPerformanceIssues: computed(() => performanceRows.value.some(({ alert }) => alert !== undefined)),

    initializeDeploymentBuilder,
    initializeDeployment,
    update,
    refresh,
    updateDeploymentInfo,
    noteWriting,
    noteWritten,
    dropOwnPlan,
    setDefaults,
    getInstrumentConfiguration,
    getCommands,
    getDeploymentFile,
    saveToFile,
    loadFromFile,
    /** Some of the plan's custom commands are not the user's own, and he has never agreed to them. */
    hasFileCommands,
    acceptFileCommands: () =>
      listScriptLines(deployment.value.customCommands.value).forEach(line => fileCommands.delete(line)),
  }
})

/** It needs sections that the instrument has not told. */
const isMadeUp = ({ instrument, missingSections }: PlanBasis) =>
  selectNeededSections(instrument.type, missingSections).length > 0

function tell(text: string) {
  runUnattended(logger.genericLog(text, { level: 'DEBUG', notifyUser: true }))
}

/** False when another one may have the cable: nothing was sent, and the plan is still that of the connected one. */
async function resetInstrument(instrument: Instrument | undefined): Promise<boolean> {
  if (!isCommandReady(instrument)) return true
  try {
    await requireSameInstrument(instrument)
    await instrument.setDefault()
    await instrument.saveSettings()
    await instrument.refreshLimits()
    await instrument.refreshConfig()
    const options = { code: LogMap.SET_DEFAULTS_OK, notifyUser: true }
    runUnattended(logger.genericLog('Instrument configuration set to defaults', options))
    return true
  } catch (failure) {
    const reason = await explainFailure(instrument, failure)
    reportFailure(failure, LogMap.SET_DEFAULTS_FAILED, `Could not reset to defaults. ${reason}`)
    return !(failure instanceof Advice)
  }
}
