/*
 * Decodes bottom-track records, which hold a velocity over ground and a distance for each beam.
 * Field tables give the offsets, widths and conversions, and record() turns them into classes;
 * DF20BottomTrackV1 adds two more optional blocks to the common ones. The configuration flags and
 * the beam count together decide the byte length of a block, so every block depends on both. A
 * block whose flag is clear takes no room, and those behind it move up. Velocities also need the
 * record's velocityScaling, while distances have a fixed scale of 0.001.
 */
import { OrvexDataRecord, all, basic, beamLabels, bits, block, cached, code, flag, flags, list, record, u16, u32, word } from '@/records/kit'
import { ambiguityVelocityLines, df3CommonFields } from '@/records/orvex/df3-data'
import { ahrs, ahrsLength } from '@/records/shared/ahrs'
import { coordinateSystemLabelsFor } from '@/records/shared/axis-labels'
import { powerOfTen } from '@/records/shared/scales'
import { autoOrientationLines, autoOrientationsWithout3D, axisOrientationLines, axisOrientations, coordinateSystems, shortWakeUpLines, shortWakeUpStates } from '@/records/shared/texts'

/**
 * The part of a record that the callbacks in the field tables read. They take this type instead of
 * the class, because a class whose base expression refers to its own type would be circular.
 */
interface BottomTrack {
  readonly beamsCoordsCells: { readonly numberOfBeams: number }
  readonly configuration: { readonly hasVelocityData: boolean; readonly hasDistanceData: boolean }
  readonly velocityScaling: number
  /**
   * Optional because a getter in the class body supplies it, and not the field table whose
   * callbacks use this type.
   */
  readonly coordinateSystemLabels?: string[]
}

/**
 * The two added flags exist only in the configuration of DF20BottomTrackV1, so the callbacks of
 * its own blocks ask for this narrower type.
 */
interface Version1 extends BottomTrack {
  readonly configuration: BottomTrack['configuration'] & { readonly hasFigureOfMeritData: boolean; readonly hasAhrsData: boolean }
}

const beams = (r: BottomTrack) => r.beamsCoordsCells.numberOfBeams

/**
 * Distances and figures of merit belong to physical beams, so the labels are the first ones of the
 * common list, cut to the beam count.
 */
const perBeam = (r: BottomTrack) => ({ dimensions: ['beam', 'time'], attributes: { beamLabels: beamLabels.slice(0, beams(r)) } })
/**
 * Velocities may be given along axes instead of beams, so their labels follow the coordinate
 * system of the record.
 */
const perAxis = (r: BottomTrack) => ({ dimensions: ['beam', 'time'], attributes: { beamLabels: r.coordinateSystemLabels } })

/**
 * Bit numbers within the 16-bit configuration at offset 2. A subclass that declares its own
 * configuration replaces the whole field, so it must spread these in again, as DF20BottomTrackV1
 * does.
 */
export const baseFlags = {
  hasPressureSensor: flag(0, all('Pressure sensor value valid')),
  hasTemperatureSensor: flag(1, all('Temperature sensor value valid')),
  hasCompassSensor: flag(2, all('Compass sensor value valid')),
  hasTiltSensor: flag(3, all('Tilt sensor value valid')),
  hasVelocityData: flag(5, all('Velocity data included')),
  hasDistanceData: flag(8, all('Distance data included')),
}

/** What both versions of the record tell about the instrument's state. */
export const bottomTrackStatusBits = {
  wakeUpState: code(28, 4, shortWakeUpStates, basic(shortWakeUpLines)),
  orientation: code(25, 3, axisOrientations, basic(axisOrientationLines)),
  autoOrientation: code(22, 3, autoOrientationsWithout3D, basic(autoOrientationLines)),
  activeConfigurationIsBt1: flag(21, basic(['Bit 21: Active configuration', '0: BT Settings', '1: BT1 Settings'])),
}

/**
 * Four bytes wide and unsigned. The scaling is a power of ten from the same record: a raw 1234
 * with velocityScaling -3 gives 1.234 m/s.
 */
