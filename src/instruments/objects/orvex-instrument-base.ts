import { Advice, toError } from '@/base/failures'
import { OrvexInstrumentState } from '@/base/instrument-states'
import { settings } from '@/base/settings'
import { sleep } from '@/base/timing'
import type { InstrumentConfig, LimitsTable } from '@/engine/files/instrument-file'
import { guardOperations, notConnected, requireCommandMode, requireConnected } from '@/engine/guards'
import type { Device } from '@/engine/link/device'
import { listScriptLines } from '@/engine/link/script'
import { maskPasswords } from '@/engine/masking'
import { findProtocolFunction } from '@/engine/protocol/protocol'
import type { CommandRequest, ProtocolFunction } from '@/engine/protocol/types'
import { createRefusal, isRefusal } from '@/engine/replies/reply-lines'
import { nameOfSetting } from './configuration'
import { ConnectedInstrument, type ExecuteOptions } from './connected-instrument'
import type { InstrumentFamily } from './instrument-family'

const stateAfter: Partial<Record<string, OrvexInstrumentState>> = {
  START: OrvexInstrumentState.Measurement,
  DEPLOY: OrvexInstrumentState.Measurement,
  CO: OrvexInstrumentState.Measurement,
  MC: OrvexInstrumentState.Command,
}

export const otherInstrument = 'Another instrument is on the cable now. Disconnect, then connect again.'

/** The command engine of all second-generation instruments. */
export abstract class OrvexInstrumentBase extends ConnectedInstrument {
  readonly family = 'ORVEX'
  /** Idle time in ms after which an instrument that reports none of its own may be asleep. */
  readonly sleepTimeout: number = 55_000

  constructor(device: Device, id: string, family: InstrumentFamily) {
    super(device, id, family, OrvexInstrumentState)
  }

  /** Learns the state into `eState`. */
  abstract inquireState(skipBreak?: boolean): Promise<void>
  abstract refreshHardware(): Promise<unknown>

  async initialize(skipBreak?: boolean): Promise<true> {
    this.protocol.setNmea(true)
    // Nobody connects to a sleeping instrument. One that is read anew may have fallen asleep since.
    if (this.state.value === undefined) this.timeLastCommand = Date.now()
    await this.inquireState(skipBreak)
    if (this.state.value !== OrvexInstrumentState.Command) return true
    const serialNumber = await this.readSerialNumber()
    // Read anew, it would pass for the one that was connected, and get what that one is owed.
    if (this.serialNumber >= 0 && serialNumber !== this.serialNumber) throw new Advice(otherInstrument)
    this.serialNumber = serialNumber
    await this.refreshHardware()
    // The limits tell which settings there are to read.
    await this.refreshLimits()
    await this.refreshConfig()
    this.isInitialized = true
    return true
  }

