/** Lines of file lists, instrument logs and the compass output. */

interface FileAccess {
  read: boolean
  write: boolean
  execute: boolean
}

export interface ListedFile {
  filename: string
  fileExtension: string
  fullFilename: string
}

interface DetailedFile extends ListedFile {
  userAccess: FileAccess
  groupAccess: FileAccess
  guestAccess: FileAccess
  userId: string
  groupId: string
  size: number
  modified: Date
}

interface DrusselFile {
  fileId: number
  start: number
  end: number
  size: number
}

interface LogLine {
  dateTime: Date
  entry: string
}

/**
 * One capture group for three access letters. It goes into the pattern three times, for user,
 * group and guest, so a further group in here would shift all the later ones.
 */
const access = '([r-][w-][xsStTL-])'
/**
 * Anchored at both ends, with twelve groups that readDetailedFile takes by position. The file name
 * allows only letters, digits, underscore, comma and dot, so a name with a hyphen or a space fails
 * the whole line.
 */
const detailedFile = new RegExp(
  `^"?[bcdlfmpSs-]${access}${access}${access}\\+?\\s+(\\d+)\\s+(\\S+)\\s+(\\d+)` +
    '\\s+([A-Za-z]+)\\s+(\\d+)\\s+(\\d+):(\\d+)\\s+(\\d+)\\s+([A-Za-z0-9_,.]+)"?$',
)
/**
 * The place in this list plus one is the month. An unknown name gives -1 + 1 = 0, which
 * readInstant turns into time 0 instead of an error.
 */
const months = ['jan', 'feb', 'mar', 'apr', 'may', 'jun', 'jul', 'aug', 'sep', 'oct', 'nov', 'dec']

/** drwxr-xr-x 0 user 1024 Mar 09 14:30 2024 name.ext */
export function readDetailedFile(line: string): DetailedFile {
  const match = detailedFile.exec(line)
  if (!match) throw new Error('Invalid file format in list files, expected 24 groups got 0')
  const [, user, group, guest, userId, groupId, size, month, day, hour, minute, year, fullFilename] = match
  const dot = fullFilename.lastIndexOf('.')
  return {
    userAccess: readAccess(user),
    groupAccess: readAccess(group),
    guestAccess: readAccess(guest),
    userId,
    groupId,
    size: Number(size),
    modified: readInstant(year, months.indexOf(month.slice(0, 3).toLowerCase()) + 1, day, hour, minute, 0),
    filename: dot < 0 ? fullFilename : fullFilename.slice(0, dot),
    fileExtension: dot < 0 ? '' : fullFilename.slice(dot + 1),
    fullFilename,
  }
}

function readAccess(letters: string): FileAccess {
  return { read: letters[0] === 'r', write: letters[1] === 'w', execute: letters[2] !== '-' }
}

/** An unreadable date gives time 0: the rest of the line is still worth having. */
function readInstant(...fields: (string | number)[]): Date {
  const [year, month, day, hour, minute, second] = fields.map(Number)
  const date = new Date(Date.UTC(year, month - 1, day, hour, minute, second))
  // Date.UTC carries overflow on: 30 February 2024 becomes 1 March, which the comparison of month
  // and day notices. A minute of 75 or a second of 60 can stay within the same day, so these have
  // limits of their own.
  const isValid =
    date.getUTCMonth() === month - 1 && date.getUTCDate() === day && hour < 24 && minute < 60 && second < 60
  return isValid ? date : new Date(0)
}

/** A name with extension, in quotes or not, somewhere in the line. */
export function readShortFile(line: string): ListedFile {
  for (const word of line.split(/\s+/)) {
    const fullFilename = word.replace(/^"|"$/g, '')
    // Needs a character on both sides of a dot. In ' "a.b.data" 12' the empty first word is passed
    // over, the second one fits, and "12" is not reached.
    if (!/.\../.test(fullFilename)) continue
    const dot = fullFilename.lastIndexOf('.')
    return { filename: fullFilename.slice(0, dot), fileExtension: fullFilename.slice(dot + 1), fullFilename }
  }
  throw new Error('Invalid file format in list files, expected 3 groups got 0')
}

/** FID=1,TSTART=100,TEND=200,LEN=4096 */
export function readDrusselFile(line: string): DrusselFile {
  const tokens = line.match(/(?:FID|TSTART|TEND|LEN)=\d+/g) ?? []
  if (tokens.length !== 4) {
    throw new Error(`Invalid file format in list files, expected 4 groups got ${tokens.length}`)
  }
  // Values go by position, so the line has to keep the order FID, TSTART, TEND, LEN.
  const [fileId, start, end, size] = tokens.map(token => Number(token.slice(token.indexOf('=') + 1)))
  return { fileId, start, end, size }
}

/** 2024-03-09 14:30:15 : text */
export function readLogLine(line: string): LogLine {
  // The last quote is dropped only if the line opens with one too; an entry such as He said "go"
  // keeps its own.
  const isQuoted = line.length > 1 && line.startsWith('"') && line.endsWith('"')
  // The s flag lets the text hold a lone line feed, since only CR LF ends a line.
  const match = /^"?(\d+)-(\d+)-(\d+)\s+(\d+):(\d+):(\d+)\s+:\s+(.*)$/s.exec(isQuoted ? line.slice(0, -1) : line)
  if (!match) throw new Error('Invalid log format, expected 8 groups got 0')
  const [, year, month, day, hour, minute, second, entry] = match
  return { dateTime: readInstant(year, month, day, hour, minute, second), entry }
}

/** One sample of the running compass; lines that begin with "%" are remarks and stay texts. */
export function readCompassLine(line: string, isLabelled: boolean): string | Record<string, number> {
  if (line.startsWith('%')) return line
  if (!isLabelled) {
    // The first word is dropped and the rest counted from 1: "C 1.5 -2" gives index_1 = 1.5 and
    // index_2 = -2.
    const [, ...values] = line.split(' ')
    return Object.fromEntries(
      values.map((text, index) => [`index_${index + 1}`, readMeasured(text, 'Expected to value as a number')]),
    )
  }
  const [keyword, ...fields] = line.split(',')
  if (keyword !== 'COMPASS') throw new Error('Expected to see COMPASS as NMEA key word')
  return Object.fromEntries(
    fields.map(field => {
      const [key, text, ...more] = field.split('=')
      if (text === undefined || more.length > 0) throw new Error('Expected to see a NMEA key and value')
      return [key, readMeasured(text, 'Expected to NMEA value as a number')]
    }),
  )
}

/** A missing measurement must not pass for 0. */
function readMeasured(text: string, refusal: string): number {
  // Number('') is 0, so blank text has to become NaN first.
  const number = text.trim() === '' ? NaN : Number(text)
  if (Number.isNaN(number)) throw new Error(refusal)
  return number
}
