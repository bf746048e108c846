/** Value lists, limits and parameters that several tables share. */
import { settings } from '@/base/settings'
import { between, fixed, numbers, oneOf, plainText, required } from './notation'

export const coordinateSystems = ['BEAM', 'XYZ', 'ENU']

/** In dB; -100 switches the transmitter off. */
export const transmitPower = between(-20, 0, -100)

export const fftSizes = [256, 512, 1024, 2048]

/** 0 is off. An interval of 1 does not exist. */
export const interleaveIntervals = [0, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12, 13, 14, 15, 16, 17, 18, 19, 20]

export const fileName = plainText(30, '_.')

export const largestSignedNumber = 2 ** 31 - 1

/** Destructive commands take it, so that no slip of the hand sends them. */
export const confirmationCode = fixed('code', 'CODE', settings.confirmCode)

export const logName = required(oneOf('name', 'NAME', ['DEPLOYMENT', 'INST4321', 'SYS']))

/** The elements of a 3 × 3 matrix, row by row. */
export const matrix3x3 = numbers('m11', 'm12', 'm13', 'm21', 'm22', 'm23', 'm31', 'm32', 'm33')
