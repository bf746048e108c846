import { watch } from 'vue'
import { isPlainRecord } from '@/base/objects'
import { LogMap } from '@/instruments/logging/logger'
import { reportFailure } from '@/instruments/logging/report-failure'
import type { OrvexInstrument } from '@/instruments/objects/orvex-instrument'
import { useOwedSettings } from '@/instruments/running-work/owed-settings'
import { sampleFields, type CompassSample } from '../fit/compass-sample'
import type { Point } from '../fit/points'

type Intake = (sample: CompassSample) => void

export interface CompassListener {
  take: Intake
  /** Called when the stream or the link ends by itself. */
  onEnd: () => void
}

/** What a calibration reads of the Pellix2's data record. */
interface Pellix2Record {
  includedData: { rawCompassIncluded: boolean }
  rawCompassData: { magnetometer?: Point; accelerometer?: Point }
  eulerAnglesData: Pick<CompassSample, 'heading' | 'pitch' | 'roll'>
  waterTemperature?: number
  rtcTemperature?: number
}

const pellix2Record = 'TavrelDataFormat8'

const pellix2Plan = {
  plan: { burstEnabled: true, salinity: 35, soundVelocity: 1500, filename: 'CompCal', serialOutputEnabled: true },
  burst: {
    measurementInterval: 60,
    duration: 60,
    useVelocity: true,
    useEcho: false,
    useSpectrum: false,
    altimeter: false,
    externalSensor: false,
    useAhrs: true,
    useProbeCheck: false,
  },
  velocity: {
    samplingRate: 64,
    powerLevel: -6,
    dataFormat: 8,
    transmitLength: 4,
    receiveLength: 8,
    velocityRange: 0.3,
    coordinateSystem: 'XYZ',
    numberOfPings: 5,
    bandwidth: 'BROAD',
  },
  ahrs: { samplingRate: 64, dataFormat: 8, algorithm: 'STATIC' },
}

/** All that its defaults replace, in the order of the giving back: the file name comes last. */
const pellix2Groups = [
  ...['burst', 'velocity', 'velocityMisc', 'ahrs', 'sensor', 'probe', 'spectrumSettings', 'echo', 'echoMisc'],
  ...['externalSensorA', 'sync', 'telemetryVelocity', 'telemetryAhrs', 'plan'],
]

/** Makes the instrument send its magnetometer's samples. The function that it gives ends the listening, not the stream. */
export async function startCompassStream(
  instrument: OrvexInstrument,
  { take, onEnd }: CompassListener,
): Promise<() => void> {
  const stopTaking = await (instrument.type === 'pellix2' ? startPellix2 : startLines)(instrument, take)
  const hasEnded = () => !instrument.isStreaming.value || !instrument.isConnected.value
  const stopWatching = watch(hasEnded, onEnd, { once: true })
  return () => {
    stopWatching()
    stopTaking()
  }
}

/** Until the instrument takes commands again. Gives the failure, which it has reported, when it doesn't. */
export async function stopCompassStream(instrument: OrvexInstrument): Promise<unknown> {
  try {
    // A stream that ends by itself says so before the instrument takes commands again.
    await (instrument.isStreaming.value ? instrument.stopStreaming() : instrument.setMode('Command'))
    return undefined
  } catch (failure) {
    reportFailure(failure, LogMap.COMPASS_CALIBRATION_FAILED)
    return failure
  }
}

async function startLines(instrument: OrvexInstrument, take: Intake) {
  let isListening = true
  await instrument.startCompassStreaming(1, undefined, false, line => {
    // Remarks come as texts.
    if (isListening && isPlainRecord(line)) take(fromLine(line))
  })
  return () => void (isListening = false)
}

/** It has no compass stream, and measures instead. Its own plan is owed to it meanwhile. */
async function startPellix2(instrument: OrvexInstrument, take: Intake) {
  await configurePellix2ForCompass(instrument)
  await instrument.startStreaming()
  const stopWatching = watch(instrument.data.instantSubscribe(pellix2Record), stored => {
    const record = stored as Pellix2Record | undefined
    if (record?.includedData.rawCompassIncluded) take(fromRecord(record))
  })
  return () => {
    stopWatching()
    instrument.data.instantUnsubscribe(pellix2Record)
  }
}

/** Nothing is saved: switched off and on, it has its own plan again. */
async function configurePellix2ForCompass(instrument: OrvexInstrument) {
  const owed = useOwedSettings()
  await owed.borrow(
    instrument,
    'calibrationPlan',
    pellix2Groups.map(group => ({ group, failureText: '' })),
  )
  // A refused query passes for a group that the firmware doesn't have. These it has.
  const untold = Object.keys(pellix2Plan).filter(
    group => Object.keys(instrument.config.value[group] ?? {}).length === 0,
  )
  if (untold.length > 0) throw new Error(`The instrument did not tell its settings for ${untold.join(', ')}`)
  await instrument.setDefault()
  await instrument.configure(structuredClone(pellix2Plan), false)
  await owed.mark(instrument, 'calibrationPlan', { plan: { filename: pellix2Plan.plan.filename } })
}

function fromLine(line: Record<string, unknown>): CompassSample {
  const sent = sampleFields.filter(field => field.toUpperCase() in line)
  return Object.fromEntries(sent.map(field => [field, line[field.toUpperCase()]]))
}

function fromRecord({ rawCompassData, eulerAnglesData, waterTemperature, rtcTemperature }: Pellix2Record) {
  const { magnetometer, accelerometer } = rawCompassData
  const round = (value = 0) => Number(value.toFixed(4))
  return {
    calHx: round(magnetometer?.x),
    calHy: round(magnetometer?.y),
    calHz: round(magnetometer?.z),
    heading: round(eulerAnglesData.heading),
    pitch: round(eulerAnglesData.pitch),
    roll: round(eulerAnglesData.roll),
    acclX: round(accelerometer?.x),
    acclY: round(accelerometer?.y),
    acclZ: round(accelerometer?.z),
    acclg: 0,
    temperature: round(waterTemperature),
    rtcTemp: round(rtcTemperature),
  } satisfies CompassSample
}
