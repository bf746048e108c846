import { computed, ref } from 'vue'
import { LogMap } from '@/instruments/logging/logger'
import { reportFailure } from '@/instruments/logging/report-failure'
import { reportSuccess } from '@/instruments/logging/report-success'
import type { Instrument } from '@/instruments/objects/class-lookup'
import type { OrvexInstrument } from '@/instruments/objects/orvex-instrument'
import { readPressureOffset } from '@/instruments/objects/read-outs'
import { useRunningWork } from '@/instruments/running-work/running-work'
import { requireSameInstrument } from '@/instruments/running-work/same-instrument'
import { useInstrumentStore } from '@/instruments/stores/instrument-store'
import { isReachable, putBackOffset } from '../hard-iron'

/** dBar: what an instrument reads in air. */
export const atmosphere = { min: 9, max: 11, usual: 9.6 }

export function usePressureOffset(getInstrument: () => Instrument) {
  const user = getInstrument().config.value.user as { pressureOffset?: number } | undefined
  /** In dBar; a text while the field is empty. */
  const offset = ref<number | string>(user?.pressureOffset ?? atmosphere.usual)
  const zeroPressure = ref(false)
  const isBusy = ref(false)
  const instrumentStore = useInstrumentStore()
  // A command in the middle of a stream is refused, and its refusal ends the stream.
  const isAvailable = computed(() => {
    const { isStreaming, isStarting, isStopping } = instrumentStore
    return isReachable(getInstrument()) && !isStreaming && !isStarting && !isStopping
  })
  const canSet = computed(
    () => isAvailable.value && !isBusy.value && (zeroPressure.value || Number.isFinite(offset.value)),
  )

  async function run(failureMessage: string, work: (instrument: OrvexInstrument) => Promise<void>) {
    const instrument = getInstrument()
    if (!isAvailable.value || !isReachable(instrument)) return
    isBusy.value = true
    try {
      await work(instrument)
    } catch (failure) {
      reportFailure(failure, LogMap.PRESSURE_OFFSET_FAILED, failureMessage)
    } finally {
      isBusy.value = false
    }
  }

  const read = () =>
    run('Failed to read pressure offset', async instrument => {
      offset.value = (await readPressureOffset(instrument)) ?? offset.value
    })

  async function setOffset(): Promise<void> {
    if (!canSet.value) return
    const work = { name: 'settings', needs: 'instrument', page: 'calibration', isBrief: true } as const
    await useRunningWork().run(work, () => run('Failed to set pressure offset', write))
  }

  async function write(instrument: OrvexInstrument) {
    await requireSameInstrument(instrument)
    if (zeroPressure.value) offset.value = await readAtmosphere(instrument)
    const pressureOffset = Number(offset.value)
    // The compass offsets are saved with it.
    await putBackOffset(instrument)
    await instrument.executeCommand(instrument.protocol.setUser({ pressureOffset }))
    await instrument.saveUserCalibration()
    reportSuccess(`Pressure offset set to ${pressureOffset}`, LogMap.PRESSURE_OFFSET_OK)
  }

  return { offset, zeroPressure, isBusy, isAvailable, canSet, read, setOffset }
}

async function readAtmosphere(instrument: OrvexInstrument): Promise<number> {
  const { pressure } = ((await instrument.readAbsolutePressure()) ?? {}) as { pressure?: number }
  if (pressure === undefined) throw new Error('Unable to read absolute pressure')
  if (!(pressure >= atmosphere.min && pressure <= atmosphere.max)) throw new Error('Invalid absolute pressure')
  return pressure
}
