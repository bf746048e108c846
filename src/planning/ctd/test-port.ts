import { duplexPair } from 'node:stream'
import { serveCtdSensor } from '../../../simulator/ctd/ctd-sensor'

/** For tests: an open port whose far end hears every write, and talks through `send`. */
export function createTestPort(hear: (text: string) => void = () => undefined) {
  let source!: ReadableStreamDefaultController<Uint8Array>
  /** Texts and break signals, in their order. */
  const sent: string[] = []
  return {
    sent,
    send: (text: string) => source.enqueue(Buffer.from(text)),
    readable: new ReadableStream<Uint8Array>({ start: controller => void (source = controller) }),
    writable: new WritableStream<Uint8Array>({
      write(bytes) {
        const text = Buffer.from(bytes).toString()
        sent.push(text)
        hear(text)
      },
    }),
    rawDevice: { setSignals: async (signals: { break?: boolean }) => void sent.push(`break ${signals.break}`) },
  }
}

/** The same with a simulated sensor at its end. */
export function createSensorPort() {
  const [near, far] = duplexPair()
  const port = createTestPort(text => near.write(text))
  near.on('data', (bytes: Buffer) => port.send(bytes.toString()))
  return { port, sensor: serveCtdSensor(far) }
}
