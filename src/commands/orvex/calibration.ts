/** Calibration and board records. */
import { matrix3x3 } from '../common-parameters'
import { between, entry, flag, get, getLimits, list, num, numbers, set, store, text } from '../notation'

/**
 * The switch and six coefficients shared by the echosounder entries below: `numbers` turns 'p0'
 * into the wire name 'P0', and so on to 'P5'. The gain entry spreads them in front of its own
 * frequency parameters, while the five angle and offset entries hold this very array, so an edit
 * here reaches six commands at once. No limits are declared for the values; the instrument's own
 * are read with the getLimits command that each of these entries carries.
 */
const echoPolynomial = [flag('enable', 'EN'), ...numbers('p0', 'p1', 'p2', 'p3', 'p4', 'p5')]

/**
 * Keys have to stay unique across the whole orvex stock, because the tables are spread into one
 * object and a later equal key would replace the earlier one. `numbers` fits only where the wire
 * name is the capitalised API name, as 'chA0' gives 'CHA0'. The accelerometer terms are written
 * out because they are irregular: linear0X is 'AX' but linear1X is 'A1X', while offset0X is 'B0X'.
 * The beam configuration is queried as a LIST command, yet its parser is overridden to
 * multipleValuesOK in place of the multi-line default. Beam numbers 1 and 10 and tilt offsets of
 * -90 and 90 are still in range.
 */
