/*
 * Drives an instrument by building each command with `protocol` and passing it through
 * `executeCommand` to the device. The mode last known is kept in `state`: `inquireState` writes
 * what the instrument answers, `setMode` what an accepted command implies. `initialize` reads
 * hardware and configuration, but only if the instrument reports command mode. The calls of
 * `guardOperations` at the end tie the public operations to their preconditions: a connection, and
 * for many of them command mode or a running measurement. Questions during a measurement send a
 * halt before the command itself.
 */
import { TesselInstrumentState } from '@/base/instrument-states'
import { settings } from '@/base/settings'
import { sleep } from '@/base/timing'
import type { InstrumentConfig, LimitsTable } from '@/engine/files/instrument-file'
import { guardOperations, requireConnected, requireMeasurementMode, requireTesselCommandMode } from '@/engine/guards'
import type { Device } from '@/engine/link/device'
import type { CommandRequest, ProtocolFunction } from '@/engine/protocol/types'
import { HardwareConfigurationDefault } from '@/records/tessel/hardware-configuration'
import { HeadConfigurationDefault } from '@/records/tessel/head-configuration'
import { readClockFields } from './clock-fields'
import { nameOfSetting } from './configuration'
import { ConnectedInstrument, type ExecuteOptions, type FirmwareVersions } from './connected-instrument'
import type { InstrumentFamily } from './instrument-family'
import { readTesselVersion } from './virtual-instruments'

/**
 * Maps each kind of start to the name of the protocol function that builds its command. The type
 * of the allowed kinds is derived from these keys, so a new entry extends both.
 */
const startCommands = {
  RECORDER: 'startWithRecorder',
  STREAM_BINARY: 'startWithoutRecorder',
  STREAM_ASCII: 'startAsciiWithoutRecorder',
  STREAM_NMEA: 'startNmeaWithoutRecorder',
} as const

export type TesselStartKind = keyof typeof startCommands

/** An instrument of the first generation: two-letter commands, answered in binary. */
export abstract class TesselInstrument extends ConnectedInstrument {
  readonly family = 'TESSEL'

  constructor(device: Device, id: string, family: InstrumentFamily) {
    super(device, id, family, TesselInstrumentState)
  }

  /**
   * Sends nothing: it picks two fields from the description that `refreshHardware` stores under
   * `hardware`.
   */
  get fwVersion(): FirmwareVersions {
    return readTesselVersion(this.hardware)
  }

  /**
   * Returns true even if the instrument is in another mode. Nothing is read then and
   * `isInitialized` stays as it was, so that a later `setMode('Command')` can make up for it. The
   * state must be asked first, as `refreshHardware` is guarded by command mode.
   */
  async initialize(): Promise<true> {
    this.protocol.setNmea(false)
    if ((await this.inquireState()) !== TesselInstrumentState.Command) return true
    await this.refreshHardware()
    await this.refreshConfig()
    this.isInitialized = true
    return true
  }

  async executeCommand(request: CommandRequest, options: ExecuteOptions = {}): Promise<unknown> {
    // Noted before sending, so a command that fails counts too.
    this.timeLastCommand = Date.now()
    return this.device.executeCommand(request, options)
  }

  /**
   * The new state is noted only after the command has succeeded; if it throws, `state` keeps its
   * former value.
   */
  async setMode(name: string): Promise<true> {
    switch (name) {
      case 'Command':
        await this.#sendCommandMode()
        // Comes after the command, since the readings need command mode. An instrument that is
        // already initialized isn't asked again.
        if (!this.isInitialized) await this.initialize()
        return this.#noteState(TesselInstrumentState.Command)
      case 'Measurement':
        await this.#send('continue')
        return this.#noteState(TesselInstrumentState.Measurement)
      case 'Retrieval':
        await this.#send('retrievalMode')
        return this.#noteState(TesselInstrumentState.Retrieval)
      case 'upgrade':
        throw new Error('Not implemented')
      default:
        throw new Error(`Unknown mode ${name} in setMode`)
    }
  }

  async start(kind: TesselStartKind): Promise<true> {
    // Rejects names from untyped callers too; `hasOwn` also keeps out inherited ones such as
    // `toString`.
    if (!Object.hasOwn(startCommands, kind)) throw new Error('Unknown start mode')
    return this.#send(startCommands[kind])
  }

  /** In UTC, as the instrument itself knows no zone. */
  async getClock(): Promise<Date> {
    return (await this.executeCommand(this.protocol.getClock())) as Date
  }

  async getClockAsString(): Promise<string> {
    return (await this.getClock()).toISOString()
  }

