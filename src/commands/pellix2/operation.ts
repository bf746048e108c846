/** State, instrument settings, clock, logs and everything else that is no measurement. */
import { confirmationCode, fileName } from '../common-parameters'
import { action, bare, date, entry, flag, get, getLimits, list, num, numbers, oneOf, read, required, set, text } from '../notation'
import { errorParameters, transferMatrix } from '../orvex/readouts'

const settingsGroups = [
  bare('allConfiguration', 'CONFIG'),
  bare('instrument', 'INST'),
  bare('userCalibration', 'USER'),
  bare('calibration', 'CAL'),
  bare('production', 'PROD'),
  bare('ethernet', 'ETH'),
]

export const operationCommands = {
  readId: entry([get('readId', 'READID')], [text('instrumentName', 'STR'), num('serialNumber', 'SN')]),
  readHardware: entry(
    [get('readHardware', 'READHW')],
    [text('boardDigitalRevision', 'DIGITAL'), text('boardAnalogRevision', 'ANALOG'), text('boardSomRevision', 'SOM'), text('boardDevicetreeRevision', 'DEVICETREE')],
  ),
  readFirmware: entry(
    [get('readFirmware', 'READFW')],
    [text('fwStr', 'STR'), num('fwMajor', 'MAJOR'), num('fwMinor', 'MINOR'), num('fwPatch', 'PATCH'), text('fwExtra', 'EXTRA'), text('fwHash', 'HASH')],
  ),
  /** A line for each software component, always in the order FW, SW, PMC, BOOT, FPGA. */
  listVersions: entry(
    [list('listVersions', 'LISTVER')],
    [
      text('listVersionComponent', 'COMPONENT'),
      text('ListVersionString', 'STR'),
      num('listVersionMajor', 'MAJOR'),
      num('listVersionMinor', 'MINOR'),
      num('listVersionPatch', 'PATCH'),
      text('listVersionHash', 'HASH'),
    ],
  ),
  readInstrumentState: entry(
    [get('readInstrumentState', 'READSTATE')],
    [
      oneOf('mode', 'MODE', [1, 2, 3, 4, 5, 8, 9, 10, 11]),
      num('deploymentTime', 'DEPTIME'),
      num('measurementTime', 'MEASTIME'),
      date('currentInstrumentTime', 'CURRTIME'),
      oneOf('wakeUpReason', 'WAKEUP', [0, 1, 2, 3, 4, 5, 6]),
      flag('internalProcessing', 'INTPROC'),
    ],
  ),
  readError: entry([get('readError', 'READERROR')], errorParameters),
  /** In MB per day. */
  readMemoryUse: entry([get('readMemoryUse', 'READMEM')], numbers('total', 'vel', 'echo', 'extsens', 'ahrs')),
  /** In mW. */
  readPowerUse: entry([get('readPowerUse', 'READPWR')], [num('total', 'TOTAL'), num('velocity', 'VEL'), num('echo', 'ECHO'), num('externalSensor', 'EXTSENS'), num('ahrs', 'AHRS')]),
  /** In m/s. */
  readVelocityRange: entry([get('readVelocityRange', 'READVR')], [num('vertical', 'VERT'), num('horizontal', 'HORZ')]),
  readVelocity: entry([get('readVelocity', 'READVEL')], [num('samplingVolume', 'SVOL'), num('velocityAmbiguity', 'VAMBBEAM')]),
  readBattery: entry([get('readBattery', 'READBATTERY')], [num('voltage', 'VOLTAGE'), num('current', 'CURRENT'), num('power', 'POWER')]),
  readSpectrum: entry(
    [get('readSpectrum', 'READSPECTRUM', 'multipleLinesValuesOK')],
    [num('spectrumStartFrequency', 'FSTART'), num('spectrumStepFrequency', 'FSTEP'), num('numberOfBeams', 'NB'), num('channelsUsed', 'CH')],
  ),
  readXFVelocity: entry([get('readXFVelocity', 'READXFVEL')], transferMatrix),
  readAbsolutePressure: entry([read('readAbsolutePressure', 'READABSPRESSURE')], [num('pressure', 'PRESSURE')]),
  /** Sizes in bytes. */
  readRecorderStatus: entry([get('readRecorderStatus', 'READRECSTATUS')], [num('volumeSize', 'VS'), num('freeSize', 'FS'), num('totalFiles', 'TF'), num('freeFiles', 'FF')]),
  startInstrument: entry([action('start', 'START')]),
  triggerMeasurement: entry([set('triggerMeasurement', 'TRIG')]),
  instrumentMainSettings: entry(
    [set('setInstrument', 'SETINST'), get('getInstrument', 'GETINST'), getLimits('getInstrumentLimits', 'GETINSTLIM')],
    [
      oneOf('baudRate', 'BR', [115200, 230400, 460800, 921600]),
      oneOf('serialProtocol', 'RS', ['422']),
      oneOf('led', 'LED', ['ON', 'OFF', 'ON24H']),
      oneOf('orientation', 'ORIENT', ['AUTOXUPDOWN', 'AUTOYUPDOWN', 'AUTOZUPDOWN', 'ZUP', 'ZDOWN', 'XUP', 'XDOWN', 'YUP', 'YDOWN', 'AUTO3D', 'AHRS3D']),
      num('commandTimeout', 'CMTOUT'),
      num('dataRetrievalTimeout', 'DMTOUT'),
      num('confirmationTimeout', 'CFMTOUT'),
    ],
  ),
  instrumentUserSettings: entry(
    [set('setUser', 'SETUSER'), get('getUser', 'GETUSER'), getLimits('getUserLimits', 'GETUSERLIM')],
    [num('pressureOffset', 'POFF'), num('magneticDeclination', 'DECL'), num('hardIronX', 'HX'), num('hardIronY', 'HY'), num('hardIronZ', 'HZ')],
  ),
  /** What is set, and what is in use. */
  ethernetSettings: entry(
    [set('setEthernet', 'SETETH'), get('getEthernet', 'GETETH'), get('readEthernet', 'READETH')],
    [oneOf('dhcp', 'DHCP', ['ON', 'OFF']), text('ip', 'IP'), text('netmask', 'NETMASK'), text('gateway', 'GATEWAY')],
  ),
  writeAndReadClock: entry(
    [set('writeClock', 'WRITECLOCK'), get('readClock', 'READCLOCK')],
    [required(num('year', 'YEAR')), required(num('month', 'MONTH')), required(num('day', 'DAY')), required(num('hour', 'HOUR')), required(num('minute', 'MINUTE')), required(num('second', 'SECOND'))],
  ),
  writeAndReadClockAsString: entry([set('writeClockAsString', 'WRITECLOCKSTR'), read('readClockAsString', 'READCLOCKSTR')], [required(text('time', 'TIME'))]),
  loadDefault: entry([set('loadDefault', 'LOADDEFAULT')], settingsGroups),
  saveSettings: entry([set('saveSettings', 'SAVE')], settingsGroups),
  /** Only the last line of the reply is read. */
  listAll: entry([set('listAll', 'LISTALL', 'multipleValuesOK')], [text('saveToFile', 'FN')]),
  listConfiguration: entry([list('listConfiguration', 'LISTCFG')], [text('filename', 'FN', fileName)]),
  readCustomSWParameters: entry([get('readSwParams', 'READSWPARAMS')], [required(num('fileCounter', 'FC'))]),
  writeCustomSWParameters: entry([set('writeSwParams', 'WRITESWPARAMS')], [num('fileCounter', 'FC')]),
  /** Reports as texts what the next entry takes as flag and number. */
  readBurstHardware: entry([get('readBurstHW', 'READBURSTHW')], [text('en', 'EN'), text('vtx', 'VTX')]),
  writeBurstHardware: entry([set('writeBurstHW', 'WRITEBURSTHW', 'multipleValuesOK')], [flag('en', 'EN'), num('vtx', 'VTX')]),
  eraseTelemetry: entry([set('eraseTelemetry', 'ERASETM')], [required(confirmationCode)]),
  addLogEntry: entry([set('addToLog', 'ADDLOG')], [required(text('message', 'MSG'))]),
  deleteLog: entry([set('deleteLog', 'DELETELOG')]),
  /** The system log, in non-volatile memory or in RAM. */
  listLog: entry([list('listLog', 'LISTLOG', 'multipleLinesStringOK')], [oneOf('name', 'NAME', ['NVM', 'RAM'])]),
  deleteAlert: entry([set('deleteAlert', 'DELETEALERT')]),
  listAlert: entry([list('listAlert', 'LISTALERT', 'Uint8ArrayOK')]),
  /** Writes one register; the reply is a line of values. */
  writeModbus: entry([set('writeModbus', 'WRITEMODBUS', 'multipleValuesOK')], [oneOf('powerOutput', 'PWROUT', ['0V', '5V', '12V']), num('id', 'ID'), num('register', 'REG'), num('value', 'VAL')]),
  /** Reads 16-bit words. */
  listModbus: entry(
    [set('listModbus', 'LISTMODBUS', 'multipleValuesOK')],
    [oneOf('powerOutput', 'PWROUT', ['5V', '12V']), num('id', 'ID'), num('register', 'REG'), num('numberWords', 'NWORDS'), oneOf('type', 'TYPE', ['INPUT', 'HOLDING'])],
  ),
}
