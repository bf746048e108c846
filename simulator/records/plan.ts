import type { Group } from '../instrument/settings'
import { writeBottomTrack } from './bottom-track'
import { writePointVelocity } from './point-velocity'
import { lookAtSea } from './sea'
import { writeWaves } from './waves'
import { writeAverageProfile, writeEcho, writeSpectrum, writeVelocity, type Measurement } from './writers'

/** One kind of record that comes again and again. */
export interface Source {
  intervalMs: number
  write(time: Date, counter: number): Buffer
}

export interface Measurer {
  family: string
  serialNumber: number
  settings: ReadonlyMap<string, Group>
  /** Somebody turns it in all directions meanwhile. */
  isTurned?: boolean
}

/** The records that an instrument with these settings makes while it measures. */
export function planRecords({ family, serialNumber, settings, isTurned }: Measurer): Source[] {
  const text = (group: string, name: string) => settings.get(group)?.get(name)?.value.replaceAll('"', '') ?? ''
  const number = (group: string, name: string) => Number(text(group, name))
  const isOn = (group: string, name: string) => text(group, name) === '1'
  const sources: Source[] = []
  const add = (seconds: number, layout: Layout, write: (measurement: Measurement) => Buffer) => {
    if (!(seconds > 0 && seconds < Infinity)) return
    sources.push({
      intervalMs: 1000 * seconds,
      write: (time, counter) => write({ family, serialNumber, counter, sea: lookAtSea(time, isTurned), ...layout }),
    })
  }
  const cellsOf = (group: string): Layout => ({
    beams: number(group, 'NB') || 3,
    cells: number(group, 'NC') || 1,
    cellSize: number(group, 'CS') || 1,
    blanking: number(group, 'BD'),
  })

  if (family === 'dvl') {
    const interval = 1 / (number('DVL', 'SR') || 8)
    add(interval, point, measurement => writeBottomTrack(0x1b, measurement))
    if (text('BT', 'WT') === 'ON') add(interval, point, measurement => writeBottomTrack(0x1d, measurement))
    return sources
  }
  if (family === 'pellix2') {
    const blocks = {
      velocity: isOn('BURST', 'VEL'),
      ahrs: isOn('BURST', 'AHRS'),
      echo: isOn('BURST', 'ECHO'),
      coordinates: text('VEL', 'CY'),
    }
    const bins = {
      beams: 1,
      cells: number('ECHO', 'NBINS'),
      cellSize: number('ECHO', 'BINSIZE'),
      blanking: number('ECHO', 'BD'),
    }
    if (blocks.velocity || blocks.ahrs || blocks.echo) {
      const rate = blocks.velocity ? number('VEL', 'SR') : blocks.ahrs ? number('AHRS', 'SR') : number('ECHO', 'SR')
      add(1 / (rate || 1), bins, measurement => writePointVelocity(measurement, blocks))
    }
    if (isOn('BURST', 'SPECTRUM')) {
      add(1 / number('SPECTRUM', 'SR'), point, measurement => writeSpectrum(measurement, number('SPECTRUM', 'NFFT')))
    }
    return sources
  }

  if (isOn('PLAN', 'AVG')) {
    const interval = number('PLAN', 'MIAVG')
    add(interval, cellsOf('AVG'), measurement =>
      family === 'veyra' ? writeVelocity(0x16, measurement, text('AVG', 'CY')) : writeAverageProfile(measurement),
    )
    if (isOn('SPECTRUM', 'EN')) {
      add(interval, cellsOf('AVG'), measurement => writeSpectrum(measurement, number('SPECTRUM', 'NFFT')))
    }
  }
  if (isOn('PLAN', 'BURST')) {
    const interval = 1 / number('BURST', 'SR')
    add(interval, cellsOf('BURST'), measurement => writeVelocity(0x15, measurement, text('BURST', 'CY')))
    if (isOn('BURST', 'ECHO') && settings.has('ECHO')) {
      const bins = {
        beams: 1,
        cells: number('ECHO', 'NC'),
        cellSize: number('ECHO', 'BINSIZE'),
        blanking: number('ECHO', 'BD'),
      }
      add(interval, bins, measurement => writeEcho(measurement, number('ECHO', 'FREQ1')))
    }
    if (isOn('WAVEPROC', 'EN')) add(number('PLAN', 'MIBURST'), point, measurement => writeWaves(measurement))
  }
  return sources
}

type Layout = Pick<Measurement, 'beams' | 'cells' | 'cellSize' | 'blanking'>
const point: Layout = { beams: 3, cells: 1, cellSize: 0.1, blanking: 0.1 }

/** The records up to `toMs` after the start, in their order; `counters` holds how many of each source came before. */
export function* makeRecords(sources: Source[], startMs: number, toMs: number, counters: number[]): Generator<Buffer> {
  for (;;) {
    const times = sources.map(({ intervalMs }, index) => counters[index] * intervalMs)
    const next = Math.min(...times)
    if (!(next < toMs)) return
    const index = times.indexOf(next)
    yield sources[index].write(new Date(Math.round(startMs + next)), ++counters[index])
  }
}
