import { readdir, readFile, realpath } from 'node:fs/promises'
import { basename, dirname, join } from 'node:path'
import { SerialPort } from 'serialport'
import { sleep } from '@/base/timing'
import type { SerialPortEntry } from '@/host/protocol'
import { hostSettings } from '@/host/settings'

/** The page waits a second for the list, so a slow system program must not hold it up. */
const listingLimitMs = 700

let running: Promise<SerialPortEntry[]> | undefined
let lastKnown: SerialPortEntry[] = []

/** The ports of this computer and those that the settings add; always answers in time. */
export async function listSerialPorts(): Promise<SerialPortEntry[]> {
  running ??= listSystemPorts().finally(() => (running = undefined))
  const found = await Promise.race([running, sleep(listingLimitMs)])
  if (found) lastKnown = found
  const added = hostSettings.serialPorts.filter(path => !lastKnown.some(({ portId }) => portId === path))
  return [...lastKnown, ...added.map(toEntry)]
}

async function listSystemPorts(): Promise<SerialPortEntry[]> {
  let ports: (Awaited<ReturnType<typeof SerialPort.list>>[number] & { friendlyName?: string })[]
  try {
    ports = await SerialPort.list()
  } catch (error) {
    console.warn('The system does not tell about its serial ports:', (error as Error).message)
    const names = await readdir('/dev').catch(() => [])
    return names.filter(name => /^tty(USB|ACM)\d+$/.test(name)).map(name => toEntry(`/dev/${name}`))
  }
  const entries = await Promise.all(
    ports.map(async port => {
      if (await isWithoutHardware(port.path)) return []
      const displayName = port.friendlyName ?? (await readProductName(port.path)) ?? port.manufacturer
      // macOS has two names for each port; the one with "tty" may wait for a carrier when it is opened.
      const path = port.path.replace('/dev/tty.', '/dev/cu.')
      return [{ ...toEntry(path), displayName, serialNumber: port.serialNumber }]
    }),
  )
  return entries.flat()
}

const toEntry = (path: string): SerialPortEntry => ({ portId: path, portName: path })

/** Linux makes device files for built-in ports that the computer doesn't have. */
async function isWithoutHardware(path: string): Promise<boolean> {
  if (!/^\/dev\/ttyS\d+$/.test(path)) return false
  const type = await readFile(`/sys/class/tty/${basename(path)}/type`, 'utf8').catch(() => '')
  return type.trim() === '0'
}

/** What an adapter calls itself stands some folders above its port in the system's device tree. */
async function readProductName(path: string): Promise<string | undefined> {
  let folder = await realpath(`/sys/class/tty/${basename(path)}/device`).catch(() => '/')
  while (folder !== dirname(folder)) {
    const product = await readFile(join(folder, 'product'), 'utf8').catch(() => undefined)
    if (product !== undefined) return product.trim()
    folder = dirname(folder)
  }
}
