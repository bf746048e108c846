import type { RecordingBugs } from './recording-bugs'

const compass = 'COMPASSCORRECTED'
/** What earlier software wrote for the same repair. */
const formerCompass = 'COMPASSBUGFIX'
const temperature = 'MAGTEMPCORRECTED'
const zCell = 'ZCELLCORRECTED'

/** The texts of the string records that tell later readers which repairs were made. */
export function buildMarkerTexts({ hasFWBug, hasSWBug, hasFWMagTempBug, hasZCellBug }: RecordingBugs): string[] {
  const words = [(hasFWBug || hasSWBug) && compass, hasFWMagTempBug && temperature, hasZCellBug && zCell]
  return words.filter(word => word !== false).map(word => `\x1a${word},FIXED="true",SW="${__APP_VERSION__}"`)
}

export function readMarkers(texts: readonly string[]) {
  const has = (...words: string[]) => texts.some(text => words.some(word => text.includes(word)))
  return {
    isCompassCorrected: has(compass, formerCompass),
    /** These two repairs leave nothing for another. */
    isFullyRepaired: has(temperature, zCell),
  }
}
