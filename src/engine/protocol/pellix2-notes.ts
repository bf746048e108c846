/*
 * Gives the Pellix2 dictionary its descriptions, units, names of values, access levels and places
 * in the documentation. pellix2-catalogue looks an entry up by its dictionary key and passes both
 * to describeEntry, so the keys have to match the dictionary's. The table is built once, when the
 * module loads: group completes an entry, real and whole make the notes of numbers, and shared
 * objects are spread or referenced where entries have the same content. A developmentState of
 * 'Mock' or 'NotImplemented' also makes isCommandImplemented false for the entry's commands.
 */
import type { CommandScope, EntryNotes, ParameterNotes } from './command-reference'

// Every mode but the bootloader.
const anyMode: readonly CommandScope[] = ['COMMAND', 'CONFIRMATION', 'MEASUREMENT', 'RETRIEVAL']

/**
 * What an entry passes to group. The description is taken out because it is group's first
 * argument. Scope is omitted before it is added back as optional: in an intersection a property is
 * optional only if both sides have it so, and adding the optional one alone could leave it
 * required.
 */
type GroupNotes = Omit<EntryNotes, 'scope' | 'description'> & { scope?: readonly CommandScope[] }

/**
 * Completes an entry: the single description becomes a list of one line, and the scope falls back
 * to command mode. For example, startInstrument gives no scope and gets ['COMMAND'], while
 * inquireState passes anyMode and gets all four modes.
 */
function group(description: string, notes: GroupNotes): EntryNotes {
  // The notes are spread last so that they win over the default. A given scope replaces
  // ['COMMAND'] and isn't merged with it: commandMode ends up with ['CONFIRMATION'] alone, and
  // download has to name 'COMMAND' again beside 'RETRIEVAL'. A scope given as undefined would also
  // overwrite the default, since a spread copies keys whose value is undefined.
  return { scope: ['COMMAND'], description: [description], ...notes }
}

/**
 * Note of a measured quantity. It carries no isInteger, and the unit is mandatory, so a quantity
 * whose unit isn't stated gets a bare text instead, as POFF does with 'Pressure offset'. The unit
 * is passed on as written; CURRTIME and the TIME of deployInstrument use 'Time' in that place.
 */
const real = (description: string, unit: string): ParameterNotes => ({ description, unit })
/**
 * Note of a whole number. Without a unit the key is left out rather than set to undefined, because
 * spreading undefined adds nothing: whole('Beam number') gives a description and isInteger, and
 * whole('Length of a burst', 's') adds unit 's' to these.
 */
const whole = (description: string, unit?: string): ParameterNotes => ({
  description,
  isInteger: true,
  ...(unit && { unit }),
})

/**
 * Starting point of entries that mostly read something out. It has to be spread before an entry's
 * own fields, since several override it: loadDefault turns the section into 'ACTION',
 * readInstrumentState the state into 'Testing'. readFirmware and listVersions set developmentState
 * to undefined, which takes 'Complete' back. There is no sortIndex here, so each entry that
 * spreads this names its own.
 */
const info = { sectionType: 'INFO', access: 'User', developmentState: 'Complete' } as const
/**
 * Common to the alignment, rotation, coefficient and temperature bias entries of the three motion
 * sensors. They all share sortIndex 200, so that number doesn't tell them apart. The temperature
 * bias entry overrides access with 'Developer'; a change of access here reaches the others but not
 * that one.
 */
const calibration = {
  sectionType: 'CONFIGURATION',
  access: 'Admin',
  developmentState: 'Complete',
  sortIndex: 200,
} as const
/**
 * Also the base of calibrationProbeSamplingVolume, despite that entry's name, so a change here
 * moves it together with the production entries. The section is 'INFO' even for setProductionBeam.
 * productionInstrumentSettings narrows access to 'Developer' after the spread.
 */
const production = { sectionType: 'INFO', access: 'Admin', developmentState: 'Complete', sortIndex: 370 } as const
/**
 * Says nothing of access or place: an entry that spreads it adds its own sortIndex, and access
 * stays unset unless given. altimeterSettings replaces the state with 'Mock'. The configuration
 * entries after spectrumSettings write their sectionType out instead of spreading this, because it
 * would mark them 'Complete', a state that isn't claimed for them.
 */
const settings = { sectionType: 'CONFIGURATION', developmentState: 'Complete' } as const

