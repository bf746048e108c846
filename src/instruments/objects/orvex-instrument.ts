import { formatLocalDateTime, formatUtcDateTime } from '@/base/dates'
import { Advice } from '@/base/failures'
import { OrvexInstrumentState } from '@/base/instrument-states'
import { settings } from '@/base/settings'
import { sleep } from '@/base/timing'
import type { HardwareDescription } from '@/engine/files/instrument-file'
import type { FirmwareUpdate } from '@/engine/firmware/firmware-update'
import { createSecProtocol } from '@/engine/firmware/network-board'
import type { NetworkConfig } from '@/engine/firmware/network-board-records'
import { createSerialFwUpdater } from '@/engine/firmware/serial-updater'
import { guardOperations, requireCommandMode, requireConnected } from '@/engine/guards'
import { findProtocolFunction } from '@/engine/protocol/protocol'
import type { CommandRequest, ProtocolFunction } from '@/engine/protocol/types'
import { isRefusal } from '@/engine/replies/reply-lines'
import { responseParsers } from '@/engine/replies/response-parsers'
import { formatUtcOffset, readClockFields, toLocalWallClock } from './clock-fields'
import { runUnattended, type ExecuteOptions, type FirmwareVersions } from './connected-instrument'
import { otherInstrument, OrvexInstrumentBase } from './orvex-instrument-base'

type NetworkBoard = ReturnType<typeof createSecProtocol>

export interface RecorderState {
  /** In bytes; 0 when the instrument tells no size. */
  capacity: number
  /** The capacity in whole GB, by which recorders are named. */
  type: number
  /** In MB. */
  freeSpace: number
}

const wholeConfiguration = { allConfiguration: true } as const
const beforeRetryMs = 2000

/** A second-generation profiler or current meter, with all that the pages do to it. */
export abstract class OrvexInstrument extends OrvexInstrumentBase {
  get fwVersion(): FirmwareVersions | undefined {
    const { hardware } = this
    const names = ['fwFpgaVersion', 'fwDspMinorVersion', 'fWBootloaderVersion', 'fwDspVersion']
    if (names.every(name => Object.hasOwn(hardware, name))) {
      const { fwDspVersion, fwDspMinorVersion, fwFpgaVersion, fWBootloaderVersion } = hardware as Record<string, number>
      return { dsp: fwDspVersion, dspMinor: fwDspMinorVersion, fpga: fwFpgaVersion, bootLoader: fWBootloaderVersion }
    }
    if (!Object.hasOwn(hardware, 'boardSomRevision')) return undefined
    return { str: (hardware[0] as { ListVersionString?: string } | undefined)?.ListVersionString }
  }

  async refreshHardware(): Promise<HardwareDescription> {
    console.log('Refresh hardware')
    const getHardware = this.#find('getHardware')
    if (getHardware) {
      this.hardware = (await this.executeCommand(getHardware())) as HardwareDescription
      return this.hardware
    }
    const boards = (await this.executeCommand(this.protocol.readHardware())) as HardwareDescription
    const versions = (await this.executeCommand(this.protocol.listVersions())) as object[]
    // The versions go by their place: 0 is the firmware's.
    this.hardware = { ...boards, ...versions }
    return this.hardware
  }

  async setMode(name: string): Promise<true> {
    if (name === 'Command') return this.#enterCommandMode()
    const { measurementMode, retrievalMode } = this.protocol
    if (name === 'Measurement') return this.#enterMode(OrvexInstrumentState.Measurement, measurementMode)
    if (name === 'DataRetrieval') return this.#enterMode(OrvexInstrumentState.DataRetrieval, retrievalMode)
    const eeMode = this.#find('eeMode')
    if (name === 'Bootloader' && eeMode) return this.#enterMode(OrvexInstrumentState.Bootloader, eeMode)
    throw new Error(`Unknown mode ${name} in setMode`)
  }

