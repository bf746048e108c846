/** What an instrument reports and nobody sets. */
import { fileName, largestSignedNumber } from '../common-parameters'
import { between, entry, get, getLimits, list, maxLength, num, numbers, read, required, set, text } from '../notation'

export const errorParameters = [num('asNumber', 'NUM'), text('asString', 'STR'), text('asLimits', 'LIM')]

/** Beam to XYZ, up to 4 × 4. */
export const transferMatrix = numbers('rows', 'cols', 'm11', 'm12', 'm13', 'm14', 'm21', 'm22', 'm23', 'm24', 'm31', 'm32', 'm33', 'm34', 'm41', 'm42', 'm43', 'm44')

export const readoutCommands = {
  readId: entry([get('getId', 'ID')], [text('instrumentName', 'STR', { ...maxLength(64), values: ['_', '.'] }), num('serialNumber', 'SN', between(0, largestSignedNumber))]),
  getHardware: entry(
    [get('getHardware', 'GETHW')],
    [
      num('fwDspVersion', 'FW'),
      num('fwDspMinorVersion', 'FWMINOR'),
      num('fwFpgaVersion', 'FPGA'),
      num('fWBootloaderVersion', 'BOOT'),
      text('boardDigitalRevision', 'DIGITAL'),
      text('boardInterfaceRevision', 'INTERFACE'),
      text('boardAnalogRevision', 'ANALOG'),
      text('boardAnalog2Revision', 'ANALOG2'),
      text('boardSensorRevision', 'SENSOR'),
    ],
  ),
  getError: entry([get('getError', 'GETERROR')], errorParameters),
  getVoltsAndCurrents: entry(
    [get('getVoltsAndCurrents', 'GETAD')],
    [
      num('rawPowerVolt', 'RAWPOWER'),
      num('inputCurrent', 'INPCUR'),
      num('transmitterInputCurrent', 'TXINPCUR'),
      num('transmitterCurrent', 'TXCUR'),
      num('actual5V3Volt', 'V5V3'),
      num('actual3V3Volt', 'V3V3'),
      num('capacityBankVolt', 'CAPBANK'),
      num('transmitterPowerVolt', 'TXPOWER'),
      num('dirBatteryVolt', 'DIRBATTERY'),
      num('batteryInVolt', 'BATTERYIN'),
      num('serialInVolt', 'SERIALIN'),
      num('ethernetInVolt', 'ETHIN'),
      num('testPoint32Volt', 'TP32'),
      num('testPoint33Volt', 'TP33'),
      num('testPoint34Volt', 'TP34'),
      num('testPoint35Volt', 'TP35'),
    ],
  ),
  getMemoryUse: entry(
    [get('getMemoryUse', 'GETMEM')],
    [
      num('primaryPlanData', 'PLAN'),
      num('primaryBurstData', 'BURST'),
      num('primaryAverageData', 'AVG'),
      num('secondaryPlanData', 'PLAN1'),
      num('secondaryBurstData', 'BURST1'),
      num('secondaryAverageData', 'AVG1'),
      num('total', 'TOTAL'),
    ],
  ),
  getPowerUse: entry([get('getPowerUse', 'GETPWR')], [num('secondaryPlanPower', 'PLAN'), num('secondaryBurstPower', 'BURST'), num('secondaryAveragePower', 'AVG'), num('total', 'TOTAL')]),
  /** Profiling ranges. */
  getMiscLimits: entry([getLimits('getMiscLimits', 'GETMISCLIM')], [num('averageProfilingRange', 'AVGPR'), num('burstProfilingRange', 'BURSTPR'), num('burstHrProfilingRange', 'BURSTHRPR')]),
  /** Of the primary and of the secondary plan. */
  getMeasuredPrecision: entry(
    [get('getPrecisionPrimary', 'GETPRECISION'), get('getPrecisionSecondary', 'GETPRECISION1')],
    [num('averageHorizontal', 'AVGHORZ'), num('burstHorizontal', 'BURSTHORZ'), num('burstVertical', 'BEAM5'), num('averageBeam', 'AVGBEAM'), num('burstBeam', 'BURSTBEAM')],
  ),
  getTransferMatrices: entry([get('getAverageBeamToXyz', 'GETXFAVG'), get('getBurstBeamToXyz', 'GETXFBURST')], transferMatrix),
  /** In dbar. */
  readAbsolutePressure: entry([read('readAbsolutePressure', 'READABSPRESSURE')], [num('pressure', 'VAL')]),
  readEchosounder: entry(
    [get('readEchosounder', 'READECHO')],
    [
      num('numRawSamplesPing1', 'NRAWSAMP1'),
      num('numRawCompressedPing1', 'NRAWXMIT1'),
      num('samplingFrequencyPing1', 'SAMPFREQ1'),
      num('rangeStartPing1', 'RANGESTART1'),
      num('numRawSamplesPing2', 'NRAWSAMP2'),
      num('numRawCompressedPing2', 'NRAWXMIT2'),
      num('samplingFrequencyPing2', 'SAMPFREQ2'),
      num('rangeStartPing2', 'RANGESTART2'),
      num('numRawSamplesPing3', 'NRAWSAMP3'),
      num('numRawCompressedPing3', 'NRAWXMIT3'),
      num('samplingFrequencyPing3', 'SAMPFREQ3'),
      num('rangeStartPing3', 'RANGESTART3'),
    ],
  ),
  readConfiguration: entry([set('readConfiguration', 'READCFG', 'multipleValuesOK')], [text('filename', 'FN', fileName)]),
  listDataFormats: entry([list('listDataFormats', 'LISTDF')], [required(num('id', 'ID')), required(text('description', 'DESC'))]),
  /** The instrument sends a line for each slot, of which only the last is read. */
  timeSlotTable: entry([list('listTimeSlotTable', 'SLOTTABLELIST', 'multipleValuesOK')], [num('time', 'TIME'), num('events', 'EVENTS')]),
}
