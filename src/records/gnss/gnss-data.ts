/*
 * Declares the data part of record id 65 as a table of fields, each with its byte offset, export
 * level and, where needed, a conversion from the stored integer. Offsets count from the first data
 * byte and are explicit, so the table can leave bytes 18 to 31 and 110 to 115 unnamed without
 * shifting what follows. A raw number passes through one of the small converters or label lookups
 * below when its field is read. In short data, `flags` groups read absent bytes as 0, while
 * `fixStatusFlags` is a `word` and throws, because a 0 there would pass for real code texts.
 */
import { OrvexDataRecord, all, basic, cached, code, flag, flags, hidden, i16, i32, label, record, u16, u32, u8, word } from '@/records/kit'
import { clock } from '@/records/shared/clock'

/**
 * Fallback of the three label lists below: a code without a text still yields a string that keeps
 * its number, so 255 becomes "Unknown (255)" and the rest of the record can still be decoded.
 */
const unknown = (code: number) => `Unknown (${code})`
/**
 * The position in the list is the stored code, so the order must stay: 4 gives "GNSS + dead
 * reckoning combined". The code fills a whole byte, which leaves 6 to 255 to the fallback.
 */
const fixTypes = label(['No fix', 'Dead reckoning only', '2D fix', '3D fix', 'GNSS + dead reckoning combined', 'Time only fix'], unknown)
/**
 * Looked up with bits 2 to 4 of byte 53, so codes run from 0 to 7 and the last two have no text.
 * For 0xb5, shifting right by 2 gives 45, and the mask 7 leaves 5, "Inactive". `code` also hands
 * these texts to the storage schema as its enum, so a change here reaches stored data too.
 */
const powerSaveModes = label(['PSM is not active', 'Enabled', 'Acquisition', 'Tracking', 'Power Optimized Tracking', 'Inactive'], unknown)
/**
 * Looked up with the top two bits of byte 53: 0xb5 shifted right by 6 is 2, "Fixed solution". Code
 * 3 is the only one that can reach the fallback.
 */
const carrierSolutions = label(['No carrier phase range solution', 'Float solution', 'Fixed solution'], unknown)

// Some values are divided and others multiplied: the two differ in the last digit, which exports show.
const per100 = (raw: number) => raw / 100
/**
 * Serves signed headings and an unsigned accuracy alike, since the sign is settled by the field's
 * reader: -12,345,678 becomes -123.45678 degrees, and 4,000,000,000 becomes 40,000.
 */
const per1e5 = (raw: number) => raw / 1e5
/**
 * Raw 105,000,000 becomes 10.5 degrees, and -1 becomes -1e-7. A longitude of 180 degrees is stored
 * as 1,800,000,000, which still fits the signed 32-bit field.
 */
const per1e7 = (raw: number) => raw / 1e7
/**
 * Turns millimetres into metres, and mm/s into m/s. Raw 9 gives 0.009000000000000001, where 9 /
 * 1000 would give 0.009; the tests expect the longer value, so rewriting this as a division
 * changes results.
 */
const milli = (raw: number) => raw * 0.001

