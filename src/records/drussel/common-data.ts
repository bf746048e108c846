import { OrvexDataRecord, all, basic, cached, f32, flag, flags, group, moved, record, u32, u8, value, type Describe, type Doc, type Field, type View } from '@/records/kit'

/** What opens every record of the navigation instrument but its texts and spectra. */
export class DrusselCommonData extends record(OrvexDataRecord, {
  version: u8(0, all('Data format version')),
  offsetOfData: u8(1, all('Number of bytes from start of record to start of non-common data fields', { unit: 'bytes' })),
  flags: flags(2, 1, { isSystemClock: flag(0, all('Set if timestamp is based on instrument system time.')) }),
  timeStamp: u32(
    4,
    all(
      [
        'If the "POSIX time" flag is set, Timestamp represents POSIX time, i.e. the number of seconds since January 1st, 1970.',
        'If the "POSIX time" flag is not set, Timestamp is the number of seconds elapsed since the START commmand.',
        'See documentation for SETCLOCKSTR for more information.',
      ],
      { unit: 's', order: -1 },
    ),
  ),
  microSeconds: u32(8, all('Micro seconds elapsed since Timestamp', { unit: 'µs', order: -1 })),
  // Without the system clock this is a date in 1970: the time since the start of the measurement.
  dateTime: value(
    (r: { readonly timeStamp: number; readonly microSeconds: number }) => new Date(Math.trunc(r.timeStamp * 1000 + r.microSeconds / 1000)),
    basic('', { order: -2 }),
    'NumArray',
    () => ({ data_type: 'float64' }),
  ),
}) {}

interface WithVariablePart extends View {
  readonly offsetOfData: number
}

/** A field whose offset counts from the start of the variable part. */
export const inVariablePart = <T, R>(field: Field<T, R>) => moved((r: WithVariablePart) => r.offsetOfData, field)

/** Three floats, one for each axis. */
export const axes = (offset: number, describeAxis: (axis: 'X' | 'Y' | 'Z') => Doc) =>
  group({
    x: f32(offset, describeAxis('X')),
    y: f32(offset + 4, describeAxis('Y')),
    z: f32(offset + 8, describeAxis('Z')),
  })

/** A group that records announce but leave empty. */
export const emptyGroup = cached(value((): Record<string, never> => ({})))

export const serialNumber = u32(16, all('Instrument serial number from factory.'))

export const waterFields = (describeTemperature: Describe, describePressure: Describe, temperature = 'Temperature in water') => ({
  soundSpeed: f32(24, all(['Configured or measured sound velocity.', 'See SETMISSION,SV.'], { unit: 'm/s' })),
  temperature: f32(28, describeTemperature(temperature, { unit: '°C' })),
  pressure: f32(32, describePressure(pressureLines, { unit: 'bar' })),
})

export const pressureLines = ['Hydrostatic pressure. Calculated as measured pressure minus the configured offset.', 'See SETMISSION,POFF.']
