import { settings } from '@/base/settings'
import { action, admin, anyMode, command, exchange, named, whole } from '../notation'

const dateFormat = 'yyyy-MM-dd HH:mm:ss'
const commandOrRetrieval = ['COMMAND', 'RETRIEVAL'] as const
const logName = 'Name of the log, in any letter case'

const confirmed = (keyword: string, description: string) => ({
  commands: { [keyword]: command(description, `${keyword},CODE=${settings.confirmCode}`) },
  parameters: { CODE: `Confirmation code, always ${settings.confirmCode}` },
})
const downloadParameters = {
  FN: 'File name',
  SA: whole('Offset of the first byte'),
  LEN: whole('Number of bytes'),
  CRC: { description: ['Add a CRC-16', 'cannot be enabled while CKS is 1.'] },
  CKS: { description: ['Add a checksum', 'cannot be enabled while CRC is 1.'] },
}
const settingsGroups = {
  CONFIG: 'The whole configuration',
  AVG: 'Average mode settings',
  INST: 'Instrument main settings',
  TMAVG: 'Average mode telemetry settings',
  PLAN: 'Deployment plan parameters',
  BURST: 'Burst settings',
  USER: 'Instrument user settings',
  TMBURST: 'Burst mode telemetry settings',
}

export const actions = {
  // Settings as a whole
  saveSettings: action(200, 'Save settings', 'Makes the chosen groups of settings permanent.', {
    parameters: settingsGroups,
  }),
  reloadDefault: action(210, 'Reload default settings', 'Gives the chosen groups of settings their default values.', {
    parameters: settingsGroups,
  }),
  readConfiguration: action(
    1250,
    'Read configuration file',
    'Reads a configuration from a file on the instrument.',
    admin,
  ),

  // Modes and start
  deployInstrument: action(
    220,
    'Deploy instrument',
    [
      'Starts the deployment at the given time, or at once without one. The reply is the number of seconds until then.',
      'Also saves the configuration, as SAVE,CONFIG does.',
    ],
    {
      note: [
        'After START the instrument begins to measure whenever it returns to measurement mode: when power is applied, or when data retrieval times out.',
        'After DEPLOY, once the deployment time has passed, it resynchronises its sampling to that time and to the configuration. Up to one average or burst interval may then pass before it pings.',
      ],
      commands: {
        DEPLOY: command('Deploy the instrument', exchange('DEPLOY,TIME="2020-12-18 15:30:00"', '592', 'OK')),
      },
      parameters: { TIME: { description: 'Deployment time', descriptionCommand: [dateFormat] } },
    },
  ),
  startInstrument: action(
    230,
    'Start instrument',
    'Starts measuring. Also saves the configuration, as SAVE,CONFIG does.',
    {
      commands: { START: command('Start the instrument', 'START,PLAN=0') },
      parameters: {
        PLAN: named('Which of the alternating plans runs first', { PrimaryPlan: 'Plan', SecondaryPlan: 'Plan1' }),
      },
    },
  ),
  startMeasurements: action(230, 'Start measurements', 'Starts measuring.'),
  triggerMeasurement: action(
    238,
    'Trigger measurement',
    'Triggers a measurement of an instrument that waits for this command.',
    { scope: ['MEASUREMENT'] },
  ),
  eeMode: action(232, 'Enter EE mode', 'Puts the instrument into EE mode.', { ...admin, scope: ['BOOTLOADER'] }),
  writeFirmwareMode: action(232, 'Enter write firmware mode', 'Sets instrument in write firmware mode.', {
    ...admin,
    scope: ['BOOTLOADER'],
    commands: { WF: command('Go into write firmware mode', 'WF') },
  }),
  commandMode: action(232, 'Enter command mode', 'Goes from confirmation mode into command mode.', {
    scope: ['CONFIRMATION'],
  }),
  retrievalMode: action(
    234,
    'Data retrieval mode',
    'Goes from confirmation mode into data retrieval mode, which gives access to the recorder.',
    { scope: ['CONFIRMATION'] },
  ),
  measurementMode: action(236, 'Enter measurement mode', 'Goes back to measuring with the current configuration.', {
    scope: ['CONFIRMATION', 'RETRIEVAL'],
  }),
  powerDown: action(250, 'Power down', 'Puts the instrument to sleep.'),
  dopplerWakeUp: action(
    500,
    'Wake Doppler processor',
    [
      'In measurement mode, send BBPWAKEUP before a command, so that the Doppler processor is ready to take it. Send it again when more than 2 seconds have passed since the previous command.',
      'When the mode is uncertain, send BBPWAKEUP before GETSTATE or INQ.',
    ],
    {
      scope: anyMode,
      commands: { BBPWAKEUP: command('Wakes up the Doppler processor (ethernet interface only)', 'BBPWAKEUP') },
    },
  ),

  // Recorder and telemetry file
  writeToFile: action(240, 'Write to file', 'Writes a tag or a string to a file.', {
    scope: ['COMMAND', 'CONFIRMATION', 'RETRIEVAL'],
    note: ['Fwrite STR and B64STR cannot be set together.'],
    commands: { FWRITE: command('Write a string to a file', 'FWRITE,FNUM=1,STR="ABCDEF"') },
    parameters: {
      FNUM: named(
        'File',
        { FileFromPlan: 'File defined in the PLAN command', TelemetryFile: 'Telemetry file' },
        { defaultValue: 0 },
      ),
      ID: named(
        'How the reader of the file is to take the string',
        { UseComment: 'Comment', UseDiveLocation: 'Dive location', UseSurfaceLocation: 'Surface location' },
        { defaultValue: 0 },
      ),
      STR: 'String, at most 200 characters',
      B64STR: { description: 'Base64 string for internal use, a multiple of 4 characters', ...admin },
    },
  }),
  writeTagOutput: action(245, 'Write tag', 'Writes a tag into the output.'),
  eraseFiles: action(
    260,
    'Erase files on recorder',
    'Erases all files on the recorder.',
    confirmed('ERASE', 'Erase all files on the recorder'),
  ),
  formatRecorder: action(
    270,
    'Format recorder',
    'Formats the recorder. This may take minutes, depending on its size.',
    confirmed('FORMAT', 'Format the recorder'),
  ),
  download: action(
    300,
    'Download',
    [
      'Reads a file from the recorder. With the file name alone the whole file follows directly, without a byte count, and ends at "OK".',
      'With SA and LEN the reply is the number of bytes to follow, the data, the CRC or checksum, and "OK". SA=0 with a large LEN fetches the whole file in this form and returns its real size first.',
    ],
    {
      scope: commandOrRetrieval,
      commands: {
        DOWNLOAD: command(
          'Read file data',
          exchange(
            'DOWNLOAD,FN="TestFile.orvex",SA=0,LEN=4096,CRC=1,CKS=0',
            '4096',
            '<binary or ASCII data>',
            '23432',
            'OK',
          ),
        ),
      },
      parameters: downloadParameters,
    },
  ),
  telemetryFileSize: action(420, 'Get telemetry file size', 'Returns the length of the telemetry file in bytes.', {
    scope: commandOrRetrieval,
    commands: {
      TMSTAT: { ...command('Get the size of the telemetry file', exchange('TMSTAT', '13500', 'OK')), sortIndex: 10 },
    },
  }),
  downloadTelemetry: action(
    430,
    'Download telemetry',
    'Reads the telemetry file, which is written during the measurement as the telemetry settings say.',
    {
      scope: commandOrRetrieval,
      commands: {
        DOWNLOADTM: command(
          'Read telemetry data',
          exchange(
            'DOWNLOADTM,SA=0,LEN=4096,CRC=1,CKS=0',
            '4096 (number of bytes that follow)',
            '<binary or ASCII data>',
            '23432 (checksum/crc value)',
            'OK',
          ),
        ),
      },
      parameters: downloadParameters,
    },
  ),
  saveHeader: action(
    440,
    'Save configuration to file',
    'Stores the complete configuration, the output of GETALL, in the telemetry file.',
  ),
  eraseTelemetryFile: action(450, 'Erase telemetry file', 'Erases the telemetry file.', {
    scope: commandOrRetrieval,
    note: ['The telemetry file can also be erased over FTP.'],
    ...confirmed('ERASETM', 'Erase the telemetry file'),
  }),
  readHeadFile: action(1240, 'Read HEAD file', 'Reads a HEAD file into the calibration system.', {
    ...admin,
    parameters: {
      FN: 'File name used on the calibration system',
      ERASE: 'Erase the file from the SD card after reading',
    },
  }),
  addDataLine: action(1270, 'Write data line to file', 'Writes a line of data to a file.', {
    ...admin,
    note: ['The data is B64 decoded before it is written binary to file.'],
    commands: {
      ADDLINE: command(
        'Add line to file',
        'ADDLINE,FN="fil.fil",DATA="VGhpcyBsaW5lIGlzIHdyaXR0ZW4gdG8gdGhlIGZpbGUgYXMgaXMu"',
      ),
    },
    parameters: { FN: 'File name', DATA: 'Base64 data, a multiple of 4 characters' },
  }),

  // Firmware and hardware
  invalidateFirmware: action(
    1040,
    'Invalidate firmware',
    'After the next boot the board stays in the bootloader until new firmware is uploaded. A break enters the bootloader.',
    {
      ...admin,
      ...confirmed('INVALIDATE FIRMWARE', 'Invalidate the firmware'),
    },
  ),
  validateFirmware: action(1050, 'Validate firmware', 'Marks the firmware as valid.', admin),
  secReboot: action(1060, 'Reboot secondary board', 'Restarts the secondary board.', {
    ...admin,
    ...confirmed('SECREBOOT', 'Reboot the secondary board'),
  }),
  sdToEthernetMode: action(1065, 'SD card to Ethernet', 'Hands the SD card over to the Ethernet interface.', admin),
  ledBlink: action(1210, 'Blink the System LED', 'Blinks the system light for about 10 seconds.', admin),
  receiveModeOn: action(1230, 'Receive mode on', 'Switches the receiver on for a test.', admin),

  // Logs
  clearLog: action(
    1310,
    'Clear log',
    'Resets and erases the log. SYS is the system log, which the firmware keeps for itself.',
    {
      ...admin,
      commands: { CLEARLOG: command('Reset the given log', exchange('CLEARLOG,NAME="SYS"', 'ok')) },
      parameters: { NAME: logName },
    },
  ),
  addLogEntry: action(1320, 'Add log entry', 'Adds a message to a log. The instrument gives it a time stamp.', {
    ...admin,
    commands: {
      ADDLOG: command('Add log entry', exchange('ADDLOG,NAME="DEPLOYMENT",MSG="Deployment log message"', 'OK')),
    },
    parameters: {
      NAME: logName,
      MSG: 'Message in ASCII, at most 120 characters',
      TS: "Time stamp in place of the instrument's own, yyyy-mm-dd hh:mm:ss",
    },
  }),
  saveLog: action(1340, 'Save log to file', 'Saves a log to a file on the instrument.', {
    ...admin,
    commands: {
      SAVELOG: command(
        'Save the given log',
        exchange('SAVELOG,NAME="DEPLOYMENT",FN="deploy.log"', 'OK'),
        exchange('SAVELOG,NAME="DEPLOYMENT",FN="deploy.bin",MODE=1', 'OK'),
      ),
    },
    parameters: {
      NAME: logName,
      FN: 'File name',
      MODE: named(
        'Form of the file',
        {
          ASCII: 'The file produced contains ASCII message strings.',
          BIN: 'The complete internal memory used by the log is saved to the file. This allows the log to be saved and transferred to new hardware.',
        },
        { defaultValue: 0 },
      ),
    },
  }),
  loadLog: action(
    1350,
    'Load log from file',
    'Replaces the log with the contents of the file, which must have been saved in binary form and be of the same size as the log.',
    {
      ...admin,
      commands: { LOADLOG: command('Load the given log', exchange('LOADLOG,NAME="DEPLOYMENT",FN="deploy.bin"', 'OK')) },
      parameters: { NAME: logName, FN: 'File name' },
    },
  ),
}
