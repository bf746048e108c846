/*
 * Checks the matrix operations, the attitude matrices, the conversion of a record's velocities
 * between coordinate systems, and quaternions. Small matrices for two, three and four beams serve
 * as the transfer matrices. Expected values are either worked out by hand for simple angles or
 * come from a round trip, in which the output of one conversion is fed back as input and must lead
 * to the same velocities. Comparisons allow for rounding wherever sines, inverses or single
 * precision are involved.
 */
import { describe, expect, it } from 'vitest'
import { Matrix } from '@/base/matrix'
import { Quaternion } from '@/base/quaternion'
import {
  CoordinateSystem,
  headingMatrix,
  tiltMatrix,
  transformMatrixFor,
  VelocityTransformer,
  xyzToEnuMatrix,
} from '@/base/velocity-transforms'

const { BEAM, XYZ, ENU, SDU } = CoordinateSystem

/**
 * Rows are X, Y and Z, columns are beams. Equal velocities on all three beams cancel in X and Y
 * and leave only Z.
 */
const threeBeams = new Matrix(3, 3, [
  [1.5774, -0.7887, -0.7887],
  [0, -1.3662, 1.3662],
  [0.3677, 0.3677, 0.3677],
])
/**
 * Beams 1 and 3 give X and Z1, beams 2 and 4 give Y and Z2, so there are two independent vertical
 * components.
 */
const fourBeams = new Matrix(4, 4, [
  [1.1831, 0, -1.1831, 0],
  [0, 1.1831, 0, -1.1831],
  [0.5518, 0, 0.5518, 0],
  [0, 0.5518, 0, 0.5518],
])
const twoBeams = new Matrix(2, 2, [
  [1.1, -0.4],
  [0.3, 0.9],
])

/**
 * The message names row and column of a mismatch, such as "1,2". Ten decimals leave room for
 * rounding in sines and inverses.
 */
const expectMatrix = (matrix: Matrix | undefined, rows: number[][]) =>
  matrix?.values.forEach((row, i) => row.forEach((value, j) => expect(value, `${i},${j}`).toBeCloseTo(rows[i][j], 10)))

describe('matrix', () => {
  it('inverts and tells what it cannot do', () => {
    expectMatrix(fourBeams.multiply(fourBeams.inverse()), Matrix.identity(4).values as number[][])
    expectMatrix(twoBeams.multiply(twoBeams.inverse()), Matrix.identity(2).values as number[][])
    // A matrix made without a table holds zeros, hence the determinant of 0.
    expect(() => new Matrix(2, 2).inverse()).toThrow("Determinant is 0, can't compute inverse.")
    expect(() => new Matrix(2, 3).determinant()).toThrow("The matrix isn't squared!")
    expect(() => new Matrix(2, 3).multiply(new Matrix(2, 3))).toThrow('same number of rows')
    expect(() => Matrix.identity(0)).toThrow('Matrix dimension must be positive.')
  })

  it('keeps only what both table and size have', () => {
    // The table has three rows of two, the matrix two rows of three: the third row is dropped and
    // the absent third column becomes 0.
    expect(new Matrix(2, 3, [[1, 2], [3, 4], [5, 6]]).values).toEqual([[1, 2, 0], [3, 4, 0]]) // prettier-ignore
    expect(new Matrix(1, 1, [[7]]).addARow().addAColumn().values).toEqual([[7, 0], [0, 0]]) // prettier-ignore
  })
})

describe('matrices of the attitude', () => {
  it('are exact to the north and turn the right way', () => {
    // Compared exactly, because heading 0 bypasses the cosine, which would give about 6e-17
    // instead of 0. The first column puts X on the north row.
    expect(headingMatrix(0).values).toEqual([[0, -1, 0], [1, 0, 0], [0, 0, 1]]) // prettier-ignore
    // Heading 90 points X to the east; pitched up by 90 degrees X points up.
    expectMatrix(headingMatrix(90), [[1, 0, 0], [0, 1, 0], [0, 0, 1]]) // prettier-ignore
    expectMatrix(tiltMatrix(90, 0), [[0, 0, -1], [0, 1, 0], [1, 0, 0]]) // prettier-ignore
  })

  it('split the vertical for four beams before the signs change', () => {
    // Heading 90 without tilt is the identity, so what remains is the effect of looking down:
    // every column but X changes sign.
    const level = xyzToEnuMatrix(headingMatrix(90), tiltMatrix(0, 0), true, true)
    expectMatrix(level, [[1, 0, 0, 0], [0, -1, 0, 0], [0, 0, -1, 0], [0, 0, 0, -1]]) // prettier-ignore
    const [x, z] = [Math.cos(Math.PI / 6), Math.sin(Math.PI / 6)]
    // A pitch of 30 degrees gives Z a share of -0.5 in East. Z1 and Z2 each carry -0.25 of it, so
    // that equal vertical components add up to what a single Z would give, while each Up row uses
    // just its own Z.
    const pitched = xyzToEnuMatrix(headingMatrix(90), tiltMatrix(30, 0), true, false)
    expectMatrix(pitched, [[x, 0, -z / 2, -z / 2], [0, 1, 0, 0], [z, 0, x, 0], [z, 0, 0, x]]) // prettier-ignore
  })

  it('refuses absent angles, one system twice and nothing else', () => {
    const matrixFor = (from: CoordinateSystem, to: CoordinateSystem, heading?: number) =>
      transformMatrixFor(from, to, threeBeams, false, false, 0, 0, heading)
    // Anchored, since the shorter message for the way out of ENU is the beginning of this one and
    // would match both.
    expect(() => matrixFor(BEAM, ENU)).toThrow(/^Missing pitch, roll or heading. Cannot transform to ENU$/)
    expect(() => matrixFor(ENU, XYZ)).toThrow(/^Missing pitch, roll or heading. Cannot transform$/)
    expect(() => matrixFor(ENU, ENU, 0)).toThrow('Matrix not defined, do not transform to same Coordinatesystem')
    // SDU is sorted out before the angles are checked, so the absent heading does not throw.
    expect(matrixFor(BEAM, SDU)).toBeUndefined()
    // The very same object comes back, not a copy; changing it would change the transfer matrix.
    expect(matrixFor(BEAM, XYZ)).toBe(threeBeams)
    // At heading 90 without tilt XYZ and ENU coincide, so the product is the beam matrix itself.
    expectMatrix(matrixFor(BEAM, ENU, 90), threeBeams.values as number[][])
  })
})

