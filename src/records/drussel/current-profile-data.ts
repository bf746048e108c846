/*
 * Decodes a measured profile, id 192, into three blocks of three components by cells. They follow
 * one another in the data: two bytes per velocity, then one per amplitude and one per correlation.
 * With 2 cells and the blocks starting at byte 48, they begin at 48, 60 and 66 and end at 72. Each
 * is read on its own, so data that ends early fails only the blocks it cuts.
 */
import { all, basic, block, cached, code, i16, matrix, record, word } from '@/records/kit'
import { coordinateSystemLabelsFor } from '@/records/shared/axis-labels'
import { DrusselCommonData, serialNumber, waterFields } from './common-data'
import { beamByCell, byteBlock, cellCountLine, cellFields, cells, components, velocityBlock } from './profile-fields'

/** A velocity profile as it was measured, with the strength of its echoes. */
export class CurrentProfileData extends record(
  DrusselCommonData,
  {
    serialNumber,
    configuration: cached(
      word(20, 1, {
        coordinateSystem: code(0, 2, ['Vehicle', 'Beam'], basic(['Bit 1-0 (2bits): Coordinate system', 'b00: VEHICLE', 'b01: BEAM'], { name: 'coordinateSystem' })),
      }),
    ),
    ...waterFields(all, all),
    ...cellFields('Number of cells in current profile data. This value determines the dimensions of the velocity, amplitude and correlation data described below.'),
    // The stored number as it is, unlike the velocities of the cells.
    ambiguityVelocity: i16(46, all('Ambiguity velocity, corrected for sound velocity', { unit: 'm/s' })),
    velocityData: velocityBlock('SETCURPROF', 3),
    amplitudeData: block(
      byteBlock,
      matrix(
        'u8',
        components,
        cells,
        all(['Array of uint8_t. One element per  cell per beam.', cellCountLine, 'Each increment of the stored value represents 0.5 dB.'], {
          name: 'amp',
          unit: 'dB',
          precision: 1,
          storage: beamByCell,
        }),
        { scale: 0.5 },
      ),
    ),
    correlationData: block(byteBlock, matrix('u8', components, cells, all(['Array of uint8_t. One element per cell per beam.', cellCountLine], { name: 'corr', unit: '%', storage: beamByCell }))),
  },
  { className: 'CurrentProfileData', idLabels: { 192: 'Current Profile' } },
) {
  /** The names of the rows of `velocityData`. */
  get coordinateSystemLabels(): string[] {
    // Two bits are read but only 0 and 1 have names here. A value of 2 or 3 is still possible in
    // the data, and 2 gives labels such as Unknown1 instead of an error.
    return coordinateSystemLabelsFor(this.id, this.configuration.coordinateSystem, components)
  }
}
