/*
 * Reads the `.tavrel` files once at import, turns one of them into a snapshot, and drives a real
 * deployment builder with it through initialize, reset and a first edit. Later changes go through
 * `edit`, which hands a changed copy to the builder's `update`, so the plan that comes back is the
 * builder's answer and not just the edited input. `setValues` and `memberAt` reach fields by
 * dotted path inside such an edit.
 */
import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import type { InstrumentFile } from '@/engine/files/instrument-file'
import { defaultDeployment, type Deployment, type PlanningStep, type SoftwareMode } from '../document/deployment'
import { deepCopy } from '../document/field'
import type { InstrumentSnapshot } from '../document/snapshot'
import type { ReadOuts } from '../performance/anchor'
import { createPlanningModules } from '../performance/planning-modules'
import { createDeploymentBuilder, type DeploymentBuilder } from './deployment-builder'

/** For tests: plans for the virtual instruments that the application ships, without a store. */

const folder = join(import.meta.dirname, '../../../public/virtual')

/**
 * Read synchronously while the module loads, so a missing folder or a malformed file fails the
 * import itself. The sorting fixes which file counts as first when several ids hold the same text.
 */
export const savedInstruments: InstrumentFile[] = readdirSync(folder, { recursive: true, encoding: 'utf8' })
  .filter(name => name.endsWith('.tavrel'))
  .sort()
  .map(name => JSON.parse(readFileSync(join(folder, name), 'utf8')))

/** Of the first model whose id holds `model`, with these settings changed. */
export function snapshotOf(model: string, changes: Record<string, object> = {}): InstrumentSnapshot {
  const saved = savedInstruments.find(({ id }) => id.includes(model))
  if (!saved) throw new Error(`There is no virtual ${model}`)
  // Works on a copy, because `savedInstruments` is shared by the callers and the changes below
  // write into `config`.
  const { id, headId = '', serialNumber, type, hardware = {}, limits = {}, config = {} } = deepCopy(saved)
  // Merges one level deep: values that a change doesn't name stay in their section, and a section
  // that the file lacks is created.
  for (const [section, values] of Object.entries(changes))
    config[section] = { ...(config[section] as object), ...values }
  return { id, headId, serialNumber: String(serialNumber), type, hardware, limits, config }
}

interface TestPlan {
  builder: DeploymentBuilder
  readonly document: Deployment
  /** Makes an edit on a step of the wizard, and gives the updated document. */
  edit(change: (document: Deployment) => unknown, step?: PlanningStep): Deployment
}

export interface PlanOptions {
  mode?: SoftwareMode
  isVirtual?: boolean
  readOuts?: ReadOuts
}

/** The plan as the page first shows it. */
export async function openPlan(instrument: string | InstrumentSnapshot, options: PlanOptions = {}): Promise<TestPlan> {
  const { mode = 'user', isVirtual = false, readOuts } = options
  const builder = createDeploymentBuilder(createPlanningModules())
  await builder.initialize(
    typeof instrument === 'string' ? snapshotOf(instrument) : instrument,
    defaultDeployment,
    readOuts,
  )
  builder.reset(isVirtual)
  const plan: TestPlan = {
    builder,
    // Asks the builder at each access, so the plan shows the state after the latest update. It
    // relies on `initialize` having run.
    get document() {
      return builder.getDeployment()!
    },
    edit(change, step = 'measurements') {
      // The change is made on a copy, so the builder's own document isn't altered before `update`
      // gets the new one.
      const document = deepCopy(plan.document)
      change(document)
      builder.update(step, document, isVirtual)
      return plan.document
    },
  }
  // Set through `edit` and after the reset, so the mode too passes through an update of the
  // builder.
  plan.edit(({ info }) => (info.swMode = mode))
  return plan
}

/** Sets fields by their paths below `context` or `settings`: `{ 'average.cellSize': 2 }`. */
export function setValues(document: Deployment, values: Record<string, unknown>): void {
  for (const [path, value] of Object.entries(values)) memberAt(document, path).value = value
}

export function memberAt(document: Deployment, path: string): Record<string, unknown> {
  // The spreads are shallow: the groups reached are the document's own objects, so setting `value`
  // on a member changes the document. When two groups share a name, the later spread wins. With
  // 'average.cellSize' the walk goes to `settings.average` and then to its `cellSize`; a wrong
  // name before the last one throws.
  const root = { ...document, ...document.context, ...document.settings, ...document.performance }
  return path
    .split('.')
    .reduce((group, name) => group[name] as Record<string, unknown>, root as Record<string, unknown>)
}
