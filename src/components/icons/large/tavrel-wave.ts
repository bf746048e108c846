/*
 * Draws a curling wave above a flatter swell, as two lines.
 */
import { largeDrawing } from './large-drawing'

export default largeDrawing(
  'M48 312c62 0 94-30 116-88c26-70 72-108 136-108c70 0 112 46 112 98c0 40-28 68-62 68c-30 0-52-18-52-46',
  'M48 408c46-38 92-38 138 0s94 38 140 0s92-38 138 0',
)
