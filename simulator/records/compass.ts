/*
 * Makes the sources for a compass calibration: text lines, or velocity records for the Pellix2.
 * Both turn the counter into seconds, ask the simulated magnetometer for field and attitude at
 * that moment, and lay the attitude over the sea's values. Each gives one source without a burst;
 * only text lines go through `spoil`.
 */
import { readMagnetometer, type Magnetometer } from '../instrument/magnetometer'
import { crlf, toNmea } from '../peer/replies'
import type { Source } from './plan'
import { writePointVelocity } from './point-velocity'
import { lookAtSea } from './sea'
import { accelerometer } from './writers'

/** The text lines of an instrument that is turned by hand for its compass calibration, twenty a second. */
export function planCompass(magnetometer: Magnetometer, offsets: number[], isNmea: boolean): Source[] {
  const write = (time: Date, counter: number) => {
    const { field, ...attitude } = readMagnetometer(magnetometer, counter / 20, offsets)
    const sea = { ...lookAtSea(time), ...attitude }
    const [x, y, z] = field.map(Math.round)
    const [acclX, acclY, acclZ] = accelerometer(sea)
    const fields = {
      ...{ CALHX: x, CALHY: y, CALHZ: z, HEADING: sea.heading, PITCH: sea.pitch, ROLL: sea.roll },
      ...{ ACCLX: acclX, ACCLY: acclY, ACCLZ: acclZ, ACCLG: 1, TEMPERATURE: sea.temperature },
      ...{ RTCTEMP: sea.temperature + 1, ORIENTATION: magnetometer.isLookingDown ? 5 : 4 },
    }
    // `Number` drops the zeros that `toFixed` leaves: 1 becomes "1.000" and then 1 again, so the
    // line says ACCLG=1, the text that `spoil` looks for.
    const values = Object.entries(fields).map(([name, value]) => [name, Number(value.toFixed(3))])
    const line = isNmea
      ? toNmea(`COMPASS,${values.map(field => field.join('=')).join(',')}`)
      : `COMPASS ${values.map(([, value]) => value).join(' ')}${crlf}`
    return Buffer.from(spoil(line, counter, magnetometer.fault))
  }
  return [{ intervalMs: 50, write }]
}

/** The same for a Pellix2, which has only its data records to tell it with. Now and then one lacks the compass. */
export function planCompassRecords(magnetometer: Magnetometer, offsets: number[], serialNumber: number): Source[] {
  const instrument = { family: 'pellix2', serialNumber, beams: 3, cells: 1, cellSize: 0.1, blanking: 0.1 }
  const write = (time: Date, counter: number) => {
    const { field, ...attitude } = readMagnetometer(magnetometer, counter / 64, offsets)
    // Records 17, 34, 51 and so on come without the attitude block.
    const blocks = { velocity: true, ahrs: counter % 17 !== 0, echo: false, coordinates: 'XYZ', field }
    return writePointVelocity({ ...instrument, counter, sea: { ...lookAtSea(time), ...attitude } }, blocks)
  }
  return [{ intervalMs: 1000 / 64, write }]
}

function spoil(line: string, counter: number, fault: Magnetometer['fault']): string {
  // The line numbered `fault.line` still goes out; those after it are empty.
  if (fault?.kind === 'silence' && counter > fault.line) return ''
  if (fault?.kind === 'cut' && counter === fault.line) return line.slice(40)
  // Changed after `toNmea` has summed the line, so its checksum no longer fits. Plain lines carry
  // no names and stay as they are.
  if (fault?.kind === 'checksum' && counter === fault.line) return line.replace('ACCLG=1', 'ACCLG=2')
  return line
}
