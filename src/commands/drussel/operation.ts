/** Everything that is no setting: updates, measuring, files, identity, calibration, diagnostic logs. */
import { largestSignedNumber } from '../common-parameters'
import { atLeast, bare, between, entry, flag, get, list, num, oneOf, read, required, set, text } from '../notation'
import { errorParameters } from '../orvex/readouts'

/**
 * `SAVE` and `SETDEFAULT` are given this same array, so a change here reaches both. `RESTORE` has
 * a list of its own, because its name for the keyword `COMM` is `comm`; a group added here has to
 * be added there too if it is to be restorable. Code that saves and restores with one set of names
 * has to translate that one: `communication` is known to `saveSettings` and `setDefaultSettings`,
 * but not to `restoreSettings`. The other four names and all five keywords agree.
 */
const settingsGroups = [bare('all', 'ALL'), bare('config', 'CONFIG'), bare('communication', 'COMM'), bare('mission', 'MISSION'), bare('magnetometerCalibration', 'MAGCAL')]

/**
 * Each entry joins one or more commands with the parameters they share; without a second argument
 * it has none. The key, the command's name and its keyword may all differ: `downloadDataRAM` holds
 * `ramDump`, which is sent as `RAMDUMP`. A third argument names the kind of reply where the usual
 * one does not fit, so it has to follow what the instrument answers and not what the command does:
 * `CLEARALERT` and `CLEARSYSLOG` have one, `CLEARASSERT` has none. `DOWNLOAD` insists on start
 * address and length only. The parameters of `GETERROR` come from the orvex tables, so a change
 * there alters this command too.
 */