  /** 0 for one that was never given a number. */
  async readSerialNumber(): Promise<number> {
    const reply = await this.executeCommand(this.#firstOf('getId', 'readId')())
    return (reply as { serialNumber?: number } | undefined)?.serialNumber ?? 0
  }

  /** Wakes the instrument if it may be asleep, and executes the command. */
  async executeCommand(request: CommandRequest, options: ExecuteOptions = {}): Promise<unknown> {
    const lastSeenAwake = await this.#wakeIfAsleep(options.skipBreak)
    try {
      return await this.device.executeCommand(request, options)
    } catch (failure) {
      // Or a sleeping one would never be woken: each try would put off the break.
      if (!isRefusal(failure)) this.timeLastCommand = lastSeenAwake
      throw failure
    }
  }

  get needWakeUp(): boolean {
    if (this.readiness.value === 'deployed') return false
    const { commandTimeout } = (this.config.value.instrument ?? {}) as { commandTimeout?: number }
    const idleLimitMs = commandTimeout ? commandTimeout * 1000 : this.sleepTimeout
    const idleMs = Date.now() - this.timeLastCommand
    // Below zero the computer's clock was set back, and nobody knows how long it was.
    return idleMs > idleLimitMs || idleMs < 0
  }

  async wakeUp(): Promise<true> {
    if (this.device.connectionType === 'NETWORK') {
      await this.device.sendBreak()
      const bbpWakeUp = findProtocolFunction(this.protocol, 'bbpWakeUp')
      if (bbpWakeUp) await this.#wakeProcessor(bbpWakeUp)
    }
    await this.device.sendBreak()
    return true
  }

  async break(): Promise<true> {
    await this.device.sendBreak()
    return true
  }

  async start(): Promise<true> {
    await this.executeCommand(this.protocol.start())
    return true
  }

  async getClockAsString(): Promise<unknown> {
    const build = findProtocolFunction(this.protocol, 'getClockAsString')
    if (build) return this.executeCommand(build())
    console.log('getClockAsString not implemented')
    return undefined
  }

  async formatRecorder(options?: ExecuteOptions): Promise<true> {
    await this.executeCommand(this.protocol.format(settings.confirmCode), options)
    return true
  }

  /** The instrument's own words about the last command that it refused. */
  async getError(): Promise<string> {
    const reply = await this.executeCommand(this.#firstOf('getError', 'readError')())
    const { asString, asNumber, asLimits } = (reply ?? {}) as {
      asString?: string
      asNumber?: number
      asLimits?: string
    }
    const text = asString ?? `Unknown error code: ${asNumber ?? -1}`
    return asLimits ? `${text}: ${asLimits}` : text
  }

  async refreshLimits(): Promise<LimitsTable> {
    const limits: LimitsTable = {}
    for (const functionName of this.#listQueries()) {
      const name = nameOfSetting(functionName.replace(/Limits$/, ''), ['get'])
      if (name === undefined || !functionName.endsWith('Limits')) continue
      const outcome = await this.#query(functionName, `Limit function ${functionName}`)
      if (outcome !== 'missing') limits[name] = outcome && (outcome.reply as LimitsTable[string])
    }
    this.limits.value = limits
    return limits
  }

  async refreshConfig(): Promise<InstrumentConfig> {
    const config: InstrumentConfig = {}
    for (const functionName of this.#listQueries()) {
      const name = nameOfSetting(functionName, ['get', 'read'])
      if (name === undefined || functionName.endsWith('Limits') || !this.verifyCommand(name, {}).result) continue
      const outcome = await this.#query(functionName, `Command ${functionName}`)
      if (outcome && outcome !== 'missing') config[name] = outcome.reply
    }
    this.config.value = config
    return config
  }

  /**
   * Sends the lines as they are and awaits each one's OK. The first failure ends the script; it is returned, not
   * thrown: callers who report a success have to look at it. `onSent` gets each line that was taken, or may have been.
   */
  async runScript(
    text: string,
    skipWakeUp?: boolean,
    timeoutMs = 2000,
    onSent?: (line: string) => void,
  ): Promise<Error | undefined> {
    let lastSeenAwake = await this.#wakeIfAsleep(skipWakeUp)
    for (const line of listScriptLines(text)) {
      if (!this.isConnected.value) return new Error(notConnected)
      let isRefused = false
      try {
        const { success } = await this.device.writeTextWaitAck(`${line}\r\n`, undefined, timeoutMs)
        // It answers, so it is awake: asking why it refused must not bring a break.
        lastSeenAwake = this.timeLastCommand = Date.now()
        isRefused = !success
        if (isRefused) throw createRefusal('CLI command failed')
      } catch (failure) {
        const error = toError(failure)
        if (isRefused) console.log(`Command ${maskPasswords(line)} failed with ${await this.getError()}`)
        else this.timeLastCommand = lastSeenAwake
        console.error(error)
        return error
      } finally {
        if (!isRefused) {
          this.#followLine(line)
          onSent?.(line)
        }
      }
    }
    return undefined
  }

  protected sendStart(): Promise<true> {
    return this.start()
  }

  /** Typed lines and scripts pass by the operations that know what they do. */
  #followLine(line: string) {
    const keyword = /^(?:\$\w+,)?(\w+)/.exec(line)?.[1].toUpperCase() ?? ''
    if (keyword === 'POWERDOWN') this.timeLastCommand = 0
    this.state.value = stateAfter[keyword] ?? this.state.value
  }

  /** The first function that the family has. */
  #firstOf(...names: string[]): ProtocolFunction {
    const name = names.find(candidate => findProtocolFunction(this.protocol, candidate)) ?? names[0]
    return this.protocol[name]
  }

  #listQueries(): string[] {
    return Object.keys(this.protocol).filter(name => !this.unwantedConfigCommands.includes(name))
  }

  /** False when the instrument refuses, "missing" for a command that its firmware doesn't have yet. */
  async #query(functionName: string, label: string): Promise<{ reply: unknown } | false | 'missing'> {
    try {
      return { reply: await this.executeCommand(this.protocol[functionName]()) }
    } catch (failure) {
      if (String(failure).includes('not implemented yet')) return 'missing'
      console.log(`${label} failed with ${await this.getError()}`)
      return false
    }
  }

  /** Gives when the instrument was last known to be awake. */
  async #wakeIfAsleep(skipped?: boolean): Promise<number> {
    const lastSeenAwake = this.timeLastCommand
    const isNeeded = this.needWakeUp
    // A sleeping instrument doesn't hear this command: the next one still has to wake it.
    if (isNeeded && skipped) return lastSeenAwake
    // At once, so that a command given during the wake-up doesn't start another one.
    this.timeLastCommand = Date.now()
    if (!isNeeded) return lastSeenAwake
    console.log('Sending break, instrument can be sleeping')
    await this.wakeUp()
    if (!this.isConnected.value) throw new Error(notConnected)
    return (this.timeLastCommand = Date.now())
  }

  async #wakeProcessor(bbpWakeUp: ProtocolFunction) {
    try {
      await this.executeCommand(bbpWakeUp(), { skipBreak: true })
      await sleep(100)
    } catch (failure) {
      console.log('BbpWakeUp failed, not critical', failure)
    }
  }
}

guardOperations(
  OrvexInstrumentBase,
  [requireConnected],
  ['executeCommand', 'wakeUp', 'break', 'getError', 'refreshLimits', 'refreshConfig'],
)
guardOperations(
  OrvexInstrumentBase,
  [requireConnected, requireCommandMode],
  ['start', 'getClockAsString', 'formatRecorder', 'runScript'],
)
