import { Matrix } from '@/base/matrix'

export enum CoordinateSystem {
  ENU = 0,
  XYZ = 1,
  BEAM = 2,
  SDU = 3,
}

export enum TransformOrientation {
  Up = 0,
  Down = 1,
  Ahrs = 2,
}

/** Angles are in degrees. */
export function headingMatrix(heading: number): Matrix {
  const [c, s] = headingTerms(heading)
  return new Matrix(3, 3, [
    [c, s, 0],
    [-s, c, 0],
    [0, 0, 1],
  ])
}

export function tiltMatrix(pitch: number, roll: number): Matrix {
  const [p, r] = [toRadians(pitch), toRadians(roll)]
  return new Matrix(3, 3, [
    [Math.cos(p), -Math.sin(p) * Math.sin(r), -Math.cos(r) * Math.sin(p)],
    [0, Math.cos(r), -Math.sin(r)],
    [Math.sin(p), Math.sin(r) * Math.cos(p), Math.cos(p) * Math.cos(r)],
  ])
}

/** With four beams the columns are X, Y, Z1, Z2 and the rows East, North, Up1, Up2. */
export function xyzToEnuMatrix(heading: Matrix, tilt: Matrix, fourBeams: boolean, lookingDown: boolean): Matrix {
  const matrix = heading.multiply(tilt)
  if (!fourBeams) return lookingDown ? turnedDown(matrix) : matrix
  const [east, north, up] = matrix.values
  const fourBeamMatrix = new Matrix(4, 4, [
    [east[0], east[1], east[2] / 2, east[2] / 2],
    [north[0], north[1], north[2] / 2, north[2] / 2],
    [up[0], up[1], up[2], 0],
    [up[0], up[1], 0, up[2]],
  ])
  return lookingDown ? turnedDown(fourBeamMatrix) : fourBeamMatrix
}

export function headingMatrix2D(heading: number): Matrix {
  return new Matrix(2, 2, headingMatrix(heading).values)
}

export function tiltMatrix2D(pitch: number, roll: number): Matrix {
  return new Matrix(2, 2, tiltMatrix(pitch, roll).values)
}

export function xyToEnMatrix2D(heading: Matrix, tilt: Matrix, lookingDown: boolean): Matrix {
  const matrix = heading.multiply(tilt)
  return lookingDown ? turnedDown(matrix) : matrix
}

/** The matrix that turns velocities of one system into the other; undefined for SDU, which has none. */
export function transformMatrixFor(
  from: CoordinateSystem,
  to: CoordinateSystem,
  beam2Xyz: Matrix,
  fourBeams: boolean,
  lookingDown: boolean,
  pitch?: number,
  roll?: number,
  heading?: number,
): Matrix | undefined {
  if (from === to) throw new Error('Matrix not defined, do not transform to same Coordinatesystem')
  if (from === CoordinateSystem.SDU || to === CoordinateSystem.SDU) return undefined
  if (from === CoordinateSystem.BEAM && to === CoordinateSystem.XYZ) return beam2Xyz
  if (from === CoordinateSystem.XYZ && to === CoordinateSystem.BEAM) return beam2Xyz.inverse()

  const isFromEnu = from === CoordinateSystem.ENU
  if (pitch == null || roll == null || heading == null) {
    throw new Error(`Missing pitch, roll or heading. Cannot transform${isFromEnu ? '' : ' to ENU'}`)
  }
  const xyzToEnu =
    beam2Xyz.rows === 2
      ? xyToEnMatrix2D(headingMatrix2D(heading), tiltMatrix2D(pitch, roll), lookingDown)
      : xyzToEnuMatrix(headingMatrix(heading), tiltMatrix(pitch, roll), fourBeams, lookingDown)
  const other = isFromEnu ? to : from
  const toEnu = other === CoordinateSystem.BEAM ? xyzToEnu.multiply(beam2Xyz) : xyzToEnu
  return isFromEnu ? toEnu.inverse() : toEnu
}

/**
 * Gives one record's velocities in all coordinate systems. Set the attitude, the cells and the system used, then call
 * `addVelocityOnAllCoordinates` once: the lists per component grow with every call.
 * Flat lists hold all cells of the first component, then all of the second and so on.
 */
export class VelocityTransformer {
  beam2Xyz: Matrix | undefined
  nBeams: number
  nCells = 0
  pitch: number | undefined = 0
  roll: number | undefined = 0
  heading: number | undefined = 0
  orientationDown = false
  /** XYZ velocities have two vertical components, which become two in earth coordinates. */
  xyzz2Enuu = false
  coordinateSystemUsed = CoordinateSystem.ENU

