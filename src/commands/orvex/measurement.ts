/** What is measured, and when. Keywords with a 1 belong to the secondary plan (but not 'SETSEASON1'). */
import { coordinateSystems, fftSizes, fileName, transmitPower } from '../common-parameters'
import { atLeast, between, date, entry, flag, get, getLimits, num, oneOf, set, text } from '../notation'

/**
 * The data formats are passed in so that a table can narrow them: with [3, 7] the number 3 is
 * accepted, while 20 and the text '3' are not. The order of the list is part of the contract,
 * because a value's place in a reply goes with its parameter's place. Most counts and ranges have
 * a floor of 0, which is itself allowed, and no ceiling; parameters without a limit, such as the
 * cell size, are left to the instrument's own limits.
 */
export const burstParameters = (dataFormats: readonly number[]) => [
  num('numCells', 'NC', atLeast(0)),
  num('numBeams', 'NB', atLeast(0)),
  num('cellSize', 'CS'),
  num('blankingDistance', 'BD', atLeast(0)),
  oneOf('dataFormat', 'DF', dataFormats),
  oneOf('coordinateSystem', 'CY', coordinateSystems),
  num('powerLevel', 'PL', transmitPower),
  num('samplingRate', 'SR', atLeast(0)),
  num('numSamples', 'NS', atLeast(0)),
  num('velocityPrecision', 'VP', atLeast(0)),
  num('velocityRange', 'VR', atLeast(0)),
  num('velocityRange5', 'VR5', atLeast(0)),
  num('numPings', 'NPING', atLeast(0)),
  num('channelBeamSel', 'CH'),
  flag('altimeter', 'ALTI'),
  flag('bottomTrack', 'BT'),
  flag('disableVelocity', 'DISV'),
  flag('echosounder', 'ECHO'),
  num('rawAltimeterRecording', 'RAWALTI'),
  num('altimeterStart', 'ALTISTART'),
  num('altimeterEnd', 'ALTIEND'),
  flag('highResolution', 'HR'),
  flag('highResolution5', 'HR5'),
]

/**
 * The average settings are cut into pieces so that a table can put the data format where its
 * instrument has it. In the stock entry these are parameters 1 to 3.
 */
export const averageCells = [num('numCells', 'NC', atLeast(0)), num('cellSize', 'CS'), num('blankingDistance', 'BD', atLeast(0))]

/**
 * Parameters 4 to 12 of the stock average entry, directly after the cells; the bandwidth follows
 * as the 13th. Inserting one here moves everything behind it, in every table that spreads this
 * list.
 */
export const averagePings = [
  oneOf('coordinateSystem', 'CY', coordinateSystems),
  num('powerLevel', 'PL', transmitPower),
  num('averageInterval', 'AI'),
  num('velocityPrecision', 'VP', atLeast(0)),
  num('velocityRange', 'VR', atLeast(0)),
  num('numPings', 'NPING', atLeast(0)),
  num('numBeams', 'NB', atLeast(0)),
  num('channelBeamSel', 'CH'),
  // Beams in parallel, or in sequence.
  oneOf('multiplexorSelection', 'MUX', [0, 1]),
]

/**
 * Parameters 14 to 19 of the stock average entry. The list is not interchangeable with its
 * counterpart in the burst parameters: there 'RAWALTI' comes before the altimeter start and end,
 * here after them.
 */
export const averageTracks = [
  flag('altimeter', 'ALTI'),
  flag('bottomTrack', 'BT'),
  flag('iceTrack', 'ICE'),
  num('altimeterStart', 'ALTISTART'),
  num('altimeterEnd', 'ALTIEND'),
  num('rawAltimeterRecording', 'RAWALTI'),
]

/**
 * Kept apart from the pieces above because in the stock average entry it comes behind the data
 * format: the format is 20th and this is 21st and last.
 */
export const zCell = num('zCell', 'ZCELL', atLeast(0))

/**
 * The bandwidth names vary with the caller, the rest is fixed. The beam limits are plain numeric
 * ranges with both ends included, so 0 and 4 are accepted as a number of beams and 5 is not. The
 * stock calls this once for each plan, which gives the two entries separate lists with equal
 * contents.
 */
