import { admin, choice, command, configuration, examples, exchange, matrix, real, whole } from '../notation'

const dataStream = (subject: string) => ({ description: `Data stream settings for ${subject}`, defaultValue: 'ON' })
const dataFormat = (subject: string, defaultValue: number) =>
  choice(`Data format for ${subject} data stream`, [`Tavrel binary ${subject} format.`], { defaultValue })

export const drusselSettings = {
  missionSettings: configuration(150, 'Mission settings', 'The place, the range and the water of the mission.'),
  instrumentSettings: configuration(
    160,
    'Instrument settings',
    'The type of operation, the alignment with the vehicle, and the light.',
    { parameters: { LED: 'LED' } },
  ),
  triggerSettings: configuration(
    170,
    'Trigger settings',
    'What triggers a measurement, and how often altimeter and current profile take their turn.',
  ),
  AHRSSettings: configuration(
    200,
    'AHRS settings',
    [
      'The data output and the mode of the AHRS.',
      'The mode says how the magnetometer enters the AHRS algorithms: a fixed correction uses the existing calibration, an estimation updates the correction during the mission.',
    ],
    {
      note: [
        'FREQ: This is how often AHRS data is output to the user. How often the AHRS is updated internally depends on the sampling frequency of the sensors.',
      ],
      commands: {
        SETAHRS: examples(exchange('SETAHRS,FREQ=5,MODE=2', 'OK')),
        GETAHRS: examples(exchange('GETAHRS,FREQ', '5', 'OK')),
      },
      parameters: {
        FREQ: whole('Output frequency', 'Hz', { defaultValue: 10 }),
        MODE: choice(
          'AHRS mode',
          ['Fixed hard iron / soft iron', 'Hard iron estimation', 'Hard and soft iron estimation'],
          { defaultValue: 0 },
        ),
        DS: dataStream('AHRS'),
        DF: dataFormat('AHRS', 210),
        TYPE: choice(
          'AHRS type',
          ['Normal AHRS operation', 'Dead reckoning of heading. Utilizes gyro only, no magnetics input.'],
          { ...admin, defaultValue: 'NORMAL' },
        ),
      },
    },
  ),
  fieldCal: configuration(
    201,
    'Field calibration settings',
    'These settings take effect when the instrument is started with FIELDCAL.',
    {
      commands: {
        SETFIELDCAL: examples(exchange('SETFIELDCAL,MODE=1', 'OK')),
        GETFIELDCAL: examples(exchange('GETFIELDCAL,MODE', '1', 'OK')),
      },
      parameters: {
        MODE: choice('Field calibration mode', ['Hard iron estimation', 'Hard and soft iron estimation'], {
          defaultValue: 2,
        }),
      },
    },
  ),
  navigationSettings: configuration(
    205,
    'Navigation settings',
    'The data output of the navigation, and whether it uses the water track.',
    {
      commands: { GETNAVLIM: { sortIndex: 30 } },
    },
  ),
  altimeterSettings: configuration(
    210,
    'Altimeter settings',
    'Altimeter measurements are interleaved with those of the bottom track. SETTRIG with its ALTI argument enables the altimeter and sets the interleave ratio.',
    {
      note: [
        'A power level of 0 dB represents maximum power output. Power is decreased by entering negative values.',
        'DS decides whether altimeter data are output on the active communication interface, SETTRIG,ALTI whether the altimeter is enabled. An enabled altimeter with DS set to OFF writes its data to the recorder only.',
      ],
      commands: {
        SETALTI: examples(exchange('SETALTI,PL=-20', 'OK')),
        GETALTI: examples(exchange('GETALTI,PL', '-20.00', 'OK')),
      },
      parameters: {
        PL: real('Power level (range -20.0 dB to 0.0 dB, -100 dB to switch off transmit).', 'dB', { defaultValue: 0 }),
        DS: dataStream('altimeter'),
        DF: dataFormat('altimeter', 170),
      },
    },
  ),
  bottomTrackSettings: configuration(
    220,
    'Bottom track settings',
    'The mode, power and data output of bottom tracking.',
  ),
  waterTrackSettings: configuration(225, 'Water track settings', 'Whether the current is fixed or estimated.'),
  setCurrentProfile: configuration(
    230,
    'Current profile settings',
    'The cells and the data output of current profiles.',
  ),
  ADCPSettings: configuration(235, 'ADCP settings', 'The coordinates and the data output of ADCP measurements.'),
  fastPressureSettings: configuration(
    240,
    'Fast pressure settings',
    'The rate and the data output of fast pressure readings.',
  ),
  IMUSettings: configuration(250, 'IMU settings', 'The data output of the inertial measurement unit.'),
  magnetometerSettings: configuration(
    260,
    'Magnetometer settings',
    'The sampling and the data output of the magnetometer.',
  ),
  magnetometerCalibration: configuration(
    265,
    'Magnetometer calibration',
    'The hard iron offsets and the soft iron matrix. SAVE,MAGCAL makes them permanent.',
    { parameters: matrix(3) },
  ),
  gnssSettings: configuration(270, 'GNSS settings', 'The lever arm and the alignment of the satellite receiver.'),
  usblSettings: configuration(280, 'USBL settings', 'The lever arm and the position for acoustic positioning.'),
  ethernetSettings: configuration(290, 'Ethernet settings', 'The network addresses and the password.', {
    parameters: { IPMETHOD: 'IP method', IP: 'IP address' },
  }),
  udpSettings: configuration(300, 'UDP settings', 'Where data are sent by UDP.', {
    parameters: { IP: 'IP address', PORT: whole('Port') },
  }),
  setClockAsString: configuration(
    310,
    'Clock settings as strings',
    'Set or retrieve the Real Time Clock using a string.',
    {
      descriptionCommand: [
        'Set or retrieve the Real Time Clock using a string. Must use the format as shown: yyyy-MM-dd HH:mm:ss',
      ],
      commands: {
        SETCLOCKSTR: command('Set instrument clock as string', 'SETCLOCKSTR,TIME="2020-11-12 14:27:42"'),
        GETCLOCKSTR: command(
          'Get instrument clock as string',
          exchange('GETCLOCKSTR', 'GETCLOCKSTR, TIME = "2014-11-12 14:27:42"'),
        ),
      },
      parameters: {
        TIME: {
          description: 'Date  as string',
          descriptionCommand: ['Text string with this format yyyy-MM-dd HH:mm:ss (use UTC)'],
        },
      },
    },
  ),

  spectrumSettings: configuration(1000, 'Spectrum analyzer settings', 'The bandwidth for STARTSPECTRUM.', admin),
  bottomTrackHardware: configuration(
    1010,
    'Bottom track hardware settings',
    'The bandwidth of the bottom track hardware.',
    admin,
  ),
  magnetometerExtra: configuration(
    1020,
    'Further magnetometer settings',
    'The coordinate system of the magnetometer data.',
    admin,
  ),
}
