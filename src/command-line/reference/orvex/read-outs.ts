/*
 * Builds the reference entries for commands that return information: identity, state, errors,
 * limits, files, logs and sensor streams. Tables of mode codes, data formats and event bits come
 * first, and the entries turn them into notes, sample replies and parameter texts, so that one
 * table can feed a whole listing. Two small helpers compose sample exchanges that would otherwise
 * be repeated. All of it runs once at load and depends on no outside state, but the tables and
 * `inquiry` must be initialised before the object that reads them.
 */
import { admin, anyMode, choice, command, exchange, info, matrix, named, real, versions, whole } from '../notation'

/**
 * The codes are strings because their leading zeros are part of the four-digit reply; as numbers,
 * 0002 would print as 2. `inquireState` turns each pair into a note line such as "0002: command".
 * The INQ examples of that entry are written out separately, with a shorter wording for 0000 and
 * none for 0006, so a new mode that deserves an example has to be added there too. The pairs keep
 * their order in the note.
 */
const modeCodes = [
  ['0000', 'bootloader or firmware upgrade'],
  ['0001', 'measurement'],
  ['0002', 'command'],
  ['0004', 'data retrieval'],
  ['0005', 'confirmation'],
  ['0006', 'FTP mode'],
]
/**
 * Copies the sample exchange and sets the description after the spread, so this text wins if the
 * exchange already has one. The mode is set between "In" and "mode": `inquiry('0002', 'command')`
 * is described as "(In command mode)". A name that already ends in "mode", like the one for 0006
 * in `modeCodes`, would repeat the word and needs shortening first.
 */
const inquiry = (code: string, mode: string) => ({ ...exchange('INQ', code), description: `(In ${mode} mode)` })

/** The elements come row by row with three decimals; "..." stands for each. */
function matrixQuery(keyword: string, size: number) {
  // The names come from the same `matrix` helper that describes the parameters, so the sample
  // reply and the documented elements cannot drift apart. Their order is the order in which that
  // helper adds its keys, which JavaScript keeps for names such as M11. Names that were plain
  // integers would be sorted by value instead, and the row-by-row sequence would then hang on
  // their numbers.
  const elements = Object.keys(matrix(size)).map(name => `${name}=...`)
  // The keyword is both the command sent and the first field of the reply. `join()` without an
  // argument separates with commas, so size 3 starts "GETXFAVG,ROWS=3,COLS=3," and the elements
  // follow in the same line. ROWS and COLS are equal because a single size is taken; a sample for
  // a matrix that is not square would need a second argument.
  return exchange(keyword, [keyword, `ROWS=${size}`, `COLS=${size}`, ...elements].join())
}

/**
 * `listDataFormats` makes one reply line from each pair: 3 becomes `LISTDF, 3, "DF3 Binary v3"`.
 * Since the keys are integers, `Object.entries` returns them in ascending order wherever they
 * stand in the source, so a new format appears at its numeric place. The names are put between
 * double quotes without escaping and must not contain any. The DF parameters of the measurement
 * settings have their own wording and do not read this table.
 */
const dataFormats = {
  2: 'Binary v2',
  3: 'Binary v3',
  20: 'Bottom Track Binary',
  100: 'NMEA $PQVLI/$PQVLS/$PQVLC',
  101: 'NMEA $PQVLI1/$PQVLS1/$PQVLC1',
  102: 'NMEA $PQVLI2/$PQVLS2/$PQVLC2',
  103: 'NMEA $PQVLH3/$PQVLS3/$PQVLC3',
  104: 'NMEA $PQVLH4/$PQVLS4/$PQVLC4',
  150: 'PD0 - XYZ-Coordinates',
  200: 'NMEA $PQVLA',
  201: 'NMEA $PQVLA w/tags',
  300: '$PQVLBT',
  301: '$PQVLBT w/tags',
  302: '$PQVLBT/$PQVLS',
  303: '$PQVLBT/$PQVLS w/tags',
  304: '$PQVLBT3 w/tags',
  305: '$PQVLBT4',
  500: 'Wave Orvex',
  501: 'Wave NMEA',
  502: 'Wave Kestrin',
}

/**
 * The values are bit positions, not masks; `timeSlotTable` computes the mask as `2 ** bit`, so
 * STT_SENSORS reads "bit 8 (256)". The masks in its sample reply decode with this table: 772 is
 * 512 + 256 + 4, hence STT_TEMP_PRESS, STT_SENSORS and STT_BURST; 514 is 512 + 2, with STT_CP
 * instead; 516 is 512 + 4; and 32768 is bit 15, END_STT, which closes the table. Entering a mask
 * here, such as 256 for 8, would make the computed value wrong.
 */
