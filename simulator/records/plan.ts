/*
 * Turns an instrument's settings into sources of records and plays these in the order of time.
 * `planRecords` picks the sources by family and by what is switched on; each holds its interval,
 * perhaps a burst, and a writer that looks at the sea at the record's own time. `makeRecords` then
 * merges them, working out each due time from the number of records already made. That number
 * lives in the caller's `counters`, so a later call with the same start carries on where the last
 * one stopped.
 */
import type { Group } from '../instrument/settings'
import { writeBottomTrack } from './bottom-track'
import { writePointVelocity } from './point-velocity'
import { lookAtSea } from './sea'
import { writeSpectrum } from './spectrum'
import { writeWaves } from './waves'
import { writeAverageProfile, writeEcho, writeVelocity, type Measurement } from './writers'

/** One kind of record that comes again and again. */
export interface Source {
  intervalMs: number
  /** Without it the records never pause. */
  burst?: Burst
  /**
   * `makeRecords` counts from 1: the first record of a source gets 1.
   */
  write(time: Date, counter: number): Buffer
}

/** So many records at the beginning of each period. */
interface Burst {
  samples: number
  periodMs: number
}

interface Measurer {
  family: string
  serialNumber: number
  settings: ReadonlyMap<string, Group>
}

/** The records that an instrument with these settings makes while it measures. */
export function planRecords({ family, serialNumber, settings }: Measurer): Source[] {
  // A missing group or name gives an empty text, which `number` turns into 0 and `isOn` into
  // false.
  const text = (group: string, name: string) => settings.get(group)?.get(name)?.value.replaceAll('"', '') ?? ''
  const number = (group: string, name: string) => Number(text(group, name))
  const isOn = (group: string, name: string) => text(group, name) === '1'
  const sources: Source[] = []
  const add = (seconds: number, layout: Layout, write: (measurement: Measurement) => Buffer, burst?: Burst) => {
    // A rate that is missing or 0 arrives here as 1 / 0 = Infinity and makes no source. NaN fails
    // the test too. Let through, either would give a NaN time in `makeRecords` and end the records
    // of all sources.
    if (!(seconds > 0 && seconds < Infinity)) return
    sources.push({
      intervalMs: 1000 * seconds,
      burst,
      write: (time, counter) => write({ family, serialNumber, counter, sea: lookAtSea(time), ...layout }),
    })
  }
  const cellsOf = (group: string): Layout => ({
    beams: Math.min(number(group, 'NB') || 3, family === 'horizontalProfiler2D' ? 2 : Infinity),
    cells: number(group, 'NC') || 1,
    cellSize: number(group, 'CS') || 1,
    blanking: number(group, 'BD'),
  })
  const addSpectra = (seconds: number, layout: Layout, kiloHertz: number) => {
    const band = { kiloHertz, width: text('SPECTRUM', 'BW'), bins: number('SPECTRUM', 'NFFT') }
    const beams = number('SPECTRUM', 'NB') || layout.beams
    add(seconds, { ...layout, beams }, measurement => writeSpectrum(measurement, band))
  }

  if (family === 'dvl') {
    const interval = 1 / (number('DVL', 'SR') || 8)
    add(interval, point, measurement => writeBottomTrack(0x1b, measurement))
    // Due at the same moments as the bottom track, and behind it, because `makeRecords` takes the
    // earlier source on a tie.
    if (text('BT', 'WT') === 'ON') add(interval, point, measurement => writeBottomTrack(0x1d, measurement))
    return sources
  }
  if (family === 'pellix2') {
    const blocks = {
      velocity: isOn('BURST', 'VEL'),
      ahrs: isOn('BURST', 'AHRS'),
      echo: isOn('BURST', 'ECHO'),
      externalSensor: isOn('BURST', 'EXTSENS') ? text('EXTSENSORA', 'TYPE') : undefined,
      coordinates: text('VEL', 'CY'),
    }
    const bins = {
      beams: 1,
      cells: number('ECHO', 'NBINS'),
      // Set in mm.
      cellSize: number('ECHO', 'BINSIZE') / 1000,
      blanking: number('ECHO', 'BD'),
    }
    if (blocks.velocity || blocks.ahrs || blocks.echo) {
      // One record holds all the blocks, so one rate must do: velocity's comes first, then that of
      // the AHRS, then the echo's.
      const rate = blocks.velocity ? number('VEL', 'SR') : blocks.ahrs ? number('AHRS', 'SR') : number('ECHO', 'SR')
      // DURATION counts seconds: 10 at a rate of 8 makes 80 samples.
      const burst = { samples: number('BURST', 'DURATION') * (rate || 1), periodMs: 1000 * number('BURST', 'MI') }
      add(1 / (rate || 1), bins, measurement => writePointVelocity(measurement, blocks), burst)
    }
    if (isOn('BURST', 'PROBE')) {
      const samples = { beams: 3, cells: number('PROBE', 'NC'), cellSize: 0.0025, blanking: number('PROBE', 'BD') }
      const probe = { velocity: false, ahrs: false, echo: false, probe: true, coordinates: 'BEAM' }
      add(1 / number('PROBE', 'SR'), samples, measurement => writePointVelocity(measurement, probe))
    }
    if (isOn('BURST', 'SPECTRUM')) addSpectra(1 / number('SPECTRUM', 'SR'), point, number('PRODINSTRUMENT', 'FREQ'))
    return sources
  }

  if (isOn('PLAN', 'AVG')) {
    const interval = number('PLAN', 'MIAVG')
    add(interval, cellsOf('AVG'), measurement =>
      number('AVG', 'DF') === 3
        ? writeVelocity(0x16, measurement, text('AVG', 'CY'))
        : writeAverageProfile(measurement, text('AVG', 'CY')),
    )
    // One for each ping, however long the average.
    if (isOn('SPECTRUM', 'EN')) addSpectra(1, cellsOf('AVG'), number('PLAN', 'FREQ'))
  }
  if (isOn('PLAN', 'BURST')) {
    const interval = 1 / number('BURST', 'SR')
    const burst = { samples: number('BURST', 'NS'), periodMs: 1000 * number('PLAN', 'MIBURST') }
    // High resolution has its own cells, but the number of beams still comes from BURST.
    const cells = { ...cellsOf(isOn('BURST', 'HR') ? 'BURSTHR' : 'BURST'), beams: cellsOf('BURST').beams }
    add(interval, cells, measurement => writeVelocity(0x15, measurement, text('BURST', 'CY')), burst)
    if (isOn('BURST', 'ECHO') && settings.has('ECHO')) {
      const bins = {
        beams: 1,
        cells: number('ECHO', 'NC'),
        cellSize: number('ECHO', 'BINSIZE'),
        blanking: number('ECHO', 'BD'),
      }
      add(interval, bins, measurement => writeEcho(measurement, number('ECHO', 'FREQ1')), burst)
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
    // Worked out from the counts each time, not added up, so fractions such as 15.625 ms do not
    // drift.
    const times = sources.map((source, index) => timeOfRecord(source, counters[index]))
    const next = Math.min(...times)
    // A record due exactly at `toMs` is left for the next call. Without sources `next` is
    // Infinity, which ends the loop as well.
    if (!(next < toMs)) return
    const index = times.indexOf(next)
    // The count goes up before the record is handed out, so a caller that stops here does not get
    // it twice.
    yield sources[index].write(new Date(Math.round(startMs + next)), ++counters[index])
  }
}

/** In ms after the start, for the record that has `count` others before it. */
function timeOfRecord({ intervalMs, burst }: Source, count: number): number {
  if (!burst || !(burst.samples > 0)) return count * intervalMs
  // 80 samples 125 ms apart take 10 s; with a period of 60 s the pause is 50 s, and record 80
  // falls on 10 + 50 = 60 s. A burst longer than its period runs into the next without a pause.
  const pauseMs = Math.max(0, burst.periodMs - burst.samples * intervalMs)
  return count * intervalMs + Math.floor(count / burst.samples) * pauseMs
}
