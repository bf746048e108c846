import { OrvexDataRecord, all, basic, block, cached, f32, flag, flags, group, hidden, label, matrix, record, startOfBlock, text, u16, u32, u8, type Describe, type View } from '@/records/kit'
import { clock } from '@/records/shared/clock'

interface Included {
  readonly included: {
    readonly waveParameters: boolean
    readonly energySpectra: boolean
    readonly waveBand: boolean
    readonly fourierSpectra: boolean
    readonly waveDirectionSpectra: boolean
  }
}

const spectrumTypes = label(['pressure', 'velocity', 'auto depth', 'AST only'], () => {
  throw new RangeError('Unrecognized spectrum type.')
})
const processingMethods = label({ 1: 'PUV', 2: 'SUV', 3: 'MLM', 4: 'MLMST' }, () => {
  throw new RangeError('Unrecognized processing method.')
})

const notEstimated = -9
const asStored = (estimate: number) => estimate
const nanWhenNotEstimated = (estimate: number) => (estimate === notEstimated ? NaN : estimate)

const bandLength = 52
const band = (convert: (estimate: number) => number) =>
  group({
    lowFrequency: f32(0, all('', { unit: 'Hz' })),
    highFrequency: f32(4, all('', { unit: 'Hz' })),
    height0: f32(8, all('Spectral significant wave height [m]', { unit: 'm' }), convert),
    periodMean: f32(12, all('Mean period spectrum based.', { unit: 's' }), convert),
    periodPeak: f32(16, all('Peak period', { unit: 's' }), convert),
    directionAtPeakPeriod: f32(20, all('Direction at peak period.', { unit: 'deg' }), convert),
    waveDirectionMean: f32(24, all('Mean wave direction.', { unit: 'deg' }), convert),
    spreadingAtPeakPeriod: f32(28, all('Spreading at peak period.', { unit: 'deg' }), convert),
  })

const binCountOffset = 12
const bins = ({ _dataView: view }: View, at: number) => view.getUint16(at + binCountOffset, true)
const spectrumLength = (rows: number, r: View, at: number) => 36 + 4 * rows * bins(r, at)
const samples = { offset: 36, noValue: notEstimated, noValueAs: NaN }

const frequencies = (describe: Describe) => ({
  lowFrequency: f32(0, describe('', { unit: 'Hz' })),
  highFrequency: f32(4, describe('', { unit: 'Hz' })),
  stepFrequency: f32(8, describe('', { unit: 'Hz' })),
  numberOfBins: u16(binCountOffset, describe('Number of spectral bins (default 98)')),
})

const perBin = { dimensions: ['beam', 'time', 'bin'] }
const frequencyAxis = ({ _dataView: view }: View, at: number) => ({
  lastDimStartStepCount: [view.getFloat32(at, true), view.getFloat32(at + 8, true), view.getUint16(at + binCountOffset, true)],
})