export const operationCommands = {
  /** Into the RAM: a firmware image, calibration data or imprints. */
  uploadDataRAM: entry([set('upload', 'UPLOAD')]),
  fwSetPending: entry([set('fwSetPending', 'FWPEND')]),
  /** Without it the previous firmware returns at the next start. */
  fwConfirm: entry([set('fwConfirm', 'FWCONFIRM')]),
  fwUpdate: entry([set('fwUpdate', 'FWUPDATE')]),
  dvlUpdate: entry([set('dvlUpdate', 'DVLUPDATE')]),
  start: entry([set('start', 'START')]),
  startSpectrum: entry([set('startSpectrum', 'STARTSPECTRUM')]),
  startNoiseTest: entry([set('startNoiseTest', 'STARTNOISETEST')]),
  /** Runs until `stop`. */
  startFieldCal: entry([set('fieldcal', 'FIELDCAL')]),
  stop: entry([set('stop', 'STOP')]),
  getError: entry([get('getError', 'GETERROR')], errorParameters),
  transparentModeDisable: entry([set('transparentModeDisable', 'TRANSP_MODE_DISABLE')]),
  transparentModeEnable: entry([set('transparentModeEnable', 'TRANSP_MODE_EN')]),
  /** Sources: 0 sensor data, 1 debug data, 2 configuration. Times in s. */
  listFiles: entry(
    [list('listFiles', 'LISTFILES', 'listFilesDrusselOK')],
    [num('maxNumberOfFiles', 'NFILES'), num('startTimeStamp', 'TSTART'), num('endTimeStamp', 'TEND'), oneOf('fileSource', 'SRC', [0, 1, 2])],
  ),
  /** Takes no confirmation code: the keyword alone erases everything. */
  formatRecorder: entry([set('format', 'FORMAT')]),
  download: entry(
    [set('download', 'DOWNLOAD', 'streamFilesOK')],
    [num('fileId', 'FID'), oneOf('fileSource', 'SRC', [0, 1, 2]), required(num('startAddress', 'SA')), required(num('readLength', 'LEN')), flag('useCyclicRedundancyCheck', 'CRC')],
  ),
  saveSettings: entry([set('saveSettings', 'SAVE')], settingsGroups),
  /** Says `comm` where the others say `communication`. */
  restoreSettings: entry(
    [set('restoreSettings', 'RESTORE')],
    [bare('all', 'ALL'), bare('config', 'CONFIG'), bare('comm', 'COMM'), bare('mission', 'MISSION'), bare('magnetometerCalibration', 'MAGCAL')],
  ),
  /** Only the last line of the reply is read. */
  getAll: entry([read('getAll', 'GETALL')]),
  setClockAsString: entry([set('setClockAsString', 'SETCLOCKSTR'), read('getClockAsString', 'GETCLOCKSTR')], [required(text('time', 'TIME'))]),
  triggerMeasurement: entry([set('trigger', 'TRIG')]),
  setDefaultSettings: entry([set('setDefault', 'SETDEFAULT')], settingsGroups),
  rebootInstrument: entry([set('reboot', 'REBOOT')]),
  resetInstrument: entry([set('reset', 'RESET')]),
  getId: entry([get('getId', 'ID')], [text('instrumentName', 'STR', atLeast(0)), num('serialNumber', 'SN', between(0, largestSignedNumber))]),
  getHardware: entry([get('getHardware', 'GETHW')], [text('boardDigitalRevision', 'DIGITAL'), text('boardAnalogRevision', 'ANALOG'), num('boardIMUVariant', 'IMU')]),
  getFirmware: entry(
    [get('getFirmware', 'GETFW')],
    [
      text('fwString', 'STR'),
      num('fwMajorVersion', 'MAJOR'),
      num('fwMinorVersion', 'MINOR'),
      num('fwPatchVersion', 'PATCH'),
      text('fwExtraVersion', 'EXTRA'),
      num('fwBuildVersion', 'BUILD'),
      text('fwHash', 'HASH'),
      num('fwDvlVersion', 'DVLFW'),
      num('fwDvlMinorVersion', 'DVLMINOR'),
      num('fwDvlBootVersion', 'DVLBOOT'),
      num('fwDvlFpgaVersion', 'DVLFPGA'),
    ],
  ),
  getProductionInfo: entry(
    [get('getProductionInfo', 'GETPROD')],
    [num('calibrationVersion', 'CALV'), num('imprintsVersion', 'IMPRV'), num('housing', 'H'), num('transducer', 'T'), num('connector', 'C'), num('pressureSensor', 'PS'), num('depthRating', 'DR')],
  ),
  writeCalibration: entry([set('writeCalibration', 'WRITECAL')]),
  readFactoryCalibration: entry([list('readCalibration', 'READCAL', 'streamFilesOK'), list('readCalibration1', 'READCAL1', 'streamFilesOK')]),
  eraseDeviceImprints: entry([set('clearImprints', 'CLEARIMPRINTS')]),
  writeImprints: entry([set('writeImprints', 'WRITEIMPRINTS')]),
  verifyImprints: entry([set('verifyImprints', 'VERIFYIMPRINTS')]),
  downloadDataRAM: entry([set('ramDump', 'RAMDUMP', 'streamFilesOK')]),
  readAssert: entry([list('readAssert', 'READASSERT', 'streamFilesOK')]),
  clearAssertInfo: entry([set('clearAssert', 'CLEARASSERT')]),
  readDevAlert: entry([list('readAlert', 'READALERT', 'streamFilesOK')]),
  clearDevAlertReports: entry([set('clearAlert', 'CLEARALERT', 'multipleLinesValuesOK')]),
  readSyslog: entry([list('readSyslog', 'READSYSLOG', 'streamFilesOK')]),
  listSyslog: entry([list('listSyslog', 'LISTSYSLOG', 'streamFilesOK')]),
  clearSyslog: entry([set('clearSyslog', 'CLEARSYSLOG', 'multipleLinesValuesOK')]),
  readDvlLog: entry([list('readDvlLog', 'READDVLLOG', 'streamFilesOK')]),
  internalControlFunctions: entry(
    [set('control', 'CTRL')],
    [
      bare('enableDvlTransparentMode', 'DVLTMON'),
      bare('disableDvlTransparentMode', 'DVLTMOFF'),
      bare('enableDvlPowerDomain', 'DVLPWRON'),
      bare('disableDvlPowerDomain', 'DVLPWROFF'),
      bare('enableDvlBootMode', 'DVLBOOTON'),
      bare('disableDvlBootMode', 'DVLBOOTOFF'),
      bare('enableAhrsPowerDomain', 'AHRSPWRON'),
      bare('disableAhrsPowerDomain', 'AHRSPWROFF'),
    ],
  ),
  internalTestFunctions: entry([set('test', 'TEST')], [bare('ram1', 'RAM1'), bare('ram2', 'RAM2'), bare('ram3', 'RAM3'), bare('flash1', 'FLASH1')]),
  dvlBootModeEnable: entry([set('dvlBootModeEnable', 'DVL_BOOT_MODE_ENABLE')]),
  dvlBootModeDisable: entry([set('dvlBootModeDisable', 'DVL_BOOT_MODE_DISABLE')]),
  listConfiguration: entry([list('listConfiguration', 'LISTCFG')]),
}
