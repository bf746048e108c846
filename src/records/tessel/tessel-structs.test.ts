/*
 * Tests the structures of first-generation instruments from raw bytes to decoded values.
 * `structure` wraps data in a header and a matching checksum, so a test only lays out the data it
 * cares about, and damaged frames are written out by hand. The groups cover the frame itself, then
 * the two configurations, then velocity data with its single cells. The expected values are
 * spelled out in full, which makes them a worked example of each layout.
 */
import { describe, expect, test } from 'vitest'
import { wordChecksum } from '@/base/checksums'
import { exportedValue, type RecordType } from '@/records/kit'
import { i16s, layOut, u16s } from '@/records/kit/test-bytes'
import { HardwareConfigurationDefault } from './hardware-configuration'
import { HeadConfigurationDefault } from './head-configuration'
import { TesselVelocityBase, VelocityData } from './velocity-data'

/**
 * Builds a complete structure around `data`, whose length must be even because the header counts
 * 16-bit words. The 6 added bytes are four of header and two of checksum: 42 bytes of data declare
 * 24 words, the 48 bytes that a hardware configuration requires.
 */
function structure(id: number, data: Uint8Array): Uint8Array {
  const body = [0xa5, id, ...u16s((data.length + 6) / 2), ...data]
  // The checksum covers header and data, so it can only be computed once the body is complete.
  return new Uint8Array([...body, ...u16s(wordChecksum(new Uint8Array(body)))])
}

const letters = (text: string) => [...text].map(letter => letter.charCodeAt(0))

describe('the frame', () => {
  // Four words, so 8 bytes: the header, the data bytes 1 and 2, and the checksum 0xd936 with its
  // low byte first.
  const example = [0xa5, 0x21, 4, 0, 1, 2, 0x36, 0xd9]

  test('splits the bytes and tests them', () => {
    const record = new VelocityData(new Uint8Array(example))
    // `dataSize` is 4 although the data has two bytes, because it counts the checksum as well.
    expect(record).toMatchObject({ isValid: true, isValidHeader: true, id: 33, size: 8, headerSize: 4, dataSize: 4, checkSumOk: true, label: 'Velocity' })
    expect([...record.rawData]).toEqual([1, 2])
  })

  test.each([
    ['a wrong checksum', [...example.slice(0, 6), 0xd9, 0x36]],
    ['another length', [...example, 0]],
    ['another sync byte', [0xa4, ...example.slice(1)]],
    ['an odd length', example.slice(0, 7)],
    ['one byte', [0xa5]],
    ['none', []],
  ])('%s makes it invalid, but not fail', (_name, bytes) => {
    // The two configurations would refuse these bytes for their declared size alone, so it is
    // `VelocityData` that puts the single checks of the frame to the test.
    const types: RecordType[] = [VelocityData, HardwareConfigurationDefault, HeadConfigurationDefault]
    for (const type of types) {
      const record = new type(new Uint8Array(bytes))
      expect(record.isValid).toBe(false)
      // The constructor reads no fields, but `toObject` does, and with so few bytes it soon
      // reaches beyond the end of the data.
      expect(() => record.toObject()).toThrow(RangeError)
    }
  })

  test('configurations must declare their size', () => {
    // 50 bytes in all, with a correct size and checksum, but two more than the class accepts. So
    // only the header check can make the record invalid.
    const long = structure(5, new Uint8Array(44))
    expect(HardwareConfigurationDefault.validateHeader(long)).toBe(false)
    expect(new HardwareConfigurationDefault(long)).toMatchObject({ checkSumOk: true, isValid: false })
  })
})

