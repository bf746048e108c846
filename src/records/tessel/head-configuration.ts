/*
 * Maps the bytes of a head configuration answer to named values, most of them inside one block of
 * 198 bytes of system data. Small helpers build the lists of that block with their storage
 * attributes, and `inSystemData` shifts a group to the start of the block and insists that the
 * block is complete. The general definition reads the common part; the derived one reads the same
 * block again with four more lists, and narrows the storage schema to those four.
 */
import { all, beamLabels, bytes, exportOnly, flag, group, i16, list, record, text, u16, word, type Field, type RawType, type StorageSchema, type View } from '@/records/kit'
import { TesselStruct, choice } from './tessel-struct'

/**
 * The block covers data bytes 18 to 215, so the number of beams follows directly at 216.
 */
const systemDataOffset = 18
const systemDataSize = 198

/** One value for each beam; the temperature and pressure constants come in fours as well. */
const four = (offset: number, description: string, scale = 1, type: RawType = 'i16') => perBeam(4, offset, description, scale, type)

/**
 * `four` above calls this constant, which works because `four` itself is first called in
 * `systemData` below. Moved behind that object, this would make loading the module fail. The
 * labels are cut to `count`, so a list of three gets three.
 */
const perBeam = (count: number, offset: number, description: string, scale: number, type: RawType) =>
  list(type, count, all(description, { storage: () => ({ dimensions: ['beam', 'time'], attributes: { beamLabels: beamLabels.slice(0, count) } }) }), { offset, scale })

/** A matrix, row after row, or the coefficients of a calibration. */
const constants = (count: number, offset: number, description: string, scale = 1) =>
  list('i16', count, all(description, { storage: () => ({ attributes: { lastDimStartStepCount: [] } }) }), { offset, scale })

/** The block is there as a whole or not at all, although its last bytes have no known meaning. */
const inSystemData = <T, R extends View>(content: Field<T, R>): Field<T, R> => ({
  ...content,
  read: (r, at) => {
    // Reads the last byte of the block, data byte 215, only for the RangeError that a DataView
    // throws beyond its end. The last known value ends at byte 193, so without this line a block
    // cut off behind it would still decode.
    r._dataView.getUint8(at + systemDataOffset + systemDataSize - 1)
    // From here on, offsets in the group count from the start of the block: its offset 0 is data
    // byte 18.
    return content.read(r, at + systemDataOffset)
  },
})

/**
 * The three beam angle lists read the same eight bytes at different scales: a stored 16384 gives
 * 16384, 90 degrees and half of pi. The derived definition places its lists in the gaps left here,
 * at 8 to 41 and at 128 to 151, so a new field must not be assumed to have those bytes to itself.
 */
const systemData = {
  beamAngles: four(0, 'Beam angles as stored (32768 = 180 degrees)'),
  beamAnglesDeg: four(0, 'Beam angles [deg]', 180 / 32768),
  beamAnglesRad: four(0, 'Beam angles [rad]', Math.PI / 32768),
  prod: u16(42, all('prod value as stored')),
  compAlignUp: constants(9, 44, 'transforms the raw compass magnetic vector to the correct coordinate for the up orientation'),
  compAlignDown: constants(9, 62, 'Transforms the raw compass magnetic vector to the correct coordinate for the down orientation'),
  tiltAlignUp: four(80, 'Transforms the pitch and roll value for the tilt sensor for the up orientation'),
  tiltAlignDown: four(88, 'Transforms the pitch and roll value for the tilt sensor for the down orientation'),
  pressCalib: four(96, 'Calibration constants for pressure sensor', 1, 'u16'),
  tempCalib: four(104, 'Calibration constants for temperature sensor'),
  tiltCalibUp: constants(8, 112, 'Calibration constants for tilt sensor'),
  datum: four(160, 'Datum correction values'),
  tiltRange: i16(168, all('range for tilt sensor')),
  tiltScale: u16(170, all('scaling value for tilt sensor')),
  compScale: u16(172, all('scaling value for compass')),
  tempScale: u16(174, all('scaling value for temperature')),
}

export class HeadConfiguration extends record(TesselStruct, {
  configRaw: exportOnly(bytes(0, 2, all('Head configuration raw byte array'))),
  config: word(0, 2, {
    hasPressureSensor: flag(0, all('Pressure sensor')),
    hasMagnetometer: flag(1, all('Magnetometer sensor')),
    hasTiltSensor: flag(2, all('Tilt sensor')),
    tiltOrientation: choice(3, 'UP', 'DOWN', all('Tilt sensor mounting orientation UP / DOWN')),
    hasInsSensor: flag(8, all('Pellix INS (Inertial) sensor')),
    hasExternalCompass: flag(9, all('External Axys compass')),
    // The same bit as the tilt orientation: no other is known to hold it.
    maxPowerLevel: choice(3, 'LOW', 'HIGH', all('Max power level tessel LOW / HIGH')),
  }),
  frequency: u16(2, all('head frequency [kHz]')),
  type: u16(4, all('head type')),
  serialNumber: text(6, 12, all('Head serial number')),
  systemDataRaw: exportOnly(bytes(systemDataOffset, systemDataSize, all('System configuration raw byte array'))),
  systemData: inSystemData(group(systemData)),
  numBeams: u16(216, all('number of beams')),
}) {}

/** What a first-generation instrument answers about its transducer head. */
export class HeadConfigurationDefault extends record(
  HeadConfiguration,
  {
    systemData: inSystemData(
      group({
        ...systemData,
        beamToXYZ: constants(9, 8, 'Beam to XYZ transformation matrix for up orientation', 1 / 4096),
        tiltCalibDown: constants(8, 26, 'Calibration constants for tilt sensor'),
        compCalib: constants(9, 128, 'Calibration constants for compass sensor', 1 / 32768),
        compHardIronCalib: perBeam(3, 146, 'Calibration constants for Hard iron deviation ', 1, 'i16'),
      }),
    ),
  },
  { className: 'HeadConfigurationDefault', idLabels: { 4: 'Head Configuration' }, validStructSize: 224 },
) {
  /** Of the system data it lists only what this class adds to the common part. */
  override toStorageSchema(length = 1000, chunk = 1000): StorageSchema {
    const schema = super.toStorageSchema(length, chunk)
    // A list added to the derived group must be named here and in the returned object too, or the
    // schema leaves it out.
    const { beamToXYZ, tiltCalibDown, compCalib, compHardIronCalib } = schema.systemData as StorageSchema
    // The spread keeps the other entries of the schema; only `systemData` is replaced, in a new
    // object.
    return { ...schema, systemData: { beamToXYZ, tiltCalibDown, compCalib, compHardIronCalib } }
  }
}
