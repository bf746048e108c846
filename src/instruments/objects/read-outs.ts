import { isPlainRecord } from '@/base/objects'
import { findProtocolFunction, type Protocol } from '@/engine/protocol/protocol'
import type { CommandRequest } from '@/engine/protocol/types'
import { isRefusal } from '@/engine/replies/reply-lines'
import type { OrvexInstrument } from './orvex-instrument'

/** What these read-outs need of an instrument. */
export interface UserSettingsSource {
  protocol: Protocol
  executeCommand(request: CommandRequest): Promise<unknown>
}

interface HardIron {
  hardIronX?: number
  hardIronY?: number
  hardIronZ?: number
}

export async function readPressureOffset(instrument: UserSettingsSource): Promise<number | undefined> {
  const reply = await instrument.executeCommand(instrument.protocol.getUser({ pressureOffset: true }))
  return (reply as { pressureOffset?: number } | undefined)?.pressureOffset
}

export async function readHardIron(instrument: UserSettingsSource): Promise<HardIron | undefined> {
  const request = instrument.protocol.getUser({ hardIronX: true, hardIronY: true, hardIronZ: true })
  return (await instrument.executeCommand(request)) as HardIron | undefined
}

/**
 * A group of the configuration, asked for anew: typed lines change it unseen, and its reply may have been lost at the
 * connect. Empty where the instrument has none.
 */
export async function rereadGroup(instrument: OrvexInstrument, group: string): Promise<Record<string, unknown>> {
  const { config, protocol } = instrument
  const query = findProtocolFunction(protocol, `get${group[0].toUpperCase()}${group.slice(1)}`)
  if (!query) return {}
  const reply = await instrument.executeCommand(query()).catch(failure => {
    if (isRefusal(failure) && !(group in config.value)) return {}
    throw failure
  })
  if (!isPlainRecord(reply)) throw new Error(`The instrument did not tell its settings for ${group}`)
  config.value[group] = reply
  return reply
}

const logNames = new Map([
  ['SYS', 'System'],
  ['INST4321', 'Instrument'],
  ['DEPLOYMENT', 'Deployment'],
  ['NVM', 'System NVM'],
  ['RAM', 'System RAM'],
])

export function getLogDisplayName(id: string, upperCase = false): string {
  const name = logNames.get(id) ?? 'Unknown log'
  return upperCase ? name.toUpperCase() : name
}

/** What `readLog` answers: a Pellix2 gives plain lines, the others dated entries. */
export type InstrumentLogItem = string | { dateTime?: Date; entry: string }

/** A log as the text of a file, with times as this computer shows them. */
export function formatInstrumentLog(items: readonly InstrumentLogItem[]): string {
  const toLine = (item: InstrumentLogItem) => {
    if (typeof item === 'string') return item
    return item.dateTime ? `${item.dateTime.toLocaleString()} : ${item.entry}` : item.entry
  }
  return items.map(toLine).join('\r\n')
}
