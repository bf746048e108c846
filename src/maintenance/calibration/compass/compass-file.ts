import { formatUtcDate } from '@/base/dates'
import { isPlainRecord } from '@/base/objects'
import { writeTextFile } from '@/engine/files/file-access'
import { chooseFileToSave, type SaveTarget } from '@/engine/files/save-file'
import { LogMap } from '@/instruments/logging/logger'
import { reportFailure } from '@/instruments/logging/report-failure'
import { compensateTilt, pointOf, sampleFields, type CompassSample } from '../fit/compass-sample'
import { createStepFilter, type Magnetometer } from '../fit/magnetometers'

interface LoadedSamples {
  samples: CompassSample[]
  /** For the field charts. */
  axisRange: number
}

const description = 'Compass calibration files'

/** Undefined when the user cancels, or the question can't be asked. */
export async function chooseCompassFile(instrumentId: string): Promise<SaveTarget | undefined> {
  try {
    const file = await chooseFileToSave({
      title: description,
      suggestedName: `CompCalib_${instrumentId}_${formatUtcDate(new Date(), 'compact')}`,
      types: [{ description, extensions: ['compass', 'txt'] }],
    })
    if (!file) throw new Error('No file was chosen')
    return file
  } catch (failure) {
    reportFailure(failure, LogMap.GENERIC_ERROR, undefined, false)
    return undefined
  }
}

/** As JSON, whatever the file's extension. Reports its own failure. */
export async function saveSamples(file: SaveTarget, samples: readonly CompassSample[]): Promise<void> {
  try {
    await writeTextFile(file, JSON.stringify(samples))
  } catch (failure) {
    reportFailure(failure, LogMap.COMPASS_CALIBRATION_FAILED, `Failed to save the compass data to ${file.name}`)
  }
}

/** A .compass file holds samples as they were collected, and so does what was saved as another; all else is a table of raw ones. */
export async function loadSamples(file: File, magnetometer: Magnetometer, levels: boolean): Promise<LoadedSamples> {
  const text = await file.text()
  if (file.name.split('.').at(-1) === 'compass' || text.startsWith('[')) {
    return { samples: parseList(text), axisRange: magnetometer.axisRange.first }
  }
  const kept = parseTable(text).filter(createStepFilter(magnetometer))
  const samples = levels ? kept.map(compensateTilt) : kept
  const isWide = samples.map(pointOf).some(({ x, y }) => Math.abs(x) > 500 || Math.abs(y) > 500)
  return { samples, axisRange: isWide ? 3000 : 500 }
}

function parseList(text: string): CompassSample[] {
  const list: unknown = JSON.parse(text)
  if (!Array.isArray(list) || !list.every(isSample)) throw new Error('The file holds no list of samples')
  return list
}

const isSample = (entry: unknown) => isPlainRecord(entry) && !sampleFields.some(field => entry[field] instanceof Object)

function parseTable(text: string): CompassSample[] {
  const lines = text.split('\n').filter(line => line.trim() !== '' && !line.startsWith('%'))
  return lines.map(line => {
    // The first column only counts the lines.
    const values = line
      .trim()
      .split(/\s+/)
      .slice(1, sampleFields.length + 1)
    return Object.fromEntries(values.map((value, column) => [sampleFields[column], Number(value)]))
  })
}
