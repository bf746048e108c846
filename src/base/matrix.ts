/**
 * Does the matrix arithmetic on a table of rows that each matrix owns. Products, transposes,
 * minors, inverses and enlarged copies are new matrices, while resetting, setting the identity and
 * assigning values change the matrix in place. The inverse is built from determinants of minors,
 * and larger determinants are in turn expanded into those of smaller minors, down to the sizes
 * written out directly.
 */
type MatrixTable = readonly (readonly number[])[]

/** A small dense matrix of doubles; rows and columns count from 0. */
export class Matrix {
  readonly rows: number
  readonly columns: number
  readonly #table: number[][]

  /** Zero where the table, which has at least one row, doesn't reach. */
  constructor(rows: number, columns: number, values?: MatrixTable) {
    this.rows = rows
    this.columns = columns
    // Each row needs an array of its own; a shared one would change in all rows at once.
    this.#table = Array.from({ length: rows }, () => new Array<number>(columns).fill(0))
    if (values) this.values = values
  }

  static identity(n: number): Matrix {
    if (n < 1) throw new Error('Matrix dimension must be positive.')
    return new Matrix(n, n).setAsIdentity()
  }

  /**
   * Hands out the inner table, not a copy: later changes to the matrix show in it, and it is
   * read-only just for the type checker.
   */
  get values(): MatrixTable {
    return this.#table
  }

  /** Copies the part of the table that lies inside this matrix. */
  set values(table: MatrixTable) {
    const rows = Math.min(this.rows, table.length)
    // The first row sets the width for all, so the rows must be equally long. Cells that the table
    // doesn't reach keep their value.
    const columns = Math.min(this.columns, table[0].length)
    for (let row = 0; row < rows; row++) {
      for (let column = 0; column < columns; column++) this.#table[row][column] = table[row][column]
    }
  }

  at(row: number, column: number): number {
    return this.#table[row][column]
  }

  reset(): void {
    for (const row of this.#table) row.fill(0)
  }

  addAColumn(): Matrix {
    return new Matrix(this.rows, this.columns + 1, this.#table)
  }

  addARow(): Matrix {
    return new Matrix(this.rows + 1, this.columns, this.#table)
  }

  /**
   * Compares exactly, without tolerance for rounding; a matrix that contains NaN doesn't even
   * equal itself.
   */
  equals(other: Matrix): boolean {
    return (
      this.rows === other.rows &&
      this.columns === other.columns &&
      this.#table.every((row, i) => row.every((value, j) => value === other.at(i, j)))
    )
  }

  setAsIdentity(): this {
    this.#requireSquare()
    this.#table.forEach((row, i) => row.fill(0).fill(1, i, i + 1))
    return this
  }

  multiply(other: Matrix): Matrix {
    if (this.columns !== other.rows) {
      throw new Error("The operand matrix must have the same number of rows as 'this' matrix columns!")
    }
    const product = new Matrix(this.rows, other.columns)
    for (let row = 0; row < this.rows; row++) {
      for (let column = 0; column < other.columns; column++) {
        let sum = 0
        for (let i = 0; i < this.columns; i++) sum += this.#table[row][i] * other.#table[i][column]
        product.#table[row][column] = sum
      }
    }
    return product
  }

  determinant(): number {
    this.#requireSquare()
    // The empty determinant is 1, which lets the inverse work for a single cell: its minor has no
    // rows, so 4 becomes 1 / 4.
    if (this.rows === 0) return 1
    const [first, second] = this.#table
    if (this.rows === 1) return first[0]
    if (this.rows === 2) return first[0] * second[1] - second[0] * first[1]
    if (this.rows === 3) {
      // Written out, because conversions invert a matrix of four rows for every record.
      const third = this.#table[2]
      return (
        first[0] * (second[1] * third[2] - third[1] * second[2]) -
        first[1] * (second[0] * third[2] - third[0] * second[2]) +
        first[2] * (second[0] * third[1] - third[0] * second[1])
      )
    }
    // Expansion along the first row: four rows need four determinants of three rows, and the work
    // grows factorially with the size.
    return first.reduce((sum, value, j) => sum + signOf(j) * value * this.getCofactor(0, j).determinant(), 0)
  }

  /** The minor: what is left without that row and that column. */
  getCofactor(row: number, column: number): Matrix {
    const minor = new Matrix(this.rows - 1, this.columns - 1)
    for (let i = 0; i < minor.rows; i++) {
      // Indices from the removed row on are shifted by one, which skips it; the columns are
      // treated the same way.
      const from = this.#table[i < row ? i : i + 1]
      for (let j = 0; j < minor.columns; j++) minor.#table[i][j] = from[j < column ? j : j + 1]
    }
    return minor
  }

  transpose(): Matrix {
    const transposed = new Matrix(this.columns, this.rows)
    this.#table.forEach((row, i) => row.forEach((value, j) => (transposed.#table[j][i] = value)))
    return transposed
  }

  inverse(): Matrix {
    // Also refuses a matrix that isn't square, before any minor is taken.
    const determinant = this.determinant()
    // Only an exact 0 is refused; a determinant that rounding leaves close to 0 passes and gives
    // very large values.
    if (determinant === 0) throw new Error("Determinant is 0, can't compute inverse.")
    const inverse = new Matrix(this.rows, this.columns)
    for (let i = 0; i < this.rows; i++) {
      for (let j = 0; j < this.columns; j++) {
        // The swapped indices transpose the cofactors. For the rows 1, 2 and 3, 4 the determinant
        // is -2; at row 0, column 1 the minor is 3, and -3 / -2 = 1.5 goes to row 1, column 0.
        inverse.#table[j][i] = (signOf(i + j) * this.getCofactor(i, j).determinant()) / determinant
      }
    }
    return inverse
  }

  #requireSquare(): void {
    if (this.rows !== this.columns) throw new Error("The matrix isn't squared!")
  }
}

function signOf(position: number): number {
  return position % 2 === 0 ? 1 : -1
}
