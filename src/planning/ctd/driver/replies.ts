import { XMLParser } from 'fast-xml-parser'

export interface CtdSample {
  /** °C */
  temperature: number
  /** S/m */
  conductivity: number
  /** dBar */
  pressure: number
  time: Date
}

export type XmlReply = Record<string, unknown>

const xmlParser = new XMLParser({
  ignoreAttributes: false,
  attributeNamePrefix: '',
  allowBooleanAttributes: true,
  // As numbers, firmware 3.10 would read 3.1 and a serial number would lose its leading zero.
  parseTagValue: false,
  parseAttributeValue: false,
})

/** The elements between the echo and the prompt; attributes become members like any other. */
export function parseXml(reply: string): XmlReply {
  const [from, to] = [reply.indexOf('<'), reply.lastIndexOf('>')]
  if (from < 0 || to < from) throw new Error('Unrecognized XML')
  try {
    return xmlParser.parse(reply.slice(from, to + 1)) as XmlReply
  } catch (cause) {
    throw new Error('Unrecognized XML', { cause })
  }
}

/** What the reply's error element says, if it has one. */
export function findFailure(reply: string): string | undefined {
  const attributes = /<Error (.*?)\/>/s.exec(reply)?.[1]
  if (attributes === undefined) return undefined
  const reason = /type='(.*?)'\s*msg='(.*)'/s.exec(attributes)
  return reason ? `Command failed with type: ${reason[1]} and message: ${reason[2]}` : 'Command failed'
}

/**
 * Reads "TS\r\n 8.1200, 3.51000, 10.250, 21 Dec 2026, 12:00:00\r\n". Only a line that has its end counts: one that was cut
 * inside the time would still give a time. `isEchoBlank`: the command was a bare carriage return.
 */
export function parseSample(reply: string, isUtc: boolean, isEchoBlank: boolean): CtdSample {
  const afterEcho = /^\s*\S+\s+([^\r\n]*)[\r\n]/.exec(reply)?.[1] ?? ''
  const wholeLines = isEchoBlank ? reply.split(/[\r\n]/).slice(0, -1) : []
  const sample = [...wholeLines, afterEcho].map(line => readSampleLine(line, isUtc)).find(Boolean)
  if (!sample) throw new Error('Unrecognized response from read sample', { cause: reply })
  return sample
}

function readSampleLine(line: string, isUtc: boolean): CtdSample | undefined {
  const pieces = line.split(',').map(piece => piece.trim())
  if (pieces.length !== 5 || pieces.includes('')) return undefined
  const [temperature, conductivity, pressure] = pieces.map(parseFloat)
  const time = new Date(`${pieces[3]} ${pieces[4]}${isUtc ? ' GMT' : ''}`)
  if ([temperature, conductivity, pressure, time.getTime()].some(Number.isNaN)) return undefined
  return { temperature, conductivity, pressure, time }
}
