import type { InstrumentConfig } from '@/engine/files/instrument-file'

/**
 * Settings that say which instrument it is, or what time it was, when they were saved; `default` would even reset the
 * others. None of them may come back out of a file.
 */
const neverWrittenBack = ['id', 'default', 'clock', 'clockAsString', 'swParams']

export function writtenBack(config: InstrumentConfig): InstrumentConfig {
  return Object.fromEntries(Object.entries(config).filter(([name]) => !neverWrittenBack.includes(name)))
}

/** `getUser` and `setUser` both go by `user`; undefined for a function with another beginning. */
export function nameOfSetting(apiName: string, beginnings: readonly string[]): string | undefined {
  const beginning = beginnings.find(text => apiName.startsWith(text) && apiName.length > text.length)
  if (beginning === undefined) return undefined
  return apiName[beginning.length].toLowerCase() + apiName.slice(beginning.length + 1)
}

export function setterOf(name: string): string {
  return `set${name.charAt(0).toUpperCase()}${name.slice(1)}`
}

/** The form in which a setter takes a group: one with a single parameter wants the value alone. */
export function bareOrWhole(parameters: unknown, parameterCount: number): unknown {
  if (parameterCount !== 1 || !isPlainRecord(parameters)) return parameters
  const values = Object.values(parameters)
  return values.length === 1 ? values[0] : parameters
}

/** A group after a setter was called with `written`; undefined when that names no parameters. */
export function mergeWritten(group: unknown, written: unknown): unknown {
  if (written instanceof Uint8Array) return written.slice()
  if (!isPlainRecord(written)) return undefined
  return { ...(isPlainRecord(group) ? group : {}), ...written }
}

export function isPlainRecord(value: unknown): value is Record<string, unknown> {
  if (typeof value !== 'object' || value === null) return false
  return !(Array.isArray(value) || ArrayBuffer.isView(value) || value instanceof Date)
}
