/*
 * Gathers the state that the live views share into one Pinia store: the open tab, play or pause,
 * the latest records, and a settings object for each data format. The settings refs are made ahead
 * of the returned object, because the getters and the resets both work on them. The views take a
 * settings object from a getter and write straight into it, and a reset overwrites its fields in
 * place, so whoever holds the object sees the change. Pausing and redrawing reach the dashboards
 * through useWhilePlaying and onRedraw, which watch isPaused and resetDashboardsSignal. Just the
 * keys under `pick` are saved; the tab, the pause and the records begin afresh.
 */
import { defineStore } from 'pinia'
import type {} from 'pinia-plugin-persistedstate'
import { computed, ref, shallowRef } from 'vue'
import { useInstrumentStore } from '@/instruments/stores/instrument-store'
import { useOwedSettings } from '@/instruments/running-work/owed-settings'
import type { ExternalMeasurement } from '../records/external-sensors'
import type { Df3Record, StringRecord } from '../records/records'
import {
  defaultDf8SensorPageState,
  defaultEchoPageState,
  defaultSensorPageState,
  defaultVelocityPageState,
  type SensorPageState,
  type VelocityPageState,
} from './page-states'

export type DataFormat = 'df3' | 'df7' | 'df8'

/**
 * "unknown" in both fields stands for a tab that has no entry in the table below.
 */
interface TabView {
  dataFormat: DataFormat | 'unknown'
  viewType: 'sensor' | 'velocity' | 'unknown'
}

/**
 * Keyed by tab id. Partial makes a lookup possibly undefined, so the compiler insists on the
 * fallback in activeTabConfig.
 */
const testInstrumentTabViews: Partial<Record<string, TabView>> = {
  df3Sensor: { dataFormat: 'df3', viewType: 'sensor' },
  df3Velocity: { dataFormat: 'df3', viewType: 'velocity' },
  df7Sensor: { dataFormat: 'df7', viewType: 'sensor' },
  df7Velocity: { dataFormat: 'df7', viewType: 'velocity' },
  df8Sensor: { dataFormat: 'df8', viewType: 'sensor' },
  df8Velocity: { dataFormat: 'df8', viewType: 'velocity' },
}
/**
 * The answer while no tab is open, and for a tab that isn't listed: an undefined id is looked up
 * as '', which finds no entry.
 */
const otherView: TabView = { dataFormat: 'unknown', viewType: 'unknown' }

/**
 * DataTableName is derived from these keys, so a new table needs its entry here before its name
 * type-checks. The store takes a copy, which keeps this object as it is when a table opens.
 */
const closedTables = {
  df3Velocity: false,
  df3Sensor: false,
  df7Velocity: false,
  df7Sensor: false,
  df8Velocity: false,
  df8Sensor: false,
  df20V1: false,
  df20V9: false,
  waveData: false,
  rawData: false,
  echosounder: false,
  noTable: false,
}
export type DataTableName = keyof typeof closedTables

