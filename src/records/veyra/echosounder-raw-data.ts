/*
 * Decodes records that carry the raw echo as complex samples behind a fixed part with clock, error
 * flags, status word and sampling data. The sample count at offset 20 governs everything variable:
 * the byte length of the block, the number of rows in the matrix and the sizes given for storage.
 * Each sample is a pair of signed 32-bit integers, real part first, and the scale of 2^-31 maps
 * them to the range from -1 up to just below 1. Fields are decoded when they are read, so a record
 * cut short can still give those that lie before its end. Error and status are cached, and a
 * second read returns the same object.
 */
import { OrvexDataRecord, all, bits, block, cached, code, f32, flags, hidden, matrix, record, u32, u8, word } from '@/records/kit'
import { clock } from '@/records/shared/clock'
import { errorBits } from '@/records/shared/error-bits'
import { autoOrientations, shortWakeUpLines, shortWakeUpStates, upDownOrientations } from '@/records/shared/texts'

/**
 * The count is an unsigned 32-bit number taken from the record as it stands, so a damaged record
 * can claim up to 4294967295 samples. At 8 bytes each that is 34359738360 bytes, beyond 32 bits
 * but still exact as a JavaScript number, so the length can be compared with the bytes that are
 * there without wrapping round to a small value.
 */
const samples = (r: { readonly numberOfComplexSamples: number }) => r.numberOfComplexSamples

/** The received signal itself, as complex samples. Such a record may have megabytes. */
export class EchosounderRawData extends record(
  OrvexDataRecord,
  {
    version: u8(0, hidden('Version number of this Data Record Definition. Should be 1.')),
    offsetOfData: u8(1, hidden('Number of bytes from start of record to start of non-common data fields.', { unit: 'bytes' })),
    ...clock(2),
    error: cached(flags(10, 2, errorBits(all))),
    status: cached(
      word(12, 4, {
        wakeUpState: code(28, 4, shortWakeUpStates, all(['Bit 31-28: Wakeup State', '1111 0000 0000 0000  0000 0000  0000 0000', ...shortWakeUpLines])),
        orientation: code(25, 3, upDownOrientations, all(['Bit 27-25: Orientation', '0000 1110 0000 0000  0000 0000  0000 0000', '4: "UP"', '5: "DOWN"', '7: "AHRS"'])),
        autoOrientation: code(
          22,
          3,
          autoOrientations,
          all(['Bit 24-22: autoOrientation', '0000 0001 1100 0000  0000 0000  0000 0000', '0: "Fixed" Fixed orientation', '1: "Auto" Auto Up Down', '2: "Auto3D"', '3: "AHRS3D" AHRS3D']),
        ),
        prevWakeUpState: code(
          18,
          4,
          shortWakeUpStates,
          all(['Bit 21-18: Previous Wakeup State', '0000 0000 0011 1100 0000 0000 0000 0000', '0 = bad power', '1 = power applied', '2 = break', '3 = RTC alarm']),
        ),
        lastMeasLowVoltageSkip: bits(17, 1, all(['Bit 17: Last measurement low voltage skip', '0000 0000 0000 0010 0000 0000 0000 0000', '0 = not skipped', '1 = skipped due to low voltage'])),
        activeConfiguration: bits(16, 1, all(['Bit 16: Active configuration', '0000 0000 0000 0001 0000 0000 0000 0000', '0 = first configuration', '1 = alternate configuration'])),
        echoIndex: bits(12, 4, all(['Bit 15-12: Echo Index', '0000 0000 0000 0000 1111 0000 0000 0000', '0 = FREQ1', '1 = FREQ2', '2 = FREQ3'])),
        telemetryData: bits(11, 1, all(['Bit 11: Telemetry Data', '0000 0000 0000 0000 0000 1000 0000 0000', '0 = regular data', '1 = telemetry data (i.e. SETTM* commands)'])),
        boostRunning: bits(
          10,
          1,
          all(['Bit 10: Boost Running', '0000 0000 0000 0000 0000 0100 0000 0000', '0 = not running during the battery measurement', '1 = running during the battery measurement']),
        ),
        echoFreqBin: bits(5, 5, all(['Bit 9-5: Echo Frequency Bin', '0000 0000 0000 0000 0000 0011 1110 0000', 'Echogram bin number when using binned frequency response'])),
        imuGyrClip: bits(4, 1, all(['Bit 4: IMU Gyro Clip', '0000 0000 0000 0000 0000 0000 0001 0000', 'not in use'])),
        imuMagClip: bits(3, 1, all(['Bit 3: IMU Magnetometer Clip', '0000 0000 0000 0000 0000 0000 0000 1000', 'not in use'])),
        imuAccClip: bits(2, 1, all(['Bit 2: IMU Accelerometer Clip', '0000 0000 0000 0000 0000 0000 0000 0100', 'not in use'])),
        bdScaling: bits(1, 1, all(['Bit 1: BD Scaling', '0000 0000 0000 0000 0000 0000 0000 0010', 'Hard coded to 1, indicating cm scaling of blanking distance'])),
      }),
    ),
    serialNumber: u32(16, all('Instrument serial number from factory.')),
    numberOfComplexSamples: u32(20, all('Number of following complex samples.')),
    startSampleIndex: u32(24, all('Sample number where the position is equal to the configured blanking distance. Value is calculated with a nominal sound speed of 1500m/s.')),
    rawSampleRate: f32(28, all('Raw data sampling rate.', { unit: 'Hz' })),
    echosounderRawData: block(
      (r: { readonly numberOfComplexSamples: number }) => 8 * samples(r),
      matrix(
        'i32',
        samples,
        2,
        all(
          [
            'The Data consists of an array of length as given above in position 20 (Number of samples). Each Sample is of type Complex Fract32 with a real and an imaginary part.',
            '',
            'typedef struct {',
            '  fract32 re;',
            '  fract32 im;',
            '} complex_fract32;',
            '',
            'Fract32 is a signed 32bit data format used to represent values [-1, +1>. Fract32 values range from -2^31 to +2^31 -1.',
            'Each stored increment represents 2^-31 in the converted dimensionless value.',
            'For converting, you take the fract32 as a signed long (32-bit), cast it to float and then divide it with 2^31.',
          ],
          {
            complex: true,
            // Storage puts the component first, whereas the decoded value is a list of pairs, one
            // per sample. The sizes leave out the time dimension and name only the other two: 2500
            // samples give sizes of 2 and 2500. A chunk holds both components and at most 1000
            // samples, so those 2500 are split, while a record with 300 samples gets chunks of 300
            // and is not padded to the limit. The last entry of lastDimStartStepCount must be the
            // same count as in sizes, which is why both call samples().
            storage: (r: { readonly numberOfComplexSamples: number }) => ({
              dimensions: ['component', 'time', 'sample'],
              sizes: [2, samples(r)],
              chunkSizes: [2, Math.min(1000, samples(r))],
              attributes: { complex: true, lastDimStartStepCount: [0, 0.1, samples(r)], beamLabels: undefined },
            }),
          },
        ),
        { scale: 2 ** -31 },
      ),
    ),
  },
  { className: 'EchosounderRawData', idLabels: { 35: 'Echo Sounder Raw', 36: 'Echo Sounder Raw Tx' } },
) {}
