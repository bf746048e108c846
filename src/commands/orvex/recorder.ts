/** The recorder, its files and the instrument logs. */
import { confirmationCode, fileName, logName } from '../common-parameters'
import { atMost, entry, flag, get, list, maxLength, num, oneOf, plainText, read, required, set, store, text } from '../notation'

export const recorderCommands = {
  /** 'la' gives the long form of the list. */
  listFiles: entry([list('listFiles', 'LISTFILES', 'listFilesOK')], [oneOf('option', 'OPT', ['normal', 'la'])]),
  getRecorderState: entry(
    [get('getRecorderState', 'RECSTAT')],
    [
      num('sectorSize', 'SS'),
      num('clusterSize', 'CS'),
      num('freeClusters', 'FC'),
      num('totalClusters', 'TC'),
      num('volumeSize', 'VS'),
      num('freeFiles', 'FF'),
      num('totalFiles', 'TF'),
      text('sdCardTypeAndFirmware', 'PNM'),
    ],
  ),
  download: entry(
    [set('download', 'DOWNLOAD', 'streamFilesOK')],
    [text('filename', 'FN', fileName), required(num('startAddress', 'SA')), required(num('readLength', 'LEN')), flag('useCyclicRedundancyCheck', 'CRC'), flag('useChecksum', 'CKS')],
  ),
  downloadTelemetry: entry(
    [set('downloadTelemetry', 'DOWNLOADTM', 'streamFilesOK')],
    [required(num('startAddress', 'SA')), required(num('readLength', 'LEN')), flag('useCyclicRedundancyCheck', 'CRC'), flag('useChecksum', 'CKS')],
  ),
  /** In bytes. */
  telemetryFileSize: entry([read('telemetryState', 'TMSTAT', 'numberOK')]),
  eraseFiles: entry([set('erase', 'ERASE')], [required(confirmationCode)]),
  /** Without the code only the keyword goes out: the instrument decides. */
  eraseTelemetryFile: entry([set('eraseTelemetryFile', 'ERASETM')], [confirmationCode]),
  /** Without the code only the keyword goes out: the instrument decides. */
  formatRecorder: entry([set('format', 'FORMAT')], [confirmationCode]),
  /** Appends Base64 text to a file on the recorder. */
  addDataLine: entry([set('addLine', 'ADDLINE')], [text('saveToFile', 'FN', fileName), text('data', 'DATA', plainText(200, '=+/'))]),
  writeToFile: entry(
    [set('writeToFile', 'FWRITE')],
    [oneOf('fileIdentifier', 'FNUM', [0, 1]), { ...oneOf('identifier', 'ID', [0, 1, 2]), limit: atMost(15) }, text('string', 'STR', maxLength(200)), text('stringBase64', 'B64STR', maxLength(200))],
  ),
  /** Writes the complete configuration into the telemetry file. */
  saveHeader: entry([store('storeHeader', 'STOREHEADERTM')]),
  /** Only the last line of the reply is read. */
  getAll: entry([set('getAll', 'GETALL', 'multipleValuesOK')], [text('saveToFile', 'FN')]),
  readHeadFile: entry([set('readHeadFile', 'HEADFILEREAD')], [text('saveToFile', 'FN'), flag('eraseFromSd', 'ERASE')]),
  secMisc: entry([set('setSecMisc', 'SETSECMISC'), get('getSecMisc', 'GETSECMISC')], [flag('recorderIsDirty', 'RECDIRTY'), flag('reformatNeeded', 'RECFORMAT')]),
  sdToEthernetMode: entry([set('sdToEthernetMode', 'SELRSIETH')]),
  /** The system log takes no entries from outside. */
  addLogEntry: entry([set('addToLog', 'ADDLOG')], [required(oneOf('name', 'NAME', ['DEPLOYMENT', 'INST4321'])), required(text('message', 'MSG', maxLength(120))), text('timeStamp', 'TS')]),
  clearLog: entry([set('clearLog', 'CLEARLOG')], [logName]),
  loadLog: entry([set('loadLog', 'LOADLOG')], [logName, required(text('saveToFile', 'FN'))]),
  printLog: entry([list('printLog', 'PRINTLOG', 'readLogOK')], [logName]),
  saveLog: entry([set('saveLog', 'SAVELOG')], [logName, required(text('saveToFile', 'FN')), oneOf('mode', 'MODE', [0, 1])]),
}
