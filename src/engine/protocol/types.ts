import type { ParameterLimit, ParameterType, ParameterValue, TesselFieldType } from '@/commands/types'

/** Reads one reply: bytes go in, parsed values come out; the readable side ends when the reply is complete, or fails. */
export interface ResponseParser {
  readonly writable: WritableStream<Uint8Array>
  readonly readable: ReadableStream<unknown>
}

/** What a protocol function returns and the device executes. */
export interface CommandRequest {
  /** Text without line end, or the bytes of a binary command. */
  commandString: string | Uint8Array
  /** Makes a fresh parser; it fails after `timeoutMs` without data. Its `name` is the kind of reply. */
  parser: (timeoutMs?: number) => ResponseParser
  delay?: number
  /** Limit in ms for each parsed value. */
  timeout?: number
  /** Limit in ms for the whole reply, where its length is known. */
  wholeTimeout?: number
  apiName: string
  commandName: string
  arguments?: unknown
  /** Set when the result is a list. */
  multipleResponse?: true
  /** A list of a few lines, which gets no more time than a single reply. */
  isBrief?: true
}

/** A field that a reply may carry, in the order of the family's dictionary. */
export interface ExpectedParameter {
  apiName: string
  argumentName: string
  type: ParameterType | 'enum'
  required?: boolean
  validValues?: readonly (ParameterValue | boolean)[]
}

export interface ProtocolFunction {
  /**
   * With two or more parameters the argument is an object from parameter to value, with one parameter the bare value,
   * with none nothing. The request's `arguments` are the argument as given.
   */
  (argument?: unknown): CommandRequest
  /** Number of parameters of the dictionary entry: tells which of the three forms the argument takes. */
  readonly parameterCount: number
  readonly hasParameter: (name: string) => boolean
}

/** Parameter name to its limit, as the limit registry holds it. */
export type LimitMap = Record<string, { limit: ParameterLimit }>

/** What the generator keeps of a dictionary's parameter. */
export interface ParameterDigest {
  /** Name on the wire. */
  argument: string
  apiType: ParameterType
  tesselType?: TesselFieldType
  /** The allowed values, or the one value of a `static` parameter. */
  validValues?: readonly ParameterValue[] | ParameterValue
}

export type ParameterMap = Record<string, ParameterDigest>
