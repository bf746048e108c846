/*
 * Describes the Drussel family in one descriptor and builds two classes on it: one for an
 * instrument on a device, one for the content of a saved file. The live class turns its calls into
 * requests made by `protocol` and sends them through `executeCommand`. The descriptor also names
 * the record classes that the stream keeps, and the call at the end of the module puts the
 * connection check on the live class's operations.
 */
import { drusselFamily } from '@/commands/families'
import { genericMeta } from '@/engine/files/instrument-meta'
import type { HardwareDescription } from '@/engine/files/instrument-file'
import { guardOperations, requireConnected } from '@/engine/guards'
import type { Device } from '@/engine/link/device'
import { drusselDataTypes, drusselRecordParser } from '@/records/lookup'
import { readClockFields } from '../clock-fields'
import type { FirmwareVersions } from '../connected-instrument'
import { assertKnownId, type InstrumentFamily } from '../instrument-family'
import { OrvexInstrumentBase } from '../orvex-instrument-base'
import { SavedFamilyInstrument, type SavedInstrument } from '../virtual-instruments'

/**
 * Each name becomes a buffer and a key into `drusselDataTypes`, so it has to be spelt as it is
 * there. A record of a class that is left out is logged once for a stream and dropped, and the
 * stream goes on.
 */
const recordClasses = [
  'AhrsDataV1',
  'AhrsDataV2',
  'AltimeterData',
  'BottomTrackData',
  'CurrentProfileData',
  'FieldCalibrationData',
  'ImuData',
  'InsDataV2',
  'MagnetometerData',
  'SpectrumDataV3',
  'StringData',
  'WaterTrackData',
]

const drussel: InstrumentFamily = {
  commands: drusselFamily,
  fwFileType: 'orx',
  knownIds: ['Drussel1000'],
  idRegexp: [/^drussel/i],
  metaList: { Generic: genericMeta, Drussel1000: genericMeta },
  stream: {
    dataTypes: drusselDataTypes,
    recordParser: drusselRecordParser,
    stores: Object.fromEntries(recordClasses.map(name => [name, 1024])),
    refreshPeriodMs: 500,
  },
}

/**
 * One object serves the instances of both classes, so changing a member would show in every one of
 * them.
 */
const unknownVersions: FirmwareVersions = { dsp: -1, dspMinor: -1, fpga: -1, bootLoader: -1 }

/** The navigation instrument. It tells no state, so it never counts as being in command mode. */
export class DrusselInstrument extends OrvexInstrumentBase {
  static readonly fwFileType = drussel.fwFileType
  static readonly knownIds = drussel.knownIds
  static readonly idRegexp = drussel.idRegexp
  static override readonly metaList = drussel.metaList

  readonly fwVersion = unknownVersions

  constructor(device: Device, id: string, headId?: string) {
    // Stands before `super`, so that an id refused here fails before the base class has put a
    // listener on the shared device.
    assertKnownId(id, drussel)
    super(device, id, drussel)
    this.headId = headId
    this.meta = drussel.metaList[id]
  }

  override get needWakeUp(): boolean {
    return false
  }

  async inquireState(): Promise<never> {
    throw new Error('Method not implemented.')
  }

  async setMode(_name: string): Promise<never> {
    throw new Error('Method not implemented.')
  }

  async updateFirmware(_update: unknown): Promise<never> {
    throw new Error('Method not implemented.')
  }

  /**
   * Keeps the reply in `hardware` besides returning it. When the command fails, the assignment is
   * not reached and the earlier description stays.
   */
  async refreshHardware(): Promise<HardwareDescription> {
    this.hardware = (await this.executeCommand(this.protocol.getHardware())) as HardwareDescription
    return this.hardware
  }

  /**
   * The text names no time zone, so `utc` alone decides which fields go out. For example, 07:08:09
   * on 5 March ends in `-3-5 7:8:9`; milliseconds are dropped.
   */
  async setClock(date: Date, utc: boolean): Promise<true> {
    const { year, month, day, hour, minute, second } = readClockFields(date, utc)
    // Without leading zeros, unlike everywhere else.
    const time = `${year}-${month}-${day} ${hour}:${minute}:${second}`
    await this.executeCommand(this.protocol.setClockAsString(time))
    return true
  }

  /** It starts at once, whatever the date. */
  async deploy(_date?: Date, _utc?: boolean): Promise<true> {
    await this.executeCommand(this.protocol.start())
    return true
  }
}

export class VirtualDrusselInstrument extends SavedFamilyInstrument {
  static readonly knownIds = drussel.knownIds
  static readonly idRegexp = drussel.idRegexp
  static override readonly metaList = drussel.metaList

  readonly family = 'ORVEX'
  readonly fwVersion = unknownVersions

  constructor(saved: SavedInstrument) {
    assertKnownId(saved.id, drussel)
    super(saved, drussel)
  }
}

// A method gets the check only when its name is in this list. `requireCommandMode` can't be added:
// without a known state it would refuse every call.
guardOperations(
  DrusselInstrument,
  [requireConnected],
  ['setMode', 'updateFirmware', 'refreshHardware', 'setClock', 'deploy'],
)
