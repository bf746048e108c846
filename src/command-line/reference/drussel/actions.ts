/*
 * Holds the notes on the Drussel's action and production commands: titles, explanations, example
 * exchanges, access and parameter texts. It is data built once at load, by helpers that shape the
 * recurring patterns. The notes are merged with those on read-outs and settings, and
 * documentFamily then matches them to the dictionary by entry id, by command keyword and by
 * parameter argument. What is left out here, such as the text of a parameter, is made from names
 * there, so short entries are complete as they stand.
 */
import { action, admin, choice, command, developer, exchange, production, versions, whole } from '../notation'

/**
 * Second line of the description of saving and of restoring, whose examples therefore name a
 * group, as in SAVE,CONFIG. It is text for the reader and checks nothing: whether a command
 * without a group is refused is up to the protocol.
 */
const needsArgument = 'At least one argument must be provided.'

/** A command that is answered with OK alone. */
const simple = (keyword: string, description: string, example = keyword) => ({
  commands: { [keyword]: command(description, exchange(example, 'OK')) },
})
/**
 * Texts for the groups of settings, shared by saving, restoring and resetting so that the three
 * differ only in the verb. The keys are the arguments as the command spells them. MISSION and
 * MAGCAL are given as two lines, and that has an effect: the builder makes a footnote of a
 * description with more than one line. With "Save" the first footnote is "* Save MISSION settings.
 * (Ref SETMISSION/GETMISSION)", a text that a test of the builder compares word for word. COMM has
 * its reference within a single line and so gets no footnote.
 */
const settingsGroups = (verb: string) => ({
  ALL: `${verb} all settings.`,
  CONFIG: `${verb} all settings except COMM, MISSION and MAGCAL.`,
  COMM: `${verb} communication settings. (Ref SETETH/GETETH)`,
  MISSION: { description: [`${verb} MISSION settings.`, '(Ref SETMISSION/GETMISSION)'] },
  MAGCAL: { description: [`${verb} MAGCAL settings.`, '(Ref SETMAGCAL/GETMAGCAL)'] },
})
/**
 * Marks commands that belong to a running measurement. The const assertion keeps "MEASUREMENT" as
 * a literal type; without it the list would widen to plain strings. Several entries pass this same
 * object as their only extra notes, so it must not be changed in place, while stop spreads it to
 * add its command text.
 */
const whileMeasuring = { scope: ['MEASUREMENT'] } as const

/**
 * Each key must be the id of an entry in the Drussel's dictionary, and each keyword under commands
 * must be spelled as there, since notes that match nothing have no effect. The order of the keys
 * doesn't matter: documentFamily follows the dictionary, and the tree sorts by sortIndex. The
 * helper simple returns a commands key, so an entry uses either it or commands of its own; with
 * both, the later would replace the other. Titles become labels in the tree, and tests look for
 * some of them. The DVLUPDATE example generates 101 progress lines, from 0 to 100.
 */
