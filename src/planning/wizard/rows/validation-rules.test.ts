/*
 * Tries the rules of a row in order and takes the first verdict other than true, so that the order
 * of the list decides the message, and checks the step that is derived from the limits.
 */
import { expect, test } from 'vitest'
import { buildValidationRules, findStep } from './validation-rules'

const soundVelocity = { value: 1500, min: 1300, max: 1700, stray: 0 }

test.each([
  [soundVelocity, [0, 1300, '1700'], 1200, 'Use 0 or between 1300 and 1700'],
  [{ value: 0, min: -20, max: 0.5 }, [-20, '0.5'], '0.6', 'Keep between -20 and 0.5'],
  [{ value: 1, min: 0 }, [0], -1, 'Keep over 0'],
  [{ value: 1, min: 0 }, [], undefined, 'Field is required'],
  [{ value: 1, max: 5 }, [5], 6, 'Keep under 5'],
  [{ value: 1, stray: 3 }, ['3'], 4, 'Must be 3'],
  [{ value: 1 }, [0], '', 'Field is required'],
  [{ value: 'a', length: 11 }, ['b'], '', 'Field is required'],
  [{ value: 'a', length: 0 }, [], '', undefined],
])('%o takes %o, and says of %o: %s', (row, accepted, entry, complaint) => {
  const complain = (tried?: number | string) =>
    buildValidationRules(row)
      .map(rule => rule(tried))
      .find(verdict => verdict !== true)
  expect(accepted.map(complain).filter(Boolean)).toEqual([])
  expect(complain(entry)).toBe(complaint)
})

test('a derived step is fine enough for the lower limit, and never coarser than 1', () => {
  // The limit 0.35 has two decimals and gives 1e-2, -20 has none and gives 1; without an upper
  // limit it is 1 as well, and a row's own step wins.
  const rows = [{ min: 0.35, max: 5 }, { min: -20, max: 0 }, { min: 0.5 }, { min: 1, max: 2, step: 0.05 }]
  expect(rows.map(findStep)).toEqual([0.01, 1, 1, 0.05])
})
