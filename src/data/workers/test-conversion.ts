import { constants, crc32, deflateRawSync } from 'node:zlib'
import { concatBytes } from '@/base/bytes'
import { defaultConversionConfig, defaultSensorConfig, type ConversionConfig } from './conversion-config'
import type { Converter, WorkerMessage } from './converter'
import { serveOutput, type Output } from './output-channel'
import type { SensorConfigTree } from '@/records/orvex/sensor-config'

/** For tests: a file in memory that tells what was done to it. */
export function createTestOutput(onWrite: (bytes: Uint8Array) => Promise<void> | void = () => {}) {
  const file = { writes: [] as Uint8Array[], end: undefined as 'closed' | 'dropped' | undefined }
  const write = async (bytes: Uint8Array) => {
    file.writes.push(bytes.slice())
    await onWrite(bytes)
  }
  const output: Output = {
    createWritable: async () => ({
      write,
      async writeDeflated(bytes) {
        const deflated = deflateRawSync(bytes, { finishFlush: constants.Z_FULL_FLUSH })
        await write(deflated)
        return { size: bytes.length, crc32: crc32(bytes), deflatedSize: deflated.length }
      },
      close: async () => void (file.end ??= 'closed'),
      abort: async () => void (file.end ??= 'dropped'),
    }),
  }
  return { file, output }
}

export interface TestJob extends Partial<ConversionConfig> {
  sensorConfig?: SensorConfigTree
  onWrite?: (converter: Converter) => Promise<void> | void
}

/** For tests: one job from start to end, with a list of records, or of pieces of them, for each input file. */
export async function runConverter(Kind: typeof Converter, inputs: Uint8Array[][], job: TestJob = {}) {
  const { sensorConfig = defaultSensorConfig, onWrite, ...settings } = job
  const messages: WorkerMessage[] = []
  const converter = new Kind(message => void messages.push(message))
  const { file, output } = createTestOutput(() => onWrite?.(converter))
  const files = inputs.map(records => new Blob([concatBytes(records)]))
  const cfg = JSON.parse(JSON.stringify({ ...defaultConversionConfig, ...settings }))
  const { port1, port2 } = new MessageChannel()
  const served = serveOutput(port1, output)
  await converter.handleMessage({ data: { type: 'start', data: { files, cfg, output: port2, sensorConfig } } })
  await served.end()
  const bytes = concatBytes(file.writes)
  return {
    ...file,
    bytes,
    text: new TextDecoder().decode(bytes),
    messages: messages.filter(({ type }) => type !== 'progress'),
  }
}
