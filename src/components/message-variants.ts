/** Looks of a message; the colour is a text class of the theme. */
export const messageVariants = {
  info: { icon: 'fa-thin fa-info-circle', color: 'text-info' },
  warning: { icon: 'fa-thin fa-triangle-exclamation', color: 'text-warning' },
  error: { icon: 'fa-thin fa-triangle-exclamation', color: 'text-error' },
}
export type MessageVariant = keyof typeof messageVariants
