import { concatBytes } from '@/base/bytes'
import {
  ConversionState,
  defaultConversionConfig,
  defaultSensorConfig,
  type ConversionConfig,
} from './conversion-config'
import type { Converter, WorkerMessage } from './converter'
import type { Output } from './output-channel'
import type { SensorConfigTree } from '@/records/orvex/sensor-config'

/** For tests: a file in memory that tells what was done to it. */
export function createTestOutput(onWrite: (bytes: Uint8Array) => Promise<void> | void = () => {}) {
  const file = { writes: [] as Uint8Array[], end: undefined as 'closed' | 'dropped' | undefined }
  const output: Output = {
    createWritable: async () => ({
      async write(bytes) {
        file.writes.push(bytes.slice())
        await onWrite(bytes)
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
  let writtenBeforeSaving = 0
  const converter = new Kind(message => {
    messages.push(message)
    if (message.type === 'state' && message.data === ConversionState.saving) {
      writtenBeforeSaving = concatBytes(file.writes).length
    }
  })
  const { file, output } = createTestOutput(() => onWrite?.(converter))
  const files = inputs.map(records => new Blob([concatBytes(records)]))
  const cfg = JSON.parse(JSON.stringify({ ...defaultConversionConfig, ...settings }))
  await converter.handleMessage({ data: { type: 'start', data: { files, cfg, output, sensorConfig } } })
  const bytes = concatBytes(file.writes)
  return {
    ...file,
    bytes,
    writtenBeforeSaving,
    text: new TextDecoder().decode(bytes),
    messages: messages.filter(({ type }) => type !== 'progress'),
  }
}
