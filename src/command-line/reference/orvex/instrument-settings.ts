/*
 * Builds the reference entries for settings of the instrument as a whole, from the clock and
 * time-outs to the beam hardware, as one plain object created when the module loads. Each entry is
 * a call of `configuration` with a sort number, a title, a description and optional notes. Entries
 * for service and development add `admin` or `developer` to those notes. Two parameter
 * descriptions that recur are built once beforehand and shared by reference, so they must be
 * defined above the object that uses them.
 */
import { admin, command, configuration, developer, examples, exchange, real, whole } from '../notation'

/**
 * One description serves the eight supply and test-point keys that `getVoltsAndCurrents` generates
 * from a list of names. `Object.fromEntries` puts the same object under each key, so changing it
 * at run time through one key would show under the other seven. A key that needs its own text has
 * to leave the list and be written out like CAPBANK.
 */
const highPower = whole('High-Power, Rev >= ‘B’', 'V')
/**
 * Used for BEAM in both `beamConfiguration` and `beamImpedance`, so an edit here alters both
 * commands. The `undefined` keeps the place of the unit, because the notes come third. The default
 * is the number 0, which is a real value: code that tests it for truthiness would treat it as if
 * no default had been given.
 */
const beamNumber = whole('Beam number', undefined, { defaultValue: 0 })

/**
 * Where `...admin` opens the notes, the keys after it win over equal names in it; likewise
 * `sortIndex: 20` follows the spread examples of BEAMCFGLIST so that it takes effect. A
 * BEAMCFGLIST line carries its values in the order of the parameters below it: in the first line
 * beam 1 has THETA 20.00, PHI 0.00, and the closing 0.0 is DIA, meaning the firmware's default. In
 * `beamImpedance` the list 0 to 4 yields the keys P0 to P4, and the temperature term is zero at
 * 22.0 degrees: with T1=0.5 a reading of 24.0 adds 1.0.
 */
