/** Icon sizes in pixels: the toolkit's own names, and "xxs" below them. */
export const iconWidths = { xxs: 14, xs: 18, sm: 24, md: 32, lg: 38, xl: 46 }
export type IconSize = keyof typeof iconWidths
