/*
 * Holds the current instrument for the pages and derives from it the plain values they show.
 * `setInstrument` writes both `held`, which the store works from, and `shown`, which the pages
 * see; a refresh empties only `shown` and refills it from `held` a frame later. A watcher on
 * `shown` copies identity and versions into separate refs at Vue's next flush, so these lag behind
 * a change. Connection and stream states are computed from the instrument directly and have no
 * such delay. The stream calls check the instrument first and reject when it does not qualify.
 */
import { defineStore } from 'pinia'
import { computed, ref, shallowReadonly, shallowRef, triggerRef, watch } from 'vue'
import type { FamilyId } from '@/commands/types'
import type { ConnectionType } from '@/engine/link/connection'
import { LogMap, logger } from '@/instruments/logging/logger'
import type { Instrument, LiveInstrument } from '@/instruments/objects/class-lookup'
import { writtenBack } from '@/instruments/objects/configuration'
import type { FirmwareVersions } from '@/instruments/objects/connected-instrument'

export interface BoardRevisions {
  boardInterface: string
  boardAnalog: string
  boardDigital: string
  boardSensor: string
}

/**
 * Types whose board revisions and numeric firmware versions are copied for the pages. 'pellix2' is
 * absent because its version is a text, handled in a branch of its own.
 */
const typesWithBoards: readonly FamilyId[] = ['ondrel2', 'welm2', 'dvl', 'veyra', 'horizontalProfiler2D']
const typesWithTestData: readonly FamilyId[] = ['veyra', 'ondrel2', 'welm2', 'pellix2', 'horizontalProfiler2D']