export const longAmbiguityVelocity = u32(52, all(ambiguityVelocityLines, { unit: 'm/s' }), (raw: number, r: { readonly velocityScaling: number }) => raw * powerOfTen(r.velocityScaling))

/** Velocity over ground and distance to it for each beam. Lengths of the blocks count elements here, not bytes. */
export class DF20BottomTrack extends record(OrvexDataRecord, {
  ...df3CommonFields(2),
  configuration: cached(flags(2, 2, baseFlags)),
  beamsCoordsCells: cached(
    word(30, 2, {
      coordinateSystem: code(10, 2, coordinateSystems, basic(['Bit 11-10 (2 bits) describes the coordinate system used.', 'b00:ENU, b01:XYZ, b10:BEAM'], { name: 'coordinateSystem' })),
      numberOfBeams: bits(12, 4, basic(['Bit 15–12 (4 bits) represent the number of beams (NB)', 'Active beams represented as a 4 char string of 1s and 0s.'], { name: 'nBeams' })),
      numberOfCells: bits(0, 10, basic('Bit 9-0 (10 bits) represent the number of cells (NC).', { name: 'nCells' })),
    }),
  ),
  blanking: u16(34, all(['Distance from instrument to first data point on the beam.', 'Raw data given as mm'], { unit: 'm' }), raw => raw / 1000),
  ambiguityVelocity: longAmbiguityVelocity,
  status: cached(word(70, 4, bottomTrackStatusBits)),

  velocityData: block(
    (r: BottomTrack) => r.configuration.hasVelocityData && 4 * beams(r),
    list(
      'i32',
      beams,
      basic(['This field exists if the Velocity data included bit of the Config byte is set.', 'Each stored increment represents 10^(velocityScaling) m/s.'], {
        name: 'vel',
        unit: 'm/s',
        storage: perAxis,
      }),
      { scale: (r: BottomTrack) => powerOfTen(r.velocityScaling) },
    ),
    { lengthUnit: 4 },
  ),
  distanceData: block(
    (r: BottomTrack) => r.configuration.hasDistanceData && 4 * beams(r),
    list('i32', beams, basic(['This field exists if the distance data included bit of the Config byte is set.', 'Stored in millimetres.'], { unit: 'm', storage: perBeam }), { scale: 0.001 }),
    { lengthUnit: 4 },
  ),
}) {
  /** The names of the values of `velocityData`. */
  get coordinateSystemLabels(): string[] {
    const { coordinateSystem, numberOfBeams } = this.beamsCoordsCells
    return coordinateSystemLabelsFor(this.id, coordinateSystem, numberOfBeams)
  }

  /** Where the blocks of the single versions begin. */
  get _commonBottomTrackDataPos(): number {
    // Both lengths count 4-byte elements, hence the factor. With two beams and both blocks present
    // this is offsetOfData + 4 * (2 + 2), or 16 bytes further on; an absent block adds 0.
    return this.offsetOfData + 4 * (this._velocityDataLength + this._distanceDataLength)
  }
}

/** Also the layout by which files with an unknown version are read. */
export class DF20BottomTrackV1 extends record(
  DF20BottomTrack,
  {
    configuration: cached(
      flags(2, 2, {
        ...baseFlags,
        hasFigureOfMeritData: flag(9, all('Figure of Merit data included')),
        hasAhrsData: flag(10, all('AHRS data included')),
      }),
    ),
    figureOfMeritData: block(
      (r: Version1) => r.configuration.hasFigureOfMeritData && 2 * beams(r),
      list('u16', beams, basic('This field exists if the hasFigureOfMeritData bit of the Config byte is set.', { storage: perBeam })),
      { lengthUnit: 2 },
    ),
    ahrsData: block((r: Version1) => r.configuration.hasAhrsData && ahrsLength, ahrs(basic), { lengthUnit: 4 }),
  },
  { className: 'DF20BottomTrackV1', idLabels: { 23: 'Bottom Track' }, version: 1 },
) {}