/**
 * Sixteen notes for a matrix of four by four, from M11 to M44, with the row as first digit: row 2
 * and column 3 give M23, 'Row 2, column 3'. flatMap removes just one level of nesting, so the rows
 * are joined while each pair of key and text stays whole, as Object.fromEntries needs. Besides the
 * alignment and rotation entries, readXFVelocity spreads it after its ROWS and COLS.
 */
const matrix = Object.fromEntries(
  [1, 2, 3, 4].flatMap(row => [1, 2, 3, 4].map(column => [`M${row}${column}`, `Row ${row}, column ${column}`])),
)
/**
 * EN and 24 coefficients, eight for each of three axes. The axis letter is appended to the name,
 * so B1T and Y give the key B1TY with the text 'Coefficient B1T of the Y axis'. The accelerometer,
 * gyroscope and magnetometer calibrations and the accelerometer's temperature bias refer to this
 * one object, so a key added here is documented for all four.
 */
const coefficients = {
  EN: 'Use this calibration',
  ...Object.fromEntries(
    ['X', 'Y', 'Z'].flatMap(axis =>
      ['A', 'B', 'A1', 'A2', 'A3', 'B1T', 'B2T', 'B3T'].map(name => [
        name + axis,
        `Coefficient ${name} of the ${axis} axis`,
      ]),
    ),
  ),
}

/**
 * Stands alone in download and addDataLine and opens a longer text elsewhere: listAll makes it
 * 'File name on the recorder to write the list to', and planSettings continues it after a
 * semicolon. New wording therefore has to read well in both uses.
 */
const fileName = 'File name on the recorder'
/**
 * Shared by loadDefault and saveSettings, so each text has to suit restoring as well as saving. A
 * group needs the object form only where it states more than a description: CAL, PROD and ETH ask
 * for 'Admin', although loadDefault as a whole is open to 'User'. The const assertion keeps
 * 'Admin' a literal type instead of widening it to string.
 */
const settingsGroups = {
  CONFIG: 'All settings but the instrument settings and the user calibration',
  INST: 'Instrument settings',
  USER: 'User calibration',
  CAL: { description: 'Factory calibration', access: 'Admin' },
  PROD: { description: 'Production settings', access: 'Admin' },
  ETH: { description: 'Ethernet settings', access: 'Admin' },
} as const
/**
 * A function because the same breakdown is reported in two units: readMemoryUse calls it with
 * 'MB/day' and readPowerUse with 'mW', where TOTAL becomes the description 'Total' with unit 'mW'.
 * A key added here appears in both entries, so it has to exist in both replies.
 */
const shares = (unit: string) => ({
  TOTAL: real('Total', unit),
  VEL: real('Velocity measurement', unit),
  ECHO: real('Echo sounder', unit),
  EXTSENS: real('External sensor', unit),
  AHRS: real('Attitude and heading', unit),
})
/**
 * setProductionBeam and listProductionBeam refer to the same object, so what is written and what
 * is listed are described alike. Only the two beam numbers are marked as integers. The remaining
 * parameters are bare texts, which make no statement about unit or integrality; FREQ here has no
 * unit, unlike the kHz of the echograms.
 */
const beam = {
  BEAM: whole('Beam number'),
  THETA: 'Angle theta of the beam',
  PHI: 'Angle phi of the beam',
  FREQ: 'Frequency',
  BW: 'Bandwidth',
  HWBEAM: whole('Number of the beam in the hardware'),
  ZNOM: 'Nominal impedance',
}

/**
 * One object serves the SR of many entries, among them the altimeter, the spectrum and the
 * internal sensors. Entries hold a reference and not a copy, so a change made to it through one of
 * them would show in the others. An entry that needs different wording should get a note of its
 * own.
 */
const samplingRate = real('Sampling rate', 'Hz')
/**
 * Used wherever a BD parameter occurs. It is in metres, while echosounderSettings gives BINSIZE
 * and the transmission lengths beside it in millimetres, so values of that entry can't be compared
 * without conversion: a blanking distance of 0.5 is as long as a BINSIZE of 500.
 */
const blankingDistance = real('Distance to the first sample', 'm')
/**
 * Serves PL in the altimeter, velocity and probe check entries, and also PL1 and PL2, which
 * echogram makes. A change of unit here therefore reaches both echograms too.
 */
const powerLevel = real('Power level', 'dB')
/**
 * Describes the format as a plain integer, without names for its values. spectrumSettings doesn't
 * use it for that reason: its DF has a note of its own with the value name 'DF3'. It has to be
 * defined before telemetry, which reads it while the module loads; a const read earlier throws a
 * ReferenceError.
 */