export const spectrumParameters = (bandwidths: readonly string[]) => [
  flag('enable', 'EN'),
  oneOf('bandwidth', 'BW', bandwidths),
  flag('decimateRawData', 'DEC'),
  oneOf('numberOfFrequencyBins', 'NFFT', fftSizes),
  num('numberOfBeams', 'NB', between(0, 4)),
  num('useBeamWhenFull', 'CHFULL', between(0, 4)),
  num('useBeams', 'CH', between(0, 1234)),
]

/**
 * Both trigger entries hold this same array, so the primary and the secondary plan cannot drift
 * apart. A family that needs other parameters should derive an entry with `variant` or `without`,
 * which build a new one and leave this list as it is.
 */
const triggerParameters = [
  flag('enableTrigger', 'EN'),
  oneOf('triggerType', 'TRIG', ['TTLEDGES', 'TTLRISE', 'TTLFALL', 'RS485EDGES', 'RS485RISE', 'RS485FALL', 'COMMAND']),
  flag('enableOutput', 'TRIGOUTPUT'),
]

/**
 * Where the 1 goes in a secondary keyword is irregular: it ends 'SETTRIG1' but follows LIM in
 * 'GETTRIGLIM1', which is why keywords are spelled out. The wire names belong to their command:
 * 'PLAN' is a run time in the alternating plan but selects a plan in 'START'. In the seasonal
 * entry the first period's switch is plain 'EN', while the others are numbered 'EN2' and 'EN3'. A
 * list with one value, such as data format 7 for averaging or 20 for bottom track, still has the
 * type 'values' and not 'static', so it declares a choice that a family can widen.
 */
