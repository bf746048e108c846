import type { ConnectionStats, ReaderCounts } from '@/engine/link/link'
import type { Translate } from '@/i18n/messages'
import { formatByteCount } from '../byte-count'

export interface LinkFacts {
  /** -1 or undefined until the instrument has told it. */
  serialNumber: number | undefined
  connectionType: string
  baudRate: number
  stats: ConnectionStats | undefined
  /** Adds what each reader of the link has done. */
  isDetailed: boolean
}

const stats = 'connectedDevice.connectionStats'

const readers: { name: keyof ReaderCounts; label: string; isNetworkOnly?: true }[] = [
  { name: 'mainReader', label: `${stats}.bytesMainConnection` },
  { name: 'dataReader', label: `${stats}.bytesDataConnection`, isNetworkOnly: true },
  { name: 'secReader', label: `${stats}.bytesSecConnection`, isNetworkOnly: true },
]

/** What there is to know about an open link, one fact a line. */
export function listLinkLines(facts: LinkFacts, t: Translate): string[] {
  const { serialNumber = -1, connectionType, baudRate, isDetailed } = facts
  const { bytesWritten, bytesRead, bytesDiscarded, listeners } = facts.stats ?? {}
  const isSerial = connectionType === 'UART'
  const lines = [`${t(`${stats}.connectionType`)}: ${isSerial ? 'SERIAL' : connectionType}`]
  if (serialNumber !== -1) lines.unshift(`${t(`${stats}.serialNumber`)}: ${serialNumber}`)
  // As text: a number would get the separators of the language.
  if (isSerial) lines.push(t(`${stats}.baudRate`, { baudRate: String(baudRate) }))
  lines.push(`${t('common.bytesWritten')} : ${formatByteCount(bytesWritten?.mainWriter)}`)
  lines.push(`${t('common.bytesRead')}: ${formatByteCount(bytesRead?.mainReader)}`)
  if (!isDetailed) return lines

  for (const { name, label, isNetworkOnly } of readers) {
    if (isNetworkOnly && connectionType !== 'NETWORK') continue
    const discarded = `${t(`${stats}.discarded`)}: ${formatByteCount(bytesDiscarded?.[name])}`
    const listening = `${t(`${stats}.listener`)}: ${listeners?.[name] ?? 0}`
    lines.push(`${t(label)}: ${formatByteCount(bytesRead?.[name])} ${discarded} (${listening}) `)
  }
  return lines
}
