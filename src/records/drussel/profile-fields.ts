import { all, basic, block, f32, matrix, u16, type StorageForm } from '@/records/kit'

interface Profile {
  readonly numberOfCells: number
  readonly cellSize: number
  readonly blankingDistance: number
  readonly coordinateSystemLabels?: string[]
}

/** Every block of a profile holds all cells of X, then those of Y, then those of Z. */
export const components = 3

export const cells = (r: Profile) => r.numberOfCells

/** Length of a block with one byte for each cell and component. */
export const byteBlock = (r: Profile) => components * cells(r)

export const cellCountLine = 'NC = Number of cells.'

export const cellFields = (numberOfCells: string) => ({
  cellSize: f32(36, all('Cell size as configured through SETCURPROF,CS.', { unit: 'm' })),
  blankingDistance: f32(40, all('Blanking distance as configured through SETCURPROF,BD', { unit: 'm' })),
  numberOfCells: u16(44, all([numberOfCells, 'See the documentation for SETCURPROF for an explanation on how this parameter relates to the current profile configuration.'])),
})

export const beamByCell = (r: Profile) => cellStorage(r, ['Beam1', 'Beam2', 'Beam3'])
const axisByCell = (r: Profile) => cellStorage(r, r.coordinateSystemLabels)

const cellStorage = (r: Profile, beamLabels: string[] | undefined): StorageForm => ({
  attributes: { beamLabels, lastDimStartStepCount: [r.blankingDistance, r.cellSize, r.numberOfCells] },
})

/** `command` sets the coordinate system of the velocities. */
export const velocityBlock = (command: string, precision?: number) =>
  block(
    (r: Profile) => 2 * byteBlock(r),
    matrix(
      'i16',
      components,
      cells,
      basic(
        [
          `Array of int16_t. Three elements, X, Y, and Z, per cell. All X-values first, followed by all Y-values, and lastly all Z-values. Coordinate system for the cells is set with ${command},COORD.`,
          cellCountLine,
        ],
        { name: 'vel', unit: 'm/s', precision, storage: axisByCell },
      ),
      { scale: 0.001, noValue: -32768 },
    ),
  )
