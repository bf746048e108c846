import { computed, ref, type ComputedRef, type Ref } from 'vue'
import { toError } from '@/base/failures'
import type { FamilyId } from '@/commands/types'
import { BaseLogMap } from '@/base/log-codes'
import { isPlainRecord } from '@/base/objects'
import { sleep } from '@/base/timing'
import { InstrumentBase } from '@/engine/files/instrument-base'
import { isPermitted, type PickedFile } from '@/engine/files/file-access'
import type { InstrumentConfig, InstrumentFile } from '@/engine/files/instrument-file'
import { parseFwFile, type FirmwareFileType } from '@/engine/firmware/firmware-file'
import { guardOperations, requireCommandMode, requireConnected } from '@/engine/guards'
import type { ParsedItem } from '@/engine/link/data-parser'
import type { CommandOptions, Device } from '@/engine/link/device'
import { createProtocol, findProtocolFunction, type Protocol } from '@/engine/protocol/protocol'
import type { CommandRequest } from '@/engine/protocol/types'
import type { RecordFrame, RecordParser, RecordTypes } from '@/records/framing'
import { bareOrWhole, mergeWritten, nameOfSetting, setterOf, writtenBack } from './configuration'
import type { InstrumentFamily } from './instrument-family'
import { createLiveDataStore, type LiveDataStore } from './live-data-store'
import { RecordRingBuffer } from './record-ring-buffer'

/** Where failures of the data stream are reported; the application's logger is one. */
interface FailureLogger {
  genericError(
    failure: Error,
    options: { code: number; level: 'ERROR'; notifyUser: boolean; notifyOptions?: { message: string } },
  ): unknown
}

export interface ExecuteOptions extends CommandOptions {
  /** Sends the command without waking the instrument first, however long it was idle. */
  skipBreak?: boolean
}

/** Versions as the instrument reports them; which there are depends on its generation and boards. */
export interface FirmwareVersions {
  dsp?: number
  dspMinor?: number
  fpga?: number
  bootLoader?: number
  /** One text in place of the numbers. */
  str?: string
  fw?: string
  id?: string
}

/** What may be sent to an instrument now. */
type Readiness =
  /** Commands. One that has fallen asleep is woken first. */
  | 'ready'
  /** Its stream is ours: only the break that ends it. */
  | 'streaming'
  /** Nothing, unless the user says so: it measures, or asks whether to go on, and a break halts the deployment. */
  | 'deployed'
  /** New firmware. */
  | 'bootloader'
  /** Its link has gone, or its state is none of these. */
  | 'none'

const readinessByState: Partial<Record<string, Readiness>> = {
  Command: 'ready',
  Measurement: 'deployed',
  Confirmation: 'deployed',
  Bootloader: 'bootloader',
}

interface LoadFileOptions {
  /** Refuses the file of another model. */
  sameID?: boolean
  /** Writes the file's configuration to the instrument. */
  updateConfig?: boolean
  updatePlan?: boolean
}

/**
 * A real instrument behind the application's one device. Whoever lets it go calls `dispose`, or it keeps following
 * the commands of its successor.
 */
export abstract class ConnectedInstrument extends InstrumentBase {
  static readonly parseFwFile = parseFwFile

  readonly device: Device
  readonly type: FamilyId
  readonly fwFileType: FirmwareFileType
  readonly protocol: Protocol
  /** Record class by class name, for the classes that are kept. */
  readonly nameToClass: RecordTypes
  readonly data: LiveDataStore

  readonly isVirtual = false
  /** False for good once it is let go: the rest of a sequence would reach whatever the device holds by then. */
  readonly isConnected: Readonly<Ref<boolean>>
  readonly isStreaming = ref(false)
  /** Nothing sets it. */
  readonly isRunning = ref(false)
  /** The name of the state last inquired or set; "UNKNOWN" before and for a number without a name. */
  readonly eState: ComputedRef<string>
  /** The one answer for pages, guards and whatever wakes the instrument by itself. */
  readonly readiness: ComputedRef<Readiness>
  /** The number behind `eState`. */
  protected readonly state = ref<number>()

  /** Set by whoever owns the logger; failures go to the console without it. */
  logger: FailureLogger | undefined = undefined
  /** When the last command was handed to the device, in ms since 1970. */
  timeLastCommand = 0
  /** Protocol functions that no refresh calls and whose arguments are no settings. */
  protected readonly unwantedConfigCommands: readonly string[]

