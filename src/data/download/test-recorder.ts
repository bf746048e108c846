import { createPinia, setActivePinia } from 'pinia'
import { onTestFinished, vi } from 'vitest'
import { createDevice } from '@/engine/link/device'
import { connectPeer } from '@/engine/link/test-channel'
import { collectNotifications } from '@/instruments/logging/test-notifications'
import { Ondrel2Instrument } from '@/instruments/objects/families/ondrel2'
import { useInstrumentStore } from '@/instruments/stores/instrument-store'
import { createOrvexInstrument } from '../../../simulator/instrument/orvex'
import { findModel } from '../../../simulator/models'
import type { Conduct } from '../../../simulator/peer/peer'
import type { RecorderFile } from './recorder-files'

/** For tests: an entry of a listing. */
export function listed(fullFilename: string, size?: number): RecorderFile {
  const [, filename, fileExtension = ''] = /^(.*?)(?:\.([^.]*))?$/.exec(fullFilename)!
  return { fullFilename, filename, fileExtension, size }
}

/** For tests: a simulated instrument with these files as the current one, and a browser's folder in memory. */
export async function connectRecorder(files: Record<string, Uint8Array>) {
  setActivePinia(createPinia())
  vi.spyOn(console, 'error').mockImplementation(() => {})
  const simulated = createOrvexInstrument({ ...findModel('ondrel2'), serialNumber: 123 })
  simulated.recorder.erase()
  for (const [name, bytes] of Object.entries(files)) simulated.recorder.append(name, bytes)
  const orders: { conduct?(command: string): Conduct | undefined } = {}
  const line = await connectPeer({
    ...simulated.form,
    answer: (command, _, isNmea) => simulated.answer(command, isNmea),
    conduct: command => orders.conduct?.(command),
  })
  const device = createDevice()
  await device.setConnection({ ...line.connection, type: 'UART' })
  device.start()
  const instrument = new Ondrel2Instrument(device, 'Generic')
  Object.assign(instrument, { timeLastCommand: Date.now(), serialNumber: 123 })
  await instrument.inquireState()
  useInstrumentStore().setInstrument(instrument)

  const notices = collectNotifications()
  onTestFinished(async () => {
    vi.restoreAllMocks()
    await device.disconnect()
    await line.close()
  })
  const getRequests = () => line.peer.received.filter(command => command.startsWith('DOWNLOAD'))
  return { instrument, simulated, peer: line.peer, orders, notices, getRequests, ...createFolder() }
}

function createFolder() {
  const saved = new Map<string, Buffer>()
  const createHandle = (name: string) => ({
    queryPermission: async () => 'granted' as const,
    getFile: async () => new Blob([new Uint8Array(saved.get(name) ?? [])]),
    async createWritable() {
      const parts: Buffer[] = []
      return {
        write: async (data: string | Uint8Array) => void parts.push(Buffer.from(data)),
        close: async () => void saved.set(name, Buffer.concat(parts)),
        abort: async () => {},
      }
    },
  })
  async function getFileHandle(name: string, options?: { create: true }) {
    if (!options && !saved.has(name)) throw new DOMException('No such file', 'NotFoundError')
    return createHandle(name)
  }
  return { saved, target: { directory: { getFileHandle } } }
}
