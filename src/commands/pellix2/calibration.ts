/** Calibration and production records. */
import { entry, flag, get, getLimits, list, num, numbers, set, text } from '../notation'

const matrixParameters = [
  num('matrixM11', 'M11'),
  num('matrixM12', 'M12'),
  num('matrixM13', 'M13'),
  num('matrixM21', 'M21'),
  num('matrixM22', 'M22'),
  num('matrixM23', 'M23'),
  num('matrixM31', 'M31'),
  num('matrixM32', 'M32'),
  num('matrixM33', 'M33'),
]

const gainAndBiasParameters = [flag('enable', 'EN'), ...numbers('ax', 'bx', 'ay', 'by', 'az', 'bz')]

const beamParameters = numbers('beam', 'theta', 'phi', 'freq', 'bw', 'hwbeam', 'znom')

export const calibrationCommands = {
  calibrationAccelerometerSettings: entry(
    [set('setCalibrationAccelerometer', 'SETCALACCL'), get('getCalibrationAccelerometer', 'GETCALACCL'), getLimits('getCalibrationAccelerometerLimits', 'GETCALACCLLIM')],
    [flag('enable', 'EN'), ...numbers('ax', 'bx', 'a1x', 'a2x', 'a3x', 'ay', 'by', 'a1y', 'a2y', 'a3y', 'az', 'bz', 'a1z', 'a2z', 'a3z')],
  ),
  calibrationAccelerometerAlignmentSettings: entry(
    [
      set('setCalibrationAccelerometerAlignment', 'SETCALACCLALIGN'),
      get('getCalibrationAccelerometerAlignment', 'GETCALACCLALIGN'),
      getLimits('getCalibrationAccelerometerAlignmentLimits', 'GETCALACCLALIGNLIM'),
    ],
    matrixParameters,
  ),
  calibrationAccelerometerRotationSettings: entry(
    [
      set('setCalibrationAccelerometerRotation', 'SETCALROTACCL'),
      get('getCalibrationAccelerometerRotation', 'GETCALROTACCL'),
      getLimits('getCalibrationAccelerometerRotationLimits', 'GETCALROTACCLLIM'),
    ],
    matrixParameters,
  ),
  calibrationAccelerometerTemperatureBiasSettings: entry(
    [
      set('setCalibrationAccelerometerTemperatureBias', 'SETCALACCLTEMPBIAS'),
      get('getCalibrationAccelerometerTemperatureBias', 'GETCALACCLTEMPBIAS'),
      getLimits('getCalibrationAccelerometerTemperatureBiasLimits', 'GETCALACCLTEMPBIASLIM'),
    ],
    [flag('enable', 'EN'), ...numbers('b1tx', 'b2tx', 'b3tx', 'b1ty', 'b2ty', 'b3ty', 'b1tz', 'b2tz', 'b3tz')],
  ),
  calibrationGyroscopeSettings: entry(
    [set('setCalibrationGyroscope', 'SETCALGYRO'), get('getCalibrationGyroscope', 'GETCALGYRO'), getLimits('getCalibrationGyroscopeLimits', 'GETCALGYROLIM')],
    gainAndBiasParameters,
  ),
  calibrationGyroscopeAlignmentSettings: entry(
    [set('setCalibrationGyroscopeAlignment', 'SETCALGYROALIGN'), get('getCalibrationGyroscopeAlignment', 'GETCALGYROALIGN'), getLimits('getCalibrationGyroscopeAlignmentLimits', 'GETCALGYROALIGNLIM')],
    matrixParameters,
  ),
  calibrationGyroscopeRotationSettings: entry(
    [set('setCalibrationGyroscopeRotation', 'SETCALROTGYRO'), get('getCalibrationGyroscopeRotation', 'GETCALROTGYRO'), getLimits('getCalibrationGyroscopeRotationLimits', 'GETCALROTGYROLIM')],
    matrixParameters,
  ),
  calibrationMagnetometerSettings: entry(
    [set('setCalibrationMagnetometer', 'SETCALMAGN'), get('getCalibrationMagnetometer', 'GETCALMAGN'), getLimits('getCalibrationMagnetometerLimits', 'GETCALMAGNLIM')],
    gainAndBiasParameters,
  ),
  calibrationMagnetometerAlignmentSettings: entry(
    [
      set('setCalibrationMagnetometerAlignment', 'SETCALMAGNALIGN'),
      get('getCalibrationMagnetometerAlignment', 'GETCALMAGNALIGN'),
      getLimits('getCalibrationMagnetometerAlignmentLimits', 'GETCALMAGNALIGNLIM'),
    ],
    matrixParameters,
  ),
  calibrationMagnetometerRotationSettings: entry(
    [set('setCalibrationMagnetometerRotation', 'SETCALROTMAGN'), get('getCalibrationMagnetometerRotation', 'GETCALROTMAGN'), getLimits('getCalibrationMagnetometerRotationLimits', 'GETCALROTMAGNLIM')],
    matrixParameters,
  ),
  calibrationProbeSamplingVolume: entry(
    [set('setCalibrationProbe', 'SETCALPROBE'), get('getCalibrationProbe', 'GETCALPROBE'), getLimits('getCalibrationProbeLimits', 'GETCALPROBELIM')],
    [num('sampleDistance', 'SDIST')],
  ),
  setProductionBeam: entry([set('setProdBeam', 'SETPRODBEAM')], beamParameters),
  listProductionBeam: entry([list('listProductionBeam', 'LISTPRODBEAM')], beamParameters),
  productionInstrumentSettings: entry(
    [set('setProdInstrument', 'SETPRODINSTRUMENT'), get('getProdInstrument', 'GETPRODINSTRUMENT'), getLimits('getProdInstrumentLimits', 'GETPRODINSTRUMENTLIM')],
    [text('str', 'STR'), num('serialNumber', 'SN'), num('numberOfBeams', 'NB'), num('frequency', 'FREQ'), num('sensorMask', 'SENSORMASK')],
  ),
}
