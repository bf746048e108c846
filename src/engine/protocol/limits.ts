import type { LimitRange, ParameterLimit } from '@/commands/types'

/**
 * Whether a limit that an instrument reported admits a value. Texts have to consist of allowed characters, or to be one
 * of the allowed texts where the limit has no ranges. False stands for a limit that the instrument doesn't tell.
 */
export function checkLimit(limit: ParameterLimit | false, value: unknown): boolean {
  if (!limit) return false
  const { ranges = [], values = [] } = limit
  if (typeof value === 'string') {
    if (ranges.length === 0) return values.includes(value)
    return value !== '' && consistsOf(value, ranges, values.filter(isText))
  }
  // Instruments report the limits of flags as 0 and 1.
  const number = typeof value === 'boolean' ? Number(value) : value
  if (typeof number !== 'number' || Number.isNaN(number)) return false
  return ranges.some(range => isWithin(number, range)) || values.includes(number)
}

/** Refuses an argument outside the dictionary's limit, in the words that the callers show. */
export function assertWithinLimit(apiName: string, parameter: string, limit: ParameterLimit, value: unknown) {
  const subject = `${apiName} parameter ${parameter}`
  if (limit.isCharLimit) assertAllowedCharacters(subject, limit, value)
  else assertWithinRanges(subject, limit, value)

  const hasLength = typeof value === 'string' || value instanceof Uint8Array
  if (limit.length !== undefined && hasLength && value.length > limit.length) {
    throw new RangeError(`${subject} has an incorrect length, expected max ${limit.length} length`)
  }
}

function assertWithinRanges(subject: string, { ranges = [], values = [] }: ParameterLimit, value: unknown) {
  if (values.some(allowed => allowed === value)) return
  for (const { min, max } of ranges) {
    if (typeof min !== 'number' && typeof max !== 'number') continue
    if (typeof value !== 'number' || Number.isNaN(value)) throw new TypeError(`${subject} is not a number`)
    if (typeof min === 'number' && value < min) {
      throw new RangeError(`${subject} value ${value} is less than the minimum value ${min}`)
    }
    if (typeof max === 'number' && value > max) {
      throw new RangeError(`${subject} value ${value} is greater than the maximum value ${max}`)
    }
  }
}

function assertAllowedCharacters(subject: string, { ranges = [], values }: ParameterLimit, value: unknown) {
  const textRanges = ranges.filter(({ min, max }) => isText(min) || isText(max))
  if (textRanges.length === 0 && !values) return
  if (!isText(value)) throw new TypeError(`${subject} is not a string`)
  if (value === '') return
  if (!textRanges.every(({ min, max }) => isText(min) && isText(max))) {
    throw new Error('Protocol error as range must have both max and min string value')
  }
  const characters = values ?? []
  if (!characters.every(isText)) throw new Error('Protocol error as a limit value must be string')
  if (!consistsOf(value, textRanges, characters)) throw new TypeError(`${subject} contains invalid characters`)
}

function isText(value: unknown): value is string {
  return typeof value === 'string'
}

function isCharacter(value: unknown): value is string {
  return isText(value) && value.length === 1
}

function isWithin(value: number, { min, max }: LimitRange): boolean {
  return !(typeof min === 'number' && value < min) && !(typeof max === 'number' && value > max)
}

/**
 * Whether a text is made up of the given pieces and of characters in the ranges. No pattern is built from them: the
 * pieces come from the instrument, and "." or "(" mean themselves.
 */
function consistsOf(text: string, ranges: readonly LimitRange[], pieces: readonly string[]): boolean {
  const isInRange = (char: string) =>
    ranges.some(({ min, max }) => isCharacter(min) && isCharacter(max) && char >= min && char <= max)
  const isReached = new Array<boolean>(text.length + 1).fill(false)
  isReached[0] = true
  for (let i = 0; i < text.length; i++) {
    if (!isReached[i]) continue
    if (isInRange(text[i])) isReached[i + 1] = true
    for (const piece of pieces) if (piece !== '' && text.startsWith(piece, i)) isReached[i + piece.length] = true
  }
  return isReached[text.length]
}