describe('HardwareConfigurationDefault', () => {
  // 42 bytes of data reach exactly to the end of `fwVersion`, which takes bytes 38 to 41.
  const hardware = (pieces: Parameters<typeof layOut>[1]) => new HardwareConfigurationDefault(structure(5, layOut(42, pieces)))

  test('decodes the structure', () => {
    // The pieces are keyed by their offset in the data, and one piece may fill several fields: the
    // four words at 16 run up to the recorder size. The bytes at 14 form the word 0x15c9, with
    // bits 0, 3, 6, 7, 8, 10 and 12 set, hence hardware version 7 and `SDHC`. The status byte 0x0b
    // sets bit 0 for the high range, code 1 in bits 1 and 2 for `BATT`, and bit 3.
    const record = hardware({
      0: [0x41, 0x42, 0, 0x31, 0x32, 0x33, 0x34, 0],
      8: u16s(4711),
      10: letters('1.07'),
      14: [0xc9, 0x15],
      16: u16s(0xffff, 3, 0x21, 0x10),
      24: [0x0b, 0],
      26: [0x21, 0x43],
      28: i16s(-5),
      30: [6, 7],
      32: i16s(-8),
      34: [0xf1, 0x23, 0x0f, 0xf0],
      38: letters('3.4 '),
    })
    expect(record.toObject()).toEqual({
      isValid: true,
      checkSumOk: true,
      acSerialNo: 'AB1234',
      kestrinSerialNo: 4711,
      kestrinFWversion: '1.07',
      config: {
        recorderInstalled: true,
        compassInstalled: false,
        newCompass: false,
        immInstalled: true,
        kestrinInstalled: false,
        kestrinHwVersion: 7,
        sdWriteProtected: false,
        sdInserted: true,
        sdReady: false,
        sdType: 'SDHC',
        sdSupported: false,
        imuModel: false,
      },
      anaIn1A1: 65535,
      picVersion: 3,
      hwRevision: 0x21,
      recSize: 1048576,
      status: { velocityRange: 'high', ctdPower: 'BATT', enableAnalogInputCalibration: true, foobar: 'BATT' },
      fWid: 'AST',
      syncDataOutput: 6,
      syncPowerDown: 7,
      anaIn2A0: -8,
      serialDelay: 1009,
      serialResends: 15,
      fwVersion: '3.4',
      anaIn1A0: -5,
      anaIn2A1: -5,
    })
    // Asked for directly, because `toObject` leaves the raw bytes out.
    expect([...record.configRaw]).toEqual([0xc9, 0x15])
  })

  test('has a text for every code', () => {
    // The status bytes 0, 2, 4 and 6 put the codes 0 to 3 into bits 1 and 2; code 3 has no text of
    // its own and falls back to 5V.
    const power = [0, 2, 4, 6].map(status => hardware({ 24: [status] }).status.ctdPower)
    expect(power).toEqual(['5V', 'BATT', '12V', '5V'])
    expect([0x6767, 0x5678, 0x89ab, 0xc7a4, 0].map(id => hardware({ 26: u16s(id) }).fWid)).toEqual(['HR', 'VM&WELM', 'AST&WAVE', 'AST&ICE', 'UNKNOWN'])
  })

  test('exports the revision where the base has it', () => {
    const keys = Object.keys(HardwareConfigurationDefault.exportConfig)
    expect(keys).toHaveLength(33)
    // A redefined field keeps the place it has in the base, while new ones go to the end. The
    // position 18 counts the twelve parts of `config` one by one.
    expect([keys[18], ...keys.slice(-2)]).toEqual(['hwRevision', 'anaIn1A0', 'anaIn2A1'])
    // Five lines are the derived documentation; the base has ten, so this shows that the
    // redefinition took effect.
    expect(HardwareConfigurationDefault.exportConfig.hwRevision.description).toHaveLength(5)
  })
})

