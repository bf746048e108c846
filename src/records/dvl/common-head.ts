/*
 * Holds the field definitions that the bottom-track and altimeter classes spread into their own
 * tables. Offsets are fixed here, so a change moves the fields of both. Each class still picks its
 * own number-of-beams text and status flags.
 */
import { all, cached, code, f32, flag, flags, u32, type Describe } from '@/records/kit'
import { clock } from '@/records/shared/clock'
import { errorBits, plainNotFinished } from '@/records/shared/error-bits'
import { shortWakeUpStates } from '@/records/shared/texts'

/** The first 36 bytes of bottom-track and altimeter records, as far as both have them in common. */
export const serialNumberAndClock = { serialNumber: u32(2, all('Instrument serial number from factory.')), ...clock(6) }

/**
 * Bytes 16 to 19; the status word follows directly at 20.
 */
export const error = cached(flags(16, 4, errorBits(all, plainNotFinished)))

export const statusOffset = 20

/** The last members of the status word. */
export const capacityAndWakeUp = {
  less3Capacity: flag(20, all('Less than 3% processing capacity left')),
  less6Capacity: flag(21, all('Less than 6% processing capacity left')),
  less12Capacity: flag(22, all('Less than 12% processing capacity left')),
  previousWakeupState: code(28, 4, shortWakeUpStates, all(['Previous wakeup State', '0010 = break', '0011 = RTC alarm', '0000 = bad power', '0001 = power applied'])),
}

/**
 * `describe` sets the export level of temperature and pressure only; soundSpeed stays at `all` for
 * both classes.
 */
export const surroundings = (describe: Describe) => ({
  soundSpeed: f32(24, all('Sound Speed', { unit: 'm/s' })),
  temperature: f32(28, describe('Temperature', { unit: '°C' })),
  pressure: f32(32, describe('Pressure', { unit: 'bar' })),
})