  async setClock(date: Date, utc: boolean): Promise<true> {
    const { year, ...rest } = readClockFields(date, utc)
    // The instrument takes the year without its century: 2026 goes out as 26.
    await this.executeCommand(this.protocol.setClock({ year: year - 2000, ...rest }))
    return true
  }

  /**
   * Without a date, or with one in the past, recording starts at once. A later date only selects
   * the delayed start and isn't sent: the time that counts is the one in the deployment
   * configuration, which must have been written before.
   */
  async deploy(date?: Date, _utc?: boolean, options?: ExecuteOptions): Promise<true> {
    if (!date || date.getTime() < Date.now()) return this.#send('startWithRecorder', options)
    console.warn('The instrument starts at the time in its deployment configuration')
    return this.#send('startWithRecorderAtTime', options)
  }

  async getId(): Promise<string> {
    return (await this.executeCommand(this.protocol.getId())) as string
  }

  /**
   * Besides returning the answer it updates `state`, so calling it brings the known mode in line
   * with the instrument.
   */
  async inquireState(): Promise<number> {
    const state = (await this.executeCommand(this.protocol.inquireState())) as number
    this.state.value = state
    return state
  }

  async break(): Promise<true> {
    await this.device.sendBreak()
    return true
  }

  async wakeUp(): Promise<true> {
    return this.break()
  }

  /**
   * Sends a break first and tries only once. Unlike `setMode('Command')` it neither initializes
   * nor changes `state`; `inquireState` does the latter.
   */
  async commandMode(): Promise<true> {
    await this.break()
    return this.#send('commandMode')
  }

  async retrievalMode(): Promise<true> {
    await this.break()
    return this.#send('retrievalMode')
  }

  async getHardwareConfig(): Promise<HardwareConfigurationDefault> {
    return new HardwareConfigurationDefault(await this.#readBytes(this.protocol.getHardwareConfig))
  }

  async getHeadConfig(): Promise<HeadConfigurationDefault> {
    return new HeadConfigurationDefault(await this.#readBytes(this.protocol.getHeadConfig))
  }

  /**
   * Reads one structure after the other and stores both as plain objects, while the caller gets
   * the decoded records. If either reading fails, the former description stays.
   */
  async refreshHardware() {
    const hardware = await this.getHardwareConfig()
    const head = await this.getHeadConfig()
    this.hardware = { hardware: hardware.toObject(), head: head.toObject() }
    return { hardware, head }
  }

  /** This generation tells no limits. */
  async refreshLimits(): Promise<LimitsTable> {
    this.limits.value = {}
    return this.limits.value
  }

  /**
   * Finds the settings by walking the protocol's own functions: `getClock` becomes `clock`, and
   * functions that `nameOfSetting` gives no name for are passed over. The order of the keys is
   * thus that of the protocol.
   */
  async refreshConfig(): Promise<InstrumentConfig> {
    const config: InstrumentConfig = {}
    for (const functionName of Object.keys(this.protocol)) {
      const name = nameOfSetting(functionName, ['get'])
      if (name === undefined || name === 'id' || this.unwantedConfigCommands.includes(functionName)) continue
      try {
        // Each reading stands alone: one that fails is logged and its key is missing from the
        // result, while the others are still read.
        config[name] = await this.executeCommand(this.protocol[functionName]())
      } catch (failure) {
        console.log(`Command ${functionName} failed`, failure)
      }
    }
    // Replaced in one step at the end, so that nobody sees a half-filled configuration meanwhile.
    this.config.value = config
    return config
  }

  async updateFirmware(_update: unknown): Promise<never> {
    throw new Error('Not implemented')
  }

  async getRemainingAvgTime(): Promise<number> {
    return (await this.#askDuringMeasurement('remainingTimeOfAvg')) as number
  }

  async getRemainingTimeOfMeas(): Promise<number> {
    return (await this.#askDuringMeasurement('remainingTimeOfMeas')) as number
  }

  async getTimeToNextMeas(): Promise<unknown> {
    return this.#askDuringMeasurement('timeToNextMeas')
  }

  async inquireStateDuringMeasurement(): Promise<unknown> {
    return this.#askDuringMeasurement('inquireStateDuringMeas')
  }

  async singleSample(): Promise<true> {
    return this.#send('acquireDataSample')
  }

  async singleAsciiSample(): Promise<true> {
    return this.#send('acquireAsciiDataSample')
  }

  async singleNmeaSample(): Promise<true> {
    return this.#send('acquireNmeaDataSample')
  }

  async powerDown(): Promise<true> {
    return this.#send('powerDown')
  }

  async setWaveInterval(interval: number): Promise<unknown> {
    return this.executeCommand(this.protocol.setWaveInterval(interval))
  }

  /**
   * The limits are checked before rounding: -0.4 is refused, though it would round to zero, and
   * 10.4 is sent as 10. The command may be narrower than these limits: 65,536 passes here and is
   * refused further down.
   */
  async setMeasurementInterval(interval: number): Promise<unknown> {
    if (interval < 0) throw new Error('Interval can not be negative')
    if (interval > 0xffffffff) throw new Error('Interval can not be larger than 0xffffffff')
    return this.executeCommand(this.protocol.setMeasurementInterval(Math.round(interval)))
  }

  async setBaudRate(code: number): Promise<unknown> {
    return this.executeCommand(this.protocol.setBaudRate(code))
  }

  /**
   * Sends the code from the settings, whatever was last given to `setBaudRate`.
   */
  async saveBaudRate(): Promise<unknown> {
    return this.executeCommand(this.protocol.saveBaudRate(settings.saveBaudRateCode))
  }

  async getBatteryVoltageMv(): Promise<number> {
    return (await this.executeCommand(this.protocol.getBatteryVoltage())) as number
  }

  async setDeploymentConfig(bytes: Uint8Array): Promise<unknown> {
    return this.executeCommand(this.protocol.setDeploymentConfig(bytes))
  }

  async getDeploymentConfig(): Promise<Uint8Array> {
    return this.#readBytes(this.protocol.getDeploymentConfig)
  }

  /**
   * The same command as `setMode('Measurement')`, but `state` isn't changed.
   */
  async continueMeasurement(): Promise<true> {
    return this.#send('continue')
  }

  /** Powers the compass and connects the line straight to it. */
  async transparentCompass(): Promise<true> {
    return this.#send('transparentCompass')
  }

  /**
   * Streams in binary without the recorder, whereas `deploy` records.
   */
  protected sendStart(): Promise<true> {
    return this.start('STREAM_BINARY')
  }

  /**
   * Drops the answer: success is `true`, and failure is an exception. The name must be that of a
   * protocol function that needs no arguments.
   */
  async #send(functionName: string, options?: ExecuteOptions): Promise<true> {
    await this.executeCommand(this.protocol[functionName](), options)
    return true
  }

  /**
   * Whatever made the first try fail, a second follows after two seconds. An error of the second
   * reaches the caller.
   */
  async #sendCommandMode() {
    try {
      await this.#send('commandMode')
    } catch {
      await sleep(2000)
      await this.#send('commandMode')
    }
  }

  #noteState(state: TesselInstrumentState): true {
    this.state.value = state
    return true
  }

  /**
   * Takes the builder itself and calls it detached from `protocol`, so it must be a function that
   * doesn't use `this`.
   */
  async #readBytes(build: ProtocolFunction): Promise<Uint8Array> {
    return (await this.executeCommand(build())) as Uint8Array
  }

