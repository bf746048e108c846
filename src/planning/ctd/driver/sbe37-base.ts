import { formatLocalDateTime, formatUtcDateTime } from '@/base/dates'
import { findFailure, parseSample, parseXml, type CtdSample, type XmlReply } from './replies'
import { createSensorLine, type SensorConnection, type SensorLine } from './sensor-line'

interface CommandOptions {
  /** False: nothing is read. */
  ack?: boolean
  /** The longest silence within the reply, in ms. */
  timeout?: number
  clearBuffer?: boolean
  expectXml?: boolean
}

const escape = '\x1b'
const replyTimeoutMs = 5000
const quietMs = 100
const stopAttempts = 5

export const yesNo = (on: boolean) => (on ? 'Y' : 'N')

/**
 * What all models of the sensor understand. One command at a time; the port is the caller's to open and close.
 *
 *     const sensor = new Sbe37Sm(connection, closed)
 *     await sensor.wakeUp()
 *     const { temperature } = await sensor.takeSample()
 *
 * A time-out is no failure by itself: the reply is judged as far as it came. When `closed` fires, whatever runs fails
 * at once and lets go of the port.
 */
export class Sbe37Base {
  protected readonly line: SensorLine
  readonly #connection: SensorConnection

  constructor(connection: SensorConnection, closed = new AbortController().signal) {
    this.#connection = connection
    this.line = createSensorLine(connection, closed)
  }

  async sendCommand(command: string, options: CommandOptions = {}): Promise<XmlReply | string | undefined> {
    const { ack = true, timeout = replyTimeoutMs, clearBuffer = true, expectXml = true } = options
    if (clearBuffer) await this.clearBuffer()
    const reply = ack ? this.parseResponse(expectXml, timeout) : undefined
    // Also after a failed write the reading must have ended, or the next command would find the stream taken.
    const [written] = await Promise.allSettled([this.line.write(`${command}\r`), reply])
    if (written.status === 'rejected') throw written.reason
    return reply
  }

  async parseResponse(expectXml = true, timeout = replyTimeoutMs): Promise<XmlReply | string> {
    const reply = await this.line.read(timeout, text => text.includes('<Executed/>') || findFailure(text) !== undefined)
    const failure = findFailure(reply)
    if (failure) throw new Error(failure)
    return expectXml ? this.parseXmlResponse(reply) : reply
  }

  parseXmlResponse = parseXml

  async clearBuffer(): Promise<void> {
    await this.line.read(quietMs)
  }

