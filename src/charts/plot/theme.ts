export const chartThemeBase = {
  fontFamily: '"Inter Variable", "Segoe UI", -apple-system, Verdana, Helvetica, sans-serif',
  /** Of ticks and axis titles, in pixels: both must fit an axis of 32. */
  fontSize: 12,
  dataColors: [
    '#3376bd',
    '#ff6361',
    '#ffa600',
    '#bc5090',
    '#58508d',
    '#2ca02c',
    '#ff7c43',
    '#d45087',
    '#1f77b4',
    '#b07aa1',
  ],
}

export const chartSeriesColors: readonly string[] = chartThemeBase.dataColors

export const chartThemeLight = {
  ...chartThemeBase,
  isDark: false,
  text: '#212b31ff',
  axes: '#dcdcdcff',
  gridLines: '#dcdcdcff',
  uiBackground: '#ffffffff',
}
export type ChartTheme = typeof chartThemeLight

export const chartThemeDark: ChartTheme = {
  ...chartThemeBase,
  isDark: true,
  text: '#fff',
  axes: '#646464ff',
  gridLines: '#4d4d4dff',
  uiBackground: '#161616ff',
}

export function chartThemeOf(isDark: boolean): ChartTheme {
  return isDark ? chartThemeDark : chartThemeLight
}

/** Behind the cursor's table and the statistics: the theme's own background at 70 %. */
export function overlayBackground(isDark: boolean): string {
  return `${chartThemeOf(isDark).uiBackground.slice(0, 7)}b3`
}

/** The deep violet of the data colours sinks into a dark page: there it is drawn lighter. */
export function visibleOn(isDark: boolean, color: string): string {
  return isDark && color === '#58508d' ? '#a39be0' : color
}

export function unpackColor(packed: number): string {
  const alpha = Number(((packed >>> 24) / 255).toFixed(3))
  return `rgba(${packed & 255}, ${(packed >>> 8) & 255}, ${(packed >>> 16) & 255}, ${alpha})`
}

/** For the colour column of a line; all four from 0 to 255. */
export function packColor(red: number, green: number, blue: number, alpha = 255): number {
  return (red | (green << 8) | (blue << 16) | (alpha << 24)) >>> 0
}
