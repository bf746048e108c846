import { basic, hidden, u16, u8, value, type View } from '@/records/kit'

/**
 * The time of a record: six bytes and a count of 100 µs from `offset` on. Fields outside the calendar carry over, as in
 * calendar arithmetic. `order` is the place of the date among the exported columns: first, unless given.
 */
export const clock = (offset: number, order = -1) => ({
  year: u8(offset, hidden('Number of years since 1900.')),
  month: u8(offset + 1, hidden('Month number counting from 0 which is January.')),
  day: u8(offset + 2, hidden('Day of the month')),
  hour: u8(offset + 3, hidden('24 hour of the day ')),
  minutes: u8(offset + 4, hidden('Minutes.')),
  seconds: u8(offset + 5, hidden('Seconds.')),
  microSeconds100: u16(offset + 6, hidden('Hundred micro seconds from last whole second.', { unit: '100 µs' })),
  dateTime: value(
    ({ _dataView: view }: View, at) => dateAt(view, at + offset),
    basic('The date and time of the data record.', { order }),
    'NumArray',
    () => ({ data_type: 'float64' }),
  ),
  microSeconds: u16(
    offset + 6,
    hidden(['Stored as a count of 100 µs intervals.', 'Returns the remaining microseconds not represented by the millisecond-resolution Date object.'], { unit: 'µs' }),
    count => (count % 10) * 100,
  ),
})

function dateAt(view: DataView, position: number): Date {
  const milliseconds = Math.trunc(view.getUint16(position + 6, true) / 10)
  return new Date(
    Date.UTC(
      1900 + view.getUint8(position),
      view.getUint8(position + 1),
      view.getUint8(position + 2),
      view.getUint8(position + 3),
      view.getUint8(position + 4),
      view.getUint8(position + 5),
      milliseconds,
    ),
  )
}
