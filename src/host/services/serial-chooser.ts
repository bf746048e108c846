import type { SerialPortEntry } from '@/host/protocol'
import type { ServiceFactory } from '@/host/services/service'
import { listSerialPorts } from '@/host/services/serial-list'

interface PendingRequest {
  ports: SerialPortEntry[]
  answer(port: SerialPortEntry | undefined): void
}

/**
 * Lets the page choose the port for its own request: the list goes out as the event "uart-list", `select` brings the
 * answer. One request waits at a time; a newer one cancels it.
 */
export const createSerialChooserService: ServiceFactory = context => {
  let pending: PendingRequest | undefined

  return {
    operations: {
      /** Completes with the chosen port, or with nothing when the request was cancelled. */
      async requestPort() {
        const ports = await listSerialPorts()
        context.emit('uart-list', ports)
        pending?.answer(undefined)
        return new Promise<SerialPortEntry | undefined>(resolve => (pending = { ports, answer: resolve }))
      },
      select(portId: unknown) {
        console.log('Port selected', portId)
        pending?.answer(pending.ports.find(port => port.portId === portId))
        pending = undefined
        console.log('Uart selected, discovery finished')
      },
    },
    dispose() {
      pending?.answer(undefined)
      pending = undefined
    },
  }
}