describe('HeadConfigurationDefault', () => {
  // Some pieces run through several neighbouring fields: the one at 96 fills the pressure,
  // temperature and upward tilt constants, 8 + 8 + 16 bytes. Values such as 60000 and 0xffff stand
  // where a field is unsigned, since a signed reading would turn them negative.
  const systemData = layOut(198, {
    0: i16s(16384, -32768, 0, 1),
    8: i16s(4096, -4096, 0, 0, 2048, 0, 0, 0, 1),
    26: i16s(1, 2, 3, 4, 5, 6, 7, 8),
    42: u16s(0xffff),
    44: i16s(1, 0, 0, 0, -1, 0, 0, 0, 1),
    62: i16s(-1, 0, 0, 0, 1, 0, 0, 0, -1),
    80: i16s(1, 2, 3, 4, 5, 6, 7, 8),
    96: [...u16s(0xffff, 1, 2, 3), ...i16s(-1, 1, 2, 3), ...i16s(9, 10, 11, 12, 13, 14, 15, 16)],
    128: i16s(16384, -32768, 0, 0, 0, 0, 0, 0, 0),
    146: i16s(-100, 0, 100),
    160: [...i16s(-1, -2, -3, -4, -5), ...u16s(60000, 60001, 60002)],
  })
  // The first two bytes form the word 0x030e, with bits 1, 2, 3, 8 and 9 set. With the frame
  // around it, the data of 218 bytes makes the required 224.
  const data = layOut(218, { 0: [0x0e, 0x03], 2: u16s(2000, 5), 6: letters('PEL 1234'), 18: [...systemData], 216: u16s(3) })

  test('decodes the structure', () => {
    const record = new HeadConfigurationDefault(structure(4, data))
    expect(record.toObject()).toEqual({
      isValid: true,
      checkSumOk: true,
      config: {
        hasPressureSensor: false,
        hasMagnetometer: true,
        hasTiltSensor: true,
        tiltOrientation: 'DOWN',
        hasInsSensor: true,
        hasExternalCompass: true,
        maxPowerLevel: 'HIGH',
      },
      frequency: 2000,
      type: 5,
      serialNumber: 'PEL 1234',
      systemData: {
        beamAngles: [16384, -32768, 0, 1],
        beamAnglesDeg: [90, -180, 0, 180 / 32768],
        beamAnglesRad: [Math.PI / 2, -Math.PI, 0, Math.PI / 32768],
        prod: 65535,
        compAlignUp: [1, 0, 0, 0, -1, 0, 0, 0, 1],
        compAlignDown: [-1, 0, 0, 0, 1, 0, 0, 0, -1],
        tiltAlignUp: [1, 2, 3, 4],
        tiltAlignDown: [5, 6, 7, 8],
        pressCalib: [65535, 1, 2, 3],
        tempCalib: [-1, 1, 2, 3],
        tiltCalibUp: [9, 10, 11, 12, 13, 14, 15, 16],
        datum: [-1, -2, -3, -4],
        tiltRange: -5,
        tiltScale: 60000,
        compScale: 60001,
        tempScale: 60002,
        beamToXYZ: [1, -1, 0, 0, 0.5, 0, 0, 0, 1 / 4096],
        tiltCalibDown: [1, 2, 3, 4, 5, 6, 7, 8],
        compCalib: [0.5, -1, 0, 0, 0, 0, 0, 0, 0],
        compHardIronCalib: [-100, 0, 100],
      },
      numBeams: 3,
    })
    expect([...record.systemDataRaw]).toEqual([...systemData])
    // Parts of a group are exported under the group's name and an underscore. Those that the
    // derived class adds come behind the last field of the base, not beside the rest of the group.
    expect(Object.keys(HeadConfigurationDefault.exportConfig).slice(-5)).toEqual([
      'numBeams',
      'systemData_beamToXYZ',
      'systemData_tiltCalibDown',
      'systemData_compCalib',
      'systemData_compHardIronCalib',
    ])
  })

  test('has its system data as a whole or not at all', () => {
    // `structure` declares the shortened length, so frame and checksum agree, but the record is
    // invalid by its size. Its fields can still be read one at a time.
    const short = (length: number) => new HeadConfigurationDefault(structure(4, data.subarray(0, length)))
    expect(short(216).systemData.tempScale).toBe(60002)
    // `tempScale` itself lies at bytes 192 and 193 and is present; the error comes from the
    // missing end of the block.
    expect(() => short(214).systemData).toThrow(RangeError)
    // A text cut off by the end of the data yields what is there, without the trailing space,
    // instead of failing.
    expect(short(10).serialNumber).toBe('PEL')
  })
})

