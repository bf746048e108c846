import { crlf, toNmea } from '../peer/replies'
import type { Source } from './plan'
import { lookAtSea } from './sea'
import { accelerometer, magnetometer } from './writers'

/** The text lines of an instrument that is turned by hand for its compass calibration. */
export function planCompass(isNmea: boolean): Source[] {
  const write = (time: Date) => {
    const sea = lookAtSea(time, true)
    const [x, y, z] = magnetometer(sea)
    const [acclX, acclY, acclZ] = accelerometer(sea)
    const fields = {
      ...{ CALHX: x, CALHY: y, CALHZ: z, HEADING: sea.heading, PITCH: sea.pitch, ROLL: sea.roll },
      ...{ ACCLX: acclX, ACCLY: acclY, ACCLZ: acclZ, ACCLG: 1 },
      ...{ TEMPERATURE: sea.temperature, RTCTEMP: sea.temperature + 1, ORIENTATION: 4 },
    }
    const values = Object.entries(fields).map(([name, value]) => [name, value.toFixed(3)])
    const line = isNmea
      ? toNmea(`COMPASS,${values.map(field => field.join('=')).join(',')}`)
      : `COMPASS ${values.map(([, value]) => value).join(' ')}${crlf}`
    return Buffer.from(line)
  }
  return [{ intervalMs: 100, write }]
}
