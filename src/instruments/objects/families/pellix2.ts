/*
 * Describes the Pellix 2 family once and derives both its live and its saved class from that
 * description. The log, clock and reset operations let this.protocol build a request and pass it
 * to executeCommand, which turns down commands the firmware lacks before the base class can send
 * them. The guardOperations calls at the end run as the module loads and name the methods that
 * need a connection, or command mode as well.
 */
import { pellix2Family } from '@/commands/families'
import { instrumentMetas } from '@/engine/files/instrument-meta'
import { guardOperations, requireCommandMode, requireConnected } from '@/engine/guards'
import { isCommandImplemented } from '@/engine/protocol/pellix2-catalogue'
import type { CommandRequest } from '@/engine/protocol/types'
import { pellix2DataTypes, pellix2RecordParser } from '@/records/lookup'
import { readClockFields } from '../clock-fields'
import type { ExecuteOptions } from '../connected-instrument'
import { liveOrvex, virtualOrvex } from '../family-classes'
import type { InstrumentFamily } from '../instrument-family'

/**
 * The keys are compared exactly with the model id, so a change of spelling turns a known model
 * into an unknown one.
 */
const models = {
  'Pellix 2': instrumentMetas.Pellix2,
  'Pellix Current Meter': instrumentMetas.Pellix2,
  'Pellix Deep Water': instrumentMetas.Pellix2DW,
}

/**
 * A name like "Pellix 3" fits idRegexp but is no key of models. Such an instrument is built as
 * "Generic", which is why metaList needs that entry too.
 */
const pellix2: InstrumentFamily = {
  commands: pellix2Family,
  fwFileType: 'ldr',
  knownIds: Object.keys(models),
  idRegexp: [/^pellix/i],
  metaList: { Generic: instrumentMetas.Pellix2, ...models },
  unwantedConfigCommands: [
    'getTrigger1Limits',
    'getSpectrumSetting1Limits',
    'getAcceleRotMatrix',
    'readError',
    'readHardware',
    'readConfiguration',
    'readAbsolutePressure',
    'readVelocity',
  ],
  stream: {
    dataTypes: pellix2DataTypes,
    recordParser: pellix2RecordParser,
    // It measures many times a second.
    stores: { TavrelDataFormat8: 5120, SpectrumDataV3: 1024, StringData: 1024 },
    refreshPeriodMs: 50,
  },
}

export class Pellix2Instrument extends liveOrvex(pellix2) {
  /** Its firmware does not have all commands of its dictionary; those are not even sent. */
  override async executeCommand(request: CommandRequest, options?: ExecuteOptions): Promise<unknown> {
    // Has to come before super.executeCommand, or the request would go out. The rejection also
    // reaches the callers of readClock, loadDefault and the other operations that go through here.
    if (!isCommandImplemented(request.apiName)) {
      const message = `Command ${request.apiName} is not implemented yet`
      console.log(message)
      throw new Error(message)
    }
    return super.executeCommand(request, options)
  }

  /** The instrument has one log for entries. */
  override async addToLog(_name: string, message: string, _timeStamp?: string): Promise<unknown> {
    // Name and time are dropped; the message alone goes into the request.
    return this.executeCommand(this.protocol.addToLog(message))
  }

  /** The instrument accepts no other interface. */
  override async setSerialProtocol(_serialProtocol: string): Promise<true> {
    // The argument is ignored: whatever the caller asks for, '422' goes to the base class.
    return super.setSerialProtocol('422')
  }

  async readClock(): Promise<unknown> {
    return this.executeCommand(this.protocol.readClock())
  }

  async writeClock(date: Date, utc: boolean): Promise<true> {
    // True is returned only once the command has resolved; a failure rejects instead.
    await this.executeCommand(this.protocol.writeClock(readClockFields(date, utc)))
    return true
  }

  async readClockAsString(): Promise<unknown> {
    return this.executeCommand(this.protocol.readClockAsString())
  }

  async writeClockAsString(time: string): Promise<true> {
    await this.executeCommand(this.protocol.writeClockAsString(time))
    return true
  }

  async loadDefault(): Promise<true> {
    await this.executeCommand(this.protocol.loadDefault({ allConfiguration: true }))
    return true
  }
}

export class VirtualPellix2Instrument extends virtualOrvex(pellix2) {}

guardOperations(Pellix2Instrument, [requireConnected], ['executeCommand'])
// Methods are listed here as strings, so one that is renamed or added above needs its name changed
// or added here too.
guardOperations(
  Pellix2Instrument,
  [requireConnected, requireCommandMode],
  ['addToLog', 'readClock', 'writeClock', 'readClockAsString', 'writeClockAsString', 'loadDefault'],
)
