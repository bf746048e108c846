/*
 * Prepares the sensor inputs of the instrument. An Ondrel2 has a digital input and a Pellix2 a
 * sensor port, and each of the two updates leaves the other's instrument alone. Both first clear
 * the list of types of its empty choices, then make sure that a type is chosen, and last decide
 * what shows.
 */
import { isOndrelModel } from '@/instruments/planning-types/predicates'
import { hasSyncSupport } from '../../document/snapshot'
import { isDeveloperMode, type EngineContext } from '../engine-context'
import { removeOptions, restoreLimit, setRequired } from '../field-rules'

export function updateInstrumentInputs(context: EngineContext, isVirtual: boolean): void {
  // A plan from a file brings the number of the unit that it was made for.
  if (!isVirtual) context.document.context.instrument.serialNumber.value = context.snapshot.serialNumber
  updateDigitalInput(context)
  updateExternalSensorA(context)
}

/** The Ondrel2's input for a CTD. */
export function updateDigitalInput({ document }: EngineContext): void {
  const { instrument } = document.context
  if (instrument.type.value === 'pellix2') return
  const { digitalInput, digitalInputType: type, powerOutput } = instrument
  removeOptions(type, '')
  for (const option of type.options ?? []) if (option.value === 'MicroCAT') option.label = 'SBE37 CTD'
  // An input that was off has an empty type. It gets one here, so that switching the input on is
  // enough to have a sensor.
  type.value ||= 'MicroCAT'

  digitalInput.required = isOndrelModel(instrument)
  setRequired(digitalInput.required && digitalInput.value, type, powerOutput)
  powerOutput.readonly = ['MicroCAT', 'STM-S'].includes(type.value) && !isDeveloperMode(document)
  if (powerOutput.readonly) powerOutput.value = '12V'
  // Comes last, as it overrides the default type and the 12 V from above while the input is off.
  if (!digitalInput.value) [powerOutput.value, type.value] = ['OFF', '']
}

/** The Pellix2's sensor port. */
function updateExternalSensorA({ document, snapshot }: EngineContext) {
  const { instrument } = document.context
  if (instrument.type.value !== 'pellix2') return
  const { enable, id, type, samplingRate } = instrument.externalSensorA
  removeOptions(type, '', 'NOSENSOR')
  if (type.value === '' || type.value === 'NOSENSOR') type.value = 'AQUAPHOX'
  if (hasSyncSupport(snapshot)) {
    // A developer gets the full list back, also after another mode has shortened it.
    if (isDeveloperMode(document)) restoreLimit(type, snapshot, 'externalSensorA', 'type')
    else removeOptions(type, 'RINKO_EC')
  }
  enable.required = true
  setRequired(enable.value, id, type)
  samplingRate.required = false
  samplingRate.value = 0
}
