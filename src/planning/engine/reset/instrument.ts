/*
 * Records the identity of the instrument and its built-in or attached equipment in the plan's
 * instrument group. The type and the ids are locked in first, because the model predicates used
 * from then on are given this group and not the snapshot. Sync, modem and external sensor settings
 * are copied only where the snapshot supports them. Later steps of the reset rely on the result,
 * for instance the battery choice by type and frequency.
 */
import { HeadType, RecorderSize } from '@/instruments/planning-types/enumerations'
import { findNestedValue } from '@/instruments/planning-types/helpers'
import { isCurrentMeterModel, isDeepWaterModel, isPellixModel } from '@/instruments/planning-types/predicates'
import type { InstrumentGroup } from '../../document/deployment'
import {
  configuredValue,
  hasAverageSupport,
  hasModemSupport,
  hasSyncSupport,
  reportedLimit,
} from '../../document/snapshot'
import type { EngineContext } from '../engine-context'
import { lockAt, removeOptions, takeFromInstrument } from '../field-rules'
import { updateDigitalInput } from '../update/sensor-inputs'

/** Who the instrument is, and what is built in or plugged in. */
export function initInstrumentContext(context: EngineContext, isVirtual: boolean): void {
  const { document, snapshot } = context
  const { instrument } = document.context
  for (const name of ['id', 'serialNumber', 'type', 'headId'] as const) lockAt(snapshot[name], instrument[name])
  // An empty head id is still locked in, but the field is not required then.
  instrument.headId.required = snapshot.headId !== ''
  if (isPellixModel(instrument)) instrument.frequency.value = 6000
  instrument.headType.value = headTypeOf(instrument)
  if (hasAverageSupport(snapshot)) takeFromInstrument(snapshot, 'plan', { frequency: instrument.frequency })

  initDepthRating(context)
  initRecorder(context, isVirtual)
  if (hasSyncSupport(snapshot)) {
    const { enable, mode, type } = instrument.sync
    takeFromInstrument(snapshot, 'externalSensorA', instrument.externalSensorA)
    takeFromInstrument(snapshot, 'sync', { enable, function: mode, type })
  }
  if (hasModemSupport(snapshot)) {
    initDigitalInput(context)
    takeFromInstrument(snapshot, 'inductiveModem', instrument.modem)
  }
  updateDigitalInput(context)
}

function headTypeOf(instrument: InstrumentGroup): HeadType {
  if (isDeepWaterModel(instrument)) return HeadType.HeadDeepWaterCurrentMeter
  return isCurrentMeterModel(instrument) ? HeadType.HeadCurrentMeter : HeadType.HeadGenericProfiler
}

function initDepthRating({ document, snapshot }: EngineContext) {
  const { instrument } = document.context
  const { depthRating } = instrument
  depthRating.required = isCurrentMeterModel(instrument) && !isPellixModel(instrument)
  // Looked up by name inside nested sections such as `pressureSensorInfo`. 30 bar gives a rating
  // of 300, a deep water model with 5 bar gives 6000, and anything but a number gives undefined.
  const maxPressureBar = findNestedValue('maxPressure', snapshot.config)
  if (typeof maxPressureBar !== 'number') depthRating.value = undefined
  else depthRating.value = isDeepWaterModel(instrument) && maxPressureBar < 10 ? 6000 : 10 * maxPressureBar
}

/** Where the size is not known, the user says it. */
function initRecorder({ document, snapshot: { type, recorderState } }: EngineContext, isVirtual: boolean) {
  const { recorder } = document.context.instrument
  if (!isVirtual) {
    // The label comes from `type` and not from the capacity: type 64 gives '64 GB'. Without a
    // capacity above 0 the field is left as the defaults have it.
    if (recorderState && recorderState.capacity > 0) lockAt(`${recorderState.type} GB`, recorder)
    return
  }
  if (type === 'ondrel2') recorder.readonly = true
  if (type === 'welm2') removeOptions(recorder, RecorderSize.Recorder4GB, RecorderSize.Recorder256GB)
}

function initDigitalInput({ document, snapshot }: EngineContext) {
  if (snapshot.limits.externalSensor === undefined || snapshot.config.externalSensor === undefined) return
  const { digitalInput, digitalInputType, powerOutput } = document.context.instrument
  takeFromInstrument(snapshot, 'externalSensor', { enable: digitalInput })
  const hasType = configuredValue(snapshot, 'externalSensor', 'type') !== undefined
  // The sensor type is taken over only if it is both configured and limited; otherwise the type
  // and the power output keep their defaults.
  if (hasType && reportedLimit(snapshot, 'externalSensor', 'type')) {
    takeFromInstrument(snapshot, 'externalSensor', { type: digitalInputType, powerOutput })
  }
}
