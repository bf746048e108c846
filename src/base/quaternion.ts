/*
 * Holds a quaternion in four single-precision numbers and offers algebra, interpolation and
 * conversion to angles on it. The static sum and product copy their first operand and let the
 * methods that change a quaternion in place do the work, so neither operand is altered. Both
 * interpolations take the dot product as the cosine of the angle between their ends and pass two
 * weights to one shared helper. Calculations run in double precision and are rounded when stored,
 * so compare results with a tolerance. Nothing enforces unit length, which the interpolations and
 * the angles presuppose.
 */
import type { Matrix } from '@/base/matrix'

type Components = [x: number, y: number, z: number, w: number]

/** A rotation as x, y, z, w in single precision. */
export class Quaternion {
  /** Shared: copy it before you change it. */
  static readonly identity = new Quaternion([0, 0, 0, 1])

  /**
   * A value is rounded to single precision as it is stored: 0.1 reads back as about 0.100000001.
   */
  readonly #values = new Float32Array(4)

  /**
   * Without values this is the zero quaternion, not the identity.
   */
  constructor(values?: readonly number[]) {
    if (values) this.xyzw = values
  }

  static dot(a: Quaternion, b: Quaternion): number {
    return a.x * b.x + a.y * b.y + a.z * b.z + a.w * b.w
  }

  static sum(a: Quaternion, b: Quaternion): Quaternion {
    return a.copy().add(b)
  }

  /**
   * The order matters: with i = [1, 0, 0, 0] and j = [0, 1, 0, 0], i times j gives z = 1, but j
   * times i gives z = -1.
   */
  static product(a: Quaternion, b: Quaternion): Quaternion {
    return a.copy().multiply(b)
  }

  /** The components of a product in an arrangement of their own; not a cross product of vectors. */
  static cross(a: Quaternion, b: Quaternion): Quaternion {
    // The order is z, w, x, y of the Hamilton product. For i and j, whose product is [0, 0, 1, 0],
    // this gives [1, 0, 0, 0].
    return new Quaternion([
      a.w * b.z + a.z * b.w + a.x * b.y - a.y * b.x,
      a.w * b.w - a.x * b.x - a.y * b.y - a.z * b.z,
      a.w * b.x + a.x * b.w + a.y * b.z - a.z * b.y,
      a.w * b.y + a.y * b.w + a.z * b.x - a.x * b.z,
    ])
  }

  /** Interpolates along the shorter arc. */
  static shortMix(a: Quaternion, b: Quaternion, t: number): Quaternion {
    if (t <= 0) return a.copy()
    if (t >= 1) return b.copy()
    let cosine = Quaternion.dot(a, b)
    const end = b.copy()
    if (cosine < 0) {
      end.inverse()
      cosine = -cosine
    }
    // Near 1 the sine approaches 0, and rounding can even lift the cosine above 1, which would
    // make the root NaN. Linear weights avoid that division.
    if (cosine > 0.9999) return weighted(a, 1 - t, end, t)
    const sine = Math.sqrt(1 - cosine * cosine)
    const angle = Math.atan2(sine, cosine)
    return weighted(a, Math.sin((1 - t) * angle) / sine, end, Math.sin(t * angle) / sine)
  }

  /** Spherical interpolation. */
  static mix(a: Quaternion, b: Quaternion, t: number): Quaternion {
    const cosine = Quaternion.dot(a, b)
    // Rounding can push the cosine of two equal rotations past 1, where acos gives NaN. Unlike in
    // `shortMix`, `t` is not clamped here.
    if (Math.abs(cosine) >= 1) return a.copy()
    const angle = Math.acos(cosine)
    const sine = Math.sqrt(1 - cosine * cosine)
    if (Math.abs(sine) < 0.001) return weighted(a, 0.5, b, 0.5)
    // Halfway between [0, 0, 0, 1] and [0, 0, 1, 0] the angle is π/2 and both weights are 0.7071,
    // which gives [0, 0, 0.7071, 0.7071], a quarter turn around Z.
    return weighted(a, Math.sin((1 - t) * angle) / sine, b, Math.sin(t * angle) / sine)
  }

  /** The axis is a column of three rows, the angle in radians. */
  static fromAxisAngle(axis: Matrix, angle: number): Quaternion {
    if (axis.rows !== 3) throw new Error('The axis vector must be in 3D!')
    // The axis is not normalised, so the result has unit length only if the axis has.
    const sine = Math.sin(angle / 2)
    return new Quaternion([axis.at(0, 0) * sine, axis.at(1, 0) * sine, axis.at(2, 0) * sine, Math.cos(angle / 2)])
  }

