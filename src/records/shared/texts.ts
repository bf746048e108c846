/*
 * Holds the code tables and documentation lines that several record definitions can share. What
 * goes through `label` turns a number into a text, while the arrays of lines are plain strings for
 * documentation. In a table written as an array the position is the code, so an entry put in the
 * middle renumbers those behind it.
 */
import { label } from '@/records/kit'

export const wakeUpStates = label(['Bad power', 'Power applied', 'Break', 'RTC alarm', 'Watchdog', 'Low voltage', 'Filesystem error'])

/** Records that name the first four states only. */
export const shortWakeUpStates = label(['Bad power', 'Power applied', 'Break', 'RTC alarm'])

/**
 * The codes are written as two bits, so `10` is code 2, the break.
 */
export const shortWakeUpLines = ['00 = bad power', '01 = power applied', '10 = break', '11 = RTC alarm']

export const wakeUpLines = ['0 - Bad power', '1 - Power on', '2 - Break', '3 - RTC', '4 - Watchdog', '5 - Low voltage', '6 - Filesystem error']

export const coordinateSystems = label(['ENU', 'XYZ', 'BEAM'])

/** Two of the three forms in which records tell how the instrument hangs. */
export const upDownOrientations = label({ 4: 'UP', 5: 'DOWN', 7: 'AHRS' })
export const axisOrientations = label({ 0: 'XUP', 1: 'XDOWN', 2: 'YUP', 3: 'YDOWN', 4: 'ZUP', 5: 'ZDOWN', 7: 'AHRS' })

export const axisOrientationLines = [
  '0: "XUP" Instrument x-axis defined up, heading reference axis is Z positive',
  '1: "XDOWN" Instrument x-axis defined down, heading reference axis is Z positive',
  '2: "YUP" Instrument y-axis defined up, heading reference axis is Z positive',
  '3: "YDOWN" Instrument y-axis defined down, heading reference axis is Z positive',
  '4: "ZUP" Instrument z-axis defined up, heading reference axis is X positive',
  '5: "ZDOWN" Instrument z-axis defined down, heading reference axis is X positive',
  '7: "AHRS" AHRS reports orientation any way it points. Example: Z down -> Roll = 180 deg.',
]

/** Records of data format 5 and 7 and raw echoes also know code 2. */
export const autoOrientations = label(['Fixed', 'Auto', 'Auto3D', 'AHRS3D'])
/**
 * Keyed by number because code 2 is absent: as an array, `AHRS3D` would slide from 3 to 2.
 */
export const autoOrientationsWithout3D = label({ 0: 'Fixed', 1: 'Auto', 3: 'AHRS3D' })

export const autoOrientationLines = ['0: "Fixed" Fixed orientation', '1: "Auto" Auto Up Down', '3: "AHRS3D" AHRS3D']
