/*
 * Shares the state of the diagnostics page: the stream's status, the settings of two pages, and
 * the scripts that start and stop each measurement. Scripts are built on request from the
 * instrument, the page settings and the link's baud rate, and `keepScripts` holds the last pair.
 * Losing the instrument resets the streaming state but leaves scripts and settings alone. Just the
 * two page states are persisted, and an outdated default among them is replaced after they are
 * restored.
 */
import { defineStore } from 'pinia'
import type {} from 'pinia-plugin-persistedstate'
import { computed, ref, watch } from 'vue'
import type { Instrument } from '@/instruments/objects/class-lookup'
import { useConnectionStore } from '@/instruments/stores/connection-store'
import { useInstrumentStore } from '@/instruments/stores/instrument-store'
import { getProbeCheckScripts, getSpectrumScripts, isFastEnough, type Scripts } from '../measurement/scripts'
import { defaultProbeCheckPageState, defaultSpectrumPageState } from './page-states'

export type DiagnosticsTabId = 'spectrum' | 'spectrumAndDf3Velocity' | 'probeCheck'

/** What the views of the diagnostics page share. The two page states outlive the run. */
export const useDiagnosticsStore = defineStore(
  'diagnostics',
  () => {
    const connectionStore = useConnectionStore()
    const instrumentStore = useInstrumentStore()

    const dataStreamStatus = ref<'play' | 'pause' | 'stop'>('stop')
    const isLookingForData = ref(false)
    const isPlayingSpectrum = ref(false)
    const isPlayingProbeCheck = ref(false)
    /** Only its change matters. */
    const resetDashboardSignal = ref(false)

    // Copies, so that changes on the page don't reach the defaults, which the resets below read
    // again.
    const spectrumPageState = ref({ ...defaultSpectrumPageState })
    const probeCheckPageState = ref({ ...defaultProbeCheckPageState })
    const spectrumScripts = keepScripts()
    const probeCheckScripts = keepScripts()
    // Not persisted: in each run the first Welm2 on a usable link gets the defaults, even over
    // restored settings.
    let lastWelm2Id: string | undefined

    /** Undefined but on a serial link. */
    const baudRate = computed(() => {
      const connection = connectionStore.getConnection()
      return connection?.type === 'UART' ? connection.connectOptions.baudRate : undefined
    })

    // Also changes the page state, and does so before the scripts are made from it.
    function buildSpectrumScripts(instrument: Instrument): Scripts {
      const isNewWelm2 = instrument.type === 'welm2' && instrument.id !== lastWelm2Id
      // The id is remembered only where the link is fast enough and the instrument real. A Welm2
      // refused at 57,600 baud thus still gets its defaults when it is back at 115,200.
      if (isNewWelm2 && !instrument.isVirtual && isFastEnough(baudRate.value)) {
        lastWelm2Id = instrument.id
        spectrumPageState.value.bandWidth = 'BROAD'
        // No baud rate means no serial link, which gets 2048 bins. A serial line gets 512.
        spectrumPageState.value.numberOfFrequencyBins = baudRate.value === undefined ? 2048 : 512
      }
      return getSpectrumScripts(instrument, spectrumPageState.value, baudRate.value)
    }

    function resetStreamingState(): void {
      isPlayingSpectrum.value = false
      isPlayingProbeCheck.value = false
      dataStreamStatus.value = 'stop'
      isLookingForData.value = false
    }

    // Runs on a change, not at the start, where the refs already hold the same values.
    watch(
      () => instrumentStore.isConnectedInstrument,
      isConnected => isConnected || resetStreamingState(),
    )

    return {
      activeTabId: ref<DiagnosticsTabId>('spectrum'),
      dataStreamStatus,
      isLookingForData,
      isPlayingSpectrum,
      isPlayingProbeCheck,
      startSpectrumScript: spectrumScripts.start,
      stopSpectrumScript: spectrumScripts.stop,
      startProbeCheckScript: probeCheckScripts.start,
      stopProbeCheckScript: probeCheckScripts.stop,
      resetDashboardSignal,
      spectrumPageState,
      probeCheckPageState,

      isPaused: computed(() => dataStreamStatus.value === 'pause'),
      isBandwidthOK: computed(() => isFastEnough(baudRate.value)),
      isProbeCheckAverageDataShown: computed({
        get: () => probeCheckPageState.value.showAverage,
        set: isShown => (probeCheckPageState.value.showAverage = isShown),
      }),

      // Both throw where the instrument or the link allows no such measurement.
      updateSpectrumScripts: (instrument: Instrument) => spectrumScripts.update(instrument, buildSpectrumScripts),
      updateProbeCheckScripts: (instrument: Instrument) => probeCheckScripts.update(instrument, getProbeCheckScripts),

      // Anything but 'play' becomes 'play', so this also leaves 'stop'.
      togglePaused: () => void (dataStreamStatus.value = dataStreamStatus.value === 'play' ? 'pause' : 'play'),
      // Flipping it is a change whichever value it had, so watchers run on each reset.
      resetDashboards: () => void (resetDashboardSignal.value = !resetDashboardSignal.value),
      resetStreamingState,
      // Writes into the existing object, because `useSpectrumFeed` keeps a reference to it. A new
      // object would leave the feed writing to the old one.
      resetSpectrumPageState: () => void Object.assign(spectrumPageState.value, defaultSpectrumPageState),
      resetProbeCheckPageState: () => void Object.assign(probeCheckPageState.value, defaultProbeCheckPageState),
      /** Earlier versions stored a default that was ten times too large. */
      onAfterRestore() {
        const state = probeCheckPageState.value
        if (state.minRange === -0.2) state.minRange = defaultProbeCheckPageState.minRange
      },
    }
  },
  {
    persist: {
      key: 'diagnosticsStore',
      pick: ['spectrumPageState', 'probeCheckPageState'],
      // The hook gets the finished store, so the correction has to be reachable as one of its
      // members.
      afterHydrate: ({ store }) => store.onAfterRestore(),
    },
  },
)

/** The scripts built last. When a build is refused they stay, but never for another model: they set and save everything. */
function keepScripts() {
  const start = ref('')
  const stop = ref('')
  let builtFor: string | undefined

  // Passes on what `build` throws. What the scripts are then depends on the order of the steps
  // below.
  function update(instrument: Instrument, build: (instrument: Instrument) => Scripts): void {
    // Unknown models of every family have one id.
    const model = `${instrument.type} ${instrument.id}`
    // Comes before the build: when that throws for another model, both scripts are already empty.
    if (model !== builtFor) start.value = stop.value = ''
    builtFor = model
    // Both refs are set after the build has returned, so a refusal can't leave the start script of
    // one build with the stop script of another.
    const scripts = build(instrument)
    start.value = scripts.start
    stop.value = scripts.stop
  }

  return { start, stop, update }
}
