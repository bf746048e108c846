/*
 * Checks the lines of listLinkLines as whole texts, spaces included, for serial and network links,
 * with and without details. The translator returns the last part of a key followed by the named
 * values, which is how the baud rate gets into its line.
 */
import { expect, test } from 'vitest'
import { listLinkLines, type LinkFacts } from './link-lines'

const t = (key: string, named: object = {}) => [key.split('.').at(-1), ...Object.values(named)].join(' ')

/**
 * 1536 bytes give 1.5KB. secReader is absent from every count, so its line shows zeros.
 */
const stats = {
  bytesWritten: { mainWriter: 1536 },
  bytesRead: { mainReader: 1024, dataReader: 5 },
  bytesDiscarded: { mainReader: 7 },
  listeners: { mainReader: 2 },
}
const link: LinkFacts = { serialNumber: 100123, connectionType: 'UART', baudRate: 115200, stats, isDetailed: false }

test('a serial link tells its rate, a network link what each of its readers did', () => {
  expect(listLinkLines(link, t)).toEqual([
    'serialNumber: 100123',
    'connectionType: SERIAL',
    'baudRate 115200',
    'bytesWritten : 1.5KB',
    'bytesRead: 1KB',
  ])
  expect(listLinkLines({ ...link, connectionType: 'NETWORK', isDetailed: true }, t).slice(1)).toEqual([
    'connectionType: NETWORK',
    'bytesWritten : 1.5KB',
    'bytesRead: 1KB',
    'bytesMainConnection: 1KB discarded: 7B (listener: 2) ',
    'bytesDataConnection: 5B discarded: 0B (listener: 0) ',
    'bytesSecConnection: 0B discarded: 0B (listener: 0) ',
  ])
})

test('an instrument that was not read has no serial number, a closed link no counts', () => {
  // The link is still a serial one, so even with details the main reader is the only one listed.
  const lines = listLinkLines({ ...link, serialNumber: -1, stats: undefined, isDetailed: true }, t)
  expect(lines[0]).toBe('connectionType: SERIAL')
  expect(lines.at(-1)).toBe('bytesMainConnection: 0B discarded: 0B (listener: 0) ')
})