/** The current instrument, live or virtual, and what the pages show of it. */
export const useInstrumentStore = defineStore('instrument', () => {
  /** What the pages see; while it is being refreshed they see nothing for one frame. */
  const shown = shallowRef<Instrument>()
  // Stays set while a refresh empties `shown`, so that the instrument can be put back or
  // disconnected during that frame.
  let held: Instrument | undefined

  /** Numbers, -1 for one that the instrument does not tell; of a Pellix the text `str`. */
  const fwVersion = shallowRef<FirmwareVersions>()
  const hwVersion = shallowRef<BoardRevisions>()
  const id = ref<string>()
  const headId = ref<string>()
  const family = ref<Instrument['family']>()
  const type = ref<FamilyId>()
  const isVirtual = ref<boolean>()

  // Set by the pages that stream, to keep each other out.
  const isStreamingDiagnostics = ref(false)
  const isStreamingTestData = ref(false)
  const isStreamingCalibration = ref(false)
  const isStarting = ref(false)
  const isStopping = ref(false)

  /** Rises when `updateInstrument` finds other settings than were known: what was made of those is out of date. */
  const settingsRevision = ref(0)

  // A virtual instrument has no link to lose and counts as connected; a live one follows its own
  // `isConnected`.
  const isConnectedInstrument = computed(() => {
    const instrument = shown.value
    return instrument !== undefined && (instrument.isVirtual || instrument.isConnected.value)
  })
  const connectedTo = computed(() => {
    if (!shown.value || !isConnectedInstrument.value) return 'unconnected'
    return shown.value.isVirtual ? 'virtual' : 'instrument'
  })

  function isOn(connectionType: ConnectionType): boolean {
    const instrument = shown.value
    return instrument !== undefined && isLive(instrument) && instrument.device.connectionType === connectionType
  }

  // The one place that writes `held`. Passing the instrument that is already held disposes
  // nothing, but still resets the streaming flags.
  function setInstrument(instrument: Instrument | undefined): void {
    // One that is let go would go on following the commands of the next.
    if (held && held !== instrument && isLive(held)) held.dispose()
    held = instrument
    shown.value = instrument
    isStarting.value = false
    isStopping.value = false
    isStreamingTestData.value = false
    isStreamingDiagnostics.value = false
    isStreamingCalibration.value = false
  }

  // Runs on a new instrument and also on `triggerRef` with the same one, since the source is a
  // shallow ref. That is how values changed inside the instrument reach the copies below.
  watch(shown, instrument => {
    if (!instrument) {
      for (const field of [id, headId, family, type, fwVersion, hwVersion, isVirtual]) field.value = undefined
      return
    }
    if (isLive(instrument)) {
      instrument.logger = logger
      if (typesWithBoards.includes(instrument.type)) {
        hwVersion.value = readBoardRevisions(instrument.hardware)
        // A missing number, or a missing `fwVersion` altogether, becomes -1: `{ dsp: 3 }` gives 3,
        // -1, -1, -1.
        const { dsp = -1, dspMinor = -1, fpga = -1, bootLoader = -1 } = instrument.fwVersion ?? {}
        fwVersion.value = { dsp, dspMinor, fpga, bootLoader }
      } else if (instrument.type === 'pellix2') {
        fwVersion.value = { str: instrument.fwVersion?.str ?? 'unknown' }
      }
    }
    // The name in the configuration goes before the instrument's own id: 'My profiler' wins over
    // 'Generic'. Only null or undefined falls back, so an empty name stays empty.
    const reportedId = instrument.config.value.id as { instrumentName?: string } | undefined
    id.value = reportedId?.instrumentName ?? instrument.id
    headId.value = instrument.headId ?? ''
    family.value = instrument.family
    type.value = instrument.type
    isVirtual.value = instrument.isVirtual
    const { serialNumber, fwVersion: fw, hardware: hw } = instrument
    void logger.genericLog(
      'Instrument updated',
      { code: LogMap.INSTRUMENT_UPDATED, level: 'DEBUG', notifyUser: false },
      { id: id.value, serialNumber, family: family.value, fw, hw },
    )
  })

  return {
    // Not a computed value, which would keep a forced notification to itself.
    instrument: shallowReadonly(shown),
    fwVersion,
    hwVersion,
    id,
    headId,
    family,
    type,
    isVirtual,
    isStreamingDiagnostics,
    isStreamingTestData,
    isStreamingCalibration,
    isStarting,
    isStopping,
    settingsRevision,

    eState: computed(() => shown.value?.eState.value ?? 'unconnected'),
    readiness: computed(() => shown.value?.readiness.value ?? 'none'),
    isConnectedInstrument,
    connectedTo,
    onNetworkConnection: computed(() => isOn('NETWORK')),
    onUartConnection: computed(() => isOn('UART')),
    isStreaming: computed(() => shown.value?.isStreaming.value === true),
    // Gives a computed value that follows the current instrument; it is undefined while another
    // type, or the other kind when `virtual` is given, is shown.
    getSpecificInstrument: (wantedType: FamilyId, virtual?: boolean) =>
      computed(() => {
        const instrument = shown.value
        if (instrument?.type !== wantedType) return undefined
        return virtual === undefined || instrument.isVirtual === virtual ? instrument : undefined
      }),

    setInstrument,
    /** Lets everything that watches the instrument run again with fresh values. */
    refreshInstrument(): void {
      triggerRef(shown)
      shown.value = undefined
      // `held` is read when the frame comes, not now: if the instrument was replaced or let go
      // meanwhile, the newer state is shown.
      requestAnimationFrame(() => (shown.value = held))
    },
    /** Reads the instrument anew; needed after defaults and scripts, which change settings unseen. */
    async updateInstrument(): Promise<void> {
      const instrument = shown.value
      if (instrument && isLive(instrument)) {
        // Taken as text before `initialize`, because the instrument object stays the same and its
        // earlier settings could not be compared afterwards.
        const known = describeSettings(instrument)
        await instrument.initialize()
        if (describeSettings(instrument) !== known) settingsRevision.value++
      }
      // `shown` still holds the same object, so without a forced trigger the watcher would not
      // copy the fresh values.
      triggerRef(shown)
    },

    async startTestDataStream(): Promise<true> {
      const instrument = shown.value
      if (!instrument) throw new Error('The instrument is not connected')
      if (!isLive(instrument)) throw new Error('The instrument is virtual')
      if (!instrument.device.isConnected) throw new Error('Device is not connected')
      if (!typesWithTestData.includes(instrument.type)) {
        throw new Error(`This instrument family is not yet supported: ${instrument.type}`)
      }
      return instrument.startStreaming()
    },
    async start(): Promise<true> {
      const instrument = shown.value
      if (!instrument) throw new Error('The instrument is null')
      if (!isLive(instrument)) throw new Error('The instrument is virtual')
      if (instrument.isStreaming.value) throw new Error('The instrument is already streaming')
      return instrument.startStreaming()
    },
    async stop(): Promise<true> {
      const instrument = shown.value
      if (!instrument) throw new Error('Instrument is null')
      if (!isLive(instrument)) throw new Error('Instrument is virtual')
      if (!instrument.isStreaming.value) throw new Error('The instrument is not streaming')
      return instrument.stopStreaming()
    },

    async disconnect(): Promise<void> {
      // Takes `held` rather than `shown`, so a disconnect also works during the empty frame of a
      // refresh.
      const instrument = held
      if (!instrument) return
      if (isLive(instrument)) await instrument.device.disconnect()
      // Comes after the link is closed; if closing fails, the instrument stays current. A virtual
      // one is let go without touching a device.
      setInstrument(undefined)
    },
  }
})

function isLive(instrument: Instrument): instrument is LiveInstrument {
  return !instrument.isVirtual
}

/** How it measures, without its clock and other readings that always move. */
function describeSettings(instrument: LiveInstrument): string {
  return JSON.stringify(writtenBack(instrument.config.value, false))
}

/**
 * Absent and empty revisions both read 'unknown', except for the interface board: there an absent
 * key gives 'unknown', but a key with an empty value gives 'Not supported'.
 */
function readBoardRevisions(hardware: Record<string, unknown>): BoardRevisions {
  const read = (name: string) => String(hardware[name] || 'unknown')
  return {
    boardInterface:
      'boardAnalog2Revision' in hardware ? String(hardware.boardAnalog2Revision || 'Not supported') : 'unknown',
    boardAnalog: read('boardAnalogRevision'),
    boardDigital: read('boardDigitalRevision'),
    boardSensor: read('boardSensorRevision'),
  }
}
