import { f32, group, type Describe } from '@/records/kit'
import { axisMatrix } from './axis-matrix'

/** Length of the attitude block in bytes. */
export const ahrsLength = 64

/** Rotation matrix, quaternion and turning rates, as the attitude block holds them. */
export const ahrs = (describe: Describe) =>
  group({
    rotationMatrix: axisMatrix(0, describe('AHRS Rotation Matrix [3x3]')),
    quaternionW: f32(36, describe('W quaternion')),
    quaternionX: f32(40, describe('X quaternion')),
    quaternionY: f32(44, describe('Y quaternion')),
    quaternionZ: f32(48, describe('Z quaternion')),
    gyroX: f32(52, describe('Gyro in X direction in degrees pr second', { unit: 'deg/s' })),
    gyroY: f32(56, describe('Gyro in Y direction in degrees pr second', { unit: 'deg/s' })),
    gyroZ: f32(60, describe('Gyro in Z direction in degrees pr second', { unit: 'deg/s' })),
  })