  velocity123_4Beam: number[] = []
  velocityXyz_z: number[] = []
  velocityEnu_u: number[] = []

  velocity1: number[] = []
  velocity2: number[] = []
  velocity3: number[] = []
  velocity4: number[] = []
  velocityX: number[] = []
  velocityY: number[] = []
  velocityZ1: number[] = []
  velocityZ2: number[] = []
  velocityEast: number[] = []
  velocityNorth: number[] = []
  velocityUp1: number[] = []
  velocityUp2: number[] = []

  constructor(beam2Xyz: Matrix | undefined, nBeams = 3) {
    this.beam2Xyz = beam2Xyz
    this.nBeams = nBeams
  }

  addVelocityOnAllCoordinates(velocities: ArrayLike<number>): void {
    if (this.xyzz2Enuu) this.nBeams = 4
    if (!this.beam2Xyz) throw new Error('No transform matrix available, no transforms performed ')
    // A part of a larger matrix would give numbers too, but no velocities.
    if (this.beam2Xyz.columns !== this.nBeams) {
      throw new Error(
        `A record has ${this.nBeams} beams, but the transfer matrix of the recording has ${this.beam2Xyz.columns}`,
      )
    }
    const used = this.coordinateSystemUsed
    if (used !== CoordinateSystem.SDU) {
      const lists = [
        [CoordinateSystem.BEAM, this.velocity123_4Beam],
        [CoordinateSystem.XYZ, this.velocityXyz_z],
        [CoordinateSystem.ENU, this.velocityEnu_u],
      ] as const
      for (const [system, list] of lists) {
        if (system === used) this.addVelocity(velocities, list)
        else this.addVelocityTransformed(this.#matrixTo(system, this.beam2Xyz), list, velocities)
      }
    }
    this.populateVelocityVectors()
  }

  /** Replaces the target's content. */
  addVelocity(values: ArrayLike<number>, target: number[]): void {
    target.length = 0
    for (let i = 0; i < values.length; i++) target.push(values[i])
  }

  /** Replaces the target's content, unless there is no matrix. */
  addVelocityTransformed(matrix: Matrix | undefined, target: number[], velocities: ArrayLike<number>): void {
    if (!matrix) return
    const { nBeams, nCells } = this
    target.length = 0
    for (let row = 0; row < matrix.rows; row++) {
      const factors = matrix.values[row]
      for (let cell = 0; cell < nCells; cell++) {
        let sum = 0
        for (let beam = 0; beam < nBeams; beam++) sum += factors[beam] * velocities[beam * nCells + cell]
        target.push(sum)
      }
    }
  }

  /** One list of all cells for each component. */
  extractBeamVelocities(flat: readonly number[]): number[][] {
    return Array.from({ length: this.nBeams }, (_, beam) => flat.slice(beam * this.nCells, (beam + 1) * this.nCells))
  }

  populateVelocityVectors(): void {
    const components = [
      [this.velocity123_4Beam, [this.velocity1, this.velocity2, this.velocity3, this.velocity4]],
      [this.velocityEnu_u, [this.velocityEast, this.velocityNorth, this.velocityUp1, this.velocityUp2]],
      [this.velocityXyz_z, [this.velocityX, this.velocityY, this.velocityZ1, this.velocityZ2]],
    ] as const
    for (const [flat, targets] of components) {
      const lists = this.extractBeamVelocities(flat)
      lists.slice(0, 4).forEach((list, i) => {
        for (const value of list) targets[i].push(value)
      })
    }
  }

  #matrixTo(system: CoordinateSystem, beam2Xyz: Matrix): Matrix | undefined {
    const { coordinateSystemUsed, xyzz2Enuu, orientationDown, pitch, roll, heading } = this
    return transformMatrixFor(coordinateSystemUsed, system, beam2Xyz, xyzz2Enuu, orientationDown, pitch, roll, heading)
  }
}

function toRadians(degrees: number): number {
  return (degrees * Math.PI) / 180
}

function headingTerms(heading: number): [cosine: number, sine: number] {
  // Exact for north, where the rounded cosine would leak a little of each component into the other.
  if (heading === 0) return [0, -1]
  const angle = toRadians(heading - 90)
  return [Math.cos(angle), Math.sin(angle)]
}

/** An instrument that looks down has its Y and Z axes reversed. */
function turnedDown(matrix: Matrix): Matrix {
  return new Matrix(
    matrix.rows,
    matrix.columns,
    matrix.values.map(row => row.map((value, column) => (column === 0 ? value : -value))),
  )
}
