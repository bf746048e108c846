/** What the sensor's reports are made of. */
export interface SensorState {
  /** By the names of their commands, in lower case. */
  settings: Map<string, string>
  samples: number
  events: number
  getTime(): Date
}

/**
 * Only an exact 'Y' gives yes; a lower-case 'y', another value or a missing setting gives no.
 */
const yesNo = ({ settings }: SensorState, name: string) => (settings.get(name) === 'Y' ? 'yes' : 'no')
/**
 * CRLF stands between the lines only: the text ends at the closing tag, without a line end.
 */
const element = (name: string, ...lines: string[]) =>
  [`<${name} DeviceType='37-SM' SerialNumber='03712345'>`, ...lines, `</${name}>`].join('\r\n')

/** The XML replies by command. Below the top element the members are made up. */
export const reports: Record<string, (state: SensorState) => string> = {
  getcd: state =>
    element(
      'ConfigurationData',
      '<PressureInstalled>yes</PressureInstalled>',
      `<OutputSalinity>${yesNo(state, 'outputsal')}</OutputSalinity>`,
      `<OutputSV>${yesNo(state, 'outputsv')}</OutputSV>`,
      `<TxRealTime>${yesNo(state, 'txrealtime')}</TxRealTime>`,
      `<SyncMode>${yesNo(state, 'syncmode')}</SyncMode>`,
    ),
  // The clock goes out in UTC without milliseconds or zone: of 2026-08-04T10:20:30.000Z the first
  // 19 characters stay.
  getsd: state =>
    element(
      'StatusData',
      `<DateTime>${state.getTime().toISOString().slice(0, 19)}</DateTime>`,
      '<Power><Main>13.20</Main><Backup>3.10</Backup></Power>',
      `<Memory><Samples>${state.samples}</Samples></Memory>`,
    ),
  gethd: () =>
    element(
      'HardwareData',
      '<FirmwareVersion>3.10</FirmwareVersion>',
      "<Sensors><Sensor id='Temperature'/><Sensor id='Conductivity'/><Sensor id='Pressure'/></Sensors>",
    ),
  getcc: () =>
    element(
      'CalibrationCoefficients',
      "<Calibration id='Temperature'><Date>04-Aug-26</Date><A0>1.250000e-04</A0></Calibration>",
      "<Calibration id='Conductivity'><Date>04-Aug-26</Date><G>-1.000000e+00</G></Calibration>",
    ),
  getec: state => element('EventCounters', `<Summary count='${state.events}'/>`),
}

/** Temperature, conductivity, pressure, what else is switched on, date and time. */
export function writeSample(state: SensorState): string {
  // Read once, so that the values and the printed time belong to the same moment.
  const time = state.getTime()
  // Milliseconds over 9000 give a sine with a period of about 57 seconds. It depends on the clock
  // alone, so equal times give equal values.
  const swell = Math.sin(time.getTime() / 9000)
  // Temperature moves by up to 0.02 around 8.12, conductivity by 0.002 and pressure by 0.2.
  const values = [(8.12 + swell / 50).toFixed(4), (3.51 + swell / 500).toFixed(5), (10.25 + swell / 5).toFixed(3)]
  if (state.settings.get('outputsal') === 'Y') values.push('34.1200')
  if (state.settings.get('outputsv') === 'Y') values.push('1481.500')
  // 'Tue, 04 Aug 2026 10:20:30 GMT' splits into six parts; the weekday is skipped and the zone
  // left over.
  const [, day, month, year, clock] = time.toUTCString().split(' ')
  return `  ${[...values, `${day} ${month} ${year}`, clock].join(', ')}\r\n`
}
