/*
 * Describes a record as a fixed part, with fields at constant byte offsets, followed by optional
 * blocks. A block's first argument works out its size in bytes from the included bits and the
 * counts of beams and cells, and the second says how to decode it. Blocks lie one behind the other
 * in the order declared here, so moving an entry or getting one size wrong shifts the blocks after
 * it. The class adds the axis names, which the velocity block's storage description reads back
 * from the record when it is exported.
 */
import { OrvexDataRecord, all, basic, block, cached, code, each, f32, flag, flags, group, hidden, list, matrix, record, u16, u32, u8, word } from '@/records/kit'
import { coordinateSystemLabelsFor } from '@/records/shared/axis-labels'
import { cellQuality } from '@/records/shared/cell-quality'
import { clock } from '@/records/shared/clock'
import { errorBits } from '@/records/shared/error-bits'
import {
  amplitudes,
  axisByCell,
  beams,
  beamsCoordsCells,
  cells,
  correlations,
  includedBlockBits,
  instrumentConfigBits,
  perCell,
  rawAxes,
  sensorTemperatures,
  type Profile,
} from '@/records/shared/profile'
import { autoOrientations, upDownOrientations, wakeUpLines, wakeUpStates } from '@/records/shared/texts'

/**
 * What the block callbacks may read from the record. They take this interface and not the class,
 * because the class gets its type from the very expression the callbacks stand in, and naming it
 * there would be circular. Extending `Profile` lets the same `r` go to `beams`, `cells`,
 * `axisByCell` and `perCell`. With 2 beams and 3 cells the size callbacks give 12 bytes for
 * velocity, 6 for amplitude, 6 for correlation, 3 for percentage good and 6 for quality; CTD and
 * STM take 12 and 16 bytes whatever the counts.
 */
interface CurrentProfile extends Profile {
  /**
   * Stands on the left of `&&` in the size callbacks, so a clear bit gives false in place of a
   * byte count. The block then takes no room and reads as an empty list, or as an empty object for
   * CTD and STM. Take the word 290, which sets amplitude (2), altimeter (32) and STM (256), with 2
   * beams and 3 cells: amplitude fills 6 bytes and STM follows at once, because the altimeter bit
   * has no block. A new block needs its flag in the class, its name in `Included` and a place in
   * the declared order.
   */
  readonly includedData: Readonly<Record<Included, boolean>>
  /**
   * Metres per second for one stored velocity count, the float at byte 132. It differs from record
   * to record, so the velocity matrix gets it through a callback, while amplitudes use the
   * constant 0.5. With a scaling of 2 ** -10 the count 1024 becomes 1 m/s. The count -32768 marks
   * a missing value and is not scaled: it reads as -Infinity, where plain multiplication would
   * give a believable -32 m/s.
   */
  readonly velocityScaling: number
}

/**
 * The bits that decide whether a block is there. Five names are taken from the shared table, so a
 * name changed there no longer compiles in the callbacks here; the CTD and STM names are spelled
 * out because their flags are declared in this class. The altimeter and recharge bits are left
 * out, since no size callback reads them.
 */
type Included = keyof typeof includedBlockBits | 'ctdIncluded' | 'stmIncluded'

