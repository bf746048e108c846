import { isPlainRecord } from '@/base/objects'
import { batteryPacks } from '../document/batteries'
import type { Deployment } from '../document/deployment'
import { deepCopy, fieldAttributeNames, isField, type FieldValue } from '../document/field'

/**
 * A `.deploy` file: the values of the plan as one line of JSON with a hash of itself, then the commands that set an
 * instrument to it. Only the JSON is read back.
 */

type Values = Record<string, unknown>

/**
 * A copy of a document with nothing but its values. Members go by their name wherever they stand, so the deployment's
 * `length` is left out with the lengths of texts, and a sensor's `id` with the instrument's: stored files are like that.
 */
export function stripFieldAttributes(document: object, dropIds: boolean): Values {
  const isDropped = (name: string) => fieldAttributeNames.has(name) || (dropIds && (name === 'id' || name === 'headId'))
  return JSON.parse(JSON.stringify(document, (name, value) => (isDropped(name) ? undefined : value)))
}

export async function writeDeploymentFile(document: Deployment, commands: readonly string[]): Promise<string> {
  const content = stripFieldAttributes(document, false)
  const lines = [
    document.context.instrument.type.value === 'pellix2' ? 'LOADDEFAULT,CONFIG' : 'SETDEFAULT,CONFIG',
    commands.join('\n'),
    ...(document.customCommands.value === '' ? [] : [customCommandBlock(document.customCommands.value)]),
    'SAVE,CONFIG',
  ]
  const info = content.info as Values
  info.hash = await hashOf(content)
  return `${[JSON.stringify(content), ...lines].join('\n')}\n`
}

/** A recorder appends to a file that it has, and the starts of a Pellix2 share one name as long as the plan's stays. */
export const holdsSeveralPlans = (text: string) => findLastPlan(text) > 0

/** The values of the last plan in a file's text; fails unless they are as they were written. */
export async function readDeploymentFile(text: string): Promise<Values> {
  const plan = text.slice(findLastPlan(text))
  const content = parseContent(plan.slice(0, findEndOfJson(plan)))
  if (content.info.hash !== (await hashOf(content))) throw new Error('The deployment file hash check failed')
  return content
}

/** A copy of the current plan with the values of a file. Its bounds, choices and ids stay, and it gains no members. */
export function mergeDeploymentFile(current: Deployment, content: Values): Deployment {
  const inFile = (name: string) => valueAt(content, 'context', 'instrument', name)
  if (!(['id', 'type', 'frequency'] as const).every(name => inFile(name) === current.context.instrument[name].value)) {
    const model = typeof inFile('id') === 'string' ? inFile('id') : 'an unknown instrument'
    throw new Error(`The configuration is for ${model} and not compatible with the connected instrument`)
  }
  const merged = deepCopy(current)
  mergeValues(merged, stripFieldAttributes(content, true), [])
  merged.info.hash = ''
  // What is built into this unit is not the plan's to say: the file may be for another one of the model.
  const { depthRating, recorder } = current.context.instrument
  merged.context.instrument.depthRating.value = depthRating.value
  if (recorder.readonly) merged.context.instrument.recorder.value = recorder.value
  // With a pack of unknown capacity no plan would raise a warning.
  for (const name of ['internalBattery', 'externalBattery'] as const) {
    if (!Object.hasOwn(batteryPacks, merged.context[name].value)) throw unusable(['context', name])
  }
  return merged
}

const customCommandBlock = (commands: string) => `#StartCustomCommands\n${commands}\n#EndCustomCommands`

/** Over the JSON written anew with an empty hash, so that a file may be indented. */
async function hashOf(content: Values): Promise<string> {
  const json = JSON.stringify({ ...content, info: { ...(content.info as Values), hash: '' } })
  const digest = await crypto.subtle.digest('SHA-1', new TextEncoder().encode(json))
  return Array.from(new Uint8Array(digest), byte => byte.toString(16).padStart(2, '0').toUpperCase()).join('')
}

/** Not by lines: an upload that broke off leaves half a plan, and the next one follows directly. */
function findLastPlan(text: string): number {
  const [, ...later] = text.matchAll(/\{\s*"info"\s*:\s*\{|^#(Start|End)CustomCommands/gm)
  // A file that was pasted among the custom commands is no plan of this one.
  let depth = 0
  for (const { index, 1: mark } of later.reverse()) {
    if (mark) depth += mark === 'End' ? 1 : -1
    else if (depth <= 0) return index
  }
  return 0
}

/** Behind the brace that closes the first one; braces in texts don't count. */
function findEndOfJson(text: string): number {
  let depth = 0
  let isInText = false
  for (let index = 0; index < text.length; index++) {
    const character = text[index]
    if (character === '"') isInText = !isInText
    else if (isInText && character === '\\') index++
    else if (!isInText && character === '{') depth++
    else if (!isInText && character === '}' && --depth <= 0) return index + 1
  }
  return text.length
}

function parseContent(json: string): Values & { info: Values } {
  const problem = 'The file is damaged or is not a deployment file'
  let content: unknown
  try {
    content = JSON.parse(json)
  } catch (failure) {
    throw new Error(`${problem}: ${(failure as Error).message}`, { cause: failure })
  }
  if (!isPlainRecord(content) || !isPlainRecord(content.info)) throw new Error(problem)
  return content as Values & { info: Values }
}

function valueAt(content: unknown, ...path: string[]): unknown {
  return [...path, 'value'].reduce((group, name) => (isPlainRecord(group) ? group[name] : undefined), content)
}

/** It goes by the members of the plan, never by those of the file: anybody can make a file with a good hash. */
function mergeValues(group: object, inFile: unknown, path: string[]) {
  if (!isPlainRecord(inFile)) throw unusable(path)
  for (const [name, member] of Object.entries(group)) {
    // Null is what JSON makes of a number that was none.
    if (inFile[name] == null) continue
    const here = [...path, name]
    if (isField(member)) {
      const value = valueAt(inFile[name])
      if (value != null) member.value = toKindOf(member.value, value, here)
    } else if (isPlainRecord(member)) {
      mergeValues(member, inFile[name], here)
    } else {
      Object.assign(group, { [name]: toKindOf(member, inFile[name], here) })
    }
  }
}

/** A number that was stored as a text must become one again, or it would escape all bounds. */
function toKindOf(present: FieldValue | undefined, value: unknown, path: string[]): FieldValue {
  if (typeof value !== 'string' && typeof value !== 'boolean' && !Number.isFinite(value)) throw unusable(path)
  // Figures are numbers or texts by turns, and are computed anew.
  if (path[0] === 'performance') return value as FieldValue
  if (typeof present === 'string') return String(value)
  if (typeof present === 'boolean') {
    if (typeof value === 'string') throw unusable(path)
    return Boolean(value)
  }
  if (typeof value === 'boolean' || value === '' || !(Math.abs(Number(value)) <= Number.MAX_SAFE_INTEGER)) {
    throw unusable(path)
  }
  return Number(value)
}

const unusable = (path: string[]) => new Error(`The deployment file holds an unusable value for ${path.join('.')}`)
