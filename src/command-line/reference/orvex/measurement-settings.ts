/*
 * Builds the reference entries for what the instrument measures and outputs: plans, profiles,
 * waves, spectra and telemetry. Fragments that several commands have in common are defined first,
 * as parameter groups, version lists and a standard note, and the entries then pass them on whole
 * or spread them and add their own keys. Everything is evaluated once at load, so a fragment has
 * to precede its users. An edit to a fragment reaches each entry that takes it, which makes its
 * users worth checking first.
 */
import { admin, configuration, developer, examples, exchange, named, real, versions, whole } from '../notation'

/**
 * Plays two roles: it marks where the plan and burst entries become valid, and through `dropped`
 * where some of their arguments are deprecated. Changing it moves both. Arguments that arrived
 * later carry their own list, such as NSTT and HR.
 */
const firstVersions = versions('2169 3043 7010 8000')
/**
 * Notes for arguments that are documented but no longer supported. The entries using it are valid
 * from the same versions, so DIAVG, MV, DIBURST and VP count as deprecated for the whole range
 * their command is listed for.
 */
const dropped = { ...developer, deprecated: firstVersions }
/**
 * Returns an array of one sentence because `note` takes a list. To add a further note, spread the
 * result, as in `[...verifyWith('GETAVGLIM'), 'More.']`; nesting it would put an array inside the
 * list. The query name is inserted as it stands.
 */
const verifyWith = (query: string) => [
  `The valid range for the various arguments should be verified using the ${query} command, as the values listed here may change with firmware versions and instrument frequencies.`,
]

/**
 * Some entries spread this group and add keys, while others, such as `burstHR`, pass the object
 * itself and so share one reference. CH is read digit by digit, neither as a quantity nor as a
 * bitmask: 123 means beams 1, 2 and 3.
 */
const profile = {
  NC: whole('Number of cells'),
  NB: whole('Number of beams'),
  NPING: whole('Number of pings'),
  CH: whole('Beams as digits: 123 enables beams 1, 2 and 3'),
}
/**
 * Which beam argument counts depends on the bandwidth. The SETSPECTRUM1 example has BW="NARROW",
 * so CH=1234 applies and selects beams 1 to 4; with FULL a single beam is taken from CHFULL. That
 * condition is why CH is not borrowed from `profile`.
 */
const spectrum = {
  NB: whole('Number of beams'),
  CHFULL: whole('Beam used when the bandwidth is FULL'),
  CH: whole('Beams as digits when the bandwidth is not FULL: 134 selects beams 1, 3 and 4'),
}
/**
 * Two independent switches, so file and live output can be described side by side. The wave
 * telemetry entries do not take this group, although their SETTMWAVE example uses both arguments.
 */
const telemetryOutput = {
  FO: 'Write to the file "telemetryfile.bin" on the recorder',
  SO: 'Output live over serial or Ethernet',
}
/**
 * The keys are format names, whereas the command takes a number: the SETTMWAVE example sends
 * DF=501, which the LISTDF reply in the read-outs names "Wave NMEA". Nothing links the two lists,
 * so a new wave format has to be entered in both.
 */
const waveTelemetry = {
  DF: named('Data format', {
    WaveOrvex: 'Binary data format',
    WaveNMEA: 'Wave NMEA format',
    WaveKestrin: 'Legacy binary data format',
  }),
}

/**
 * Keys identify the entries; sort numbers do not, as 50 and 60 each occur twice. For
 * `seasonalSampling`, `flatMap` turns each period into three key and value pairs and removes one
 * level of nesting, which `Object.fromEntries` needs. Period 1 gives EN, START1 and END1, period 2
 * gives EN2, START2 and END2, nine keys in total; the first enable key has no digit. Where a
 * description is a list, its second text may continue the first as one sentence, as in FN. PL has
 * -100 as a switch outside its range of -20 to 0.
 */