  /**
   * The halt must have gone out before the question; if it fails, the question isn't sent.
   */
  async #askDuringMeasurement(functionName: string): Promise<unknown> {
    await this.device.sendTesselHalt()
    return this.executeCommand(this.protocol[functionName]())
  }
}

// These find out or change the mode, or must work in more than one, so they ask for a connection
// alone. `refreshConfig` belongs here because it sends its readings through `executeCommand`, not
// through the methods that demand command mode.
guardOperations(
  TesselInstrument,
  [requireConnected],
  [
    'setMode',
    'inquireState',
    'break',
    'wakeUp',
    'commandMode',
    'retrievalMode',
    'refreshLimits',
    'refreshConfig',
    'executeCommand',
    'updateFirmware',
  ],
)
// `refreshHardware` and the two readings it uses are all listed, so the state must be known before
// the first of them runs. Private methods can't be guarded by name; a new public method that uses
// them needs its own entry.
guardOperations(
  TesselInstrument,
  [requireConnected, requireTesselCommandMode],
  [
    'start',
    'getClock',
    'getClockAsString',
    'setClock',
    'deploy',
    'getId',
    'getHardwareConfig',
    'getHeadConfig',
    'refreshHardware',
    'singleSample',
    'singleAsciiSample',
    'singleNmeaSample',
    'powerDown',
    'setWaveInterval',
    'setMeasurementInterval',
    'setBaudRate',
    'saveBaudRate',
    'getBatteryVoltageMv',
    'setDeploymentConfig',
    'getDeploymentConfig',
    'continueMeasurement',
    'transparentCompass',
  ],
)
// The four that send a halt first. They make sense only while a measurement runs.
guardOperations(
  TesselInstrument,
  [requireConnected, requireMeasurementMode],
  ['getRemainingAvgTime', 'getRemainingTimeOfMeas', 'getTimeToNextMeas', 'inquireStateDuringMeasurement'],
)
