import { wrapSentence } from '@/engine/protocol/command-assembly'
import { admin, calibration, choice, command, exchange, info, production, whole } from '../notation'

const lastError = '"Invalid setting: DVL Salinity","GETUSERLIM,SA=([0.0;50.0])"'

/** A sentence in which "..." stands for each value that is not given, and hence for the checksum. */
function outline(keyword: string, fields: string): string {
  const pairs = fields.split(',').map(field => (field.includes('=') ? field : `${field}=...`))
  return `$PQVL,${keyword},${pairs.join()}*...`
}

const wholeConfiguration = [
  wrapSentence('ID,STR="Drussel1000",SN=58'),
  outline('GETHW', 'DIGITAL,ANALOG'),
  outline('GETFW', 'STR,MAJOR,MINOR,PATCH,BUILD,HASH,DVLFW,DVLMINOR,DVLBOOT,DVLFPGA'),
  outline('GETCLOCKSTR', 'TIME'),
  outline('GETINST', 'TYPE,ROTXY,ROTYZ,ROTXZ'),
  outline('GETMISSION', 'POFF,LONG,LAT,DECL,RANGE,BD,SV,SA'),
  wrapSentence('GETAHRS,FREQ=10,DS="ON",DF=210'),
  outline('GETBT', 'MODE,VR,WT,PL,PLMODE,DS,DF=180,BW'),
  outline('GETALTI', 'PL,DS,DF=170'),
  outline('GETSPECTRUM', 'BW'),
  outline('GETTRIG', 'SRC,FREQ,ALTI'),
  outline('GETIMU', 'FREQ,DS,DF=130'),
  outline('GETMAG', 'FREQ,CS,METHOD,DS,DF=135'),
  outline('GETMAGCAL', 'HX,HY,HZ,M11,M12,M13,M21,M22,M23,M31,M32,M33'),
  wrapSentence('OK'),
]

export const drusselReadOuts = {
  getId: info(190, 'Get instrument ID', 'Returns the name and the serial number of the instrument.', {
    parameters: { SN: whole('Serial number') },
  }),
  getHardware: info(200, 'Get hardware', 'Returns the revisions of the boards.'),
  getFirmware: info(210, 'Get firmware', 'Returns the firmware versions of the Drussel and of its DVL.'),
  readIp: info(220, 'Read IP address', 'Returns the network addresses that are in use.', {
    parameters: { IP: 'IP address' },
  }),
  listFiles: info(
    275,
    'List files',
    [
      'Lists the files on the recorder, newest first and optionally filtered. FID is the file id that DOWNLOAD takes, LEN the size in bytes.',
      'TSTART and TEND are the start and end times in seconds: since the UNIX epoch if the system time was set before the measurement started, otherwise since system boot.',
    ],
    {
      ...admin,
      note: ['Filtering based on TSTART and TEND is currently not working.'],
      commands: {
        LISTFILES: command(
          'List files on recorder',
          exchange(
            'LISTFILES',
            'FID=3,TSTART=1656314940,TEND=1656314969,LEN=218374',
            'FID=2,TSTART=1656314928,TEND=1656314937,LEN=69752',
            'FID=1,TSTART=1656314897,TEND=1656314920,LEN=177022',
            'OK',
          ),
        ),
      },
      parameters: {
        NFILES: whole('Max number of files to list. Will always show the latest files'),
        TSTART: whole('Filter list of files based on start time.', 's'),
        TEND: whole('Filter list of files based on end times.', 's'),
        SRC: choice('File source', ['Sensor data', 'Debug data', 'Configuration data'], { ...admin, defaultValue: 0 }),
      },
    },
  ),
  getError: info(
    295,
    'Get error',
    'Returns the last error condition: its number, a description, and the valid range of the failing argument as ([minimum;maximum]).',
    {
      commands: {
        GETERROR: command(
          'Returns a full description of the last error condition to occur',
          exchange('SETUSER,sa=90.0', 'ERROR'),
          exchange('GETERROR', `1,${lastError}`),
          exchange('GETERROR,NUM', '1'),
          exchange('GETERROR,STR', lastError),
        ),
      },
      parameters: { NUM: whole('Integer error value'), STR: 'Text description', LIM: 'Valid limits as text' },
    },
  ),
  getAll: info(340, 'Get all', 'GETALL retrieves all relevant configuration information for the instrument.', {
    commands: {
      GETALL: {
        ...command(
          'Retrieves all relevant configuration information for the instrument',
          exchange(wrapSentence('GETALL'), ...wholeConfiguration),
        ),
        sortIndex: 10,
      },
    },
  }),
  listConfiguration: info(345, 'List configuration', 'Lists the configuration.'),

  updatePosLimits: info(400, 'Limits for position updates', 'Returns the values that UPDATEPOS accepts.'),
  updateWaterTrackLimits: info(410, 'Limits for water track updates', 'Returns the values that UPDATEWT accepts.'),
  getLimitsApplyAHRS: info(420, 'Limits for applying an AHRS type', 'Returns the values that APPLYAHRS accepts.'),
  applyNavLimits: info(430, 'Limits for applying navigation settings', 'Returns the values that APPLYNAV accepts.'),

  readAssert: info(1200, 'Read assert information', 'Prints the record of the last failed assertion.', admin),
  readDevAlert: info(1210, 'Read alert reports', 'Prints the alert reports.', admin),
  readSyslog: info(1220, 'Read system log', 'Prints the system log.', admin),
  listSyslog: info(1230, 'List system log', 'Lists the system log.', admin),
  readDvlLog: info(1240, 'Read DVL log', "Prints the DVL's log.", admin),
  getProductionInfo: production(
    1290,
    'Get production information',
    'Returns the versions of calibration and imprints, and what the instrument is built of.',
  ),
  readFactoryCalibration: calibration(1300, 'Factory calibration', 'Prints the calibration data of the factory.'),
}