/** The result of the instrument's own wave processing for one burst. */
export class WaveData extends record(
  OrvexDataRecord,
  {
    version: u8(0, hidden('Version number of this Data Record Definition. Should be 1.')),
    offsetOfData: u8(1, hidden('Number of bytes from start of record to start of non-common data fields.', { unit: 'bytes' })),
    included: cached(
      flags(2, 2, {
        waveParameters: flag(0, hidden('When 1, wave parameters is included in dataset')),
        energySpectra: flag(1, hidden('When 1, energy spectra is included in dataset')),
        waveBand: flag(2, hidden('When 1, wave band is included in dataset')),
        fourierSpectra: flag(3, hidden('When 1, fourier spectra is included in output. ')),
        waveDirectionSpectra: flag(4, hidden('When 1, Wave direction spectra is included in dataset')),
      }),
    ),
    serialNumber: u32(4, basic('Instrument serial number from factory.')),
    ...clock(8),
    waveCounter: u16(16, basic('Counting from 1')),
    error: cached(
      flags(18, 4, {
        noPressure: flag(0, basic('')),
        lowPressure: flag(1, basic('')),
        lowAmp: flag(2, basic('')),
        whiteNoise: flag(3, basic('')),
        unreasonableEstimation: flag(4, basic('')),
        neverProcessed: flag(5, basic('')),
        astOutOfBound: flag(6, basic('')),
        directionAmbiguity: flag(7, basic('')),
        noPressurePeak: flag(8, basic('')),
        close2Clip: flag(9, basic('')),
        astHeightLoss: flag(10, basic('')),
        highTilt: flag(11, basic('')),
        correlation: flag(12, basic('')),
      }),
    ),
    waveStatus: flags(22, 4, { activeConfiguration: flag(16, hidden('')) }),
    spectrumType: u8(26, basic(['Spectrum type used in processing. Values may be:', '0: Pressure', '1: Velocity', '2: Auto depth', '3: AST only']), spectrumTypes),
    processingMethod: u8(27, basic('Processing method for direction. 2 = SUV , 4 = MLMST'), processingMethods),
    targetCell: u8(28, all('')),
    numberOfNoDetects: u16(30, basic('Number of ST Bad detects')),
    numberOfBadDetects: u16(32, basic('Number of ST Bad detects')),
    cutOffFrequency: f32(34, basic('Cut off frequency, directional estimates are valid for frequencies below this limit', { unit: 'Hz' })),
    processingTime: f32(38, all('Processing time duration', { unit: 's' })),
    numberOfZeroCrossings: u16(42, basic('Number of wave zero crossings')),
    versionString: text(44, 4, hidden('Version as string')),

    waveData: block(
      (r: Included) => r.included.waveParameters && 100,
      group({
        height0: f32(0, basic('Spectral significant wave height.', { unit: 'm' })),
        height3: f32(4, basic('AST significant (33%) wave height.', { unit: 'm' })),
        height10: f32(8, basic('AST wave height, top 10%.', { unit: 'm' })),
        heightMax: f32(12, basic('AST max wave height in wave ensemble.', { unit: 'm' })),
        heightMean: f32(16, basic('AST mean wave height in wave ensemble.', { unit: 'm' })),
        periodMean: f32(20, basic('Mean period spectrum based.', { unit: 's' })),
        periodPeak: f32(24, basic('Peak period.', { unit: 's' })),
        periodZ: f32(28, basic('AST mean zero-crossing period.', { unit: 's' })),
        period3: f32(32, basic('Mean 1/3 period.', { unit: 's' })),
        period10: f32(36, basic('Mean 1/10 period.', { unit: 's' })),
        periodMax: f32(40, basic('Period for maximum wave.', { unit: 's' })),
        periodEnergy: f32(44, basic('Wave energy period.', { unit: 's' })),
        directionAtPeakPeriod: f32(48, basic('Direction at peak period.', { unit: 'deg' })),
        spreadingAtPeakPeriod: f32(52, basic('Spreading at peak period.', { unit: 'deg' })),
        waveDirectionMean: f32(56, basic('Mean wave direction.', { unit: 'deg' })),
        unidirectivityIndex: f32(60, basic('Unidirectivity index [0-1].')),
        pressureMean: f32(64, basic('Mean pressure during burst.', { unit: 'm' })),
        currentSpeedMean: f32(68, basic('Mean current speed - wave cells.', { unit: 'm/s' })),
        currentDirectionMean: f32(72, basic('Mean current direction - wave cells.', { unit: 'deg' })),
        astDistanceMean: f32(76, basic('Mean AST distance during burst.', { unit: 'm' })),
      }),
    ),
    // Only the sea band and the spectra mark a missing estimate as such; everywhere else -9 stays.
    waveBandsSwell: block((r: Included) => r.included.waveBand && bandLength, band(asStored)),
    waveBandsSea: block((r: Included) => r.included.waveBand && bandLength, band(nanWhenNotEstimated)),
    energySpectrum: block(
      (r: Included & View, at) => r.included.energySpectra && spectrumLength(1, r, at),
      group({
        ...frequencies(all),
        data: matrix(
          'f32',
          1,
          bins,
          all('Energy spectrum data stored as an array of nBins length.', {
            unit: 'm^2/Hz',
            storage: (r: View, at) => ({ ...perBin, attributes: frequencyAxis(r, at) }),
          }),
          { ...samples, scale: 0.0001 },
        ),
      }),
    ),
    fourierCoefficients: block(
      (r: Included & View, at) => r.included.fourierSpectra && spectrumLength(4, r, at),
      group({
        ...frequencies(all),
        coefficients: matrix(
          'f32',
          4,
          bins,
          all(['Fourier coefficients stored as 4 x nBins matrix:', '[ A1[nBins]', '  B1[nBins]', '  A2[nBins]', '  B2[nBIns] ].', 'Values range from [-1, 1].'], {
            storage: () => ({ ...perBin, attributes: { lastDimStartStepCount: [] } }),
          }),
          samples,
        ),
      }),
    ),
    waveDirection: block(
      (r: Included & View, at) => r.included.waveDirectionSpectra && spectrumLength(2, r, at),
      group({
        ...frequencies(basic),
        data: matrix(
          'f32',
          2,
          bins,
          basic(['Wave direction data as a 2 x nBins matrix.', 'Md[nBins] - Directional spectrum', 'Ds[nBins] - Directional spread spectrum.'], {
            storage: (r: View, at) => ({ ...perBin, attributes: { ...frequencyAxis(r, at), beamLabels: ['Direction', 'Spread'] } }),
          }),
          samples,
        ),
      }),
    ),
  },
  { className: 'WaveData', idLabels: { 48: 'Processed Waves' } },
) {
  get _waveBandsLength(): number {
    return this._waveBandsSwellLength + this._waveBandsSeaLength
  }

  get _energySpectrumBins(): number {
    return this.included.energySpectra ? bins(this, startOfBlock(this, 'energySpectrum')) : 0
  }

  get _fourierCoefficientsBins(): number {
    return this.included.fourierSpectra ? bins(this, startOfBlock(this, 'fourierCoefficients')) : 0
  }

  get _waveDirectionBins(): number {
    return this.included.waveDirectionSpectra ? bins(this, startOfBlock(this, 'waveDirection')) : 0
  }
}