  async inquireState(skipBreak?: boolean): Promise<void> {
    const request = this.#buildPlain(this.protocol.inquireState)
    let state = await this.executeCommand(request, { skipBreak })
    if (typeof state !== 'number') {
      // A late answer to the command before. Its own comes in the meantime.
      await sleep(beforeRetryMs)
      state = await this.executeCommand(request, { skipBreak })
    }
    this.state.value = state as number
  }

  async readLog(name: string): Promise<unknown> {
    return this.executeCommand(this.#buildPlain(this.#find('printLog') ?? this.protocol.listLog, name))
  }

  async clearLog(name: string): Promise<unknown> {
    const clearLog = this.#find('clearLog')
    return this.executeCommand(clearLog ? clearLog(name) : this.protocol.deleteLog())
  }

  async addToLog(name: string, message: string, timeStamp?: string): Promise<unknown> {
    return this.executeCommand(this.protocol.addToLog({ name, message, timeStamp }))
  }

  async updateFirmware(update: FirmwareUpdate): Promise<true> {
    if (this.device.connectionType === 'NETWORK') return createSecProtocol(this).updateSecFw(update)
    return createSerialFwUpdater(this).updateOrvexFw(update)
  }

  async rebootFirmware(): Promise<true> {
    return createSecProtocol(this).resetFw()
  }

  async getBoardInfo() {
    return this.#requireNetworkBoard().getBoardInfo()
  }

  async getPtpStatus() {
    return this.#requireNetworkBoard().getPtpStatus()
  }

  async getNetworkConfig() {
    return this.#requireNetworkBoard().getNetworkConfig()
  }

  async setNetworkConfig(config: NetworkConfig) {
    return this.#requireNetworkBoard().setNetworkConfig(config)
  }

  async getRecorderState(): Promise<RecorderState> {
    const getRecorderState = this.#find('getRecorderState')
    const request = getRecorderState ? getRecorderState() : this.protocol.readRecorderStatus()
    const reply = (await this.executeCommand(request)) as Partial<Record<string, number>>
    const capacity = (getRecorderState ? reply.totalClusters : reply.volumeSize) ?? 0
    const free = (getRecorderState ? reply.freeClusters : reply.freeSize) ?? 0
    return { capacity, type: Math.round(capacity / 1_000_000_000), freeSpace: free / 1_000_000 }
  }

  async getClock(): Promise<unknown> {
    const getClock = this.#find('getClock')
    if (!getClock) throw new Error('getClock not available on current instrument, use readClock')
    return this.executeCommand(getClock())
  }

  async setClock(date: Date, utc: boolean): Promise<true> {
    const setClock = this.#find('setClock')
    if (!setClock) throw new Error('setClock not available on current instrument')
    await this.executeCommand(setClock(readClockFields(date, utc)))
    return true
  }

  /** Also tells the instrument the zone of its clock, if it can have one. */
  async setClockExt(date: Date, utc: boolean, offset?: string, timeZone?: string): Promise<true> {
    const setClockAsString = this.#find('setClockAsString')
    if (!setClockAsString) throw new Error('setClockAsString not available on current instrument')
    const time = utc ? formatUtcDateTime(date) : formatLocalDateTime(date)
    const zone = {
      offset: offset ?? (utc ? '+00:00' : formatUtcOffset(date)),
      timeZone: timeZone ?? (utc ? 'UTC' : Intl.DateTimeFormat().resolvedOptions().timeZone),
    }
    // Some families know no zones, and take the time alone.
    const request = setClockAsString(setClockAsString.parameterCount === 1 ? time : { time, ...zone })
    await this.executeCommand(request)
    return true
  }

  async setDefault(): Promise<true> {
    const build = this.#find('setDefault') ?? this.protocol.loadDefault
    await this.executeCommand(build(wholeConfiguration))
    return true
  }

  async saveSettings(): Promise<true> {
    return this.#save(wholeConfiguration)
  }

  async saveUserCalibration(): Promise<true> {
    return this.#save({ userCalibration: true })
  }

  async saveInstrumentSettings(): Promise<true> {
    return this.#save({ instrument: true })
  }

  /** The number that the instrument's next file gets. */
  async getFileCount(): Promise<number> {
    const build = this.#find('getSwParams') ?? this.protocol.readSwParams
    const reply = await this.executeCommand(build({ fileCounter: true }))
    const { fileCounter } = reply as { fileCounter: number }
    if (!Number.isInteger(fileCounter)) throw new Error('The instrument did not tell its file counter')
    return fileCounter
  }

  async incrementFileCount(): Promise<true> {
    const fileCount = await this.getFileCount()
    const build = this.#find('setSwParams') ?? this.protocol.writeSwParams
    await this.executeCommand(build(fileCount + 1))
    return true
  }

  async setLed(led: string): Promise<true> {
    await this.executeCommand(this.protocol.setInstrument({ led }))
    return true
  }

  /** "232" or "422". */
  async setSerialProtocol(serialProtocol: string): Promise<true> {
    await this.executeCommand(this.protocol.setInstrument({ serialProtocol }))
    return true
  }

  /** Starts the planned measurement at once, or at a date that goes out as its UTC or its local time. */
  async deploy(date?: Date, utc?: boolean, options?: ExecuteOptions): Promise<true> {
    const deploy = this.#find('deploy')
    const start = this.#find('start')
    if (!deploy && !start) throw new Error('Deploy not supported on this device')
    const request = deploy ? deploy(date && !utc ? toLocalWallClock(date) : date) : start!()
    let isRefused = false
    try {
      await this.executeCommand(request, options)
      return true
    } catch (failure) {
      isRefused = isRefusal(failure)
      throw failure
    } finally {
      // Its reply may be lost: only a refusal proves that it doesn't measure.
      if (!isRefused) this.state.value = OrvexInstrumentState.Measurement
    }
  }

  async listDataFormats(): Promise<unknown> {
    return this.executeCommand(this.#requireListing('listDataFormats')())
  }

  async listFiles(): Promise<unknown> {
    return this.executeCommand(this.#requireListing('listFiles')('la'))
  }

  async eraseFiles(options?: ExecuteOptions): Promise<true> {
    await this.executeCommand(this.protocol.erase(settings.confirmCode), options)
    return true
  }

  /** Makes the compass send lines until the next break; undefined where the family can't. */
  async startCompass(numberForAverage?: number, saveToFile?: string, _flag?: unknown): Promise<true | undefined> {
    const build = this.#find('startCompassContinuous')
    if (!build) {
      console.log(`startCompassContinuous not supported yet on ${this.type}`)
      return undefined
    }
    this.protocol.setNmea(true)
    await this.executeCommand(build({ numberForAverage, saveToFile }))
    return true
  }

  async startCompassStreaming(
    numberForAverage: number | undefined,
    saveToFile: string | undefined,
    flag: unknown,
    onData: (sample: unknown) => void,
  ): Promise<true> {
    this.data.reset()
    this.data.start()
    try {
      await this.startCompass(numberForAverage, saveToFile, flag)
    } catch (failure) {
      this.data.stop()
      throw failure
    }
    const parsing = this.#parseCompass(onData)
    runUnattended(parsing)
    try {
      // One that can't start has failed by now; all others run on.
      await Promise.race([parsing, Promise.resolve()])
    } catch (failure) {
      await this.stopCompassStreaming()
      throw failure
    }
    this.isStreaming.value = true
    return true
  }

  async stopCompassStreaming(): Promise<true> {
    await this.endCompassParser()
    this.data.stop()
    this.isStreaming.value = false
    await this.setMode('Command')
    return true
  }

  async startCompassParser(onData: (sample: unknown) => void): Promise<void> {
    await this.#parseCompass(onData)
  }

  async endCompassParser(): Promise<void> {
    this.device.endDataParser()
    await this.device.sendBreak()
    await sleep(1000)
    console.log('Compass parser ended (break sent)')
  }

  async readAbsolutePressure(): Promise<unknown> {
    return this.executeCommand(this.protocol.readAbsolutePressure())
  }

  #parseCompass(onData: (sample: unknown) => void): Promise<void> {
    return this.device.startDataParser(responseParsers.compassParser({ timeout: 1000, useNMEA: true }), item => {
      if (item.error === undefined) {
        onData(item.data)
        return
      }
      console.error(item.error)
      runUnattended(this.stopCompassStreaming())
    })
  }

  #find(name: string): ProtocolFunction | undefined {
    return findProtocolFunction(this.protocol, name)
  }

  #requireListing(name: string): ProtocolFunction {
    const build = this.#find(name)
    if (!build) throw new Error('ListFiles Not supported')
    return build
  }