export const drusselActions = {
  // Measurement
  start: action(
    100,
    'Start',
    [
      'This command will start measurement, data output, and data recording.',
      'Measurements will continue until a STOP is issued or power is removed. The Drussel remains in an idle state and does not start measurements until a START is issued.',
    ],
    simple('START', 'Start measurement'),
  ),
  stop: action(110, 'Stop', "Stops the measurement. See the section on data collection in the instrument's manual.", {
    ...whileMeasuring,
    ...simple('STOP', 'Stop measurement.'),
  }),
  startFieldCal: action(
    115,
    'Start field calibration',
    'Start field calibration procedure. The field calibration will run until it is stopped by the STOP command.',
    simple('FIELDCAL', 'Start field calibration procedure'),
  ),
  startSpectrum: action(
    116,
    'Start spectrum analyzer',
    [
      'Runs the DVL as a spectrum analyzer. Its spectrum data are output in their raw form and stored on the recorder; no other sensor data are output.',
      'Altimeter and current profile are disabled, and the DVL sends no acoustic pulses. SETSPECTRUM configures the measurements, STOP ends the mode.',
    ],
    {
      ...admin,
      validFwVersion: versions('2.0'),
      note: [
        "The DVL's data packets are passed on directly: the family id in their header is the DVL's, 0x16, and not the Drussel's, 0x20.",
      ],
      ...simple('STARTSPECTRUM', 'Start spectrum analyzer'),
    },
  ),
  startNoiseTest: action(
    118,
    'Start noise test',
    'Runs the DVL in noise analysis mode, alternating between spectrum analyzer and current profile. The transmitters are off, so no acoustic energy is emitted. STOP ends the mode.',
    {
      ...admin,
      validFwVersion: versions('5.0'),
      note: [
        'Most parameters for spectrum analyzer and current profile are fixed and can not be changed with regular SET commands.',
      ],
      ...simple('STARTNOISETEST', 'Start noise test'),
    },
  ),
  triggerMeasurement: action(
    130,
    'Trigger measurement',
    'Triggers a measurement while the trigger source is COMMAND.',
    whileMeasuring,
  ),
  updatePos: action(140, 'Update position', 'Gives the running navigation a new position.', whileMeasuring),
  updateWaterTrack: action(
    142,
    'Update water track',
    'Gives the running water track a new mode or current.',
    whileMeasuring,
  ),
  applyAHRS: action(144, 'Apply AHRS type', 'Changes the type of the running AHRS.', whileMeasuring),
  applyNAV: action(
    146,
    'Apply navigation settings',
    'Changes whether the running navigation uses the water track.',
    whileMeasuring,
  ),
  applyTag: action(148, 'Apply tag', 'Puts a named tag into the data.', whileMeasuring),

  // Saved settings
  saveSettings: action(
    120,
    'Save settings',
    ['This command makes the current settings permanent or new default following a power cycle.', needsArgument],
    {
      note: [
        'START saves the CONFIG, COMM and MISSION settings by itself, but never the MAGCAL settings. After a reboot, from a power glitch for example, the next START may therefore run with another magnetometer calibration. SAVE,MAGCAL or SAVE,ALL makes it permanent.',
      ],
      ...simple('SAVE', 'Save active settings', 'SAVE,CONFIG'),
      parameters: settingsGroups('Save'),
    },
  ),
  restoreSettings: action(
    122,
    'Restore saved settings',
    [
      'Copies the saved settings into the active ones, to undo unwanted changes or to discard the magnetometer calibration of a field calibration.',
      needsArgument,
    ],
    {
      ...simple('RESTORE', 'Restore settings from saved values', 'RESTORE,CONFIG'),
      parameters: settingsGroups('Restore'),
    },
  ),
  setDefaultSettings: action(
    124,
    'Reload default settings',
    'Gives the chosen groups of settings their default values.',
    { parameters: settingsGroups('Reset') },
  ),
  rebootInstrument: action(200, 'Reboot', 'Restarts the instrument.'),
  resetInstrument: action(210, 'Reset', 'Resets the instrument.', admin),

  // Recorder
  formatRecorder: action(
    270,
    'Format recorder',
    "Format recorder. Note! This erases all measurement data and can't be undone.",
    { ...admin, ...simple('FORMAT', 'Format recorder') },
  ),
  download: action(
    280,
    'Download',
    'Downloads data from the recorder, in the same binary record format as the live output.',
    {
      ...admin,
      note: [
        'FID is the file id in the first column of LISTFILES. Without FID, TSTART and TEND all data of the latest FID are output.',
      ],
      commands: {
        DOWNLOAD: command(
          'Read file data',
          exchange('DOWNLOAD,FID=3', '[sensor data of the file]'),
          exchange('DOWNLOAD,FID=3,SA=0,LEN=2256,SRC=1,CRC=1', '2256', '[data]', 'CRC32 (8 bytes)'),
        ),
      },
      parameters: {
        FID: whole('File ID as given in the first column when doing LISTFILES.'),
        SRC: choice(
          [
            'Data source.',
            "Each FID has three data sets: the Drussel's sensor data, the DVL's debug data and the instrument configuration. Without SRC the sensor data are returned.",
            'SRC=1 outputs the debug data as [length][data][crc32]; the data may be enciphered. The recorder holds about 150 h of sensor data but only about 50 h of debug data, so the oldest FIDs may have none.',
            "SRC=2 outputs two binary records with the id 0xA0. The first data byte is 0x20 for the Drussel's configuration and 0x10 for the DVL's.",
          ],
          ['Sensor data', 'Debug data', 'Instrument configuration'],
          { ...admin, defaultValue: 0 },
        ),
        SA: whole('Start address (offset) of the first byte to be returned'),
        LEN: whole('Number of bytes to be downloaded'),
        CRC: 'Use Cyclic redundancy check',
      },
    },
  ),

  // Firmware
  uploadDataRAM: action(
    400,
    'Upload data to RAM',
    [
      "Moves firmware, calibration data or imprints from the host into the firmware's RAM. The instrument answers ACK at once and then waits for the data.",
      'They follow as raw bytes: LENGTH (4 bytes, little-endian, counting DATA alone), DATA, and the IEEE CRC-32 of DATA (4 bytes, little-endian).',
      'The instrument answers OK if the CRC matches, otherwise FAIL. More than one second without data makes the upload fail. After the upload of a firmware image, FWUPDATE boots it.',
    ],
    {
      ...admin,
      note: ['Send no data before the ACK has arrived, or the upload fails now and then.'],
      commands: {
        UPLOAD: command(
          'Upload data from host to firmware RAM.',
          exchange('UPLOAD', 'ACK'),
          exchange('[send firmware binary to device ([4 bytes len]:[data]:[4 bytes crc32])]', 'OK'),
        ),
      },
    },
  ),
  fwUpdate: action(
    401,
    'Update firmware',
    [
      'Updates the firmware from the image that UPLOAD has brought, and fails at once without a valid one. The instrument answers ACK, copies the image to non-volatile memory and answers OK, typically after a few seconds.',
      'It then resets, and the bootloader swaps the new image with the running one and boots it; if that fails it swaps back. The instrument is unresponsive for about 40 s, possibly more than a minute, and prints its welcome message on the serial interface at the end. After a power loss the update resumes.',
      'Verify the version with GETFW. The update is not permanent: after a reset or power cycle the bootloader reverts to the previous image unless FWCONFIRM was sent.',
    ],
    {
      ...admin,
      commands: {
        FWUPDATE: command(
          'Update firmware',
          exchange(
            'FWUPDATE',
            'ACK',
            '[system will copy firmware]',
            'OK',
            '[system will reset and swap firmware]',
            'Tavrel Drussel1000.',
            'Version 1.0.1',
            'OK',
          ),
        ),
      },
    },
  ),
  dvlUpdate: action(
    402,
    'Update DVL firmware',
    "Updates the DVL's firmware from the data that UPLOAD has brought: a .ldr file in Intel HEX format, with Windows or Unix line ends. This takes several minutes.",
    {
      ...admin,
      note: ['The progress indications do not support NMEA format.'],
      commands: {
        DVLUPDATE: command(
          'Update DVL firmware',
          exchange(
            'DVLUPDATE',
            'ACK',
            ...Array.from({ length: 101 }, (_, percent) => `DVLUPDATE,PROGRESS=${percent}`),
            'OK',
          ),
        ),
      },
    },
  ),
  fwConfirm: action(
    403,
    'Confirm firmware update',
    [
      'Make the currently running firmware permanent.',
      'After UPLOAD and FWUPDATE the bootloader returns to the previous firmware at the next boot, unless FWCONFIRM is given on the new one. A firmware that cannot boot thus never leaves the device unusable.',
    ],
    { ...admin, ...simple('FWCONFIRM', 'Confirm firmware update') },
  ),
  fwSetPending: action(
    404,
    'Set pending firmware update',
    [
      'This command tells the bootloader to do a firmware image swap on the next reboot.',
      'For development only: in a normal update FWUPDATE arranges the swap.',
    ],
    { ...developer, ...simple('FWPEND', 'Force firmware image swap') },
  ),

  // Service
  transparentModeEnable: action(1100, 'Transparent mode enabled', 'Enables transparent mode.', {
    ...admin,
    commands: { TRANSP_MODE_EN: command('Enables transparent mode', 'TRANSP_MODE_EN') },
  }),
  transparentModeDisable: action(1101, 'Transparent mode disabled', 'Disables transparent mode.', {
    ...admin,
    commands: { TRANSP_MODE_DISABLE: command('Disables transparent mode', 'TRANSP_MODE_DISABLE') },
  }),
  dvlBootModeEnable: action(1110, 'DVL boot mode enabled', "Enables the DVL's boot mode.", admin),
  dvlBootModeDisable: action(1111, 'DVL boot mode disabled', "Disables the DVL's boot mode.", admin),
  internalControlFunctions: action(
    1120,
    'Internal control functions',
    'Switches internal modes and power domains.',
    admin,
  ),
  internalTestFunctions: action(1130, 'Internal test functions', 'Tests the memories.', admin),
  downloadDataRAM: action(1140, 'Download data from RAM', "Outputs the data in the firmware's RAM.", admin),
  clearAssertInfo: action(1200, 'Clear assert information', 'Erases the record of the last failed assertion.', admin),
  clearDevAlertReports: action(1210, 'Clear alert reports', 'Erases the alert reports.', admin),
  clearSyslog: action(1220, 'Clear system log', 'Erases the system log.', admin),

  // Production
  writeCalibration: production(1300, 'Write calibration', 'Stores the calibration data that UPLOAD has brought.'),
  writeImprints: production(1310, 'Write imprints', 'Stores the imprints that UPLOAD has brought.'),
  verifyImprints: production(1320, 'Verify imprints', 'Verifies the imprints.'),
  eraseDeviceImprints: production(1330, 'Erase imprints', 'Erases the imprints of the device.'),
}