  async sendBreak(durationMs = 5000): Promise<void> {
    if (!this.#connection.rawDevice) throw new Error('UART raw device is not defined')
    try {
      await this.line.setBreak(true)
      await this.line.wait(durationMs)
    } finally {
      await this.line.setBreak(false)
    }
  }

  /** Brings the sensor out of its sleep, its sync mode or its logging. Takes 8 s, and 33 s when nothing answers. */
  async wakeUp(): Promise<void> {
    for (let count = 0; count < 5; count++) {
      await this.line.write(escape)
      await this.line.wait(100)
    }
    await this.sendBreak()
    await this.line.wait(100)
    await this.StopSampling()
    await this.line.wait(2000)
  }

  init = () => this.wakeUp()

  /** Gives up without a word: a sensor whose executed tag is off stops, but never says so. */
  async StopSampling(): Promise<void> {
    for (let attempt = 0; attempt < stopAttempts; attempt++) {
      if (await this.stop().catch(() => false)) return
      await this.line.wait(100)
    }
  }

  /** `isCarriageReturnOnly` is how a sensor in sync mode is asked. */
  async takeSample(isUtc = true, isCarriageReturnOnly = false): Promise<CtdSample> {
    const reply = await this.sendCommand(isCarriageReturnOnly ? '\r' : 'TS', { expectXml: false })
    return parseSample(reply as string, isUtc, isCarriageReturnOnly)
  }

  getConfigData = () => this.#getData('GetCD', 'ConfigurationData')
  getStatusData = () => this.#getData('GetSD', 'StatusData')
  getCalibrationData = () => this.#getData('GetCC', 'CalibrationCoefficients')
  getHardwareData = () => this.#getData('GetHD', 'HardwareData')
  getEventData = () => this.#getData('GetEC', 'EventCounters')
  resetEventData = () => this.runUntagged('ResetEC')

  setBaudRate = (rate = 9600) => this.run(`BaudRate=${rate}`)
  setExecuteTag = (on: boolean) => this.run(`OutputExecutedTag=${yesNo(on)}`)
  setReferencePressure = (pressure: number) => this.run(`ReferencePressure=${pressure}`)
  setSampleInterval = (seconds: number) => this.run(`SampleInterval=${seconds}`)
  enterQuietSession = () => this.run('QS')
  /** Gives the whole memory free for new samples. */
  initLogging = (isTwice = true) => this.#runConfirmed('InitLogging', isTwice)
  setSampleNumber = (number: number, isTwice = true) => this.#runConfirmed(`SampleNumber=${number}`, isTwice)
  setOutPutFormat = (format = 'default') => this.run(`OutputFormat=${{ raw: 0, xml: 2 }[format] ?? 1}`)
  setOutputTemp = (on: boolean) => this.run(`OutputTemp=${yesNo(on)}`)
  setTemperatureUnits = (unit: string) => this.run(`SetTempUnits=${unit === 'fahrenheit' ? 1 : 0}`)
  setOutputConductivity = (on: boolean) => this.run(`OutputCond=${yesNo(on)}`)
  setConductivityUnits = (unit: string) => this.run(`SetCondUnits=${{ 'mS/m': 1, 'uS/m': 2 }[unit] ?? 0}`)
  setOutputPressure = (on: boolean) => this.run(`OutputPress=${yesNo(on)}`)
  setPressUnits = (unit: string) => this.run(`SetPressUnits=${unit === 'psi' ? 1 : 0}`)
  setOutputSalinity = (on: boolean) => this.run(`OutputSal=${yesNo(on)}`)
  setOutputVelocity = (on: boolean) => this.run(`OutputSV=${yesNo(on)}`)
  setOutputSpecificConductivity = (on: boolean) => this.run(`OutputSC=${yesNo(on)}`)
  useScdDefault = (on: boolean) => this.run(`UseSCDefault=${on ? 1 : 0}`)
  setOutputSCA = (value: number) => this.run(`OutputSCA=${value}`)
  /** Either flag switches the number off. */
  sendTxSampleNumber = (value: number | boolean) => this.run(`TxSampleNum=${typeof value === 'number' ? value : 'N'}`)
  /** A sensor that samples may never fall quiet, so the input is not cleared first. */
  stop = () => this.run('\rStop', { clearBuffer: false })
  startLater = () => this.run('StartLater', { ack: false })
  setDateTime = (time = new Date(), isUtc = true) => this.run(`DateTime=${toDateText(time, isUtc)}`)

  async setStartDateTime(time = new Date(), isUtc = true, isStartedLater = true): Promise<true> {
    await this.run(`StartDateTime=${toDateText(time, isUtc)}`)
    if (!isStartedLater) return true
    await this.line.wait(500)
    return this.startLater()
  }

  /** Temperature, conductivity and pressure, in the units that our instruments expect. */
  protected async selectMeasuredValues(): Promise<void> {
    await this.setOutputTemp(true)
    await this.setTemperatureUnits('celsius')
    await this.setOutputConductivity(true)
    await this.setConductivityUnits('S/m')
    await this.setOutputPressure(true)
    await this.setPressUnits('dBar')
    await this.setOutputSpecificConductivity(false)
  }

  protected async run(command: string, options?: CommandOptions): Promise<true> {
    await this.sendCommand(command, options)
    return true
  }

  /** For what may be sent before the set-up switches the executed tag on: until then, echo and prompt are the whole answer. */
  protected async runUntagged(command: string): Promise<true> {
    const reply = (await this.sendCommand(command, { expectXml: false })) as string
    if (!reply.includes(command)) this.parseXmlResponse(reply)
    return true
  }

  /** The sensor does what loses data only when it is told twice. */
  async #runConfirmed(command: string, isTwice: boolean): Promise<true> {
    await this.run(command, { ack: false })
    if (!isTwice) return true
    await this.line.wait(2000)
    await this.run(command, { ack: false })
    // It need not answer, but it may refuse.
    const failure = findFailure(await this.line.read(500))
    if (failure) throw new Error(failure)
    return true
  }

  async #getData(command: string, member: string): Promise<unknown> {
    const reply = await this.sendCommand(command)
    if (typeof reply !== 'object' || !(member in reply)) throw new Error('Invalid data object received')
    return reply[member]
  }
}

/** MMDDYYYYhhmmss */
function toDateText(time: Date, isUtc: boolean): string {
  const [year, month, day, ...clock] = (isUtc ? formatUtcDateTime(time) : formatLocalDateTime(time)).split(/\D/)
  return [month, day, year, ...clock].join('')
}
