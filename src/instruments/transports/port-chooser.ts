import { withTimeout } from '@/base/timing'
import type { SerialPortEntry, SerialPortObject } from '@/host/protocol'

/** One request for a port: the host answers it first with its list, then with the port of the id that it is told. */
interface PortRequest {
  list: Promise<SerialPortEntry[]>
  port: Promise<SerialPortObject | undefined>
  /** An id was sent for it, or it was given up. */
  isAnswered: boolean
}

export interface PortChooser {
  getPortList(): Promise<SerialPortEntry[]>
  getDesktopPort(portId: string): Promise<SerialPortObject | undefined>
}

const listLimitMs = 1000
/** A list can be asked for again; a connect should outlast a busy moment of the computer. */
const portLimitMs = 10_000

/** Chooses among the serial ports of the host, which lets the page answer its own port requests. */
export function createPortChooser(): PortChooser {
  let latest: PortRequest | undefined
  /** The host sends one list for each request, in their order. */
  const listReceivers: ((ports: SerialPortEntry[]) => void)[] = []
  let isListening = false

  function getEvents() {
    if (!window.eventsBridge) throw new Error('The host bridge is not loaded')
    return window.eventsBridge
  }

  /** The host cancels a request that still waits when a new one comes. */
  function startRequest(): PortRequest {
    const events = getEvents()
    const { serial } = navigator
    if (!serial) throw new Error('Serial ports are not available')
    if (!isListening) events.on('uart-list', (_event, ports) => listReceivers.shift()?.(ports as SerialPortEntry[]))
    isListening = true
    let receive: (ports: SerialPortEntry[]) => void = () => undefined
    const received = new Promise<SerialPortEntry[]>(resolve => (receive = resolve))
    listReceivers.push(receive)
    const request: PortRequest = {
      list: received,
      port: serial.requestPort().catch(noteRefusal),
      isAnswered: false,
    }
    void request.port.then(() => {
      request.isAnswered = true
      // A request that failed before its list was sent gets none.
      const index = listReceivers.indexOf(receive)
      if (index >= 0) listReceivers.splice(index, 1)
    })
    latest = request
    return request
  }

  return {
    async getPortList() {
      return waitForList(startRequest(), listLimitMs)
    },
    async getDesktopPort(portId) {
      for (;;) {
        const request = latest && !latest.isAnswered ? latest : startRequest()
        await waitForList(request, portLimitMs).catch(() => {
          throw new Error('The computer did not list its serial ports in time. Connect again.')
        })
        // Meanwhile somebody else may have answered it, or asked anew.
        if (request.isAnswered || request !== latest) continue
        request.isAnswered = true
        getEvents().send('uart-selected', portId)
        return request.port
      }
    },
  }
}

async function waitForList(request: PortRequest, limitMs: number): Promise<SerialPortEntry[]> {
  try {
    return await withTimeout(limitMs, request.list)
  } catch (failure) {
    request.isAnswered = true
    throw failure
  }
}

function noteRefusal(failure: unknown): undefined {
  if ((failure as Error).name !== 'NotFoundError') console.error('The port request failed:', failure)
}