  #requireNetworkBoard(): NetworkBoard {
    if (this.device.connectionType !== 'NETWORK') throw new Error('Not connected to network')
    return createSecProtocol(this)
  }

  /** For commands that the instrument does not know as sentences. Later ones are sentences again. */
  #buildPlain(build: ProtocolFunction, argument?: unknown): CommandRequest {
    this.protocol.setNmea(false)
    try {
      return build(argument)
    } finally {
      this.protocol.setNmea(true)
    }
  }

  async #save(groups: Record<string, true>): Promise<true> {
    await this.executeCommand(this.protocol.saveSettings(groups))
    return true
  }

  async #enterMode(state: OrvexInstrumentState, build: ProtocolFunction): Promise<true> {
    await this.executeCommand(build())
    this.state.value = state
    return true
  }

  async #enterCommandMode(): Promise<true> {
    const stateBefore = this.state.value
    // A break only pauses another one that is deployed and has got the cable. This would end its deployment.
    const answer =
      this.serialNumber >= 0 && (await this.readSerialNumber().catch(failure => this.#isOtherKind(failure)))
    if (answer && answer !== this.serialNumber) throw new Advice(otherInstrument)
    // The records of an instrument that hears nothing would pass for the reply, and never end.
    const send = () => this.executeCommand({ ...this.#buildPlain(this.protocol.commandMode), isBrief: true })
    try {
      await send()
    } catch {
      await sleep(beforeRetryMs)
      await send().catch(() => this.#confirmCommandMode())
    }
    try {
      if (!this.isInitialized) await this.initialize()
    } catch (failure) {
      // The pages would open for an instrument without number and settings.
      this.state.value = stateBefore
      throw failure
    }
    this.state.value = OrvexInstrumentState.Command
    return true
  }

  /** A Pellix2 is asked for its number with another word than all others, and refuses theirs. */
  async #isOtherKind(failure: unknown): Promise<boolean> {
    if (!isRefusal(failure)) return false
    const reply = await this.device
      .writeTextWaitAck(this.type === 'pellix2' ? 'ID\r\n' : 'READID\r\n')
      .catch(() => undefined)
    return reply?.success === true
  }

  /** An instrument refuses the command also when it is in command mode already; one that still measures does not count. */
  async #confirmCommandMode() {
    console.log('Failed to set mode to Command')
    await this.inquireState()
    if (this.state.value !== OrvexInstrumentState.Command) {
      throw new Error(`Failed to set mode to Command, the instrument is in mode ${this.eState.value}`)
    }
  }
}

guardOperations(
  OrvexInstrument,
  [requireConnected],
  [
    'refreshHardware',
    'setMode',
    'inquireState',
    'updateFirmware',
    'rebootFirmware',
    'getBoardInfo',
    'getPtpStatus',
    'getNetworkConfig',
    'setNetworkConfig',
    'getRecorderState',
    'stopCompassStreaming',
    'startCompassParser',
    'endCompassParser',
  ],
)
guardOperations(
  OrvexInstrument,
  [requireConnected, requireCommandMode],
  [
    'readLog',
    'clearLog',
    'addToLog',
    'getClock',
    'setClock',
    'setClockExt',
    'setDefault',
    'saveSettings',
    'saveUserCalibration',
    'saveInstrumentSettings',
    'getFileCount',
    'incrementFileCount',
    'setLed',
    'setSerialProtocol',
    'deploy',
    'listDataFormats',
    'listFiles',
    'eraseFiles',
    'startCompass',
    'startCompassStreaming',
    'readAbsolutePressure',
  ],
)
