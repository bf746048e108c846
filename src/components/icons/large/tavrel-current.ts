/*
 * Draws three arrows pointing right, each with a different reach.
 */
import { largeDrawing } from './large-drawing'

export default largeDrawing(
  'M64 160h288M292 100l60 60l-60 60',
  'M160 276h288M388 216l60 60l-60 60',
  'M64 392h192M196 332l60 60l-60 60',
)
