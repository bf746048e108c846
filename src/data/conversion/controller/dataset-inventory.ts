import { isPlainRecord } from '@/base/objects'
import { supportsCoordinateTransform } from '@/data/workers/columns/coordinate-systems'
import { selectExportColumns } from '@/data/workers/columns/export-columns'
import { defaultSensorConfig, STRING_DATA_ID } from '@/data/workers/conversion-config'
import { ExportLevel } from '@/records/export-level'
import { columnValueReader, exportedValueReader, type DataRecord } from '@/records/kit'
import type { SensorConfigGroup, SensorConfigTree } from '@/records/orvex/sensor-config'
import type { StringData } from '@/records/orvex/string-data'

/** What a recording holds of one record id. */
export interface DatasetSummary {
  /** The record id. */
  value: number
  label: string
  className: string
  /** The damaged ones included. */
  count: number
  nInvalid: number
  supportCoordinateTransformation: boolean
  /** By column name. */
  units: Record<string, string>
  /** At the level "basic" an export has only the times of these records. */
  isBareAtBasic: boolean
}

export type PressurePoint = [time: Date, pressure: number]

export interface DatasetInventory {
  /** A damaged record is only counted. */
  addDataset(record: DataRecord): void
  /** Empty, or the earliest and the latest time. */
  readonly range: Date[]
  /** In dBar, in the order of the records; of a long recording every second, fourth, … and the last. */
  readonly pressureData: PressurePoint[]
  readonly datasets: ReadonlyMap<number, DatasetSummary>
  readonly content: DatasetSummary[]
  /** The configuration text that the recording begins with. */
  readonly stringData: string
  readonly sensorConfig: SensorConfigTree
}

/** A season of a velocimeter has a hundred million pressures, of which the chart shows a thousand. */
const mostPressures = 2 ** 16

const readTime = exportedValueReader('dateTime')

export function createDatasetInventory(): DatasetInventory {
  const datasets = new Map<number, DatasetSummary>()
  const pressures = createThinningSeries()
  const pressureReaders = new Map<number, (record: DataRecord) => unknown>()
  let [earliest, latest] = [Infinity, -Infinity]
  let configuration: StringData | undefined

  return {
    addDataset(record) {
      const { id, checkSumOk } = record
      let summary = datasets.get(id)
      if (!summary) datasets.set(id, (summary = summarize(record)))
      summary.count++
      if (!checkSumOk) return void summary.nInvalid++
      const isFirstSound = summary.count === summary.nInvalid + 1
      if (isFirstSound) {
        Object.assign(summary, describe(record))
        pressureReaders.set(id, createPressureReader(record))
      }
      if (id === STRING_DATA_ID) configuration ??= record.toKept() as StringData

      const date = readTime(record)
      const time = date instanceof Date ? date.getTime() : NaN
      if (Number.isNaN(time)) return
      if (time < earliest) earliest = time
      if (time > latest) latest = time
      const pressure = pressureReaders.get(id)?.(record)
      if (typeof pressure === 'number') pressures.add(time, summary.units.pressure === 'bar' ? 10 * pressure : pressure)
    },
    get range() {
      return earliest <= latest ? [new Date(earliest), new Date(latest)] : []
    },
    get pressureData() {
      return pressures.getPoints()
    },
    datasets,
    get content() {
      return [...datasets.values()]
    },
    get stringData() {
      // Instruments put a byte in front that tells the kind of text.
      const text = configuration?.string ?? ''
      return /^(ID|READID|GETCLOCKSTR|READCLOCKSTR)/.test(text) ? text : text.slice(1)
    },
    get sensorConfig() {
      return withIdentity(configuration?.sensorConfigTree ?? defaultSensorConfig)
    },
  }
}

function summarize({ id, label, className }: DataRecord): DatasetSummary {
  const supportCoordinateTransformation = supportsCoordinateTransform(id)
  const counts = { count: 0, nInvalid: 0 }
  return { value: id, label, className, ...counts, supportCoordinateTransformation, units: {}, isBareAtBasic: false }
}

/** What follows from a record's data, and so needs a sound one: the class goes by the first data byte. */
function describe(record: DataRecord): Pick<DatasetSummary, 'label' | 'className' | 'units' | 'isBareAtBasic'> {
  const columns = selectExportColumns([record], { level: ExportLevel.all, useAllDecimals: false })
  const units = Object.fromEntries(columns.flatMap(({ name, unit }) => (unit ? [[name, unit]] : [])))
  const values = columns.filter(({ path }) => path !== 'dateTime')
  const isBareAtBasic = values.length > 0 && values.every(({ level }) => level < ExportLevel.basic)
  return { label: record.label, className: record.className, units, isBareAtBasic }
}

/** For all records of an id. The velocimeter has its pressure in a block. */
function createPressureReader(first: DataRecord): (record: DataRecord) => unknown {
  const [readOwn, readInBlock] = ['pressure', 'pressureData.pressure'].map(path => columnValueReader(first, path))
  return record => readOwn(record) ?? readInBlock(record)
}

/** The Pellix2 names itself in a READID line. */
function withIdentity(tree: SensorConfigTree): SensorConfigTree {
  const isUnnamed = tree.ID.STR === '' && tree.ID.SN === 0
  return isUnnamed && isPlainRecord(tree.READID)
    ? { ...tree, ID: { ...tree.ID, ...(tree.READID as SensorConfigGroup) } }
    : tree
}

function createThinningSeries() {
  let kept: [time: number, value: number][] = []
  let [count, step, lastTime, lastValue] = [0, 1, 0, 0]
  return {
    add(time: number, value: number) {
      lastTime = time
      lastValue = value
      if (count++ % step !== 0 || kept.push([time, value]) < mostPressures) return
      kept = kept.filter((_, i) => i % 2 === 0)
      step *= 2
    },
    getPoints(): PressurePoint[] {
      const hasLast = count === 0 || (count - 1) % step === 0
      return (hasLast ? kept : [...kept, [lastTime, lastValue]]).map(([time, value]) => [new Date(time), value])
    },
  }
}