/** A position fix of a satellite receiver, with the instrument's own clock and attitude. */
export class GnssData extends record(
  OrvexDataRecord,
  {
    version: u8(0, hidden('Version number of the Data Record Definition.')),
    offsetOfData: u8(1, hidden('Number of bytes from start of the record to start of the actual data.', { unit: 'bytes' })),
    includedData: cached(
      flags(2, 2, {
        compassIncluded: flag(2, hidden('Compass included.')),
        accelerometerIncluded: flag(3, hidden('Accelerometer (tilt) included.')),
      }),
    ),
    ...clock(4),
    heading: u16(12, basic('Heading stored in increments of 0.01 deg.', { unit: 'deg' }), per100),
    pitch: i16(14, basic('Pitch stored in increments of 0.01 deg.', { unit: 'deg' }), per100),
    roll: i16(16, basic('Roll stored in increments of 0.01 deg.', { unit: 'deg' }), per100),
    gpsTimeOfWeek: u32(32, all('GPS time of week of the navigation epoch.', { unit: 'ms' })),
    yearUtc: u16(36, all('Year UTC.')),
    monthUtc: u8(38, all('Month UTC.')),
    dayUtc: u8(39, all('Day UTC.')),
    hourUtc: u8(40, all('Hour UTC.')),
    minuteUtc: u8(41, all('Minute UTC.')),
    secondUtc: u8(42, all('Second UTC.')),
    validFlags: flags(43, 1, {
      validDate: flag(0, hidden('Valid UTC Date.')),
      validTime: flag(1, hidden('Valid UTC Time of Day.')),
      fullyResolved: flag(2, hidden('UTC Time of Day has been fully resolved.')),
      validMagneticDeclination: flag(3, hidden('Valid magnetic declination.')),
    }),
    timeAccuracy: u32(44, all('Time accuracy.', { unit: 'ns' })),
    nanoSecond: i32(48, all('Nano fraction of a second -1e9/1e9.', { unit: 'ns' })),
    fixType: u8(52, basic(['Type of fix:', '0: no fix', '1: dead reckoning only', '2: 2D fix', '3: 3D fix', '4: GNSS + dead reckoning combined', '5: time only fix']), fixTypes),
    fixStatusFlags: word(53, 1, {
      gnssFixOk: flag(0, hidden('True if valid fix (i.e. within DOP and accuracy masks)')),
      differentialSolution: flag(1, hidden('Differential corrections were applied')),
      powerSaveModeState: code(
        2,
        3,
        powerSaveModes,
        hidden([
          'Power Save Mode.',
          '0: PSM is not active',
          '1: Enabled (an intermediate state before acquisition state)',
          '2: Acquisition',
          '3: Tracking',
          '4: Power Optimized Tracking',
          '5: Inactive',
        ]),
      ),
      headingValid: flag(5, hidden('True if heading of vehicle is valid')),
      carrierSolution: code(
        6,
        2,
        carrierSolutions,
        hidden([
          'Carrier phase range solution status:',
          '0: No carrier phase range solution',
          '1: Float solution (no fixed integer carrier phase measurement used)',
          '2: Fixed solution (one or more fixed integer carrier phase measurement used)',
        ]),
      ),
    }),
    fixStatusFlagsAdditional: flags(54, 1, {
      confirmedAvailable: flag(5, hidden('Information about UTC Date and Time of Day validity confirmation is available.')),
      confirmedDate: flag(6, hidden('UTC Date validity could be confirmed.')),
      confirmedTime: flag(7, hidden('UTC Time of Day validity could be confirmed.')),
    }),
    numberOfSatellites: u8(55, basic('Number of satellites used in Nav Solution.')),
    longitude: i32(56, basic('Longitude stored in increments of 1e-7 deg.', { unit: 'deg' }), per1e7),
    latitude: i32(60, basic('Latitude stored in increments of 1e-7 deg.', { unit: 'deg' }), per1e7),
    heightAboveEllipsoid: i32(64, basic('Height above ellipsoid stored in millimetres.', { unit: 'm' }), milli),
    heightAboveSeaLevel: i32(68, basic('Height above mean sea level stored in millimetres.', { unit: 'm' }), milli),
    horizontalAccuracy: u32(72, all('Horizontal accuracy estimate stored in millimetres.', { unit: 'm' }), milli),
    verticalAccuracy: u32(76, all('Vertical accuracy estimate stored in millimetres.', { unit: 'm' }), milli),
    velocityNorth: i32(80, basic('NED north velocity stored in mm/s.', { unit: 'm/s' }), milli),
    velocityEast: i32(84, basic('NED east velocity stored in mm/s.', { unit: 'm/s' }), milli),
    velocityDown: i32(88, basic('NED down velocity stored in mm/s.', { unit: 'm/s' }), milli),
    groundSpeed: i32(92, basic('Ground speed (2D) stored in mm/s.', { unit: 'm/s' }), milli),
    headingOfMotions: i32(96, basic('Heading of motion (2D) stored in increments of 1e-5 deg.', { unit: 'deg' }), per1e5),
    speedAccuracy: u32(100, all('Speed accuracy estimate stored in mm/s.', { unit: 'm/s' }), milli),
    headingAccuracy: u32(104, all('Heading accuracy estimate stored in increments of 1e-5 deg.', { unit: 'deg' }), per1e5),
    positionDOP: u16(108, all('Position dilution of precision stored in increments of 0.01.'), raw => raw * 0.01),
    headingVehicle: i32(116, all('Vehicle heading (2D) stored in increments of 1e-5 deg.', { unit: 'deg' }), per1e5),
    magneticDeclination: i16(120, all('Magnetic declination stored in increments of 1e-3 deg.', { unit: 'deg' }), raw => raw / 1000),
    magneticDeclinationAccuracy: u16(122, all('Magnetic declination accuracy stored in increments of 0.01 deg.', { unit: 'deg' }), per100),
  },
  { className: 'GnssData', idLabels: { 65: 'GNSS Data' } },
) {}
