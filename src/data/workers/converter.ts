import { toError } from '@/base/failures'
import type { DataRecord } from '@/records/kit'
import { visitDatasets, type DatasetItem } from '@/records/lookup'
import type { SensorConfigTree } from '@/records/orvex/sensor-config'
import type { Job } from './columns/column-layout'
import {
  ConversionState,
  defaultConversionConfig,
  defaultSensorConfig,
  normalizeConversionConfig,
  STRING_DATA_ID,
  type ConversionConfig,
  type SentConversionConfig,
} from './conversion-config'
import { concatFileStreams } from './input-files'
import { connectOutput, type OutputWriter } from './output-channel'

export interface StartData {
  files: Blob[]
  cfg: SentConversionConfig
  /** Over it the page serves the file that the user chose. */
  output: MessagePort
  sensorConfig: SensorConfigTree
}

export type PageMessage = { type: 'start'; data: StartData } | { type: 'cancel'; data?: undefined }

export type WorkerMessage =
  | { type: 'progress'; data: number }
  | { type: 'state'; data: ConversionState }
  | { type: 'error'; data: Error }
  /** Before "done", if at all: how many records had values for which their table has no place. */
  | { type: 'trimmed'; data: number }
  /** Before "done": no sound measurement was of the types and times asked for. */
  | { type: 'empty'; data?: undefined }

const progressIntervalMs = 200

/**
 * One conversion, from its start message to its file. A subclass says how records become bytes; a worker has one of them
 * and ends with it.
 *
 *     const converter = new CsvConverter()
 *     self.onmessage = event => converter.handleMessage(event)
 */
export class Converter {
  protected readonly abortController = new AbortController()
  protected output: MessagePort | undefined
  protected files: Blob[] = []
  protected cfg: ConversionConfig = defaultConversionConfig
  protected sensorConfig = defaultSensorConfig
  protected lastProgressUpdate = 0
  readonly #onMessage: ((message: WorkerMessage) => void) | undefined
  #isEmpty = true
  #trimmedCount = 0
  #lastTrimmed: DataRecord | undefined

  /** Without `onMessage` it is a worker's, and talks to the page. */
  constructor(onMessage?: (message: WorkerMessage) => void) {
    this.#onMessage = onMessage
  }

  /** Never fails. A worker ends after any message. */
  async handleMessage({ data: message }: { data: PageMessage }): Promise<void> {
    try {
      if (message.type === 'start') {
        const { files, output, sensorConfig, cfg } = message.data
        this.files = files
        this.output = output
        this.sensorConfig = sensorConfig
        this.cfg = normalizeConversionConfig(cfg)
        await this.startConversion()
      } else if (message.type === 'cancel') {
        this.abortController.abort()
        this.sendMessage({ type: 'state', data: ConversionState.canceled })
      }
    } catch (failure) {
      this.sendMessage({ type: 'error', data: toError(failure) })
    } finally {
      if (!this.#onMessage) self.close()
    }
  }

  /** "Done" comes only when the file is whole and in its place; on every other path the page drops it. */
  protected async startConversion(): Promise<void> {
    if (!this.output) throw new Error('No output file set')
    const writer = await connectOutput(this.output)
    const { signal } = this.abortController
    try {
      await this.convert(writer)
      // Until then a cancel counts.
      await writer.flush()
      signal.throwIfAborted()
      await writer.close()
    } catch (failure) {
      // Not by the error's name: a file that the system stops reading fails with an "AbortError" as well.
      if (!signal.aborted) throw failure
      return this.sendMessage({ type: 'state', data: ConversionState.canceled })
    }
    if (this.#isEmpty) this.sendMessage({ type: 'empty' })
    if (this.#trimmedCount > 0) this.sendMessage({ type: 'trimmed', data: this.#trimmedCount })
    this.sendMessage({ type: 'state', data: ConversionState.done })
  }

  protected async convert(_output: OutputWriter): Promise<void> {
    throw new Error('Not implemented on Converter class')
  }

  /**
   * `visit` gets the sound records that were asked for, each valid during the call only; the loop gets the progress after
   * each piece of the input.
   */
  protected readRecords(
    visit: (item: DatasetItem) => void,
    validDatasetIds = this.cfg.validDatasetIds,
  ): AsyncIterable<number> {
    const { stream, size } = concatFileStreams(this.files)
    const { dateRange } = this.cfg
    const { abortController } = this
    // Without a time, texts pass every range: beside measurements they don't count.
    const isTextEnough = this.cfg.validDatasetIds.every(id => id === STRING_DATA_ID)
    return visitDatasets(stream, { size, abortController, invalidAction: 'skip', validDatasetIds, dateRange }, item => {
      if (isTextEnough || item.dataset.id !== STRING_DATA_ID) this.#isEmpty = false
      visit(item)
    })
  }

  protected get job(): Job {
    const onTrimmed = (record: DataRecord) => {
      if (record !== this.#lastTrimmed) this.#trimmedCount++
      this.#lastTrimmed = record
    }
    return { cfg: this.cfg, sensorConfig: this.sensorConfig, onTrimmed }
  }

  protected setProgress(fraction: number): void {
    if (fraction >= 1) return this.sendMessage({ type: 'progress', data: 1 })
    const now = performance.now()
    if (now - this.lastProgressUpdate < progressIntervalMs) return
    this.lastProgressUpdate = now
    this.sendMessage({ type: 'progress', data: fraction })
  }

  protected sendMessage(message: WorkerMessage): void {
    if (this.#onMessage) this.#onMessage(message)
    else self.postMessage(message)
  }
}
