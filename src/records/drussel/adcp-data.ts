/*
 * Decodes one velocity profile of the record with id 193 and names the rows of its velocities.
 * Scalars are read at fixed offsets, the last ending at byte 96, while the two blocks at the end
 * take their size from the number of cells. Velocities come first and one quality byte per
 * velocity follows, both arranged as three components by cells. Missing velocities throw a
 * RangeError when read, whereas the quality block is lenient and reads missing bytes as unset
 * flags.
 */
import { all, basic, block, cached, code, each, f32, f64, flag, flags, hidden, record, word } from '@/records/kit'
import { coordinateSystemLabelsFor } from '@/records/shared/axis-labels'
import { DrusselCommonData, serialNumber, waterFields } from './common-data'
import { beamByCell, byteBlock, cellCountLine, cellFields, cells, components, velocityBlock } from './profile-fields'

/**
 * The text is the same for x, y and z but for the axis; which of the two frames a record uses is
 * told by its `positionInEnu` flag.
 */
const position = (axis: string) => all(`Position ${axis} in ENU/NED. Coordinate system follows SETADCP, COORD if NED/ENU is chosen. Else, ENU is used.`, { unit: 'm' })

/**
 * One byte for one component of one cell. Bits 6 and 7 are not read, so 0xc0 gives no flag and
 * 0x3f gives all six.
 */
const cellFlags = flags(0, 1, {
  lowAmplitude: flag(0),
  lowCorrelation: flag(1),
  amplitudeSpike: flag(2),
  beyondSurfaceBottom: flag(3),
  sidelobeInterference: flag(4),
  velocitySpike: flag(5),
})

/** A velocity profile with the place and attitude at which it was measured. */
export class AdcpData extends record(
  DrusselCommonData,
  {
    serialNumber,
    configuration: cached(
      word(20, 1, {
        coordinateSystem: code(
          0,
          2,
          ['Vehicle', 'Beam', 'ENU', 'NED'],
          basic(['Bit 1-0 (2bits): Coordinate system', 'b00: VEHICLE', 'b01: BEAM', 'b10: ENU', 'b11: NED'], { name: 'coordinateSystem' }),
        ),
      }),
    ),
    status: cached(
      flags(21, 1, {
        highTilt: flag(0, hidden('Tilt > 25 degrees')),
        invalidVelocity: flag(1, hidden('Invalid velocity')),
        estimatedPosition: flag(2, hidden('If set, estimated INS position is output. Else the position is as input by user. ')),
        invalidEarthCoordinates: flag(3, hidden('Invalid latitude and longitude')),
        vehicleVelocityRemovedUsingInsVelocity: flag(4, hidden('Mode as configured through SETADCP,MODE. If set, vehicle velocity from INS removed')),
        binMapping: flag(6, hidden('Bin mapping as configured through SETADCP,MAPBINS.')),
        positionInEnu: flag(7, hidden('If set the position is in ENU, else it is NED.')),
      }),
    ),
    ...waterFields(all, all, 'Temperature in water.'),
    ...cellFields('Number of cells in ADCP data. This value determines the dimensions of the velocity data described below.'),
    positionX: f32(48, position('x')),
    positionY: f32(52, position('y')),
    positionZ: f32(56, position('z')),
    longitude: f64(60, all('', { unit: 'deg' })),
    latitude: f64(68, all('', { unit: 'deg' })),
    roll: f32(76, all('Euler angles roll.', { unit: 'deg' })),
    pitch: f32(80, all('Euler angles pitch.', { unit: 'deg' })),
    heading: f32(84, all('Euler angles heading.', { unit: 'deg' })),
    depth: f32(88, all('Depth below the sea surface, estimated from pressure.', { unit: 'm' })),
    altitude: f32(92, all('Height above sea floor as measured by the altimeter.', { unit: 'm' })),
    velocityData: velocityBlock('SETADCP'),
    qcData: block(
      byteBlock,
      each(
        components,
        cells,
        each(cells, 1, cellFlags),
        all(['Validity in each cell. One element per cell per beam. All X-values first, followed by all Y-values, and lastly all Z-values.', cellCountLine], { storage: beamByCell }),
      ),
      { lenient: true },
    ),
  },
  { className: 'AdcpData', idLabels: { 193: 'ADCP' } },
) {
  /** The names of the rows of `velocityData`. */
  get coordinateSystemLabels(): string[] {
    // Only the two low bits of the configuration byte count: 0x07 leaves 3, which is NED, and the
    // rows are named North, East and Down. The order matches the components of `velocityData`.
    return coordinateSystemLabelsFor(this.id, this.configuration.coordinateSystem, components)
  }
}
