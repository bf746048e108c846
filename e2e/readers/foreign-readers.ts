import { execFile, spawnSync } from 'node:child_process'
import { fileURLToPath } from 'node:url'
import { promisify } from 'node:util'
import type { TestContext } from 'vitest'

/** The header and the lines, field by field. */
export type Table = string[][]
export type ZipContent = Record<string, Table>
/** `records` has the values of each record; null is NaN. */
export interface MatArray {
  type: string
  records: (number | null)[][]
  imaginary?: (number | null)[][]
}
export type MatContent = Record<string, Record<string, MatArray | string>>

const script = fileURLToPath(new URL('./read-outputs.py', import.meta.url))
// Debian's scipy serves only Debian's own Python.
const python = ['/usr/bin/python3', 'python3'].find(name => spawnSync(name, ['-c', 'import scipy.io']).status === 0)

/** Skips the test where Python's readers are missing; under CI it fails instead. */
export function requireForeignReaders({ skip }: Pick<TestContext, 'skip'>): void {
  if (python) return
  if (process.env.CI) throw new Error('Python with scipy is missing: install python3-scipy')
  skip('Skipped: Python with scipy is missing')
}

/** What Python's csv, zipfile and scipy find in the files, each read by its extension. */
export async function readWithPython<Contents extends unknown[]>(...paths: string[]): Promise<Contents> {
  const { stdout } = await promisify(execFile)(python ?? 'python3', ['-W', 'error', script, ...paths], {
    maxBuffer: 2 ** 28,
  })
  return JSON.parse(stdout) as Contents
}
