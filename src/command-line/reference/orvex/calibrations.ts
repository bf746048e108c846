/*
 * Builds the reference entries for the calibration commands of the instrument as one plain object,
 * evaluated once when the module loads. Each entry comes from a helper of the notation module,
 * which receives a sort number, a title, a description and optional notes on commands and
 * parameters. Small local builders supply wording that several entries share. They are constants
 * holding arrow functions, so they must stand above the object whose initialiser calls them.
 */
import type { EntryNotes } from '@/engine/protocol/command-reference'
import { calibration, command, examples, exchange, matrix, production, real, versions, whole } from '../notation'

/**
 * Goes into the description of each entry made by `stored`, and is interpolated by hand where an
 * entry calls `calibration` with its own wording. The command it names is documented under
 * `storeCalibrationData`, so both texts have to change together.
 */
const storeHint = 'Use CALSAVE to store to non-volatile memory.'

/**
 * The title is used twice: `stored(1100, 'Temperature calibration')` also yields the description
 * "Temperature calibration command. Use CALSAVE to store to non-volatile memory." A title must
 * therefore read well in front of the word "command".
 */
const stored = (sortIndex: number, docName: string, more?: Partial<EntryNotes>) =>
  calibration(sortIndex, docName, `${docName} command. ${storeHint}`, more)
/**
 * The subject lands in the middle of both texts, so it is written in lower case and without an
 * article: 'gain' gives "Echosounder gain calibration". No notes can be passed; an entry that
 * needs parameters calls `calibration` itself, as `echoCalibration` does.
 */
const polynomial = (sortIndex: number, subject: string) =>
  calibration(
    sortIndex,
    `Echosounder ${subject} calibration`,
    `The user's polynomial for the ${subject} of the echosounder.`,
  )
/** Coefficients that their names on the wire say all about. */
const unlabelled = (keys: string) => Object.fromEntries(keys.split(' ').map(key => [key, '']))

/**
 * The `undefined` holds the place of the unit, since a ratio has none and the notes are the third
 * argument.
 */
const turnRatio = (description: string) =>
  real(description, undefined, { validFwVersion: versions('1000 2201 3043 4036.4 7016 8000') })

/**
 * Source order differs from the sort numbers: 1220 stands first. In the BOARDSENSSET example AV=3
 * sets bits 0 and 1 (1 + 2), so pressure and temperature are available, and the BOARDSENSGET reply
 * lists the values in the order of the set arguments.
 */
export const calibrations = {
  instrumentNameAndNumber: production(
    1220,
    'Instrument name and number',
    'Sets the name and the serial number of the instrument.',
    {
      commands: {
        WBSN: command('Set instrument name and ID', 'WBSN,SN=909090,STR="Veyra250"', 'WBSN,STR="DVL Orvex",SN=107411'),
      },
      parameters: { SN: whole('Serial number'), STR: 'Instrument name, at most 32 characters' },
    },
  ),

  compassCalibration: stored(1090, 'Compass calibration', {
    commands: { CALCOMPGET: command('Get compass calibration. An alias for this command is GETCOMPASSCAL.') },
    parameters: { DX: whole('Offset X'), DY: whole('Offset Y'), DZ: whole('Offset Z'), ...matrix(3, whole) },
  }),
  temperatureCalibration: stored(1100, 'Temperature calibration'),
  accelerometerCalibration: stored(1120, 'Accelerometer calibration'),
  acceleRotMatrix: calibration(
    1130,
    'Accelerometer rotation matrix calibration',
    [
      `Accelerometer rotation matrix calibration command. ${storeHint}`,
      'The first time the set command is used, all nine elements must be given.',
    ],
    {
      commands: {
        CALROTACCLSET: command('Set accelerometer rotation matrix'),
        CALROTACCLGET: command('Get accelerometer rotation matrix'),
      },
      parameters: matrix(3),
    },
  ),
  clearAcceleRotMatrix: stored(1140, 'Clear accelerometer rotation matrix', {
    commands: { CALROTACCLCLR: command('Clear the accelerometer rotation matrix') },
  }),
  pressureCalibration: stored(1150, 'Pressure calibration', {
    parameters: {
      MT: whole(''),
      ...unlabelled('RREF RB0 RB1 RB2 RB3 T0 T1 T2 T3'),
      ID: 'Sensor name (Keller). Max 15 characters',
    },
  }),
  pressureCalibCoeffs: calibration(
    1160,
    'Pressure calibration coefficients',
    `Pressure calibration coefficients command for the sensor. These coefficients are provided with sensor from Keller. ${storeHint}`,
    {
      parameters: unlabelled('A0 A1 A2 A3 B0 B1 B2 B3 C0 C1 C2 C3 D0 D1 D2 D3'),
    },
  ),
  storeCalibrationData: calibration(
    1170,
    'Store calibration data',
    'Stores the calibration data in non-volatile memory.',
    {
      commands: { CALSAVE: command('Store calibration data to non-volatile memory') },
    },
  ),
  boardConfig: stored(1180, 'Board configuration', {
    commands: {
      BOARDSENSSET: examples(
        exchange('BOARDSENSSET,AV=3,NB=4,HF=1000,TTR=2.0000,TTRB5=0.0000,TTRB5AUX=0.0000,AUXRS=0', 'OK'),
      ),
      BOARDSENSGET: examples(exchange('BOARDSENSGET', '3,4,1000,2.0000,0.0000,0.0000,0')),
    },
    parameters: {
      AV: whole([
        '16bit bitmask. Available sensors:',
        'bit 0 pressure,',
        'bit 1 temperature,',
        'bit 2 compass,',
        'bit 3 not used,',
        'bit 4 tilt,',
        'bits 5 to 15 not used.',
      ]),
      NB: whole('Number of beams'),
      HF: whole('Head frequency', 'kHz'),
      TTR: turnRatio('Transformer turn ratio'),
      TTRB5: turnRatio('Transformer turn ratio of beam 5'),
      TTRB5AUX: 'Transformer turn ratio of beam 5 on the auxiliary analog board',
      AUXRS: 'Auxiliary serial port supported',
    },
  }),
  tiltCalibration: stored(1200, 'Tilt calibration', {
    parameters: { PO: real('Pitch offset', 'deg'), RO: real('Roll offset', 'deg') },
  }),

  echoCalibration: calibration(
    1440,
    'Echosounder calibration',
    `Set or get gain on up to three channels composing the reception signal. ${storeHint}`,
    {
      parameters: unlabelled('CHA0 CHB0 CHC0'),
    },
  ),
  echosounderGainCalibration: polynomial(1450, 'gain'),
  twoWayAngleCal: polynomial(1460, 'two-way beam angle'),
  majorBeamAngleCal: polynomial(1470, 'major beam angle'),
  majorAngleOffsetCal: polynomial(1480, 'major angle offset'),
  minorBeamAngleCal: polynomial(1490, 'minor beam angle'),
  minorAngleOffsetCal: polynomial(1500, 'minor angle offset'),
}
