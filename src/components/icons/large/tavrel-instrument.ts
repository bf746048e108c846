/*
 * Draws a housing with three beams spreading from its top.
 */
import { largeDrawing } from './large-drawing'

export default largeDrawing(
  'M184 232h144v200a32 32 0 0 1-32 32h-80a32 32 0 0 1-32-32z',
  'M184 232l28-80h88l28 80M184 304h144',
  'M256 108V48M188 132l-36-48M324 132l36-48',
)