  get x(): number {
    return this.#values[0]
  }
  set x(value: number) {
    this.#values[0] = value
  }
  get y(): number {
    return this.#values[1]
  }
  set y(value: number) {
    this.#values[1] = value
  }
  get z(): number {
    return this.#values[2]
  }
  set z(value: number) {
    this.#values[2] = value
  }
  get w(): number {
    return this.#values[3]
  }
  set w(value: number) {
    this.#values[3] = value
  }
  get xy(): readonly number[] {
    return Array.from(this.#values.subarray(0, 2))
  }
  set xy(values: readonly number[]) {
    this.#values.set(values.slice(0, 2))
  }
  get xyz(): readonly number[] {
    return Array.from(this.#values.subarray(0, 3))
  }
  set xyz(values: readonly number[]) {
    this.#values.set(values.slice(0, 3))
  }
  /**
   * Hands out a copy, so changing the list does not change the quaternion.
   */
  get xyzw(): readonly number[] {
    return Array.from(this.#values)
  }
  set xyzw(values: readonly number[]) {
    // The cut matters because a typed array throws when it is given more than it can hold. With
    // fewer than four values the remaining components keep what they had.
    this.#values.set(values.slice(0, 4))
  }

  at(index: number): number {
    return this.#values[index]
  }

  reset(): void {
    this.#values.fill(0)
  }

  /**
   * A given target is overwritten and returned, which saves an allocation.
   */
  copy(target = new Quaternion()): Quaternion {
    target.#values.set(this.#values)
    return target
  }

  /** Radians, as are pitch and yaw. */
  get roll(): number {
    const [x, y, z, w] = this.#values as unknown as Components
    // A quarter turn around Z, [0, 0, 0.7071, 0.7071], gives atan2(1, 0), which is π/2.
    return Math.atan2(2 * (x * y + w * z), w * w + x * x - y * y - z * z)
  }

  get pitch(): number {
    const [x, y, z, w] = this.#values as unknown as Components
    return Math.atan2(2 * (y * z + w * x), w * w - x * x - y * y + z * z)
  }

  get yaw(): number {
    const [x, y, z, w] = this.#values as unknown as Components
    // Needs unit length: atan2 cancels a common factor, asin does not, and gives NaN for an
    // argument beyond 1 or -1.
    return Math.asin(2 * (x * z - w * y))
  }

  /**
   * Compares component by component, so q and -q differ although they describe the same rotation.
   */
  equals(other: Quaternion, tolerance = 0.00001): boolean {
    return this.#values.every((value, i) => Math.abs(value - other.at(i)) <= tolerance)
  }

  setIdentity(): this {
    this.#values.set([0, 0, 0, 1])
    return this
  }

  /** The w of a unit quaternion, negative, from its other components. */
  calculateW(): this {
    // For x = 0.6 and y = z = 0 this gives -0.8. The absolute value keeps the root real when
    // rounding lifts the sum of squares above 1.
    this.w = -Math.sqrt(Math.abs(1 - this.x * this.x - this.y * this.y - this.z * this.z))
    return this
  }

  inverse(): this {
    const square = Quaternion.dot(this, this)
    // The zero quaternion has no inverse; it stays zero, where a division would give NaN.
    if (square === 0) this.reset()
    else this.#values.set([-this.x / square, -this.y / square, -this.z / square, this.w / square])
    return this
  }

  conjugate(): this {
    // Three values are set, so w at index 3 stays as it is.
    this.#values.set([-this.x, -this.y, -this.z])
    return this
  }

  length(): number {
    return Math.sqrt(Quaternion.dot(this, this))
  }

  /**
   * With another target this quaternion stays unchanged. Zero length yields zeros instead of NaN.
   */
  normalize(target: Quaternion = this): Quaternion {
    const length = this.length()
    target.xyzw = length === 0 ? [0, 0, 0, 0] : this.xyzw.map(value => value / length)
    return target
  }

  add(other: Quaternion): this {
    this.xyzw = this.xyzw.map((value, i) => value + other.at(i))
    return this
  }

  /** This becomes the Hamilton product of itself and the other. */
  multiply(other: Quaternion): this {
    // All eight components are read before the first is written, so a quaternion can be multiplied
    // by itself.
    const [x, y, z, w] = this.#values as unknown as Components
    const { x: ox, y: oy, z: oz, w: ow } = other
    this.#values.set([
      x * ow + w * ox + y * oz - z * oy,
      y * ow + w * oy + z * ox - x * oz,
      z * ow + w * oz + x * oy - y * ox,
      w * ow - x * ox - y * oy - z * oz,
    ])
    return this
  }
}

/**
 * The result is not normalised; its length depends on the weights.
 */
function weighted(a: Quaternion, aWeight: number, b: Quaternion, bWeight: number): Quaternion {
  return new Quaternion(a.xyzw.map((value, i) => aWeight * value + bWeight * b.at(i)))
}
