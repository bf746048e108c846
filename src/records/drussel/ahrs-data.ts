/*
 * Decodes attitude and heading, and the navigation record that extends them. One function builds
 * the attitude fields, and its callers supply the two quality measures, the only fields whose
 * place and storage differ between versions. The mode and quality measures sit at fixed offsets,
 * while the attitude, declination and depth count from `offsetOfData`. The navigation fields
 * continue that count at 72, directly after the depth at 68, so a change to the shared layout also
 * affects them.
 */
import { all, basic, f32, f64, flag, group, label, record, u8, word, type Field, type View } from '@/records/kit'
import { axisMatrix } from '@/records/shared/axis-matrix'
import { DrusselCommonData, axes, emptyGroup, inVariablePart, serialNumber } from './common-data'

/**
 * Both a byte and a float decode to a number, so either fits here. The field needs nothing but the
 * bytes, as the quality measures lie at fixed offsets outside the variable part.
 */
type Quality = Field<number, View>

/**
 * Shared by the byte of version 1 and the float of version 2, so both export the same description.
 */
const fomAhrsDoc = basic('Quality measure of AHRS (0 when not running)')
const fomFc1Doc = all('Quality measure of Field calibration. (outputs 0 if hard iron is not estimated).')

/** The two versions of the record differ in where and how they store the quality measures. */
const ahrsFields = (fomAhrs: Quality, fomFc1: Quality) => ({
  status: emptyGroup,
  serialNumber,
  error: emptyGroup,
  operationMode: u8(24, all(['AHRS operation mode', '0:\tField calibration', '2:\tRegular AHRS mode'])),
  operationModeString: u8(24, all('AHRS operation mode as readable string'), label({ 0: 'Field calibration', 2: 'Regular AHRS mode' }, 'Unrecognized operation mode')),
  fomAhrs,
  fomFc1,
  ahrsData: inVariablePart(
    group({
      roll: f32(0, basic('Euler angles roll.', { unit: 'deg' })),
      pitch: f32(4, basic('Euler angles pitch.', { unit: 'deg' })),
      heading: f32(8, basic('Euler angles heading.', { unit: 'deg' })),
      quaternionW: f32(12, basic('W quaternion')),
      quaternionX: f32(16, basic('X quaternion')),
      quaternionY: f32(20, basic('Y quaternion')),
      quaternionZ: f32(24, basic('Z quaternion')),
      rotationMatrix: axisMatrix(
        28,
        all([
          'AHRS Rotation Matrix [3x3]',
          'The rotation matrix Rbn is defined as the rotation from body to NED. This can also be described by three principal rotations about the z, y and x axes in this specific order. In terms of the Euler angles φ, θ and ψ, this rotation is equivalent to',
          'Rbn = Rz,ψ Ry,θ Rx,φ',
          'The rotation Rnb from NED to body can be found by transposing the matrix',
          'Rnb = (Rbn)T',
        ]),
      ),
    }),
  ),
  declination: inVariablePart(f32(64, basic('Magnetic declination. Easterly positive.', { unit: 'deg' }))),
  depth: inVariablePart(f32(68, basic('Depth below sea surface, estimated from pressure.', { unit: 'm' }))),
})

/**
 * Used by both `AhrsDataV2` and the base of `InsDataV2`, so moving a field here moves it in both.
 * The floats fill bytes 28 to 35, which is why the variable part can begin at 36; the declination
 * is then at 36 + 64 = 100.
 */
const version2Fields = ahrsFields(f32(28, fomAhrsDoc), f32(32, fomFc1Doc))

/** Attitude and heading. */
export class AhrsDataV1 extends record(DrusselCommonData, ahrsFields(u8(25, fomAhrsDoc), u8(26, fomFc1Doc)), { className: 'AhrsDataV1', idLabels: { 210: 'AHRS' }, version: 1 }) {}

/**
 * Has the same id and label as version 1. Neither reading nor `isValid` compares the version byte,
 * as the tests read version 1 data with this class, so the right class must be chosen before
 * construction.
 */
export class AhrsDataV2 extends record(DrusselCommonData, version2Fields, { className: 'AhrsDataV2', idLabels: { 210: 'AHRS' }, version: 2 }) {}

/** What the inertial navigation record begins with. */
export class DrusselAhrsData extends record(DrusselCommonData, version2Fields) {}

/** Attitude and heading, and the position, velocity and course that inertial navigation makes of them. */
export class InsDataV2 extends record(
  DrusselAhrsData,
  {
    fomIns: inVariablePart(f32(72, basic('Quality measure of INS (0 when not running)'))),
    statusIns: inVariablePart(word(76, 4, { latLonIsValid: flag(0, all('True if output of LatLon is valid data')) })),
    courseOverGround: inVariablePart(f32(80, all('Course over ground', { unit: 'deg' }))),
    temperature: inVariablePart(f32(84, all('', { unit: '°C' }))),
    pressure: inVariablePart(f32(88, all('Hydrostatic pressure.', { unit: 'bar' }))),
    altitude: inVariablePart(f32(92, basic('Height above sea floor as measured by the altimeter.', { unit: 'm' }))),
    latitude: inVariablePart(f64(96, basic('', { unit: 'deg' }))),
    longitude: inVariablePart(f64(104, basic('', { unit: 'deg' }))),
    positionNed: inVariablePart(axes(120, axis => basic(`${axis} position in NED.`, { unit: 'm' }))),
    velocityNed: inVariablePart(axes(132, axis => all(`V${axis.toLowerCase()}. Velocity in NED.`, { unit: 'm/s' }))),
    velocityVehicle: inVariablePart(axes(144, axis => all(`V${axis.toLowerCase()}. Velocity in vehicle.`, { unit: 'm/s' }))),
    speedOverGround: inVariablePart(f32(156, basic('Speed over ground', { unit: 'm/s' }))),
    turnRate: inVariablePart(axes(160, axis => all(`Turning rate in vehicle ${axis}.`, { unit: 'deg/s' }))),
  },
  { className: 'InsDataV2', idLabels: { 220: 'INS' }, version: 2 },
) {}
