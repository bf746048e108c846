import type { Duplex } from 'node:stream'
import { listenOnSerialLine, type SerialEnd } from '../peer/lines'
import { createPeer, type Conduct, type Peer } from '../peer/peer'
import { reports, writeSample, type SensorState } from './reports'

export interface CtdSensor extends SensorState {
  /** Every command that it heard while awake. */
  readonly received: readonly string[]
  /** It begins asleep. In sync mode it sleeps too, but sends a sample for two carriage returns. */
  mode: 'asleep' | 'awake' | 'sync'
  /** The conduct for all later commands that begin with `at`, in place of the last order. */
  order(conduct: Conduct & { at?: string }): void
}

export const errorElement = (type: string, message: string) => `<Error type='${type}' msg='${message}'/>\r\n`

const escape = '\x1b'
const firstSettings = {
  legacy: 'N',
  compatiblemode: 'N',
  outputexecutedtag: 'Y',
  syncmode: 'N',
  txrealtime: 'N',
  outputformat: '1',
  outputtemp: 'Y',
  settempunits: '0',
  outputcond: 'Y',
  setcondunits: '0',
  outputpress: 'Y',
  setpressunits: '0',
  outputsal: 'N',
  outputsv: 'N',
  outputsc: 'N',
  referencepressure: '0',
  sampleinterval: '60',
}

/**
 * An external CTD sensor on a pseudo-terminal at 9600 baud. It can't see a break there, so ESC wakes it.
 *
 *     const { sensor, path, stop } = await startCtdSensor()
 *     sensor.order({ at: 'SyncMode', refusal: errorElement('FAILED', 'low battery') })
 */
export async function startCtdSensor(path?: string) {
  let end!: SerialEnd
  const line = await listenOnSerialLine(made => (end = made), path)
  end.getRate = () => 9600
  return { sensor: serveCtdSensor(end), path: line.path, stop: line.close, getHostRate: () => end.hostRate }
}

/** The same on any stream. Of its settings, units and formats are only noted: the samples don't follow them. */
export function serveCtdSensor(stream: Duplex): CtdSensor {
  let ordered: Conduct & { at?: string } = {}
  let clockOffsetMs = 0
  let lastCommand = ''
  let carriageReturns = 0
  const received: string[] = []
  const sensor: CtdSensor = {
    received,
    mode: 'asleep',
    settings: new Map(Object.entries(firstSettings)),
    samples: 4711,
    events: 2,
    getTime: () => new Date(Date.now() + clockOffsetMs),
    order: conduct => void (ordered = conduct),
  }
  createPeer(stream, {
    received,
    bypass,
    conduct: command => (command.startsWith(ordered.at ?? '') ? ordered : undefined),
    answer(command) {
      const result = obey(command)
      lastCommand = lastCommand === command ? '' : command
      return `${command}\r\n${result}${sensor.settings.get('outputexecutedtag') === 'Y' ? '<Executed/>\r\n' : 'S>'}`
    },
  })
  return sensor

  /** The peer drops empty lines, and knows nothing of sleep. */
  function bypass(bytes: Buffer, peer: Peer): Buffer {
    let heard = ''
    for (const character of bytes.toString('latin1')) {
      if (character === escape) sensor.mode = 'awake'
      else if (sensor.mode === 'awake') heard += character
      else if (sensor.mode === 'sync' && character === '\r' && ++carriageReturns % 2 === 0) {
        sensor.samples++
        peer.send(`\r\n${writeSample(sensor)}`)
      }
    }
    return Buffer.from(heard, 'latin1')
  }

  function obey(command: string): string {
    const [word, value] = command.split('=') as [string, string?]
    const name = word.toLowerCase()
    if (value !== undefined) return set(name, value)
    if (Object.hasOwn(reports, name)) return `${reports[name](sensor)}\r\n`
    switch (name) {
      case 'ts':
        return writeSample(sensor)
      case 'stop':
        return ''
      case 'resetec':
        sensor.events = 0
        return ''
      case 'initlogging':
        if (lastCommand !== command) return 'Repeat the command to confirm.\r\n'
        sensor.samples = 0
        return ''
      case 'qs':
        sensor.mode = sensor.settings.get('syncmode') === 'Y' ? 'sync' : 'asleep'
        carriageReturns = 0
        return ''
      default:
        return errorElement('INVALID COMMAND', 'Command not recognized')
    }
  }

  function set(name: string, value: string): string {
    if (name === 'datetime') {
      const time = Date.parse(value.replace(/^(\d\d)(\d\d)(\d{4})(\d\d)(\d\d)(\d\d)$/, '$3-$1-$2T$4:$5:$6Z'))
      if (Number.isNaN(time)) return errorElement('INVALID ARGUMENT', 'Not a date')
      clockOffsetMs = time - Date.now()
      return ''
    }
    if (!sensor.settings.has(name)) return errorElement('INVALID COMMAND', 'Command not recognized')
    sensor.settings.set(name, value)
    return ''
  }
}
