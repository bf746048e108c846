/** The plan, the parts of a burst and their telemetry. Some entries spell `dataformat`, others `dataFormat`: callers use the names as they stand. */
import { fftSizes, fileName } from '../common-parameters'
import { between, entry, flag, get, getLimits, num, oneOf, set, text } from '../notation'

/** The number of the record that carries nearly all measurements. */
const dataRecord = [8]

const bandwidths = ['NARROW', 'BROAD', 'ULTRA']

const velocityCoordinates = ['ENU', 'XYZ', 'BEAM']

export const measurementCommands = {
  /** A sound velocity of 0 lets the instrument estimate it; an empty file name records nothing. */
  planSettings: entry(
    [set('setPlan', 'SETPLAN'), get('getPlan', 'GETPLAN'), getLimits('getPlanLimits', 'GETPLANLIM')],
    [num('salinity', 'SA'), num('soundVelocity', 'SV'), flag('burstEnabled', 'BURST'), text('filename', 'FN', fileName), flag('serialOutputEnabled', 'SO')],
  ),
  /** Interval and duration in s, then the parts that run. */
  burstSettings: entry(
    [set('setBurst', 'SETBURST'), get('getBurst', 'GETBURST'), getLimits('getBurstLimits', 'GETBURSTLIM')],
    [
      num('measurementInterval', 'MI'),
      num('duration', 'DURATION'),
      flag('useVelocity', 'VEL'),
      flag('useEcho', 'ECHO'),
      flag('useSpectrum', 'SPECTRUM'),
      flag('altimeter', 'ALTI'),
      flag('externalSensor', 'EXTSENS'),
      flag('useAhrs', 'AHRS'),
      flag('useInternalSensors', 'SENS'),
      flag('useProbeCheck', 'PROBE'),
    ],
  ),
  velocityMeasurementSettings: entry(
    [set('setVelocity', 'SETVEL'), get('getVelocity', 'GETVEL'), getLimits('getVelocityLimits', 'GETVELLIM')],
    [
      oneOf('samplingRate', 'SR', [1, 2, 4, 8, 16, 32, 64]),
      num('powerLevel', 'PL'),
      oneOf('dataFormat', 'DF', dataRecord),
      num('transmitLength', 'XMIT'),
      num('receiveLength', 'RECV'),
      num('velocityRange', 'VR'),
      oneOf('coordinateSystem', 'CY', velocityCoordinates),
      num('numberOfPings', 'NPINGS'),
      oneOf('bandwidth', 'BW', bandwidths),
    ],
  ),
  velocityMeasurementMiscSettings: entry(
    [set('setVelocityMisc', 'SETVELMISC'), get('getVelocityMisc', 'GETVELMISC'), getLimits('getVelocityMiscLimits', 'GETVELMISCLIM')],
    [flag('enableExtendedVelocityRange', 'EN'), num('velocityRangeFine', 'VRFINE'), num('extendedVelocityRange', 'EVR', between(0, 6))],
  ),
  altimeterSettings: entry(
    [set('setAltimeter', 'SETALTI'), get('getAltimeter', 'GETALTI'), getLimits('getAltimeterLimits', 'GETALTILIM')],
    [num('blankingDistance', 'BD'), num('range', 'RANGE'), num('powerLevel', 'PL'), oneOf('dataFormat', 'DF', dataRecord), num('samplingRate', 'SR')],
  ),
  /** A frequency in kHz switches its echogram on. Lengths in mm, the blanking distance in m. */
  echosounderSettings: entry(
    [set('setEcho', 'SETECHO'), get('getEcho', 'GETECHO'), getLimits('getEchoLimits', 'GETECHOLIM')],
    [
      num('samplingRate', 'SR'),
      num('numBins', 'NBINS'),
      num('binSize', 'BINSIZE'),
      num('blankingDistance', 'BD'),
      oneOf('dataformat', 'DF', dataRecord),
      num('frequency1', 'FREQ1'),
      num('transmissionLenFreq1', 'XMIT1'),
      num('powerLevel1', 'PL1'),
      flag('pulseCompressionFreq1', 'PULSECOMP1'),
      num('channelFreq1', 'CH1'),
      num('rawRecordingIntervalFreq1', 'RAW1'),
      num('frequency2', 'FREQ2'),
      num('transmissionLenFreq2', 'XMIT2'),
      num('powerLevel2', 'PL2'),
      flag('pulseCompressionFreq2', 'PULSECOMP2'),
      num('channelFreq2', 'CH2'),
      num('rawRecordingIntervalFreq2', 'RAW2'),
    ],
  ),
  echoMeasurementMiscSettings: entry(
    [set('setEchoMisc', 'SETECHOMISC'), get('getEchoMisc', 'GETECHOMISC'), getLimits('getEchoMiscLimits', 'GETECHOMISCLIM')],
    [flag('enableEchoExtendedBlanking', 'EN'), num('echoBlankingDistance', 'BD')],
  ),
  /** The limits say Setting, the others Settings: their keys in the records of an instrument differ as well. */
  spectrumSettings: entry(
    [set('setSpectrumSettings', 'SETSPECTRUM'), get('getSpectrumSettings', 'GETSPECTRUM'), getLimits('getSpectrumSettingLimits', 'GETSPECTRUMLIM')],
    [
      num('samplingRate', 'SR'),
      oneOf('bandwidth', 'BW', bandwidths),
      flag('decimateRawData', 'DEC'),
      oneOf('numberOfFrequencyBins', 'NFFT', fftSizes),
      num('numberOfBeams', 'NB'),
      num('useBeamWhenFull', 'CHFULL'),
      oneOf('useBeams', 'CH', [1, 2, 3, 12, 13, 23, 123]),
      oneOf('dataFormat', 'DF', [3]),
      num('numberOfPings', 'NPINGS'),
      num('blankingDistance', 'BD'),
    ],
  ),
  externalSensorASettings: entry(
    [set('setExternalSensorA', 'SETEXTSENSORA'), get('getExternalSensorA', 'GETEXTSENSORA'), getLimits('getExternalSensorALimits', 'GETEXTSENSORALIM')],
    [flag('enable', 'EN'), num('id', 'ID'), oneOf('type', 'TYPE', ['NOSENSOR', 'AQUAPHOX', 'RINKO_EC', 'SEAPOINT_STM_S']), num('samplingRate', 'SR')],
  ),
  syncSettings: entry(
    [set('setSync', 'SETSYNC'), get('getSync', 'GETSYNC'), getLimits('getSyncLimits', 'GETSYNCLIM')],
    [flag('enable', 'EN'), oneOf('function', 'MODE', ['MASTER_PELLIX', 'MASTER_OTHER', 'SLAVE_PPS']), oneOf('type', 'TYPE', ['RISING', 'FALLING', 'EDGE'])],
  ),
  AHRSSettings: entry(
    [set('setAhrs', 'SETAHRS'), get('getAhrs', 'GETAHRS'), getLimits('getAhrsLimits', 'GETAHRSLIM')],
    [oneOf('samplingRate', 'SR', [0, 1, 2, 4, 8, 16, 32, 64]), oneOf('dataFormat', 'DF', dataRecord), oneOf('algorithm', 'ALG', ['STATIC', 'DYNAMIC', 'IMU'])],
  ),
  sensorSettings: entry([set('setSensor', 'SETSENS'), get('getSensor', 'GETSENS'), getLimits('getSensorLimits', 'GETSENSLIM')], [num('samplingRate', 'SR'), oneOf('dataformat', 'DF', dataRecord)]),
  probeCheckSettings: entry(
    [set('setProbe', 'SETPROBE'), get('getProbe', 'GETPROBE'), getLimits('getProbeLimits', 'GETPROBELIM')],
    [oneOf('samplingRate', 'SR', [1, 2, 4, 8]), oneOf('dataformat', 'DF', dataRecord), num('numCells', 'NC'), num('blankingDistance', 'BD'), num('powerLevel', 'PL'), num('numberOfPings', 'NPINGS')],
  ),
  telemetryVelocity: entry(
    [set('setTelemetryVelocity', 'SETTMVEL'), get('getTelemetryVelocity', 'GETTMVEL'), getLimits('getTelemetryVelocityLimits', 'GETTMVELLIM')],
    [
      flag('enable', 'EN'),
      num('numberOfSamples', 'NS'),
      oneOf('coordinateSystem', 'CY', velocityCoordinates),
      flag('fileOutputEnabled', 'FO'),
      flag('serialOutputEnabled', 'SO'),
      oneOf('dataFormat', 'DF', [700]),
    ],
  ),
  telemetryAhrs: entry(
    [set('setTelemetryAhrs', 'SETTMAHRS'), get('getTelemetryAhrs', 'GETTMAHRS'), getLimits('getTelemetryAhrsLimits', 'GETTMAHRSLIM')],
    [flag('enable', 'EN'), flag('fileOutputEnabled', 'FO'), flag('serialOutputEnabled', 'SO'), oneOf('dataFormat', 'DF', [750])],
  ),
}
