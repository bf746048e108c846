import { settings } from '@/base/settings'
import { between, entry, fixed, num, oneOf, read, required, set } from './notation'
import type { CommandEntry, CommandParameter, ParameterLimit, ResponseParserKind, SubCommand, TesselFieldType } from './types'

/**
 * The first generation: two bytes for each command, then the bytes of its values, without names, separators or line end.
 * All three families know the same commands, and the refresh reads them in this order.
 */
export const tesselCommands: Readonly<Record<string, CommandEntry>> = {
  inquireState: entry([read('inquireState', 'II', 'wordACK')]),
  /** The bytes follow the order of the caller's record. `getClock` answers in another: minute, second, day, hour, year, month. */
  setClock: entry(
    [order('setClock', 'SC')],
    [
      field('year', 'BCD', between(0, 9999)),
      field('month', 'BCD', between(1, 12)),
      field('day', 'BCD', between(1, 31)),
      field('hour', 'BCD', between(0, 23)),
      field('minute', 'BCD', between(0, 59)),
      field('second', 'BCD', between(0, 59)),
    ],
  ),
  getClock: entry([read('getClock', 'RC', 'dateACK')]),
  saveBaudRate: entry([order('saveBaudRate', 'SB')], [required(fixed('code', 'code', settings.saveBaudRateCode))]),
  setBaudRate: entry([order('setBaudRate', 'BR')], [required(oneOf('baud', 'baud', ['00', '11', '22', '33', '44', '55', '66', '77', '88', '99', '10', '12'].map(digitsAsWord)))]),
  getAll: entry([readBytes('getAll', 'GA', 784)]),
  getDeploymentConfig: entry([readBytes('getDeploymentConfig', 'GC', 512)]),
  getHeadConfig: entry([readBytes('getHeadConfig', 'GH', 224)]),
  getHardwareConfig: entry([readBytes('getHardwareConfig', 'GP', 48)]),
  powerDown: entry([order('powerDown', 'PD')]),
  /** In mV. */
  getBatteryVoltage: entry([read('getBatteryVoltage', 'BV', 'wordACK')]),
  transparentCompass: entry([order('transparentCompass', 'TC')]),
  getId: entry([readBytes('getId', 'ID', 14, 'stringACK')]),
  startWithoutRecorder: entry([order('startWithoutRecorder', 'ST')]),
  /** The time is the one in the deployment configuration. */
  startWithRecorderAtTime: entry([order('startWithRecorderAtTime', 'SD')]),
  acquireDataSample: entry([read('acquireDataSample', 'AD', 'voidACK')]),
  startWithRecorder: entry([order('startWithRecorder', 'SR')]),
  startAsciiWithoutRecorder: entry([order('startAsciiWithoutRecorder', 'AS')]),
  acquireAsciiDataSample: entry([order('acquireAsciiDataSample', 'AM')]),
  startNmeaWithoutRecorder: entry([order('startNmeaWithoutRecorder', 'NM')]),
  acquireNMEADataSample: entry([order('acquireNmeaDataSample', 'NS')]),
  setDeploymentConfig: entry([order('setDeploymentConfig', 'CC')], [required({ apiName: 'configFile', argument: 'configFile', type: 'Uint8Array' })]),
  // What may be asked during a measurement begins with a zero byte.
  remainingTimeOfAvg: entry([read('remainingTimeOfAvg', '\0A', 'wordACK')]),
  remainingTimeOfMeas: entry([read('remainingTimeOfMeas', '\0M', 'wordACK')]),
  inquireStateDuringMeas: entry([read('inquireStateDuringMeas', '\0I', 'voidACK')]),
  timeToNextMeas: entry([read('timeToNextMeas', 'MM', 'voidACK')]),
  continue: entry([order('continue', 'CO')]),
  commandMode: entry([order('commandMode', 'MC')]),
  retrievalMode: entry([order('retrievalMode', 'RM')]),
  setWaveInterval: entry([order('setWaveInterval', 'WI')], [field('interval', 'DWORD')]),
  setMeasurementInterval: entry([order('setMeasurementInterval', 'MI')], [field('interval', 'WORD')]),
}

function order(apiName: string, command: string): SubCommand {
  return set(apiName, command, 'voidACK')
}

function readBytes(apiName: string, command: string, byteLength: number, parser: ResponseParserKind = 'Uint8ArrayACK'): SubCommand {
  return { ...read(apiName, command, parser), byteLength }
}

function field(name: string, tesselType: TesselFieldType, limit?: ParameterLimit): CommandParameter {
  return { ...required(num(name, name, limit)), tesselType }
}

/** Two digit characters as the little-endian number that puts them on the wire in this order. */
function digitsAsWord(digits: string): number {
  return digits.charCodeAt(0) + 256 * digits.charCodeAt(1)
}