export const instrumentSettings = {
  instrumentMainSettings: configuration(
    20,
    'Instrument main settings',
    'The serial line, the light, the orientation and the time-outs of the modes.',
    {
      parameters: {
        LED: 'LED',
        CMTOUT: whole('Command mode time-out', 's'),
        DMTOUT: whole('Data retrieval time-out', 's'),
        CFMTOUT: whole('Confirmation time-out', 's'),
      },
    },
  ),
  clockSettings: configuration(30, 'Clock settings', 'The real-time clock, field by field.', {
    scope: ['COMMAND', 'RETRIEVAL'],
    note: ['Note that all parameters must be set when using the set command'],
    commands: { GETCLOCK: examples(exchange('GETCLOCK', '2022,12,13,15,24,33', 'OK')) },
    parameters: {
      YEAR: whole('Year'),
      MONTH: whole('Month'),
      DAY: whole('Day'),
      HOUR: whole('Hour'),
      MINUTE: whole('Minute'),
      SECOND: whole('Second'),
    },
  }),
  clockAsString: configuration(40, 'Clock settings as strings', 'The real-time clock as one text.', {
    parameters: { TIME: 'Time, yyyy-MM-dd HH:mm:ss' },
  }),
  externalSensorSettings: configuration(
    135,
    'External sensor settings',
    'The type of the external sensor and its power.',
    {
      commands: {
        SETEXTSENSOR: examples(exchange('SETEXTSENSOR,EN=1,PWROUT="OFF",TYPE="MicroCAT"', 'OK')),
        GETEXTSENSOR: examples(exchange('GETEXTSENSOR,EN,PWROUT,TYPE', '1,"OFF","MicroCAT"', 'OK')),
      },
    },
  ),
  inductiveModem: configuration(140, 'Inductive modem settings', 'The addresses and the power of the inductive modem.'),
  instrumentUserSettings: configuration(
    170,
    'Instrument user settings',
    "The user's calibration of pressure and compass.",
    {
      descriptionCommand: ['The SAVE,USER command must be sent to save changes in USER parameters.'],
      commands: { SETUSER: examples(exchange('SETUSER,POFF=4.5,DECL=1.4,HX=100,HY=100,HZ=100', 'OK')) },
      parameters: {
        POFF: real('Pressure offset', 'dBar'),
        DECL: real('Magnetic declination, added to the compass value', 'deg'),
        HX: whole('Hard iron X', 'gauss'),
        HY: whole('Hard iron Y', 'gauss'),
        HZ: whole('Hard iron Z', 'gauss'),
      },
    },
  ),
  networkTimeSync: configuration(
    180,
    'Network time synchronisation',
    'Which protocol keeps the clock in step with the network.',
  ),
  precisionTimeProtocol: configuration(
    185,
    'Precision time protocol settings',
    'The synchronisation of the clock by PTP.',
  ),

  // For service and development
  getVoltsAndCurrents: configuration(
    1010,
    'Get AD voltages and currents',
    'Returns the readings of the analog-to-digital converter.',
    {
      ...admin,
      parameters: {
        RAWPOWER: whole('', 'V'),
        INPCUR: whole('', 'mA'),
        TXINPCUR: whole('', 'mA'),
        TXCUR: whole('', 'mA'),
        V5V3: whole('The 5.3 V circuit', 'V'),
        V3V3: whole('The 3.3 V circuit', 'V'),
        CAPBANK: whole('', 'V'),
        TXPOWER: whole('', 'V'),
        ...Object.fromEntries(
          ['DIRBATTERY', 'BATTERYIN', 'SERIALIN', 'ETHIN', 'TP32', 'TP33', 'TP34', 'TP35'].map(key => [key, highPower]),
        ),
      },
    },
  ),
  oscilloscope: configuration(1015, 'Oscilloscope settings', 'Switches the oscilloscope on or off.', developer),
  powerHardware: configuration(1020, 'Hardware power settings', 'Switches the power of single circuits.', admin),
  beamConfiguration: configuration(
    1370,
    'Beam configuration',
    [
      'The direction and the transducer of each beam. The set command serves production, the list command reads the configuration back.',
      'All parameters must be given for the set command to succeed, and CALSAVE must follow to keep them.',
    ],
    {
      ...admin,
      commands: {
        BEAMCFGSET: examples(
          exchange('BEAMCFGSET,BEAM=4,THETA=13,PHI=23,FREQ=1000,BW=25,BRD=0,HWBEAM=2,ZNOM=51.50', 'OK'),
        ),
        BEAMCFGLIST: {
          ...examples(
            exchange(
              'BEAMCFGLIST',
              'BEAMCFGLIST,1,20.00,0.00,100,25,1,1,100.00,0.0',
              '...',
              'BEAMCFGLIST,4,20.00,90.00,100,25,1,4,100.00,0.0',
              'OK',
            ),
          ),
          sortIndex: 20,
        },
      },
      parameters: {
        BEAM: beamNumber,
        THETA: real("Theta of the beam against the instrument's XYZ axes", 'deg'),
        PHI: real("Phi of the beam against the instrument's XYZ axes", 'deg'),
        FREQ: whole('Frequency', 'kHz'),
        BW: whole('Bandwidth', 'kHz'),
        BRD: whole('Board index'),
        HWBEAM: whole('Hardware beam number'),
        ZNOM: real('Nominal transducer impedance', 'Ohm'),
        DIA: whole("Transducer diameter; 0 for the firmware's default", 'mm'),
      },
    },
  ),
  beamImpedance: configuration(
    1380,
    'Beam impedance',
    [
      'Z(freq, waterTemp) = Z_f(freq) + Z_T(waterTemp)',
      'Z_f(freq) = P_4∙freq^4 + P_3∙freq^3 + P_2∙freq^2 + P_1∙freq + P_0',
      'Z_T(waterTemp) = T_1∙(waterTemp − 22.0)',
      'freqC = frequency − FpolyCenter, a centre frequency',
    ],
    {
      ...admin,
      commands: {
        BEAMIMPSET: examples(
          exchange('BEAMIMPSET,BEAM=1,P0=97.30998,P1=0.74129,P2=0.11365,P3=-0.00634,P4=0.00056,T1=0.0', 'OK'),
        ),
        BEAMIMPLIST: examples(
          exchange('BEAMIMPLIST', 'BEAMIMPLIST,1,97.30998,0.74129,0.11365,-0.00634,0.00056,0.0', 'OK'),
        ),
      },
      parameters: {
        BEAM: beamNumber,
        ...Object.fromEntries([0, 1, 2, 3, 4].map(power => [`P${power}`, `Polynomial coefficient ${power}`])),
        T1: 'Temperature coefficient',
      },
    },
  ),
  customSWParameters: configuration(
    1390,
    'Custom SW parameters',
    'Parameters that software keeps in the non-volatile memory (FRAM) of the instrument.',
    {
      ...admin,
      note: ['The list may grow for other software.'],
      commands: { STORENVOL: command('Store the parameters'), LOADNVOL: command('Load the parameters', 'LOADNVOL') },
      parameters: { FC: whole('File counter, for use in file names') },
    },
  ),
  softwareMetaData: configuration(
    1400,
    'Software metadata',
    'The version of the software that configured the instrument.',
    admin,
  ),
  secMisc: configuration(
    1410,
    'Secondary board flags',
    'What the secondary board knows about the state of the recorder.',
    admin,
  ),
}