describe('velocities of a record', () => {
  const transform = (matrix: Matrix, system: CoordinateSystem, velocities: number[], isFour = false) => {
    // Four-beam records deliberately start with 3 beams: `xyzz2Enuu` has to raise the number to 4,
    // or the check against the matrix's four columns would throw. Each call needs a new
    // transformer because the lists per component grow.
    const transformer = new VelocityTransformer(matrix, isFour ? 3 : matrix.rows)
    Object.assign(transformer, { nCells: 2, pitch: 4, roll: -7, heading: 211, orientationDown: true })
    transformer.xyzz2Enuu = isFour
    transformer.coordinateSystemUsed = system
    transformer.addVelocityOnAllCoordinates(velocities)
    return transformer
  }

  it.each([
    ['two', twoBeams, false],
    ['three', threeBeams, false],
    ['four', fourBeams, true],
  ])('are the same from whichever system they come (%s beams)', (_, matrix, isFour) => {
    // Two cells per beam, with uneven but repeatable values, so that swapped cells or beams show
    // up.
    const beams = Array.from({ length: matrix.rows * 2 }, (_, i) => Math.sin(i * 2.3))
    const expected = transform(matrix, BEAM, beams, isFour)
    // Flat lists go beam by beam: with two cells, indices 0 and 1 belong to beam 1, and 2 and 3 to
    // beam 2.
    expect(expected.velocity2).toEqual(beams.slice(2, 4))
    expect(expected.velocityUp2).toHaveLength(isFour ? 2 : 0)
    // The results from beam data become the input here, which exercises the inverse matrices.
    for (const [system, velocities] of [
      [XYZ, expected.velocityXyz_z],
      [ENU, expected.velocityEnu_u],
    ] as const) {
      // prettier-ignore
      const actual = transform(matrix, system, velocities, isFour)
      for (const list of ['velocity123_4Beam', 'velocityXyz_z', 'velocityEnu_u'] as const) {
        // The length comes first, as the loop over an empty list would check nothing.
        expect(actual[list]).toHaveLength(beams.length)
        actual[list].forEach((value, i) => expect(value).toBeCloseTo(expected[list][i], 10))
      }
    }
  })

  it('stay empty without a system and fail without a matrix', () => {
    // SDU has no matrices, so the flat lists and the lists per component stay empty without an
    // error.
    expect(transform(threeBeams, SDU, [1, 2, 3, 4, 5, 6]).velocityEast).toEqual([])
    expect(() => new VelocityTransformer(undefined).addVelocityOnAllCoordinates([])).toThrow('No transform matrix')
  })
})

describe('quaternion', () => {
  const halfTurnAroundZ = Quaternion.fromAxisAngle(new Matrix(3, 1, [[0], [0], [1]]), Math.PI)

  it('multiplies, inverts and normalises, the zero quaternion too', () => {
    const i = new Quaternion([1, 0, 0, 0])
    const j = new Quaternion([0, 1, 0, 0])
    expect(Quaternion.product(i, j).xyzw).toEqual([0, 0, 1, 0])
    expect(Quaternion.product(j, i).xyzw).toEqual([0, 0, -1, 0])
    const q = new Quaternion([1, -2, 3, 4])
    // Must precede the next check, because `normalize` changes `q` in place.
    expect(Quaternion.product(q, q.copy().inverse()).equals(Quaternion.identity)).toBe(true)
    expect(q.normalize().length()).toBeCloseTo(1, 6)
    // Both results are zeros rather than NaN from dividing by a length of 0.
    expect(new Quaternion().normalize().xyzw.concat(new Quaternion().inverse().xyzw)).toEqual(Array(8).fill(0))
  })

  it('mixes half way', () => {
    const quarter = Quaternion.fromAxisAngle(new Matrix(3, 1, [[0], [0], [1]]), Math.PI / 2)
    expect(Quaternion.mix(Quaternion.identity, halfTurnAroundZ, 0.5).equals(quarter)).toBe(true)
    expect(Quaternion.shortMix(Quaternion.identity, halfTurnAroundZ, 0.5).equals(quarter)).toBe(true)
    // Equal ends have a cosine of about 1, which takes the linear branch instead of dividing by a
    // sine near 0.
    expect(Quaternion.shortMix(quarter, quarter, 0.5).equals(quarter)).toBe(true)
  })
})
