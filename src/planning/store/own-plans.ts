import { isPlainRecord } from '@/base/objects'
import type { Instrument } from '@/instruments/objects/class-lookup'
import { unitOf } from '@/instruments/objects/unit'
import { createDebtBook } from '@/instruments/running-work/debt-book'
import { defaultDeployment, type Deployment } from '../document/deployment'
import { deepCopy, isField, listFields } from '../document/field'
import { buildInstrumentConfiguration } from '../saving/instrument-configuration'

/**
 * The plans that the user has edited, loaded or sent, each for one unit: with every connection that is another instrument
 * object. They last as long as this run; one whose save was cut off, with the application perhaps, is still there in the
 * next.
 */
export function createOwnPlans() {
  const plans = new Map<string | Instrument, Deployment>()
  /** Units whose last save has not come to its end: they may tell settings that they have not stored. */
  const cutOff = new Set<string | Instrument>()
  const book = createDebtBook<Deployment>('cutOffPlans')
  const isRead = book.read().then(documents => {
    for (const [unit, document] of Object.entries(documents)) {
      // Another version of the application may have other fields.
      if (describeFields(document) !== describeFields(defaultDeployment)) continue
      plans.set(unit, document)
      cutOff.add(unit)
    }
  })
  const write = (instrument: Instrument, document?: Deployment) =>
    book.write(unitOf(instrument), document && deepCopy(document))

  return {
    isRead,
    find: (instrument: Instrument) => plans.get(keyOf(instrument)),
    keep: (instrument: Instrument, document: Deployment) => void plans.set(keyOf(instrument), document),
    async drop(instrument: Instrument): Promise<void> {
      plans.delete(keyOf(instrument))
      if (cutOff.delete(keyOf(instrument))) await write(instrument)
    },
    /** Whether the instrument has all that the plan writes. */
    isWritten: (instrument: Instrument, document: Deployment) =>
      !cutOff.has(keyOf(instrument)) && isSetTo(instrument, document),
    /** Before the first command of a save ... */
    async noteWriting(instrument: Instrument, document: Deployment): Promise<void> {
      cutOff.add(keyOf(instrument))
      await write(instrument, document)
    },
    /** ... and after the last. */
    async noteWritten(instrument: Instrument): Promise<void> {
      cutOff.delete(keyOf(instrument))
      await write(instrument)
    },
  }
}

/** A virtual instrument has the number of the one that it was saved from, and is only itself. */
const keyOf = (instrument: Instrument) => (instrument.isVirtual ? instrument : unitOf(instrument))

/** All but the figures, which also move with the recorder's free space. */
const listPlanned = (document: Deployment) => listFields({ ...document, performance: {} })

/** By their names: some labels follow from the plan. */
const describeFields = (document: Deployment) =>
  JSON.stringify({ ...document, info: 0, performance: 0 }, (_, member) => (isField(member) ? 0 : member))

/** Tells whether two plans differ. "Use UTC time" is the application's, and follows it from plan to plan. */
export function describeValues(document: Deployment): string {
  return JSON.stringify(listPlanned(document).map(field => field !== document.useUTC && field.value))
}

/** A copy of the current plan with the values of a former one for the same unit. Its bounds and choices stay. */
export function withValuesOf(former: Deployment, current: Deployment): Deployment {
  const plan = deepCopy(current)
  const formerFields = listPlanned(former)
  for (const [index, field] of listPlanned(plan).entries()) field.value = formerFields[index].value
  const { recorder } = current.context.instrument
  if (recorder.readonly) plan.context.instrument.recorder.value = recorder.value
  return plan
}

/** Each save names the next file, and live data leaves the serial output on. */
const passing = ['softwareMetaData', 'filename', 'serialOutputEnabled']

function isSetTo({ config }: Instrument, document: Deployment): boolean {
  const has = (present: unknown, planned: object) =>
    isPlainRecord(present) &&
    Object.entries(planned).every(([name, value]) => passing.includes(name) || present[name] === value)
  const sections = Object.entries(buildInstrumentConfiguration(document, undefined) ?? {})
  return sections.every(([name, section]) => passing.includes(name) || has(config.value[name], section as object))
}
