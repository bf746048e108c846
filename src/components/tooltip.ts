import type { QTooltipProps } from 'quasar'

/** A point of an element, vertical then horizontal: "bottom middle". */
export type Placement = NonNullable<QTooltipProps['anchor']>

export interface TooltipOptions {
  label?: string
  /** Point of the described element where the tooltip attaches. */
  anchor?: Placement
  /** Point of the tooltip placed there. */
  self?: Placement
}