const dataFormat = whole('Data format')
// What VTX holds is not known.
const burstHardware = { EN: 'Enabled', VTX: 'VTX' }
/**
 * What both telemetry entries have in common. telemetryAhrs takes it as it is, whereas
 * telemetryVelocity spreads it into a new object and adds NS and CY, so those two don't leak into
 * the attitude entry. A key added here is documented for both.
 */
const telemetry = {
  EN: 'Switches the telemetry on',
  FO: 'Writes the telemetry to a file',
  SO: 'Sends the telemetry over the serial line',
  DF: dataFormat,
}

/**
 * Makes the six notes of one echogram, with the channel number at the end of each key.
 * echosounderSettings spreads the results for 1 and 2 into one object; without the number the
 * second spread would overwrite the first, and six notes would be left instead of twelve. The
 * channel is limited to 1 and 2 because the firmware conditions tell only these apart.
 */
function echogram(channel: 1 | 2): Record<string, ParameterNotes> {
  // False for channel 1, and spreading false adds nothing, so CH1 and RAW1 have no validFwVersion
  // key at all. For channel 2 both CH2 and RAW2 receive the same list, with the single entry 2206
  // and minor 5.
  const laterFirmware = channel === 2 && { validFwVersion: [{ major: 2206, minor: 5 }] }
  // Three kinds of condition result for channel 2: FREQ2, XMIT2 and PL2 have none, CH2 and RAW2
  // take laterFirmware, and PULSECOMP2 has a list of its own with four major numbers, two of them
  // without a minor. A change to laterFirmware thus leaves pulse compression as it was. For
  // channel 1, CH1 and RAW1 come out just as whole would make them without a unit.
  return {
    [`FREQ${channel}`]: real(`Frequency of echogram ${channel}; a frequency switches it on`, 'kHz'),
    [`XMIT${channel}`]: real('Transmission length', 'mm'),
    [`PL${channel}`]: powerLevel,
    [`PULSECOMP${channel}`]: {
      description: 'Pulse compression',
      ...(channel === 2 && {
        validFwVersion: [{ major: 2203, minor: 10 }, { major: 3043 }, { major: 7017, minor: 2 }, { major: 8000 }],
      }),
    },
    [`CH${channel}`]: { description: 'Beams used, by their digits', isInteger: true, ...laterFirmware },
    [`RAW${channel}`]: { description: 'Interval of raw recording', isInteger: true, ...laterFirmware },
  }
}