/** The state of the live-data page. The settings of its charts and tables outlive the run. */
export const useTestInstrumentStore = defineStore(
  'testInstrument',
  () => {
    const instrumentStore = useInstrumentStore()
    const activeTabId = ref<string>()
    const dataStreamStatus = ref<'play' | 'pause'>('play')
    /** Only its change matters. */
    const resetDashboardsSignal = ref(false)

    // Each format needs a copy of its own. Vue gives the same proxy for the same object, so
    // without the spread the three formats would change together, and the defaults that the resets
    // restore would change with them. The copy is one level deep.
    const velocityDf3PageState = ref({ ...defaultVelocityPageState })
    const velocityDf7PageState = ref({ ...defaultVelocityPageState })
    const velocityDf8PageState = ref({ ...defaultVelocityPageState })
    const sensorDf3PageState = ref({ ...defaultSensorPageState })
    const sensorDf7PageState = ref({ ...defaultSensorPageState })
    // Df8 has defaults of its own. The sensor menu offers the gyro and the external sensors where
    // the state has a `showGyro` key.
    const sensorDf8PageState = ref({ ...defaultDf8SensorPageState })
    const echoPageState = ref({ ...defaultEchoPageState })

    // Pinia treats as state just the refs returned here, and the persistence picks from these
    // names, so a ref left out would be neither tracked nor saved.
    return {
      activeTabId,
      dataStreamStatus,
      resetDashboardsSignal,
      isTableOpenStatuses: ref({ ...closedTables }),
      /** The instrument still has settings of a function test. */
      isInstrumentConfigAltered: computed(() => {
        // Read inside the computed, so that a change of instrument is tracked. Without an
        // instrument the answer is false.
        const { instrument } = instrumentStore
        return instrument !== undefined && useOwedSettings().isOwed(instrument, 'functionTest')
      }),
      stringData: shallowRef<StringRecord>(),
      isLookingForData: ref(false),
      /** What the stream lacks and brings, for the menu of the sensor charts. */
      sensorViewConfig: ref({
        noPressure: false,
        noCompass: false,
        noAhrs: false,
        externalMeasurements: [] as ExternalMeasurement[],
      }),
      velocityViewConfig: computed(() => ({ isCurrentMeter: !!instrumentStore.instrument?.isCurrentMeter })),
      /** The record shown last. Mark it raw: every change of the store walks through all that it holds. */
      df3velocityData: shallowRef<Df3Record>(),
      velocityDf3PageState,
      velocityDf7PageState,
      velocityDf8PageState,
      sensorDf3PageState,
      sensorDf7PageState,
      sensorDf8PageState,
      echoPageState,

      activeTabConfig: computed(() => testInstrumentTabViews[activeTabId.value ?? ''] ?? otherView),
      isPaused: computed(() => dataStreamStatus.value === 'pause'),

      // Hands out the live reactive object, not a copy, so what a view writes lands in the store
      // and is saved. Both df7 and "unknown" get the Df7 state, so a caller has an object even
      // while no known tab is open.
      getVelocityPageState: (format: TabView['dataFormat']): VelocityPageState =>
        (format === 'df3' ? velocityDf3PageState : format === 'df8' ? velocityDf8PageState : velocityDf7PageState)
          .value,
      // Chooses as getVelocityPageState does, with Df7 again as the fallback.
      getSensorPageState: (format: TabView['dataFormat']): SensorPageState =>
        (format === 'df3' ? sensorDf3PageState : format === 'df8' ? sensorDf8PageState : sensorDf7PageState).value,

      // On the way back to "play", the watcher in useWhilePlaying copies the newest value at once,
      // without waiting for the next record.
      togglePaused: () => void (dataStreamStatus.value = dataStreamStatus.value === 'play' ? 'pause' : 'play'),
      // A flip in either direction counts: onRedraw calls back, and feedDashboard resets its feed
      // and hands it the record shown last.
      resetDashboards: () => void (resetDashboardsSignal.value = !resetDashboardsSignal.value),
      // Object.assign works from left to right, so `showProfile: true` wins over the default. It
      // writes into the existing object, which keeps the refs and objects that views already hold
      // connected; keys that no source names keep their value.
      resetVelocityDf3PageState() {
        Object.assign(velocityDf3PageState.value, defaultVelocityPageState, { dataFormat: 'Df3', showProfile: true })
      },
      resetVelocityDf7PageState() {
        Object.assign(velocityDf7PageState.value, defaultVelocityPageState, { dataFormat: 'Df7' })
      },
      resetVelocityDf8PageState() {
        Object.assign(velocityDf8PageState.value, defaultVelocityPageState, { dataFormat: 'Df8' })
      },
      // The sensor states carry no format name, so the defaults alone are enough.
      resetSensorDf3PageState: () => void Object.assign(sensorDf3PageState.value, defaultSensorPageState),
      resetSensorDf7PageState: () => void Object.assign(sensorDf7PageState.value, defaultSensorPageState),
      // Must use the Df8 defaults, the same ones the state began with.
      resetSensorDf8PageState: () => void Object.assign(sensorDf8PageState.value, defaultDf8SensorPageState),
      resetEchoPageState: () => void Object.assign(echoPageState.value, defaultEchoPageState),
    }
  },
  {
    persist: {
      key: 'testInstrumentStore',
      pick: [
        'isTableOpenStatuses',
        'velocityDf7PageState',
        'velocityDf3PageState',
        'velocityDf8PageState',
        'sensorDf7PageState',
        'sensorDf3PageState',
        'sensorDf8PageState',
        'echoPageState',
      ],
    },
  },
)