describe('VelocityData', () => {
  // The clock bytes carry decimal digits in hexadecimal form, so 0x30 is minute 30. The word at 12
  // is 0xffff, which reads as -1 for the analog input and as 6553.5 for the speed of sound.
  // Pressure is split: 1 * 65536 from byte 20 plus 0x2710 = 10000 from byte 22 gives 75536.
  const fixed = {
    0: [0x30, 0x59, 0x17, 0x08, 0x24, 0x12],
    6: u16s(0xffff),
    8: i16s(-3),
    10: u16s(123, 0xffff, 0x8000, 0xffff, 0),
    20: [1, 65, 0x10, 0x27, 125],
  }
  const velocities = Array.from({ length: 15 }, (_, i) => 65000 + i)
  const amplitudes = Array.from({ length: 15 }, (_, i) => 100 + i)
  // 76 bytes are 30 fixed ones, 15 velocities of two bytes, 15 amplitudes of one, and a fill byte
  // that keeps the length even.
  const record = new VelocityData(structure(33, layOut(76, { ...fixed, 30: [...u16s(...velocities), ...amplitudes] })))

  test('decodes the fixed part', () => {
    expect(record.toObject()).toEqual({
      isValid: true,
      checkSumOk: true,
      minute: 30,
      second: 59,
      day: 17,
      hour: 8,
      year: 24,
      month: 12,
      errorCode: 65535,
      anaIn1: -3,
      battery: 12.3,
      anaIn2: -1,
      soundSpeed: 6553.5,
      heading: (32768 * 3600) / 65535 / 10,
      pitch: 360,
      roll: 0,
      status: 65,
      temperature: 12.5,
    })
    expect(record.pressure).toBe(75536)
    // Inert fields are documented for export but yield no value, and these three are expected to
    // be the only ones.
    const missing = Object.values(VelocityData.exportConfig).filter(({ path }) => exportedValue(record, path) === undefined)
    expect(missing.map(({ name }) => name)).toEqual(['soundSpeedOrAnaIn2', 'pressureMSB', 'pressureLWS'])
  })

  test('reads single cells', () => {
    // The 46 bytes behind the fixed part include the fill byte; 46 / 9 rounds down to 5 cells for
    // three beams.
    expect([record.numCells, record.rawCellData.length]).toEqual([5, 46])
    // Cell 5 of beam 3 has index 2 * 5 + 4 = 14, the last of the fifteen values.
    expect([record.getVelocityCell(1, 1), record.getVelocityCell(3, 5)]).toEqual([65000, 65014])
    expect([record.getAmplitudeCell(1, 1), record.getAmplitudeCell(3, 5)]).toEqual([100, 114])
    expect(() => record.getVelocityCell(4, 1)).toThrow('Beam number exceed number or beams')
    expect(() => record.getAmplitudeCell(1, 6)).toThrow('Cell number exceed number or beams')
    // Without its own check, cell 0 of beam 2 would get index 4 and silently return the last cell
    // of beam 1.
    expect(() => record.getVelocityCell(2, 0)).toThrow(RangeError)
    // 38 bytes leave 8 for cells: two cells of 3 bytes for one beam, but none for three beams,
    // which need 9.
    expect(new TesselVelocityBase(structure(33, new Uint8Array(38)), 1).numCells).toBe(2)
    expect(new VelocityData(structure(33, new Uint8Array(38))).numCells).toBe(0)
    // Data shorter than the fixed part would give a negative count, which is raised to 0; the raw
    // cells are then empty.
    expect(new VelocityData(structure(33, new Uint8Array(8)))).toMatchObject({ numCells: 0, rawCellData: new Uint8Array(0) })
  })

  test.each([
    [0x1a, 1],
    [0xa1, NaN],
    [0x0a, NaN],
  ])('a clock byte of %i, which is no decimal number, reads %d', (byte, expected) => {
    // 0x1a becomes the text `1a`, which parses up to the letter; 0xa1 and 0x0a become `a1` and
    // `a`, which begin with one.
    expect(new VelocityData(structure(33, new Uint8Array([byte, 0]))).minute).toBe(expected)
  })
})
