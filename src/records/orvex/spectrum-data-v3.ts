/*
 * Decodes the spectrum block of data format 3 records. The field table and the identity are
 * declared once and combined with two base classes. The packed word at 30 gives the counts that
 * set both the length of the block and the shape of its matrix, so a change to either count moves
 * both.
 */
import { basic, bits, block, f32, group, matrix, record, word, type View } from '@/records/kit'
import { DF3Data, DF3DataExtendedStatusLast } from './df3-data'

interface Spectrum extends View {
  readonly beamsAndBins: { readonly numberOfBeams: number; readonly numberOfBins: number }
  readonly configuration: { readonly hasSpectrumData: boolean }
}

/**
 * Counts in the block length and again as the offset of the matrix: 2 beams of 3 bins take 64 + 2
 * * 2 * 3 = 76 bytes, and the amplitudes begin at byte 64 of them.
 */
const headerLength = 64
const beams = (r: Spectrum) => r.beamsAndBins.numberOfBeams
const bins = (r: Spectrum) => r.beamsAndBins.numberOfBins

export const spectrumFields = {
  beamsAndBins: word(30, 2, {
    numberOfBeams: bits(13, 3, basic('Number of active beams.', { name: 'nBeams' })),
    numberOfBins: bits(0, 13, basic('Number of bins.', { name: 'nBins' })),
  }),
  spectrumData: block(
    (r: Spectrum) => r.configuration.hasSpectrumData && headerLength + 2 * beams(r) * bins(r),
    group({
      startFrequency: f32(0, basic('Start frequency value', { unit: 'Hz' })),
      stepFrequency: f32(4, basic('Step frequency value', { unit: 'Hz' })),
      frequencyData: matrix(
        'i16',
        beams,
        bins,
        basic(['Frequency spectrum amplitude data. There is room for 16 floating points for a spectrum header before the frequency data.', 'Each stored increment represents 0.01 dB.'], {
          unit: 'dB',
          // Reads the same two floats as `startFrequency` and `stepFrequency`, so `at` has to be
          // the beginning of the block and not that of the amplitudes.
          storage: (r: Spectrum, at: number) => ({
            dimensions: ['beam', 'time', 'bin'],
            attributes: {
              lastDimStartStepCount: [r._dataView.getFloat32(at, true), r._dataView.getFloat32(at + 4, true), bins(r)],
            },
          }),
        }),
        { offset: headerLength, scale: 0.01, noValue: -32768 },
      ),
    }),
  ),
}

/**
 * Both classes below use it, so the `className` of a record doesn't tell which of them read it.
 */
export const spectrumIdentity = { className: 'SpectrumDataV3', idLabels: { 32: 'Spectrum' } }

/** The amplitude of the received signal by frequency, for each beam. */
export class SpectrumDataV3 extends record(DF3Data, spectrumFields, spectrumIdentity) {}

/** For the live records of the Ondrel2 and Welm2 families. */
export class SpectrumDataV3ExtendedStatusLast extends record(DF3DataExtendedStatusLast, spectrumFields, spectrumIdentity) {}
