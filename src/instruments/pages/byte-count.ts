const units = ['B', 'KB', 'MB', 'GB', 'TB', 'PB']

/** What went over the link so far: 1023B, 1.5KB, 1MB. */
export function formatByteCount(count = 0): string {
  let unit = 0
  while (unit < units.length - 1 && count >= 1024 ** (unit + 1)) unit++
  return `${Number((count / 1024 ** unit).toFixed(2))}${units[unit]}`
}