const eventBits = {
  STT_CP: 1,
  STT_BURST: 2,
  STT_ALTI_BURST: 3,
  STT_ALTI_CP: 4,
  STT_BT_BURST: 5,
  STT_BT_CP: 6,
  STT_SENSORS: 8,
  STT_TEMP_PRESS: 9,
  END_STT: 15,
}

/**
 * The order of sample exchanges can matter. In `getError` they tell one story: SETAVG accepts a
 * cell size of 2.5, SAVE then fails, and GETERROR reports the range 0.20 to 2.00. In
 * `timeSlotTable` the slots 1 to 7 are multiplied by 500,000 µs, giving 0.5 s to 3.5 s before the
 * end at 4 s. DEPTIME carries its meaning in the sign: -60 is a minute before the start, 60 a
 * minute into the deployment. `getTransferMatrices` documents the elements of size 4, although its
 * GETXFAVG sample has size 3.
 */
export const readOuts = {
  // Identity and state
  readId: info(190, 'Get instrument ID', 'Returns the name and the serial number of the instrument.', {
    commands: {
      ID: command('Get instrument Id', exchange('ID', '"Veyra1000",900002'), exchange('ID,STR', '"Veyra1000"')),
    },
    parameters: { STR: 'Instrument name', SN: whole('Serial number') },
  }),
  getHardware: info(195, 'Get hardware', 'Returns the versions of the firmware and the revisions of the boards.', {
    parameters: {
      FW: whole('Firmware version'),
      FWMINOR: whole('Firmware minor version'),
      FPGA: whole('FPGA version'),
      BOOT: whole('Bootloader version'),
    },
  }),
  inquireState: info(
    310,
    'Inquire state',
    [
      'Returns the mode of the instrument as a code of four digits.',
      'Over RS-232 or RS-422, first send @@@@@@, wait 400 ms and flush the input buffer, in case the instrument is powered down or measures in a low-power mode.',
    ],
    {
      scope: ['COMMAND', 'CONFIRMATION', 'RETRIEVAL', 'MEASUREMENT'],
      note: ['Parameters used to represent instrument mode:', ...modeCodes.map(([code, mode]) => `${code}: ${mode}`)],
      commands: {
        INQ: command(
          'Inquires the instrument state',
          inquiry('0002', 'command'),
          inquiry('0001', 'measurement'),
          inquiry('0005', 'confirmation'),
          inquiry('0004', 'data retrieval'),
          inquiry('0000', 'firmware upgrade'),
        ),
      },
    },
  ),
  getInstrumentState: info(
    320,
    'Get instrument state',
    'Returns the mode of the instrument, its times, and why it last woke up.',
    {
      scope: anyMode,
      commands: { GETSTATE: command('Get the state of the instrument', 'GETSTATE,WAKEUP,CURRTIME') },
      parameters: {
        MODE: named('Mode', {
          startReceived: 'Measurement (START command received).',
          command: 'In command mode.',
          deploy: 'DEPLOY command received and deployment running.',
          retrieval: 'Data retrieval.',
          confirmation: 'Confirmation.',
          network: 'Network FTP.',
          preDeployment: 'DEPLOY command received, but deployment has not, yet started.',
          confirmationMeasurement: 'Confirmation in measurement mode.',
          confirmationDeploy: 'Confirmation in deploy mode.',
          confirmationPreDeploy: 'Confirmation in pre-deploy mode.',
          dataRetrieval: 'internal processing in progress.',
        }),
        DEPTIME: whole(
          [
            'Deployment time',
            'is 0 when no DEPLOY was received, negative for the seconds until the deployment starts, positive for the seconds it has been running.',
          ],
          's',
        ),
        MEASTIME: whole(
          ['Measurement time', 'is 0 when no START was received, otherwise the seconds of measuring.'],
          's',
        ),
        CURRTIME: { description: 'Current instrument time', unit: 'Time', descriptionCommand: ['YYYY-MM-DD HH:MM:SS'] },
        WAKEUP: named('Wake-up reason', {
          badPower: 'Last startup/reboot caused by loss/low voltage.',
          powerOn: 'Last startup/reboot caused by power on.',
          break: 'Last startup/reboot caused by BREAK command.',
          rtc: 'Last startup/reboot caused by Wakeup by Real time clock.',
          wDog: 'Last startup/reboot caused by WatchDog',
        }),
      },
    },
  ),
  getError: info(
    330,
    'Get error',
    'Describes the last error: its number, a text, and the valid range of the failing argument.',
    {
      scope: anyMode,
      commands: {
        GETERROR: command(
          'Get the last error',
          exchange('SETAVG,CS=2.5', 'OK'),
          exchange('SAVE,CONFIG', 'ERROR'),
          exchange('GETERROR', '40,"Invalid setting: Avg Cell Size","GETAVGLIM,CS=([0.20;2.00])"', 'OK'),
        ),
      },
      parameters: { NUM: whole('Error number'), STR: 'Text description', LIM: 'Valid limits as text' },
    },
  ),
  errorNumber: info(332, 'Get error number', 'Returns the number of the last error.'),
  errorString: info(334, 'Get error text', 'Returns the text of the last error.'),
  clockMs: info(200, 'Get clock with milliseconds', 'Returns the time of the clock, field by field.'),
  clockMsString: info(205, 'Get clock with milliseconds as string', 'Returns the time of the clock as one text.'),

  // What follows from the configuration
  getMemoryUse: info(120, 'Get memory usage', 'Returns how much of the recorder the configuration uses per hour.', {
    commands: { GETMEM: command('Get memory usage', 'GETMEM,TOTAL') },
    parameters: {
      PLAN: real('Primary plan', 'MB/h'),
      BURST: real('Primary burst', 'MB/h'),
      AVG: real('Primary average', 'MB/h'),
      PLAN1: real('Secondary plan', 'MB/h'),
      BURST1: real('Secondary burst', 'MB/h'),
      AVG1: real('Secondary average', 'MB/h'),
      TOTAL: real('Total', 'MB/h'),
    },
  }),
  getPowerUse: info(
    140,
    'Get power use',
    'Returns the power that the configuration uses, adjusted to the supply voltage at the time of the command. The plan values include the sleep power.',
    {
      commands: { GETPWR: command('Get power use', 'GETPWR,TOTAL') },
      parameters: {
        PLAN: real('Plan', 'mW'),
        BURST: real('Burst', 'mW'),
        AVG: real('Average', 'mW'),
        TOTAL: real('Total', 'mW'),
      },
    },
  ),
  getMeasuredPrecision: info(
    150,
    'Get precision',
    'Returns the precision of the velocities that the configuration gives.',
    {
      commands: {
        GETPRECISION: command('Get the precision of the primary plan'),
        GETPRECISION1: command('Get the precision of the secondary plan'),
      },
    },
  ),
  getAll: info(340, 'Get all', 'Prints the complete configuration, or writes it to a file on the instrument.', {
    commands: { GETALL: command('Get the complete configuration', 'See GETALL chapter.') },
    parameters: { FN: 'File to write to' },
  }),
  getMiscLimits: info(360, 'Get configuration limits', 'Returns limits that the other limits commands cannot return.', {
    validFwVersion: versions('2180 3043 7010 8000'),
    commands: { GETMISCLIM: { ...command('Get configuration limits', 'GETMISCLIM,BURSTPR'), sortIndex: 20 } },
    parameters: {
      AVGPR: whole('Average profiling range', 'm'),
      BURSTPR: whole('Burst profiling range', 'm'),
      BURSTHRPR: whole('High-resolution burst profiling range', 'm', {
        validFwVersion: versions('2200 3043 7016 8000'),
      }),
    },
  }),
  getTransferMatrices: info(
    370,
    'Get transfer matrices',
    'Returns the matrix that takes beam velocities to XYZ. With one or two beams only ROWS and COLS are returned.',
    {
      note: [
        'Return is ROWS, COLS, M11, M12 ... M43, M44.',
        'Cell indexes are: first number for row and second index for column.',
      ],
      commands: {
        GETXFAVG: command('Get the transfer matrix of average measurements', matrixQuery('GETXFAVG', 3)),
        GETXFBURST: command('Get the transfer matrix of burst measurements', matrixQuery('GETXFBURST', 4)),
      },
      parameters: { ROWS: whole('Number of rows'), COLS: whole('Number of columns'), ...matrix(4) },
    },
  ),
  readEchosounder: info(380, 'Read echosounder sampling', 'Returns the raw sampling of each echosounder ping.'),
  listDataFormats: info(
    700,
    'List data formats',
    'Lists the output data formats, one line each with id and description.',
    {
      ...admin,
      commands: {
        LISTDF: {
          ...command(
            'List the data formats',
            exchange(
              'LISTDF',
              ...Object.entries(dataFormats).map(([id, name]) => `LISTDF, ${id}, "DF${id} ${name}"`),
              'OK',
            ),
          ),
          sortIndex: 20,
        },
      },
      parameters: { ID: whole('Id of the data format') },
    },
  ),
  timeSlotTable: info(1420, 'Time slot table', 'Lists the time slots, one line each with time and event mask.', {
    ...admin,
    commands: {
      SLOTTABLELIST: {
        ...command(
          'List the time slot table',
          exchange(
            'SLOTTABLELIST',
            'SLOTTABLELIST,0,772',
            'SLOTTABLELIST,62500,514',
            ...[1, 2, 3, 4, 5, 6, 7].map(slot => `SLOTTABLELIST,${slot * 500_000},516`),
            'SLOTTABLELIST,4000000,32768',
            'OK',
          ),
        ),
        sortIndex: 20,
      },
    },
    parameters: {
      TIME: whole('Time', 'µs'),
      EVENTS: whole([
        'Event mask:',
        ...Object.entries(eventBits).map(([name, bit]) => `bit ${bit} (${2 ** bit}) ${name}`),
      ]),
    },
  }),

  // Recorder and logs
  getRecorderState: info(280, 'Get recorder state', 'Returns the size of the recorder and how much of it is free.'),
  listFiles: info(290, 'List files', 'Lists the files on the recorder.', {
    scope: ['COMMAND', 'RETRIEVAL'],
    commands: { LISTFILES: command('List files on recorder', 'LISTFILES,OPT="NORMAL"') },
    parameters: { OPT: choice('Option', ['Normal file info.', 'Lists extended information.']) },
  }),
  printLog: info(1330, 'Print log', 'Prints the messages of a log, one line each with its date.', {
    ...admin,
    commands: {
      PRINTLOG: command(
        'Print the given log',
        exchange('PRINTLOG,NAME="DEPLOYMENT"', 'Tue Apr 16 00:05:39 2013 : Deployment log message', 'ok'),
      ),
    },
    parameters: { NAME: 'Name of the log, in any letter case' },
  }),

  // Sensors
  readAbsolutePressure: info(390, 'Read absolute pressure', 'Returns the pressure without the pressure offset.'),
  impedanceCableCouplerTest: info(
    400,
    'Cable coupler test',
    "Measures the impedance of the inductive modem's cable coupler.",
  ),
  pressureSensorInfo: info(
    1060,
    'Pressure sensor information',
    'Returns the production data and the range of the pressure sensor.',
    admin,
  ),
  startCompassContinuous: info(
    1070,
    'Compass parameter streaming mode',
    [
      'Prints a line about the instrument, a line of column names, and then 13 values for each sample, until a break.',
      'The columns: calHx calHy calHz heading pitch roll calAx calAy calAz gravity uncalTemperature RTCtemperature orientation.',
    ],
    {
      ...admin,
      commands: {
        COMPASSCONT: command(
          'Start printing compass parameters',
          exchange(
            'COMPASSCONT',
            'OK',
            '% Veyra100-DW - 900004, Firmware: 3055_8, time: 2021-06-09 22:30:30, (N average = 1, Magnetic gain setting = 1)',
            '% calHx calHy calHz heading pitch roll calAx calAy calAz gravity uncalTemperature RTCtemperature orientation',
            '...',
          ),
        ),
      },
      parameters: { NAVG: whole('Number of samples to average'), FN: 'File on the instrument to write the output to' },
    },
  ),
  startSensorContinuous: info(
    1080,
    'Sensor parameter streaming mode',
    [
      'Prints a line about the instrument, a line of column names, and then 6 values for each sample, until a break.',
      'The columns: Temperature sensor bridge pressure Tpress Rtemp.',
    ],
    {
      ...admin,
      commands: {
        SENSORCONT: command(
          'Start printing sensor parameters',
          exchange('SENSORCONT', 'OK', '...', '% Temperature sensor bridge pressure Tpress Rtemp', '...'),
        ),
      },
      parameters: {
        REF: whole([
          'Reference resistance Rref',
          '(453 Ohm) is used for this measurement only and not stored in the calibration system, whose value is the default.',
        ]),
        DLY: whole('Not used'),
      },
    },
  ),
}