export const measurementCommands = {
  /** A sound velocity of 0 lets the instrument estimate it; an empty file name records nothing. */
  deploymentPlanParameters: entry(
    [set('setPlan', 'SETPLAN'), get('getPlan', 'GETPLAN'), getLimits('getPlanLimits', 'GETPLANLIM')],
    [
      num('profileInterval', 'MIAVG', atLeast(0)),
      flag('profileEnabled', 'AVG'),
      num('currentProfileDepthInterval', 'DIAVG', atLeast(0)),
      oneOf('VerticalDirection', 'VD', [0, 1, 2, 3]),
      num('maxVerticalVelocity', 'MV', atLeast(0)),
      num('salinity', 'SA', atLeast(0)),
      flag('burstEnabled', 'BURST'),
      num('burstInterval', 'MIBURST', atLeast(0)),
      num('burstDepthInterval', 'DIBURST', atLeast(0)),
      num('soundVelocity', 'SV', atLeast(0)),
      text('filename', 'FN', fileName),
      flag('serialOutputEnabled', 'SO'),
      num('frequency', 'FREQ'),
      num('numberSlotTimeTable', 'NSTT'),
    ],
  ),
  alternatingPlan: entry(
    [set('setAlternatingPlan', 'SETALTERNATE'), get('getAlternatingPlan', 'GETALTERNATE'), getLimits('getAlternatingPlanLimits', 'GETALTERNATELIM')],
    [flag('useAlternatingPlan', 'EN'), num('primaryRunTime', 'PLAN'), num('primaryIdleTime', 'IDLE'), num('secondaryRunTime', 'PLAN1'), num('secondaryIdleTime', 'IDLE1')],
  ),
  seasonalSampling: entry(
    [set('setSeasonalSampling', 'SETSEASON1'), get('getSeasonalSampling', 'GETSEASON1')],
    [
      flag('enable1', 'EN'),
      date('start1', 'START1'),
      date('end1', 'END1'),
      flag('enable2', 'EN2'),
      date('start2', 'START2'),
      date('end2', 'END2'),
      flag('enable3', 'EN3'),
      date('start3', 'START3'),
      date('end3', 'END3'),
    ],
  ),
  /** The place of the data format differs between families, and with it the place of its value in a reply. */
  averageModeSettings: entry(
    [set('setAvg', 'SETAVG'), get('getAvg', 'GETAVG'), getLimits('getAvgLimits', 'GETAVGLIM')],
    [...averageCells, ...averagePings, oneOf('bandwidthSelection', 'BW', ['NARROW', 'BROAD']), ...averageTracks, oneOf('dataFormat', 'DF', [7]), zCell],
  ),
  burstSettings: entry(
    [set('setBurst', 'SETBURST'), get('getBurst', 'GETBURST'), getLimits('getBurstLimits', 'GETBURSTLIM')],
    burstParameters([2, 3, 4, 5, 7, 20, 1, 100, 101, 102, 103, 104, 150, 200, 201, 300, 301, 302, 303, 304, 305, 500, 501, 502, 40, 41]),
  ),
  burstHR: entry(
    [set('setBurstHR', 'SETBURSTHR'), get('getBurstHR', 'GETBURSTHR'), getLimits('getBurstHRLimits', 'GETBURSTHRLIM')],
    [
      oneOf('processingOption', 'PROC', [0, 1]),
      num('pulseLag', 'LAG'),
      num('pulseLagBeam5', 'LAG5'),
      num('sideCorrelators', 'SCORR'),
      num('numCells', 'NC', atLeast(0)),
      num('cellSize', 'CS'),
      num('blankingDistance', 'BD', atLeast(0)),
      num('powerLevel', 'PL', transmitPower),
    ],
  ),
  bottomTrackSettings: entry(
    [set('setBottomTrack', 'SETBT'), get('getBottomTrack', 'GETBT'), getLimits('getBottomTrackLimits', 'GETBTLIM')],
    [num('maxDepth', 'RANGE'), num('maxVelocity', 'VR', atLeast(0)), num('numberOfBeams', 'NB'), num('selectedBeams', 'CH'), oneOf('dataFormat', 'DF', [20]), num('powerLevel', 'PL', transmitPower)],
  ),
  bottomTrackHardware: entry(
    [set('setBottomTrackHardware', 'SETBTHW'), get('getBottomTrackHardware', 'GETBTHW'), getLimits('getBottomTrackHardwareLimits', 'GETBTHWLIM')],
    [
      flag('enable', 'EN'),
      num('rangeStart', 'RS'),
      num('rangeEnd', 'RE'),
      num('thresholdLow', 'TL'),
      num('thresholdHigh', 'TH'),
      num('initialTransmitPulseLength', 'TX', between(0, 15)),
      num('velocityRange', 'VR'),
      num('powerLevel', 'PL'),
      num('algorithmConfig', 'ALG'),
      text('filename', 'FN'),
      num('instrumentsDataFormatEnable', 'NDFEN'),
      num('headingPitchRollEnable', 'HPREN'),
      num('bandwidth', 'BW'),
    ],
  ),
  loweredADCP: entry([set('setLADCP', 'SETLADCP'), get('getLADCP', 'GETLADCP')], [flag('enable', 'EN'), num('minimumPressure', 'MINPRESS')]),
  /** The limits say Setting, the others Settings: their keys in the records of an instrument differ as well. */
  spectrumSettings: entry(
    [set('setSpectrumSettings', 'SETSPECTRUM'), get('getSpectrumSettings', 'GETSPECTRUM'), getLimits('getSpectrumSettingLimits', 'GETSPECTRUMLIM')],
    spectrumParameters(['NARROW', 'BROAD', 'ULTRA', 'FULL']),
  ),
  spectrumSecondaryPlan: entry(
    [set('setSpectrumSettings1', 'SETSPECTRUM1'), get('getSpectrumSettings1', 'GETSPECTRUM1'), getLimits('getSpectrumSetting1Limits', 'GETSPECTRUMLIM1')],
    spectrumParameters(['NARROW', 'BROAD', 'ULTRA', 'FULL']),
  ),
  triggerSettings: entry([set('setTrigger', 'SETTRIG'), get('getTrigger', 'GETTRIG'), getLimits('getTriggerLimits', 'GETTRIGLIM')], triggerParameters),
  triggerSettingsSecondary: entry([set('setTrigger1', 'SETTRIG1'), get('getTrigger1', 'GETTRIG1'), getLimits('getTrigger1Limits', 'GETTRIGLIM1')], triggerParameters),
  externalSensorSettings: entry(
    [set('setExternalSensor', 'SETEXTSENSOR'), get('getExternalSensor', 'GETEXTSENSOR'), getLimits('getExternalSensorLimits', 'GETEXTSENSORLIM')],
    [flag('enable', 'EN'), oneOf('powerOutput', 'PWROUT', ['OFF', '5V', '12V']), oneOf('type', 'TYPE', ['MicroCAT', 'STM-S', ''])],
  ),
}