/** One averaged current profile per measurement interval (data format 7), with the sensor readings that go with it. */
export class CurrentProfileDataV7 extends record(
  OrvexDataRecord,
  {
    version: u8(0, hidden('Revision number.', { precision: 2 })),
    instrumentType: u8(1, hidden(['Type of instrument.', '0x30 - Gen. 2 Ondrel and 1 MHz 2D Horizontal Profiler', '0x40 - Gen. 2 WELM and 400 kHz 2D Horizontal Profiler'])),
    offsetOfData: u16(2, hidden('Number of bytes from start of record to start of non-common data fields.', { unit: 'bytes' })),
    instrumentConfig: word(4, 4, instrumentConfigBits),
    includedData: cached(
      flags(8, 4, {
        ...includedBlockBits,
        // No block belongs to the next two bits.
        altimeterIncluded: flag(5, hidden('Altimeter data included')),
        rechargeBatteryIncluded: flag(6, hidden('Information if the battery needs recharging is included')),
        ctdIncluded: flag(7, hidden('Information if CTD data is included')),
        stmIncluded: flag(8, hidden('Information if STM data is included')),
      }),
    ),
    validData: flags(12, 8, {
      serialNumber: flag(0, hidden('Serial number is valid')),
      dateAndTime: flag(1, hidden('Year, month, day, hour, second is valid')),
      microSeconds: flag(2, hidden('Microseconds data is valid')),
      speedOfSound: flag(3, hidden('Speed of sound is valid')),
      waterTemperature: flag(4, hidden('Water temperature is valid')),
      pressure: flag(5, hidden('Pressure data included')),
      absPressure: flag(6, hidden('Absolute pressure data included')),
      heading: flag(7, hidden('Heading is valid')),
      pitch: flag(8, hidden('Pitch is valid')),
      roll: flag(9, hidden('Roll is valid')),
      stdDevPressure: flag(10, hidden('Standard deviation pressure is valid')),
      stdDevHeading: flag(11, hidden('Standard deviation heading is valid')),
      stdDevPitch: flag(12, hidden('Standard deviation pitch is valid')),
      stdDevRoll: flag(13, hidden('Standard deviation roll is valid')),
      numBeams: flag(14, hidden('Number of beams is valid')),
      coordinateSyst: flag(15, hidden('Coordinate system is valid')),
      numCells: flag(16, hidden('Number of cells is valid')),
      cellSize: flag(17, hidden('Cell size is valid')),
      blanking: flag(18, hidden('Blanking is valid')),
      batteryVoltage: flag(19, hidden('Battery voltage is valid')),
      temperaturePressureSensor: flag(20, hidden('Temperature in pressure sensor data is valid')),
      temperatureMagnetometer: flag(21, hidden('Temperature in magnetometer data is valid')),
      temperatureRealTimeClock: flag(22, hidden('Temperature in real time clock is valid')),
      magnetometerRaw: flag(23, hidden('Magnetometer raw data is valid')),
      accelerometerRaw: flag(24, hidden('Accelerometer raw data is valid')),
      ambiguityVelocity: flag(25, hidden('Ambiguity velocity is valid')),
      velocityScale: flag(26, hidden('Velocity scale is valid')),
      powerLevel: flag(27, hidden('Power level is valid')),
      error: flag(28, hidden('Error is valid')),
      status: flag(29, hidden('Status is valid')),
      depthAverageSpeed: flag(30, hidden('Depth average speed is valid')),
      depthAverageDirection: flag(31, hidden('Depth average direction is valid')),
      numAvgdPings: flag(32, hidden('Number of averaged pings data is valid')),
      nominalCorrelation: flag(33, hidden('Nominal correlation is valid')),
      ctdTemperature: flag(34, hidden('CTDtemperature is valid')),
      ctdPressure: flag(35, hidden('CTDpressure is valid')),
      ctdConductivity: flag(36, hidden('CTDconductivity is valid')),
      stmValues: flag(37, hidden('STMvalues is valid')),
    }),
    serialNumber: u32(20, all('Instrument serial number from factory.')),
    ...clock(24),
    soundSpeed: f32(32, all('Configured or measured sound velocity.', { unit: 'm/s' })),
    temperature: f32(36, basic('Reading from the temperature sensor.', { unit: '°C', precision: 2 })),
    pressure: f32(40, basic('Pressure measurement.', { unit: 'dBar', precision: 3 })),
    absPressure: f32(44, all('Absolute pressure measurement..', { unit: 'dBar', precision: 3 })),
    heading: f32(48, basic('Heading measurement', { unit: 'deg', precision: 2 })),
    pitch: f32(52, basic('Pitch measurement', { unit: 'deg', precision: 2 })),
    roll: f32(56, basic('Roll measurement', { unit: 'deg', precision: 2 })),
    stdDevData: group({
      pressure: f32(60, basic('Standard deviation on pressure data', { unit: 'dBar', precision: 3 })),
      heading: f32(64, basic('Standard deviation on heading data', { unit: 'deg', precision: 2 })),
      pitch: f32(68, basic('Standard deviation on pitch data', { unit: 'deg', precision: 2 })),
      roll: f32(72, basic('Standard deviation on roll data', { unit: 'deg', precision: 2 })),
    }),
    beamsCoordsCells: cached(beamsCoordsCells(76, all)),
    cellSize: f32(80, all('The size of each cell', { unit: 'm', precision: 3 })),
    blanking: f32(84, all('Blanking distance', { unit: 'm', precision: 3 })),
    batteryVoltage: f32(88, basic('Battery voltage', { unit: 'V', precision: 2 })),
    ...sensorTemperatures(92),
    magnetometer: rawAxes(104),
    accelerometer: rawAxes(116),
    ambiguityVelocity: f32(128, all('Ambiguity velocity', { unit: 'm/s' })),
    velocityScaling: f32(132, all('Scale velocity data to m/s')),
    powerLevel: f32(136, hidden('Power level', { unit: 'dB' })),
    error: cached(flags(140, 4, errorBits(hidden))),
    status: cached(
      word(144, 4, {
        isAvgdData: flag(0, all('True if data is average')),
        activeConfiguration: flag(1, all('True if active configuration')),
        lastMeasLowVoltageSkip: flag(2, all('Last measured low voltage skip')),
        inAir: flag(3, all('True if instrument is in air')),
        prevWakeUpState: code(16, 4, wakeUpStates, all(wakeUpLines)),
        autoOrientation: code(20, 3, autoOrientations, all(['Bit 20-22: autoOrientation', '0: "Fixed" Fixed orientation', '1: "Auto" Auto Up Down', '2: "Auto3D"', '3: "AHRS3D" AHRS3D'])),
        orientation: code(24, 3, upDownOrientations, all(['Bit 24-26: Orientation', '4: "UP"', '5: "DOWN" ', '7: "AHRS"'])),
        wakeUpState: code(28, 4, wakeUpStates, all(wakeUpLines)),
      }),
    ),
    avgDepthSpeed: f32(148, all('Average depth speed', { unit: 'm/s' })),
    avgDepthDirection: f32(152, all('Average depth direction', { unit: 'deg' })),
    numAvgPings: u16(156, all('The number of pings averaged over')),
    nominalCorrelation: u16(158, all('Nominal correlation')),

    velocityData: block(
      (r: CurrentProfile) => r.includedData.velocityIncluded && 2 * beams(r) * cells(r),
      matrix(
        'i16',
        beams,
        cells,
        basic(
          ['This field exists if the Velocity data included bit of the Config byte is set.', 'Each stored increment represents velocityScaling m/s, using the scaling float at byte position 132.'],
          { name: 'vel', unit: 'm/s', precision: 3, storage: axisByCell },
        ),
        { scale: (r: CurrentProfile) => r.velocityScaling, noValue: -32768 },
      ),
    ),
    amplitudeData: block((r: CurrentProfile) => r.includedData.amplitudeIncluded && beams(r) * cells(r), amplitudes),
    correlationData: block((r: CurrentProfile) => r.includedData.correlationIncluded && beams(r) * cells(r), correlations),
    percentageGoodData: block(
      (r: CurrentProfile) => r.includedData.percentageGoodIncluded && cells(r),
      list(
        'u8',
        cells,
        basic(['Percent Good Estimate per cell', 'These fields exist if the Percentage Good data included '], {
          name: 'pgd',
          unit: '%',
          storage: perCell,
        }),
      ),
    ),
    qualityData: block(
      (r: CurrentProfile) => r.includedData.qualityIncluded && 2 * cells(r),
      each(
        cells,
        2,
        cellQuality,
        basic(
          [
            'Quality mask for each cell. If value is 0, all controls are passed. Otherwise, the masks show why the data is flagged. For more information see the Data Quality Control chapter.',
            'Bit 0 - Not used',
            'Bit 1 - Fish',
            'Bit 2 - Correlation',
            'Bit 3 - Pressure',
            'Bit 4 - Not used',
            'Bit 5 - Sidelobe',
            'Bit 6 - Percentage good',
            'Bit 7 - Not used',
            'Bit 8 - Bin mapping',
            'Bit 9 - Tilt',
          ],
          { storage: perCell },
        ),
      ),
      { lenient: true },
    ),
    ctdData: block(
      (r: CurrentProfile) => r.includedData.ctdIncluded && 12,
      group({
        conductivity: f32(0, all('Conductivity measured by CTD sensor')),
        temperature: f32(4, all('Temperature measured by CTD sensor')),
        pressure: f32(8, all('Pressure measured by CTD sensor')),
      }),
    ),
    stmData: block(
      (r: CurrentProfile) => r.includedData.stmIncluded && 16,
      group({
        scattering: f32(0, all('Scattering measured by STM sensor')),
        highRange: f32(4, all('High range measured by STM sensor')),
        stdDevScattering: f32(8, all('Standard deviation of scattering measured by STM sensor')),
        stdDevHighRange: f32(12, all('Standard deviation of high range measured by STM sensor')),
      }),
    ),
  },
  { className: 'CurrentProfileDataV7', idLabels: { 38: 'Average Velocity DF7' } },
) {
  /** The names of the rows of `velocityData`. */
  get coordinateSystemLabels(): string[] {
    // Both come from the group at byte 76, with the coordinate system already turned from its code
    // into text, such as 'ENU' for 0. The getter's name matters: `axisByCell` reads
    // `coordinateSystemLabels`, which is optional in `Profile`, so after a rename the code would
    // still compile but the velocity export would get undefined labels.
    const { coordinateSystem, numberOfBeams } = this.beamsCoordsCells
    // The id selects the table of names, so 38 has to stay among the profiler ids in axis-labels;
    // otherwise each row would be called Unknown1, Unknown2 and so on. Two beams in ENU give East
    // and North. With more than four beams the list stays at four names and is shorter than the
    // rows of `velocityData`.
    return coordinateSystemLabelsFor(this.id, coordinateSystem, numberOfBeams)
  }
}
