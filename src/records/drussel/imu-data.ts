import { all, basic, cached, f32, flag, flags, record } from '@/records/kit'
import { DrusselCommonData, axes, inVariablePart } from './common-data'

/** One sample of the inertial measurement unit, whose own diagnostic register is in bits 17 to 26 of the status. */
export class ImuData extends record(
  DrusselCommonData,
  {
    status: cached(
      flags(12, 4, {
        isValid: flag(0, all('Indicates if IMU data is valid or not.')),
        hasChecksumError: flag(15, all('Checksum error on SPI read')),
        hasDataPathOverrun: flag(17, all('Data path is overrun [DIAG_STAT 1]')),
        hasFlashUpdateFailure: flag(18, all('Flash memory update failure. A 1 indicates error [DIAG_STAT 2]')),
        hasSpiComError: flag(19, all('SPI communication error. A 1 indicates error [DIAG_STAT 3]')),
        hasLowVoltage: flag(20, all('Standby mode. A 1 indicates insufficient voltage. The IMU will restart when when VDD>2.8V for 250ms. [DIAG_STAT 4]')),
        hasSensorFailure: flag(21, all('Sensor failure. A 1 indicates a failure in at least one sensor after self test. [DIAG_STAT 5]')),
        hasMemoryFailure: flag(22, all('Memory failure. A 1 indicates a failure in flash memory of IMU [DIAG_STAT 6]')),
        hasClockError: flag(23, all('Clock synchronization error [DIAG_STAT 7]')),
        hasGyro1Failure: flag(24, all('Gyroscope 1 failure. A 1 indicates failure of gyroscope 1 after self test. [DIAG_STAT 8]')),
        hasGyro2Failure: flag(25, all('Gyroscope 2 failure. A 1 indicates failure of gyroscope 2 after self test. [DIAG_STAT 9]')),
        hasAccelerometerFailure: flag(26, all('Accelerometer failure. A 1 indicates failure of accelerometer after self test. [DIAG_STAT 10]')),
      }),
    ),
    accelerometer: inVariablePart(axes(0, axis => basic(`${axis} axis value`, { unit: 'm/s^2' }))),
    gyro: inVariablePart(axes(12, axis => basic(`${axis} axis value`, { unit: 'rad/s' }))),
    temperature: inVariablePart(f32(24, all('Temperature in IMU', { unit: '°C' }))),
  },
  { className: 'ImuData', idLabels: { 130: 'IMU' } },
) {}