  readonly #isLetGo = ref(false)
  readonly #recordParser: RecordParser
  readonly #stores: readonly RecordRingBuffer[]
  readonly #follow = (request: CommandRequest) => this.commandExecuted(request)

  constructor(device: Device, id: string, family: InstrumentFamily, stateNames: Readonly<Record<number, string>>) {
    super(id)
    const { dataTypes, recordParser, stores, refreshPeriodMs } = family.stream
    this.device = device
    this.isConnected = computed(() => device.state.isConnected.value && !this.#isLetGo.value)
    this.type = family.commands.family
    this.fwFileType = family.fwFileType
    this.protocol = createProtocol(family.commands)
    this.unwantedConfigCommands = ['getAll', 'getError', ...(family.unwantedConfigCommands ?? [])]
    this.#recordParser = recordParser
    this.nameToClass = Object.fromEntries(Object.keys(stores).map(name => [name, dataTypes[name]]))
    this.#stores = Object.entries(stores).map(([name, length]) => new RecordRingBuffer(name, length))
    this.data = createLiveDataStore(this.#stores, refreshPeriodMs)
    this.eState = computed(() => stateNames[this.state.value ?? -1] ?? 'UNKNOWN')
    this.readiness = computed(() => {
      if (!this.isConnected.value) return 'none'
      return this.isStreaming.value ? 'streaming' : (readinessByState[this.eState.value] ?? 'none')
    })
    device.addEventListener('EXECUTED', this.#follow)
  }

  abstract get fwVersion(): FirmwareVersions | undefined
  /** Learns the state and, in command mode, all that the instrument tells about itself. */
  abstract initialize(skipBreak?: boolean): Promise<true>
  abstract executeCommand(request: CommandRequest, options?: ExecuteOptions): Promise<unknown>
  abstract setMode(name: string): Promise<true>
  /** Makes the instrument measure and send its records. */
  protected abstract sendStart(): Promise<unknown>

  /** A new one on every read: each serves one run. */
  get parser() {
    return this.#recordParser.parser()
  }

  get storesName(): string[] {
    return this.#stores.map(({ className }) => className)
  }

  /** Lets the instrument go. The device stays as it is: it is shared. */
  dispose() {
    this.#isLetGo.value = true
    this.device.removeEventListener('EXECUTED', this.#follow)
    this.data.stop()
    this.isStreaming.value = false
  }

  /** Puts the instrument's records into the live data store; completes when the stream ends. */
  startDataParser(): Promise<void> {
    const unreadable = new Set<string>()
    return this.device.startDataParser<RecordFrame>(this.parser, item => this.#takeRecord(item, unreadable))
  }

  endDataParser() {
    console.log('Data parser ended (Stop)')
    this.device.endDataParser()
  }

  async startStreaming(): Promise<true> {
    this.data.reset()
    this.data.start()
    // Before the start command, or the first records would be missed.
    const parsing = this.startDataParser()
    runUnattended(parsing)
    // One that can't start has failed by now; all others run on.
    await Promise.race([parsing, Promise.resolve()])
    try {
      await this.sendStart()
    } catch (failure) {
      // Left running, the parser would be in the way of the next attempt.
      this.endDataParser()
      this.data.stop()
      throw failure
    }
    this.isStreaming.value = true
    return true
  }

  async stopStreaming(): Promise<true> {
    this.endDataParser()
    await sleep(200)
    await this.device.sendBreak()
    await sleep(2000)
    this.data.stop()
    await this.setMode('Command')
    this.isStreaming.value = false
    return true
  }

  /** There is nothing to prepare: the recorder's files are read with their own commands. */
  async downloadData(): Promise<true> {
    return true
  }

  /** Whether the instrument's own limits allow the values; `description` says why not. */
  verifyCommand(name: string, parameters: unknown): { result: boolean; description: string } {
    const refuse = (description: string) => ({ result: false, description })
    const limits = this.getSpecificLimit(name)
    if (limits === undefined) return { result: true, description: 'Command has no limits' }
    if (!limits) return refuse(`Command ${name} is not allowed on this instrument`)
    for (const [parameter, value] of Object.entries(isPlainRecord(parameters) ? parameters : {})) {
      const limit = this.getSpecificLimit(name, parameter)
      if (limit === undefined) return refuse(`Parameter ${parameter} for ${name} is not allowed on this instrument`)
      // An empty text switches off what it names; limits tell only the characters of a name.
      if (!(limit && value === '') && !InstrumentBase.checkLimit(limit, value)) {
        return refuse(`Parameter ${parameter} for ${name} is not within limits`)
      }
    }
    return { result: true, description: `Command ${name} is within limits` }
  }

  /** Writes the groups in their order; a failure leaves those before it written. */
  async configure(configuration: InstrumentConfig, verify: boolean): Promise<true> {
    for (const [name, parameters] of Object.entries(configuration)) {
      if (verify) {
        const { result, description } = this.verifyCommand(name, parameters)
        if (!result) throw new Error(description)
      }
      const functionName = setterOf(name)
      const set = findProtocolFunction(this.protocol, functionName)
      if (set) await this.executeCommand(set(bareOrWhole(parameters, set.parameterCount)))
      else console.warn(`This protocol does not have a function named ${functionName}`)
    }
    return true
  }

  /** Takes a saved instrument's settings over into this one, as far as `writtenBack` lets them pass. */
  async loadFile(file: PickedFile, { sameID, updateConfig, updatePlan }: LoadFileOptions): Promise<true> {
    if (!(await isPermitted(file, 'read'))) throw new Error('Not permission to read')
    const content = JSON.parse(await (await file.getFile()).text()) as InstrumentFile
    // Groups of the same name mean other things in another family.
    const isSameFamily = content.family === this.family && (!updateConfig || content.type === this.type)
    if (!isSameFamily) throw new Error('File is not of the same family')
    if (sameID && content.id !== this.id) throw new Error('File is not for this instrument id')
    if (updateConfig && !content.config) throw new Error('File does not contain a config')
    if (updatePlan && !content.plan) throw new Error('File does not contain a plan')
    if (updateConfig && content.config) {
      const isSameUnit = this.serialNumber > 0 && content.serialNumber === this.serialNumber
      await this.configure(writtenBack(content.config, isSameUnit), true)
    }
    if (updatePlan) throw new Error('Not implemented')
    return true
  }

  /** Keeps the configuration in step with every setting written, whoever wrote it. */
  commandExecuted({ apiName, arguments: written }: CommandRequest) {
    const name = nameOfSetting(apiName, ['set'])
    if (name === undefined || this.unwantedConfigCommands.includes(apiName)) return
    const config = this.config.value
    const merged = mergeWritten(Object.hasOwn(config, name) ? config[name] : undefined, written)
    if (merged !== undefined) config[name] = merged
  }

  #takeRecord({ data: frame, error }: ParsedItem<RecordFrame>, unreadable: Set<string>): number | undefined {
    if (!frame) {
      this.#logFailure(error, { message: 'Parser error' })
      runUnattended(this.stopStreaming())
      return undefined
    }
    try {
      if (!Object.hasOwn(this.nameToClass, frame.className)) throw new Error('Unknown data class')
      const dateTime = this.data.addData(new this.nameToClass[frame.className](frame.data))
      return dateTime instanceof Date ? dateTime.getTime() : undefined
    } catch (failure) {
      // The error's kind counts, not only its message: one short record must not end the stream.
      if (!/rangeerror:|unknown data class/i.test(String(failure))) throw failure
      // Once for each kind: a stream may hold thousands of them.
      if (!unreadable.has(frame.className)) this.#logFailure(failure)
      unreadable.add(frame.className)
      return undefined
    }
  }

  #logFailure(failure: unknown, notifyOptions?: { message: string }) {
    const error = toError(failure)
    if (!this.logger) {
      console.error(error)
      return
    }
    const notifyUser = notifyOptions !== undefined
    const options = { code: BaseLogMap.PARSER_ERROR, level: 'ERROR', notifyUser, notifyOptions } as const
    runUnattended(this.logger.genericError(error, options))
  }
}

guardOperations(ConnectedInstrument, [requireConnected], ['stopStreaming', 'configure'])
guardOperations(ConnectedInstrument, [requireConnected, requireCommandMode], ['startStreaming', 'downloadData'])

/** For work that nobody waits for: its failure goes to the console. */
export function runUnattended(work: unknown) {
  Promise.resolve(work).catch(failure => console.error(failure))
}