/** By entry of the Pellix2 dictionary. */
export const pellix2Notes: Readonly<Record<string, EntryNotes>> = {
  readInstrumentState: group('Reads what the instrument is doing and why it started.', {
    ...info,
    docName: 'Read instrument state',
    sortIndex: 320,
    scope: anyMode,
    developmentState: 'Testing',
    parameters: {
      MODE: {
        description: 'Mode',
        valueNames: [
          'measurement',
          'command',
          'deploy',
          'retrieval',
          'confirmation',
          'preDeployment',
          'confirmationMeasurement',
          'confirmationDeploy',
          'confirmationPreDeploy',
        ],
      },
      DEPTIME: whole('Time since the deployment began; negative until it begins, 0 without one', 's'),
      MEASTIME: whole('Time since the measurement began; 0 without one', 's'),
      CURRTIME: real('Instrument clock', 'Time'),
      WAKEUP: {
        description: 'Cause of the last start',
        valueNames: ['badPower', 'powerOn', 'rtc', 'rs422', 'break', 'breakTimeout', 'wDog'],
      },
      INTPROC: 'Internal processing is running',
    },
  }),
  readId: group('Reads the name and the serial number.', {
    ...info,
    docName: 'Read instrument ID',
    sortIndex: 190,
    scope: anyMode,
    commands: { READID: { commandAlias: ['ID'] } },
    parameters: { STR: 'Instrument name', SN: whole('Serial number') },
  }),
  readError: group('Tells why the last command failed.', {
    ...info,
    docName: 'Read error',
    sortIndex: 330,
    scope: anyMode,
    parameters: { NUM: whole('Error number'), STR: 'Error text', LIM: 'Limits of the refused value' },
  }),
  loadDefault: group('Puts the named groups of settings back to their defaults.', {
    ...info,
    docName: 'Load defaults',
    sectionType: 'ACTION',
    sortIndex: 200,
    parameters: settingsGroups,
  }),
  listAll: group('Lists all settings and readings.', {
    ...info,
    docName: 'List all',
    sortIndex: 340,
    parameters: { FN: `${fileName} to write the list to` },
  }),
  listConfiguration: group('Lists the commands that set an instrument to this configuration.', {
    ...info,
    docName: 'List configuration',
    sectionType: 'CONFIGURATION',
    sortIndex: 300,
    parameters: { FN: `${fileName} to write the list to` },
  }),
  readHardware: group('Reads the revisions of the boards.', {
    ...info,
    docName: 'Read hardware',
    sortIndex: 1030,
    scope: anyMode,
    parameters: {
      DIGITAL: 'Digital board',
      ANALOG: 'Analog board',
      SOM: 'System on module',
      DEVICETREE: 'Device tree',
    },
  }),
  readFirmware: group('Reads the version of the main firmware.', {
    ...info,
    docName: 'Read firmware version',
    sortIndex: 1030,
    scope: anyMode,
    developmentState: undefined,
    parameters: {
      STR: 'Version',
      MAJOR: whole('Major number'),
      MINOR: whole('Minor number'),
      PATCH: whole('Patch number'),
      EXTRA: 'Addition to the version',
      HASH: 'Hash of the source',
    },
  }),
  listVersions: group('Lists the versions of all software components.', {
    ...info,
    docName: 'List versions',
    sortIndex: 1030,
    developmentState: undefined,
    commands: { LISTVER: { sortIndex: 20 } },
    parameters: {
      COMPONENT: 'Component',
      STR: 'Version',
      MAJOR: whole('Major number'),
      MINOR: whole('Minor number'),
      PATCH: whole('Patch number'),
      HASH: 'Hash of the source',
    },
  }),
  readMemoryUse: group('Estimates how much the present configuration records.', {
    ...info,
    docName: 'Read memory use',
    sortIndex: 120,
    parameters: shares('MB/day'),
  }),
  readPowerUse: group('Estimates the power that the present configuration takes.', {
    ...info,
    docName: 'Read power use',
    sortIndex: 140,
    parameters: shares('mW'),
  }),
  readVelocityRange: group('Reads the velocity range of the present configuration.', {
    ...info,
    docName: 'Read velocity range',
    sortIndex: 140,
    parameters: { VERT: real('Vertical range', 'm/s'), HORZ: real('Horizontal range', 'm/s') },
  }),
  calibrationAccelerometerAlignmentSettings: group('Matrix that aligns the accelerometer with the instrument.', {
    ...calibration,
    docName: 'Accelerometer alignment',
    parameters: matrix,
  }),
  calibrationGyroscopeAlignmentSettings: group('Matrix that aligns the gyroscope with the instrument.', {
    ...calibration,
    docName: 'Gyroscope alignment',
    parameters: matrix,
  }),
  calibrationMagnetometerAlignmentSettings: group('Matrix that aligns the magnetometer with the instrument.', {
    ...calibration,
    docName: 'Magnetometer alignment',
    parameters: matrix,
  }),
  calibrationAccelerometerTemperatureBiasSettings: group('Dependence of the accelerometer bias on temperature.', {
    ...calibration,
    docName: 'Accelerometer temperature bias',
    access: 'Developer',
    parameters: coefficients,
  }),
  calibrationAccelerometerSettings: group('Calibration of the accelerometer.', {
    ...calibration,
    docName: 'Accelerometer calibration',
    parameters: coefficients,
  }),
  calibrationAccelerometerRotationSettings: group('Rotation matrix of the accelerometer.', {
    ...calibration,
    docName: 'Accelerometer rotation',
    parameters: matrix,
  }),
  calibrationGyroscopeSettings: group('Calibration of the gyroscope.', {
    ...calibration,
    docName: 'Gyroscope calibration',
    parameters: coefficients,
  }),
  calibrationGyroscopeRotationSettings: group('Rotation matrix of the gyroscope.', {
    ...calibration,
    docName: 'Gyroscope rotation',
    parameters: matrix,
  }),
  calibrationMagnetometerSettings: group('Calibration of the magnetometer.', {
    ...calibration,
    docName: 'Magnetometer calibration',
    parameters: coefficients,
  }),
  calibrationMagnetometerRotationSettings: group('Rotation matrix of the magnetometer.', {
    ...calibration,
    docName: 'Magnetometer rotation',
    parameters: matrix,
  }),
  calibrationProbeSamplingVolume: group('Place of the probe’s sampling volume.', {
    ...production,
    docName: 'Probe sampling volume',
    parameters: { SDIST: 'Distance of the sampling volume' },
  }),
  planSettings: group('What every measurement of the deployment has in common.', {
    ...settings,
    docName: 'Plan',
    sortIndex: 70,
    parameters: {
      SA: 'Salinity',
      SV: real('Sound velocity; 0 when it is measured', 'm/s'),
      BURST: 'Switches bursts on',
      FN: `${fileName}; without one nothing is recorded`,
      SO: 'Sends the data over the serial line',
    },
  }),
  setProductionBeam: group('Describes one beam of the transducer head.', {
    ...production,
    docName: 'Set production beam',
    parameters: beam,
  }),
  listProductionBeam: group('Lists the beams of the transducer head.', {
    ...production,
    docName: 'List production beams',
    parameters: beam,
  }),
  productionInstrumentSettings: group('Identity and equipment as produced.', {
    ...production,
    docName: 'Production instrument settings',
    access: 'Developer',
    parameters: {
      STR: 'Instrument name',
      SN: whole('Serial number'),
      NB: whole('Number of beams'),
      FREQ: 'Frequency',
      SENSORMASK: whole('Mask of the sensors'),
    },
  }),
  altimeterSettings: group('Distance measurement to the surface or the sea bed.', {
    ...settings,
    docName: 'Altimeter',
    sortIndex: 150,
    access: 'Developer',
    developmentState: 'Mock',
    parameters: {
      BD: blankingDistance,
      RANGE: real('Largest distance', 'm'),
      PL: powerLevel,
      DF: dataFormat,
      SR: samplingRate,
    },
  }),
  burstSettings: group('Length and interval of the bursts, and what is measured in them.', {
    ...settings,
    docName: 'Burst',
    sortIndex: 70,
    parameters: {
      MI: whole('Time from one burst to the next', 's'),
      DURATION: whole('Length of a burst', 's'),
      VEL: 'Velocity',
      ECHO: 'Echo sounder',
      SPECTRUM: 'Spectrum',
      ALTI: { description: 'Altimeter', access: 'Developer' },
      EXTSENS: 'External sensor',
      AHRS: 'Attitude and heading',
      SENS: { description: 'Internal sensors', access: 'Developer' },
      PROBE: 'Probe check',
    },
  }),
  echosounderSettings: group('Up to two echograms, each with its own frequency.', {
    ...settings,
    docName: 'Echo sounder',
    sortIndex: 90,
    parameters: {
      SR: samplingRate,
      NBINS: whole('Number of bins'),
      BINSIZE: real('Length of a bin', 'mm'),
      BD: blankingDistance,
      DF: dataFormat,
      ...echogram(1),
      ...echogram(2),
    },
  }),
  echoMeasurementMiscSettings: group('A longer blanking distance for the echo sounder.', {
    ...settings,
    docName: 'Echo sounder, miscellaneous',
    sortIndex: 170,
    commands: { GETECHOMISC: { sortIndex: 10 } },
    parameters: { EN: 'Switches the extended blanking on', BD: blankingDistance },
  }),
  spectrumSettings: group('Frequency spectrum of what the transducers receive.', {
    ...settings,
    docName: 'Spectrum',
    sortIndex: 190,
    parameters: {
      SR: samplingRate,
      BW: 'Bandwidth',
      DEC: 'Thins the raw data out',
      NFFT: 'Number of frequency bins',
      NB: whole('Number of beams'),
      CHFULL: whole('Beam used with the full bandwidth'),
      CH: 'Beams used, by their digits',
      DF: { description: 'Data format', valueNames: ['DF3'] },
      NPINGS: whole('Pings averaged'),
      BD: blankingDistance,
    },
  }),

  // For the rest no state of development is stated. Modes, access and places are those of the like commands of the other
  // families; without a like command, access stays open and the place is a choice of ours.

  startInstrument: group('Starts measuring at once.', {
    docName: 'Start instrument',
    sectionType: 'ACTION',
    sortIndex: 230,
  }),
  velocityMeasurementSettings: group('Velocity measurement in the sampling volume.', {
    docName: 'Velocity',
    sectionType: 'CONFIGURATION',
    sortIndex: 80,
    parameters: {
      SR: samplingRate,
      PL: powerLevel,
      DF: dataFormat,
      XMIT: 'Transmission length',
      RECV: 'Receive length',
      VR: 'Velocity range',
      CY: 'Coordinate system',
      NPINGS: whole('Pings averaged'),
      BW: 'Bandwidth',
    },
  }),
  velocityMeasurementMiscSettings: group('Velocity range beyond the usual ones.', {
    docName: 'Velocity, miscellaneous',
    sectionType: 'CONFIGURATION',
    sortIndex: 160,
    parameters: {
      EN: 'Switches the extended velocity range on',
      VRFINE: 'Fine velocity range',
      EVR: 'Extended velocity range',
    },
  }),
  readVelocity: group('Reads what follows from the velocity settings.', {
    docName: 'Read velocity measurement',
    sectionType: 'INFO',
    sortIndex: 150,
    parameters: { SVOL: 'Sampling volume', VAMBBEAM: 'Velocity ambiguity along the beam' },
  }),
  readBattery: group('Reads the supply.', {
    docName: 'Read battery',
    sectionType: 'INFO',
    sortIndex: 150,
    parameters: { VOLTAGE: 'Voltage', CURRENT: 'Current', POWER: 'Power' },
  }),
  saveSettings: group('Keeps the named groups of settings when the instrument is switched off.', {
    docName: 'Save settings',
    sectionType: 'ACTION',
    sortIndex: 210,
    parameters: settingsGroups,
  }),
  externalSensorASettings: group('Sensor connected to the instrument.', {
    docName: 'External sensor A',
    sectionType: 'CONFIGURATION',
    sortIndex: 100,
    parameters: { EN: 'Switches the sensor on', ID: 'Identifier', TYPE: 'Kind of sensor', SR: samplingRate },
  }),
  syncSettings: group('Common timing with other instruments.', {
    docName: 'Synchronisation',
    sectionType: 'CONFIGURATION',
    sortIndex: 110,
    parameters: { EN: 'Switches it on', MODE: 'Role of this instrument', TYPE: 'Edge of the signal' },
  }),
  triggerMeasurement: group('Triggers one measurement.', {
    docName: 'Trigger measurement',
    sectionType: 'ACTION',
    sortIndex: 240,
  }),
  readRecorderStatus: group('Reads how full the recorder is.', {
    docName: 'Read recorder status',
    sectionType: 'INFO',
    sortIndex: 280,
    parameters: {
      VS: whole('Capacity in bytes'),
      FS: whole('Free bytes'),
      TF: whole('Number of files'),
      FF: whole('Number of free files'),
    },
  }),
  AHRSSettings: group('Attitude and heading.', {
    docName: 'Attitude and heading',
    sectionType: 'CONFIGURATION',
    sortIndex: 100,
    parameters: { SR: samplingRate, DF: dataFormat, ALG: 'How attitude is computed' },
  }),
  writeAndReadClock: group('The instrument clock, in numbers.', {
    docName: 'Clock',
    sectionType: 'CONFIGURATION',
    sortIndex: 20,
    parameters: {
      YEAR: whole('Year'),
      MONTH: whole('Month'),
      DAY: whole('Day'),
      HOUR: whole('Hour'),
      MINUTE: whole('Minute'),
      SECOND: whole('Second'),
    },
  }),
  writeAndReadClockAsString: group('The instrument clock, as text.', {
    docName: 'Clock as text',
    sectionType: 'CONFIGURATION',
    sortIndex: 30,
    parameters: { TIME: 'Date and time' },
  }),
  instrumentMainSettings: group('Serial line, indicator light, orientation and time-outs.', {
    docName: 'Instrument',
    sectionType: 'CONFIGURATION',
    sortIndex: 40,
    parameters: {
      BR: 'Baud rate',
      RS: 'Serial interface',
      LED: 'Indicator light',
      ORIENT: 'Orientation',
      CMTOUT: whole('Time-out in command mode', 's'),
      DMTOUT: whole('Time-out in data retrieval mode'),
      CFMTOUT: whole('Time-out in confirmation mode'),
    },
  }),
  readSpectrum: group('Reads the frequencies of the spectrum.', {
    docName: 'Read spectrum',
    sectionType: 'INFO',
    sortIndex: 200,
    parameters: {
      FSTART: 'First frequency',
      FSTEP: 'Distance between frequencies',
      NB: whole('Number of beams'),
      CH: whole('Beams used, by their digits'),
    },
  }),
  sensorSettings: group('Built-in sensors.', {
    docName: 'Internal sensors',
    sectionType: 'CONFIGURATION',
    sortIndex: 100,
    parameters: { SR: samplingRate, DF: dataFormat },
  }),
  readCustomSWParameters: group('Reads what the application keeps in the instrument.', {
    docName: 'Read software parameters',
    sectionType: 'INFO',
    sortIndex: 350,
    parameters: { FC: whole('File counter') },
  }),
  writeCustomSWParameters: group('Writes what the application keeps in the instrument.', {
    docName: 'Write software parameters',
    sectionType: 'CONFIGURATION',
    sortIndex: 350,
    parameters: { FC: whole('File counter') },
  }),
  probeCheckSettings: group('What is received along each beam over its range, to check the probe.', {
    docName: 'Probe check',
    sectionType: 'CONFIGURATION',
    sortIndex: 180,
    parameters: {
      SR: samplingRate,
      DF: dataFormat,
      NC: whole('Number of cells'),
      BD: blankingDistance,
      PL: powerLevel,
      NPINGS: whole('Pings averaged'),
    },
  }),
  readBurstHardware: group('Reads the settings of the burst hardware.', {
    docName: 'Read burst hardware',
    sectionType: 'INFO',
    sortIndex: 380,
    parameters: burstHardware,
  }),
  writeBurstHardware: group('Writes the settings of the burst hardware.', {
    docName: 'Write burst hardware',
    sectionType: 'CONFIGURATION',
    sortIndex: 380,
    parameters: burstHardware,
  }),
  measurementMode: group('Goes on with the measurement that was interrupted.', {
    docName: 'Enter measurement mode',
    sectionType: 'ACTION',
    sortIndex: 236,
    scope: ['CONFIRMATION', 'RETRIEVAL'],
  }),
  deployInstrument: group('Starts the deployment, now or at the given time.', {
    docName: 'Deploy instrument',
    sectionType: 'ACTION',
    sortIndex: 220,
    parameters: { TIME: real('Start', 'Time') },
  }),
  download: group('Reads a part of a file.', {
    docName: 'Download',
    sectionType: 'ACTION',
    sortIndex: 300,
    scope: ['COMMAND', 'RETRIEVAL'],
    parameters: {
      FN: fileName,
      SA: whole('First byte'),
      LEN: whole('Number of bytes'),
      CRC: 'Adds a cyclic redundancy check',
      CKS: 'Adds a checksum',
    },
  }),
  eraseFiles: group('Erases all files on the recorder.', {
    docName: 'Erase files on recorder',
    sectionType: 'ACTION',
    sortIndex: 260,
    parameters: { CODE: 'Confirmation code' },
  }),
  eraseTelemetry: group('Erases the telemetry file.', {
    docName: 'Erase telemetry file',
    sectionType: 'ACTION',
    sortIndex: 450,
    scope: ['COMMAND', 'RETRIEVAL'],
    parameters: { CODE: 'Confirmation code' },
  }),
  formatRecorder: group('Formats the recorder; everything on it is lost.', {
    docName: 'Format recorder',
    sectionType: 'ACTION',
    sortIndex: 270,
    parameters: { CODE: 'Confirmation code' },
  }),
  listFiles: group('Lists the files on the recorder.', {
    docName: 'List files',
    sectionType: 'INFO',
    sortIndex: 290,
    scope: ['COMMAND', 'RETRIEVAL'],
    parameters: { OPT: 'Names alone, or with sizes and dates' },
  }),
  commandMode: group('Leaves the measurement for command mode.', {
    docName: 'Enter command mode',
    sectionType: 'ACTION',
    sortIndex: 232,
    scope: ['CONFIRMATION'],
  }),
  powerDown: group('Sends the instrument to sleep.', {
    docName: 'Power down',
    sectionType: 'ACTION',
    sortIndex: 250,
  }),
  readEchosounder: group('Reads what follows from the echo sounder settings, for each ping.', {
    docName: 'Read echo sounder',
    sectionType: 'INFO',
    sortIndex: 150,
    parameters: Object.fromEntries(
      [1, 2, 3].flatMap(ping => [
        [`NRAWSAMP${ping}`, whole(`Raw samples of ping ${ping}`)],
        [`NRAWXMIT${ping}`, whole(`Compressed raw samples of ping ${ping}`)],
        [`SAMPFREQ${ping}`, `Sampling frequency of ping ${ping}`],
        [`RANGESTART${ping}`, `Start of the range of ping ${ping}`],
      ]),
    ),
  }),
  inquireState: group('Reads the mode as a number.', {
    docName: 'Inquire state',
    sectionType: 'INFO',
    sortIndex: 310,
    scope: anyMode,
  }),
  instrumentUserSettings: group('Corrections that the user may set.', {
    docName: 'User calibration',
    sectionType: 'CONFIGURATION',
    sortIndex: 50,
    parameters: {
      POFF: 'Pressure offset',
      DECL: 'Magnetic declination',
      HX: 'Hard iron, X axis',
      HY: 'Hard iron, Y axis',
      HZ: 'Hard iron, Z axis',
    },
  }),
  retrievalMode: group('Gives access to the recorder during a deployment.', {
    docName: 'Data retrieval mode',
    sectionType: 'ACTION',
    sortIndex: 234,
    scope: ['CONFIRMATION'],
  }),
  addLogEntry: group('Adds a line to the instrument’s log.', {
    docName: 'Add log entry',
    sectionType: 'ACTION',
    access: 'Admin',
    sortIndex: 1320,
    parameters: { MSG: 'Text' },
  }),
  deleteLog: group('Deletes the instrument’s log.', {
    docName: 'Delete log',
    sectionType: 'ACTION',
    access: 'Admin',
    sortIndex: 1310,
  }),
  deleteAlert: group('Deletes the alerts.', {
    docName: 'Delete alerts',
    sectionType: 'ACTION',
    sortIndex: 1330,
  }),
  listLog: group('Lists a log of the instrument.', {
    docName: 'List log',
    sectionType: 'INFO',
    access: 'Admin',
    sortIndex: 1330,
    parameters: { NAME: 'The system log in non-volatile memory or in RAM' },
  }),
  listAlert: group('Lists the alerts.', {
    docName: 'List alerts',
    sectionType: 'INFO',
    sortIndex: 1330,
  }),
  ethernetSettings: group('Network address of the instrument.', {
    docName: 'Ethernet',
    sectionType: 'CONFIGURATION',
    sortIndex: 60,
    parameters: {
      DHCP: 'Gets the address from the network',
      IP: 'Address',
      NETMASK: 'Net mask',
      GATEWAY: 'Gateway',
    },
  }),
  addDataLine: group('Adds a line to a file on the recorder.', {
    docName: 'Write data line to file',
    sectionType: 'ACTION',
    access: 'Admin',
    sortIndex: 1270,
    parameters: { FN: fileName, DATA: 'The line, as Base64 text' },
  }),
  telemetryVelocity: group('Velocities sent or stored as telemetry.', {
    docName: 'Velocity telemetry',
    sectionType: 'CONFIGURATION',
    sortIndex: 400,
    parameters: { ...telemetry, NS: whole('Number of samples'), CY: 'Coordinate system' },
  }),
  writeModbus: group('Writes a register of a Modbus device.', {
    docName: 'Write Modbus register',
    sectionType: 'ACTION',
    sortIndex: 1400,
    parameters: {
      PWROUT: 'Voltage supplied to the device',
      ID: whole('Device number'),
      REG: whole('Register'),
      VAL: whole('Value'),
    },
  }),
  listModbus: group('Reads registers of a Modbus device.', {
    docName: 'List Modbus registers',
    sectionType: 'INFO',
    sortIndex: 1400,
    parameters: {
      PWROUT: 'Voltage supplied to the device',
      ID: whole('Device number'),
      REG: whole('First register'),
      NWORDS: whole('Number of 16-bit words'),
      TYPE: 'Kind of registers',
    },
  }),
  telemetryAhrs: group('Attitude and heading sent or stored as telemetry.', {
    docName: 'Attitude and heading telemetry',
    sectionType: 'CONFIGURATION',
    sortIndex: 410,
    parameters: telemetry,
  }),
  readXFVelocity: group('Reads the matrix that turns beam velocities into XYZ.', {
    docName: 'Read velocity transfer matrix',
    sectionType: 'INFO',
    sortIndex: 370,
    parameters: { ROWS: whole('Rows'), COLS: whole('Columns'), ...matrix },
  }),
  readAbsolutePressure: group('Reads the pressure without offset.', {
    docName: 'Read absolute pressure',
    sectionType: 'INFO',
    sortIndex: 360,
    parameters: { PRESSURE: 'Absolute pressure' },
  }),
}
