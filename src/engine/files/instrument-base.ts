import { markRaw, readonly, ref, type Ref } from 'vue'
import type { ParameterLimit } from '@/commands/types'
import { checkLimit } from '@/engine/protocol/limits'
import { isPermitted, writeTextFile, type PickedFile } from './file-access'
import {
  verifyInstrumentFile,
  writeInstrumentFile,
  type HardwareDescription,
  type InstrumentConfig,
  type InstrumentFile,
  type LimitsTable,
  type PlatformFamily,
} from './instrument-file'
import { genericMeta, type InstrumentMeta } from './instrument-meta'

/** What every instrument has, live or loaded from a file: identity, limits and the way into an instrument file. */
export abstract class InstrumentBase {
  /** Model id to its presentation; each family has its own. */
  static readonly metaList: Readonly<Record<string, InstrumentMeta>> = {}

  static readonly checkLimit = checkLimit

  static getMetaId(id: string): InstrumentMeta | undefined {
    return Object.hasOwn(this.metaList, id) ? this.metaList[id] : undefined
  }

  /** Model id as the instrument reports it, or "Generic". */
  readonly id: string
  /** -1 until known. */
  serialNumber = -1
  headId: string | undefined
  meta: InstrumentMeta = genericMeta
  isInitialized = false

  abstract readonly family: PlatformFamily
  /** Family id. */
  abstract readonly type: string
  readonly limits: Ref<LimitsTable> = ref({})
  readonly config: Ref<InstrumentConfig> = ref({})
  hardware: HardwareDescription = {}

  constructor(id: string) {
    this.id = id
    // A store that holds an instrument must not make it and its streams reactive.
    markRaw(this)
  }

  get isCurrentMeter(): boolean {
    return /ondrel/i.test(this.id) && !/profile|cell/i.test(this.id)
  }

  get isDeepWater(): boolean {
    return /dw|deep water/i.test(this.id)
  }

  get isZCell(): boolean {
    return /z-cell/i.test(this.id)
  }

  /**
   * The limits of a command, or of one of its parameters. False: not available on this instrument; undefined: the
   * instrument told nothing about it.
   */
  getSpecificLimit(command: string): LimitsTable[string] | undefined
  getSpecificLimit(command: string, parameter: string): ParameterLimit | false | undefined
  getSpecificLimit(command: string, parameter?: string) {
    const limits = this.limits.value
    const commandLimits = Object.hasOwn(limits, command) ? limits[command] : undefined
    if (!commandLimits || parameter === undefined) return commandLimits
    return Object.hasOwn(commandLimits, parameter) ? commandLimits[parameter] : undefined
  }

  saveInstrument(file: PickedFile): Promise<true> {
    return this.#save(file)
  }

  savePlan(file: PickedFile, plan: unknown): Promise<true> {
    return this.#save(file, plan)
  }

  async #save(file: PickedFile, plan?: unknown): Promise<true> {
    if (!(await isPermitted(file, 'readwrite'))) throw new Error('Not permission to write')
    const { id, serialNumber, headId, family, type, hardware } = this
    const [limits, config] = [this.limits.value, this.config.value]
    // Complete before the file is opened, so that a failure here leaves an earlier file as it was.
    const text = writeInstrumentFile({ id, serialNumber, headId, family, type, limits, config, hardware, plan })
    await writeTextFile(file, text)
    return true
  }
}

/** An instrument that exists only as a file: for planning without it. */
export abstract class VirtualInstrumentBase extends InstrumentBase {
  static readonly verifyConfigObject = verifyInstrumentFile

  readonly isVirtual = true
  readonly eState = readonly(ref('VIRTUAL'))
  readonly readiness = readonly(ref('virtual' as const))
  readonly isStreaming = readonly(ref(false))
  readonly isRunning = readonly(ref(false))
  readonly isConnected = readonly(ref(false))

  /** Takes over limits, configuration and hardware; a file that fails changes nothing. */
  async loadFile(file: PickedFile): Promise<true> {
    if (!(await isPermitted(file, 'read'))) throw new Error('Not permission to read')
    const content = JSON.parse(await (await file.getFile()).text()) as InstrumentFile
    verifyInstrumentFile(content)
    if (content.type !== this.type) throw new Error('File is not of the same family')
    this.limits.value = content.limits ?? {}
    this.config.value = content.config ?? {}
    this.hardware = content.hardware ?? {}
    return true
  }
}
