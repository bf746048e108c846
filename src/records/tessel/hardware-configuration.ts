/*
 * Maps the bytes of a hardware configuration answer to named, documented values. The frame, its
 * size and its checksum are handled by `TesselStruct`; the definitions here only say which bytes
 * of the data mean what. A general definition comes first, and a second one extends it by
 * redefining one field and adding two, together with the id and the total size that the header
 * check demands.
 */
import { all, bits, bytes, cached, code, exportOnly, flag, i16, label, record, text, u16, u8, word } from '@/records/kit'
import { TesselStruct, choice } from './tessel-struct'

/**
 * The second argument is the text for codes without an entry, so both 0 and 3 read as 5V.
 */
const ctdPowers = label({ 1: 'BATT', 2: '12V' }, '5V')

const firmwares = label({ 0x4321: 'AST', 0x6767: 'HR', 0x5678: 'VM&WELM', 0x89ab: 'AST&WAVE', 0xc7a4: 'AST&ICE' }, 'UNKNOWN')

/**
 * Shared by both definitions: the general one appends further lines, the derived one shows these
 * alone.
 */
const revisionLines = ['Old:\tRev A0 = 00', 'Rev A1 = 01', 'Rev B1 = 11', 'Rev B4 = 14', 'Rev C1 = 21']

/**
 * Offsets count from the first byte behind the four-byte header. Some words are cut or scaled
 * while reading: a stored recorder size of 16 gives 16 * 65536 = 1048576, a serial delay word of
 * 0x23f1 keeps its low 12 bits, 0x3f1 = 1009 ms, and a resend word of 0xf00f keeps its top four
 * bits, 15. `configRaw` covers the same two bytes as `config` and, being export-only, does not
 * appear in `toObject`.
 */
export class HardwareConfiguration extends record(TesselStruct, {
  acSerialNo: text(0, 8, all('Instrument type and serial number')),
  kestrinSerialNo: u16(8, all('Kestrin serial number')),
  kestrinFWversion: text(10, 4, all('kestrin firmware version')),
  configRaw: exportOnly(bytes(14, 2, all('Hardware configuration raw byte array'))),
  config: word(14, 2, {
    recorderInstalled: flag(0, all('Recorder installed')),
    compassInstalled: flag(1, all('Compass installed')),
    newCompass: flag(2, all('New compass')),
    immInstalled: flag(3, all('IMM installed')),
    kestrinInstalled: flag(4, all('Kestrin installed')),
    kestrinHwVersion: bits(6, 3, all('Kestrin HW version: 0-15')),
    sdWriteProtected: flag(9, all('SD status: SD card write protected')),
    sdInserted: flag(10, all('SD card inserted (0=no,1=yes)')),
    sdReady: flag(11, all('SD card ready (0=no,1=yes)')),
    sdType: choice(12, 'SD', 'SDHC', all('SD card type (1-SDHC, 0-SD)')),
    sdSupported: flag(13, all('SD card supported')),
    imuModel: flag(14, all('IMU model 3DM-CV5-25 installed')),
  }),
  anaIn1A1: u16(16, all('analog input #1 calibration a1')),
  picVersion: u16(18, all('PIC code version number')),
  hwRevision: u16(20, all([...revisionLines, 'Halvick: 4 bit:', 'Rev - = 0000', 'Rev A = 0001', 'Rev B = 0010', 'Rev C = 0011'])),
  recSize: u16(22, all('Recorder size'), raw => raw * 65536),
  status: cached(
    word(24, 2, {
      velocityRange: choice(0, 'normal', 'high', all(['Velocity range.', '0=normal, 1=high velocity range'])),
      ctdPower: code(1, 2, ctdPowers, all(['bit 1-2 (2 bits): CTD power.', '00=5V, 01=BATT, 10=12V'])),
      enableAnalogInputCalibration: flag(3, all(['Analog input calibration', '0=disable, 1=enable'])),
      // Described as another value, but no other bits are known to hold it.
      foobar: code(1, 2, ctdPowers, all('SD recorder size 4 MSB')),
    }),
  ),
  fWid: u16(
    26,
    all(['Firmware id', '0x4321: AST firmware', '0x6767: HR firmware', '0x5678: VM Welm firmware', '0x89ab: AST & Wave processing firmware', '0xc7a4: AST & Ice processing firmware']),
    firmwares,
  ),
  syncDataOutput: u8(30, all('sync high before data output (seconds)', { unit: 's' })),
  syncPowerDown: u8(31, all('delay powerdown after data output (seconds)', { unit: 's' })),
  anaIn2A0: i16(32, all('analog input #2 calibration a0')),
  serialDelay: u16(34, all('serial delay (Rx/Tx command respons) (msec)', { unit: 'ms' }), raw => raw & 0xfff),
  serialResends: u16(36, all('number of resends'), raw => raw >> 12),
  fwVersion: text(38, 4, all('firmware version')),
}) {}

/** What a first-generation instrument answers about its electronics. */
export class HardwareConfigurationDefault extends record(
  HardwareConfiguration,
  {
    hwRevision: u16(20, all(revisionLines)),
    // One word serves both coefficients: nothing else in the structure is left for the second.
    anaIn1A0: i16(28, all('analog input #1 calibration a0')),
    anaIn2A1: i16(28, all('analog input #2 calibration a1')),
  },
  { className: 'HardwareConfigurationDefault', idLabels: { 5: 'Hardware Configuration' }, validStructSize: 48 },
) {}