export const calibrationCommands = {
  beamConfiguration: entry(
    [set('setBeamConfiguration', 'BEAMCFGSET'), list('getBeamConfiguration', 'BEAMCFGLIST', 'multipleValuesOK')],
    [
      num('beamNumber', 'BEAM', between(1, 10)),
      num('theta', 'THETA'),
      num('phi', 'PHI'),
      num('beamFrequency', 'FREQ'),
      num('beamBandwidth', 'BW'),
      num('boardIndex', 'BRD'),
      num('hardwareBeamNumber', 'HWBEAM'),
      num('nominalTransducerImpedance', 'ZNOM'),
      num('transducerDiameter', 'DIA'),
    ],
  ),
  beamImpedance: entry(
    [set('setBeamImpedance', 'BEAMIMPSET'), get('getBeamImpedance', 'BEAMIMPLIST')],
    [num('beamNumber', 'BEAM', between(1, 10)), ...numbers('p0', 'p1', 'p2', 'p3', 'p4'), num('temperature', 'T1')],
  ),
  boardConfig: entry(
    [set('setBoardConfig', 'BOARDSENSSET'), get('getBoardConfig', 'BOARDSENSGET')],
    [
      num('availableSensors', 'AV'),
      num('numberOfBeams', 'NB'),
      num('headFrequency', 'HF'),
      num('trafoTurnRatio', 'TTR'),
      num('trafoTurnRatioBeam5', 'TTRB5'),
      num('trafoTurnRatioBeam5Aux', 'TTRB5AUX'),
      flag('auxSerialPortSupported', 'AUXRS'),
    ],
  ),
  accelerometerCalibration: entry(
    [set('setAccelerometerCalibration', 'CALACCLSET'), get('getAccelerometerCalibration', 'CALACCLGET')],
    [
      num('linear0X', 'AX'),
      num('linear1X', 'A1X'),
      num('linear2X', 'A2X'),
      num('linear3X', 'A3X'),
      num('offset0X', 'B0X'),
      num('offset1X', 'B1X'),
      num('offset2X', 'B2X'),
      num('offset3X', 'B3X'),
      num('linear0Y', 'AY'),
      num('linear1Y', 'A1Y'),
      num('linear2Y', 'A2Y'),
      num('linear3Y', 'A3Y'),
      num('offset0Y', 'B0Y'),
      num('offset1Y', 'B1Y'),
      num('offset2Y', 'B2Y'),
      num('offset3Y', 'B3Y'),
      num('linear0Z', 'AZ'),
      num('linear1Z', 'A1Z'),
      num('linear2Z', 'A2Z'),
      num('linear3Z', 'A3Z'),
      num('offset0Z', 'B0Z'),
      num('offset1Z', 'B1Z'),
      num('offset2Z', 'B2Z'),
      num('offset3Z', 'B3Z'),
    ],
  ),
  clearAcceleRotMatrix: entry([store('clearAcceleRotMatrix', 'CALROTACCLCLR')]),
  acceleRotMatrix: entry([set('setAcceleRotMatrix', 'CALROTACCLSET'), get('getAcceleRotMatrix', 'CALROTACCLGET')], matrix3x3),
  compassCalibration: entry([set('setCompassCalibration', 'CALCOMPSET'), get('getCompassCalibration', 'CALCOMPGET')], [...numbers('dX', 'dY', 'dZ'), ...matrix3x3]),
  tiltCalibration: entry([set('setTiltCalibration', 'CALTILTSET'), get('getTiltCalibration', 'CALTILTGET')], [num('pitchOffset', 'PO', between(-90, 90)), num('rollOffset', 'RO', between(-90, 90))]),
  temperatureCalibration: entry([set('setTemperatureCalibration', 'CALTEMPSET'), get('getTemperatureCalibration', 'CALTEMPGET')], [num('scaleReference', 'SC')]),
  pressureCalibCoeffs: entry(
    [set('setPressureCalibCoeffs', 'CALPRESSCOEFFSET'), get('getPressureCalibCoeffs', 'CALPRESSCOEFFGET')],
    numbers('a0', 'a1', 'a2', 'a3', 'b0', 'b1', 'b2', 'b3', 'c0', 'c1', 'c2', 'c3', 'd0', 'd1', 'd2', 'd3'),
  ),
  pressureCalibration: entry(
    [set('setPressureCalibration', 'CALPRESSSET'), get('getPressureCalibration', 'CALPRESSGET')],
    [...numbers('mt', 'rref', 'rb0', 'rb1', 'rb2', 'rb3', 't0', 't1', 't2', 't3'), text('sensorName', 'ID')],
  ),
  echoCalibration: entry([set('setEchoCalibration', 'CALECHOSET'), get('getEchoCalibration', 'CALECHOGET')], numbers('chA0', 'chB0', 'chC0')),
  storeCalibrationData: entry([store('saveCalibrationData', 'CALSAVE')]),
  echosounderGainCalibration: entry(
    [set('setGainCalibration', 'SETUSERECHOGAIN'), get('getGainCalibration', 'GETUSERECHOGAIN'), getLimits('getGainCalibrationLimits', 'GETUSERECHOGAINLIM')],
    [
      ...echoPolynomial,
      num('frequencyA', 'FREQA'),
      num('gainFrequencyA', 'GAINFA'),
      num('frequencyB', 'FREQB'),
      num('gainFrequencyB', 'GAINFB'),
      num('frequencyC', 'FREQC'),
      num('gainFrequencyC', 'GAINFC'),
    ],
  ),
  majorBeamAngleCal: entry(
    [set('setUserMajorAngle', 'SETUSERECHOMAJORANGLE'), get('getUserMajorAngle', 'GETUSERECHOMAJORANGLE'), getLimits('getUserMajorAngleLimits', 'GETUSERECHOMAJORANGLELIM')],
    echoPolynomial,
  ),
  majorAngleOffsetCal: entry(
    [set('setUserMajorOffset', 'SETUSERECHOMAJOROFFSET'), get('getUserMajorOffset', 'GETUSERECHOMAJOROFFSET'), getLimits('getUserMajorOffsetLimits', 'GETUSERECHOMAJOROFFSETLIM')],
    echoPolynomial,
  ),
  minorBeamAngleCal: entry(
    [set('setUserMinorAngle', 'SETUSERECHOMINORANGLE'), get('getUserMinorAngle', 'GETUSERECHOMINORANGLE'), getLimits('getUserMinorAngleLimits', 'GETUSERECHOMINORANGLELIM')],
    echoPolynomial,
  ),
  minorAngleOffsetCal: entry(
    [set('setUserMinorOffset', 'SETUSERECHOMINOROFFSET'), get('getUserMinorOffset', 'GETUSERECHOMINOROFFSET'), getLimits('getUserMinorOffsetLimits', 'GETUSERECHOMINOROFFSETLIM')],
    echoPolynomial,
  ),
  twoWayAngleCal: entry(
    [set('setUserTwoWayAngle', 'SETUSERECHOTWOWAYANGLE'), get('getUserTwoWayAngle', 'GETUSERECHOTWOWAYANGLE'), getLimits('getUserTwoWayAngleLimits', 'GETUSERECHOTWOWAYANGLELIM')],
    echoPolynomial,
  ),
}