export const measurementSettings = {
  // Plans
  deploymentPlanParameters: configuration(
    50,
    'Deployment plan parameters',
    'Which measurements are made, how often, and where their data go.',
    {
      validFwVersion: firstVersions,
      note: verifyWith('GETPLANLIM'),
      commands: { SETPLAN: examples('SETPLAN,FREQ=75') },
      parameters: {
        MIAVG: whole('Profile interval', 's'),
        DIAVG: whole('Depth interval of profiles (not supported)', 'm', dropped),
        VD: { description: 'Vertical direction', valueNames: ['beam123', 'beam124', 'beam134', 'beam234'], ...admin },
        MV: whole('Largest vertical velocity (not supported)', 'cm/s', dropped),
        SA: real('Salinity', 'ppt'),
        MIBURST: whole('Burst interval', 's'),
        DIBURST: whole('Depth interval of bursts (not supported)', 'm', dropped),
        SV: real('Sound velocity; 0 lets the instrument estimate it', 'm/s'),
        FN: {
          description: [
            'File name',
            'of the raw data on the recorder, empty for no recording. Change it when a file of that name with another configuration exists.',
          ],
        },
        SO: 'Stream all raw binary data live over serial or Ethernet',
        FREQ: whole('Transmit frequency', 'kHz'),
        NSTT: whole('Number of slots in the time table; 0 for the default', undefined, {
          validFwVersion: versions('2200.2 3043 7016 8000'),
        }),
      },
    },
  ),
  alternatingPlan: configuration(55, 'Alternating plan', 'Lets the primary and the secondary plan take turns.'),
  seasonalSampling: configuration(
    1360,
    'Seasonal sampling',
    [
      'Measuring starts with the settings of SETPLAN and SETCP. From STARTx to ENDx of an enabled period the instrument uses those of SETPLAN1 and SETCP1.',
      'EN enables seasonal sampling with period 1; periods 2 and 3 are enabled one by one.',
    ],
    {
      ...admin,
      parameters: Object.fromEntries(
        [1, 2, 3].flatMap(period => [
          [period === 1 ? 'EN' : `EN${period}`, { description: `Enable period ${period}`, defaultValue: 0 }],
          [
            `START${period}`,
            { description: `Start of period ${period}`, descriptionCommand: ['"yyyy-mm-dd hh:mm:ss"'] },
          ],
          [`END${period}`, { description: `End of period ${period}`, descriptionCommand: ['"yyyy-mm-dd hh:mm:ss"'] }],
        ]),
      ),
    },
  ),
  triggerSettings: configuration(150, 'Trigger settings', 'What triggers a measurement.'),
  triggerSettingsSecondary: configuration(
    155,
    'Trigger settings for secondary plan',
    'What triggers a measurement of the secondary plan.',
  ),
  loweredADCP: configuration(160, 'Lowered profiler settings', 'For a profiler that is lowered through the water.'),

  // Profiles
  averageModeSettings: configuration(
    60,
    'Average mode settings',
    'The cells, pings and data format of averaged profiles.',
    {
      note: verifyWith('GETAVGLIM'),
      parameters: { ...profile, AI: whole('Average interval', 's') },
    },
  ),
  avgZCell: configuration(65, 'Z-cell settings', 'The Z-cell of averaged profiles.'),
  burstSettings: configuration(70, 'Burst settings', 'The cells, sampling and data format of bursts.', {
    validFwVersion: firstVersions,
    note: verifyWith('GETBURSTLIM'),
    commands: { SETBURST: examples('SETBURST,CS=1') },
    parameters: {
      ...profile,
      CS: whole('Cell size', 'm'),
      BD: whole('Blanking distance', 'm'),
      DF: named('Data format', { DF3: 'DF3 Binary v3' }, { onlyValues: [3] }),
      PL: whole('Power level, -20 to 0; -100 switches transmitting off', 'dB'),
      SR: whole('Sampling rate', 'Hz'),
      NS: whole('Number of samples'),
      VP: whole(['Velocity precision', 'is no longer supported: a limits reply gives it as "VP=()".'], 'cm/s', dropped),
      VR: whole('Velocity range', 'm/s'),
      HR: { description: 'High resolution', validFwVersion: versions('2200 3043 7016 8000') },
    },
  }),
  burstHR: configuration(75, 'High-resolution burst settings', 'The cells and pulses of bursts with high resolution.', {
    parameters: profile,
  }),
  echosounderSettings: configuration(80, 'Echosounder settings', 'The bins and up to three pings of the echosounder.', {
    parameters: profile,
  }),
  dvlMainSettings: configuration(
    50,
    'DVL main settings',
    'The trigger, the sampling and the kinds of ping of the DVL.',
  ),
  currentProfileSettings: configuration(
    60,
    'Current profile settings',
    'The cells and data format of current profiles.',
    { parameters: profile },
  ),
  bottomTrackSettings: configuration(
    85,
    'Bottom track settings',
    'The range, beams and data format of bottom tracking.',
  ),
  bottomTrackHardware: configuration(
    1030,
    'Bottom track hardware settings',
    'The thresholds and pulses of bottom tracking.',
    admin,
  ),
  altimeterSettings: configuration(90, 'Altimeter settings', 'The range and data format of the altimeter.'),
  fastPressureSettings: configuration(
    95,
    'Fast pressure settings',
    'The rate and data format of fast pressure readings.',
  ),
  additionalOnlineDataFormats: configuration(
    100,
    'Additional online data formats',
    'Further data formats that are output during the measurement.',
  ),

  // Waves and spectra
  waveProcessingSettings: configuration(
    110,
    'Wave processing settings',
    'How the instrument computes wave parameters from its bursts.',
  ),
  waveProcessingSettingsAlternating: configuration(
    115,
    'Wave processing settings for secondary plan',
    'How the instrument computes wave parameters from the bursts of the secondary plan.',
  ),
  spectrumSettings: configuration(190, 'Frequency spectrum settings', 'The spectrum analyser.', {
    parameters: spectrum,
  }),
  spectrumSecondaryPlan: configuration(
    191,
    'Frequency spectrum settings for secondary plan',
    'The spectrum analyser of the secondary plan.',
    {
      ...admin,
      commands: { SETSPECTRUM1: examples(exchange('SETSPECTRUM1,EN=1,BW="NARROW",NFFT=1024,CH=1234', 'OK')) },
      parameters: spectrum,
    },
  ),

  // Telemetry
  telemetryAvg: configuration(380, 'Average mode telemetry settings', 'The telemetry of averaged profiles.', {
    parameters: telemetryOutput,
  }),
  telemetryBurst: configuration(390, 'Burst mode telemetry settings', 'The telemetry of bursts.', {
    note: verifyWith('GETTMBURSTLIM'),
    commands: { SETTMBURST: examples('SETTMBURST,EN=1,NS=0') },
    parameters: {
      ...telemetryOutput,
      NS: whole('Burst samples per telemetry output'),
      DF: whole('Data format'),
      ENAVG: 'Average over NS samples',
    },
  }),
  telemetryAltimeter: configuration(400, 'Altimeter telemetry settings', 'The telemetry of the altimeter.', {
    parameters: telemetryOutput,
  }),
  telemetryBt: configuration(410, 'Bottom track telemetry settings', 'The telemetry of bottom tracking.', {
    parameters: telemetryOutput,
  }),
  waveTelemetry: configuration(
    995,
    'Wave telemetry settings',
    'Which wave results are output, where, and in which format.',
    {
      validFwVersion: versions('2000'),
      commands: {
        SETTMWAVE: examples(exchange('SETTMWAVE,EN=1,DF=501,TWAP=1,TEDS=0,TWBS=0,TFS=0,SO=1,FO=0,TWDR=0', 'OK')),
      },
      parameters: waveTelemetry,
    },
  ),
  waveTelemetryAltPlan: configuration(
    996,
    'Wave telemetry settings for secondary plan',
    'Which wave results of the secondary plan are output, where, and in which format.',
    { parameters: waveTelemetry },
  ),
}
