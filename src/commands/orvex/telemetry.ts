/** Telemetry and wave processing. Keywords with a 1 belong to the secondary plan. */
import { coordinateSystems } from '../common-parameters'
import { entry, flag, get, getLimits, num, oneOf, set } from '../notation'

export const waveProcessingParameters = (methods: readonly string[]) => [
  flag('enableWaveProcessing', 'EN'),
  num('mountingHeight', 'MOUNTHEIGHT'),
  oneOf('method', 'MODE', methods),
  num('bandSeparationFrequency', 'BANDSEPFREQ'),
  num('frequencyStart', 'FREQSTART'),
  num('frequencyStep', 'FREQSTEP'),
  num('frequencyEnd', 'FREQEND'),
]

const waveTelemetryParameters = [
  flag('enableWaveTelemetry', 'EN'),
  oneOf('dataFormat', 'DF', [500, 501, 502]),
  flag('enableParameterEstimates', 'TWAP'),
  flag('enableEnergyDensitySpectrum', 'TEDS'),
  flag('enableWaveBandEstimates', 'TWBS'),
  flag('enableFourierSpectrum', 'TFS'),
  flag('enableSerialOutput', 'SO'),
  flag('enableFileOutput', 'FO'),
  flag('enableTransmitWaveDirection', 'TWDR'),
]

export const telemetryCommands = {
  telemetryAvg: entry(
    [set('setTelemetryAvg', 'SETTMAVG'), get('getTelemetryAvg', 'GETTMAVG'), getLimits('getTelemetryAvgLimits', 'GETTMAVGLIM')],
    [
      flag('enable', 'EN'),
      num('cellsDivisor', 'CD'),
      num('profileDivisor', 'PD'),
      num('averageInterval', 'AVG'),
      flag('storeVelocity', 'TV'),
      flag('storeAmplitude', 'TA'),
      flag('storeCorrelation', 'TC'),
      oneOf('coordinateSystem', 'CY', coordinateSystems),
      flag('fileOutputEnabled', 'FO'),
      flag('serialOutputEnabled', 'SO'),
      num('dataFormat', 'DF'),
      flag('disableTilt', 'DISTILT'),
      flag('discardPoorCorrelatedData', 'TPG'),
      flag('enableVerticalBinMapping', 'MAPBINS'),
      num('correlationThreshold', 'CORRTH'),
    ],
  ),
  telemetryAltimeter: entry(
    [set('setTelemetryAltimeter', 'SETTMALTI'), get('getTelemetryAltimeter', 'GETTMALTI'), getLimits('getTelemetryAltimeterLimits', 'GETTMALTILIM')],
    [
      flag('enable', 'EN'),
      flag('includeTimeStamp', 'TS'),
      flag('includeQualityParameter', 'TQ'),
      flag('fileOutputEnabled', 'FO'),
      flag('serialOutputEnabled', 'SO'),
      oneOf('altimeterTelemetryFormat', 'DF', [200, 201]),
      flag('enablePitchAndRoll', 'TPR'),
    ],
  ),
  telemetryBt: entry(
    [set('setTelemetryBt', 'SETTMBT'), get('getTelemetryBt', 'GETTMBT'), getLimits('getTelemetryBtLimits', 'GETTMBTLIM')],
    [
      flag('enable', 'EN'),
      oneOf('coordinateSystem', 'CY', coordinateSystems),
      flag('fileOutputEnabled', 'FO'),
      flag('serialOutputEnabled', 'SO'),
      oneOf('dataFormat', 'DF', [300, 301, 302, 303]),
      num('numberOfPings', 'NPING'),
      num('fomThreshold', 'FOMTH'),
    ],
  ),
  /** `burstNumber` is the number of samples put out, 0 for all. */
  telemetryBurst: entry(
    [set('setTelemetryBurst', 'SETTMBURST'), get('getTelemetryBurst', 'GETTMBURST'), getLimits('getTelemetryBurstLimits', 'GETTMBURSTLIM')],
    [
      flag('enable', 'EN'),
      num('burstNumber', 'NS'),
      oneOf('coordinateSystem', 'CY', coordinateSystems),
      flag('fileOutputEnabled', 'FO'),
      flag('serialOutputEnabled', 'SO'),
      num('dataFormat', 'DF'),
      flag('enableAvgOverSamples', 'ENAVG'),
      flag('enableVerticalBinMapping', 'MAPBINS'),
    ],
  ),
  waveTelemetry: entry([set('setWaveTelemetry', 'SETTMWAVE'), get('getWaveTelemetry', 'GETTMWAVE'), getLimits('getWaveTelemetryLimits', 'GETTMWAVELIM')], waveTelemetryParameters),
  waveTelemetryAltPlan: entry([set('setWaveTelemetry1', 'SETTMWAVE1'), get('getWaveTelemetry1', 'GETTMWAVE1'), getLimits('getWaveTelemetry1Limits', 'GETTMWAVE1LIM')], waveTelemetryParameters),
  waveProcessingSettings: entry(
    [set('setWaveProcessing', 'SETWAVEPROC'), get('getWaveProcessing', 'GETWAVEPROC'), getLimits('getWaveProcessingLimits', 'GETWAVEPROCLIM')],
    waveProcessingParameters(['MLMST', 'SUV']),
  ),
  waveProcessingSettingsAlternating: entry(
    [set('setWaveProcessing1', 'SETWAVEPROC1'), get('getWaveProcessing1', 'GETWAVEPROC1'), getLimits('getWaveProcessing1Limits', 'GETWAVEPROC1LIM')],
    waveProcessingParameters(['MLMST', 'SUV']),
  ),
}
