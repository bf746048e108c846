/**
 * Writes a byte count in steps of 1024, staying in PB however large it gets.
 */
const units = ['B', 'KB', 'MB', 'GB', 'TB', 'PB']

/** 1536 gives "1.5KB". */
export function formatByteSize(bytes: number, decimals = 1): string {
  let value = bytes
  let unit = 0
  for (; value >= 1024 && unit < units.length - 1; unit++) value /= 1024
  return value.toFixed(decimals) + units[unit]
}
