/*
 * Makes small svg icons as Vue functional components from path data, with a 24 by 24 grid as the
 * usual one. `drawing` takes the paths once and gives back a component, which builds its svg anew
 * at each render and gets its size from `square`. The three paths of the mark are shared by a logo
 * in the text colour and one in fixed colours, so a change of shape reaches both.
 */
import { h, type FunctionalComponent } from 'vue'

type Drawing = FunctionalComponent<{ width?: number }>

/**
 * These components declare no props, so Vue passes `width` in with the attributes and, apart from
 * class, style and listeners, puts nothing on the root by itself. Without a width both size
 * attributes stay off and the size is left to the styles.
 */
const square = ({ width }: { width?: number }) => ({ width, height: width, 'aria-hidden': 'true' })

/** An own drawing: lines in the colour of the text around it (see `.svg-icon` in the theme). */
function drawing(...paths: string[]): Drawing {
  return props =>
    h(
      'svg',
      { class: 'svg-icon', viewBox: '0 0 24 24', ...square(props) },
      paths.map(d => h('path', { d })),
    )
}

// The mark: a compass needle in a ring that is open to the sea.
const markRing = 'M3.6 14.2a8.7 8.7 0 1 1 16.8 0'
const markCrest = 'M2.5 17.2c2.4-2.6 4.7-2.6 7.1-.3s4.7 2.4 7 .2c1.7-1.6 3.3-1.9 4.9-.9'
const markNeedle = 'M12 5.8l2.1 4.7l-2.1 3.3l-2.1-3.3z'

export const TvLogo = drawing(markRing, markNeedle, markCrest)

/**
 * The strokes stand on the paths, so they win over a colour inherited from the svg; a style rule
 * for the paths themselves would still beat them.
 */
export const TvLogoOriginal: Drawing = props =>
  h('svg', { class: 'svg-icon', viewBox: '0 0 24 24', ...square(props) }, [
    h('path', { d: markRing, stroke: '#2480a8', 'stroke-width': 1.8 }),
    h('path', { d: markNeedle, stroke: '#2480a8', 'stroke-width': 1.8 }),
    h('path', { d: markCrest, stroke: '#1ba0ae', 'stroke-width': 1.8 }),
  ])

/**
 * A circle takes two half arcs, as an arc that ends where it starts is not drawn. The four small
 * ones sit 4.7 units from the centre (12, 12).
 */
export const TvDrussel = drawing(
  'M21 12a9 9 0 1 1-18 0a9 9 0 1 1 18 0',
  'M14.1 7.3a2.1 2.1 0 1 1-4.2 0a2.1 2.1 0 1 1 4.2 0M14.1 16.7a2.1 2.1 0 1 1-4.2 0a2.1 2.1 0 1 1 4.2 0',
  'M9.4 12a2.1 2.1 0 1 1-4.2 0a2.1 2.1 0 1 1 4.2 0M18.8 12a2.1 2.1 0 1 1-4.2 0a2.1 2.1 0 1 1 4.2 0',
)
export const TvInstrument = drawing(
  'M7.5 12h9v8a1.5 1.5 0 0 1-1.5 1.5H9A1.5 1.5 0 0 1 7.5 20z',
  'M7.5 12l2.3-4h4.4l2.3 4M7.5 15.5h9',
  'M12 5.2V2.5M6.8 8.3L4.5 6.8M17.2 8.3l2.3-1.5',
)
export const TvCurrent = drawing(
  'M3 7.5h13.5M13.7 4.7l2.8 2.8l-2.8 2.8',
  'M7.5 13h13M17.7 10.2l2.8 2.8l-2.8 2.8',
  'M3 18.5h9M9.2 15.7l2.8 2.8l-2.8 2.8',
)
export const TvWave = drawing(
  'M2.5 14.5c2.8 0 4.2-1.4 5.2-4C9 7.3 11 5.5 14 5.5c3.2 0 5.2 2.1 5.2 4.5 0 1.9-1.3 3.2-2.9 3.2-1.4 0-2.4-.9-2.4-2.1',
  'M2.5 19c2.1-1.8 4.2-1.8 6.3 0s4.2 1.8 6.4 0 4.2-1.8 6.3 0',
)
export const TvDoppler = drawing(
  'M6.5 12a.9.9 0 1 0-1.8 0a.9.9 0 1 0 1.8 0',
  'M9 8.2a5.4 5.4 0 0 1 0 7.6',
  'M12 5.6a9 9 0 0 1 0 12.8',
  'M15.3 3a13 13 0 0 1 0 18M19 3.8a15.5 15.5 0 0 1 0 16.4',
)
export const TvDopplerWater = drawing(
  'M12.9 4a.9.9 0 1 0-1.8 0a.9.9 0 1 0 1.8 0',
  'M8.4 6.8a5.2 5.2 0 0 0 7.2 0M5.8 9.6a9 9 0 0 0 12.4 0',
  'M2.5 15c2.1-1.8 4.2-1.8 6.3 0s4.2 1.8 6.4 0 4.2-1.8 6.3 0',
  'M2.5 19.5c2.1-1.8 4.2-1.8 6.3 0s4.2 1.8 6.4 0 4.2-1.8 6.3 0',
)

/** The one drawing on a smaller area; it sets its own lines and carries no style class. */
export const TvBottomTrack: Drawing = props =>
  h(
    'svg',
    {
      viewBox: '0 0 20 20',
      fill: 'none',
      stroke: 'currentColor',
      'stroke-width': 1.05,
      'stroke-linecap': 'round',
      'stroke-linejoin': 'round',
      ...square(props),
    },
    ['M7 2.5h6v3H7z', 'M8.3 8L5 14M11.7 8l3.3 6M10 8v5.5', 'M2 16.8l2.7-1.3l2.8 1.6l3-1.2l2.9 1.4l2.6-1.6l2 1'].map(d =>
      h('path', { d }),
    ),
  )

export const TvWaterTrack = drawing(
  'M8.5 3h7v3.5h-7z',
  'M10 9.5l-3.8 6M14 9.5l3.8 6M12 9.5v4.5',
  'M2.5 19.5c2.1-1.8 4.2-1.8 6.3 0s4.2 1.8 6.4 0 4.2-1.8 6.3 0',
)
export const TvVelocity = drawing(
  'M4.7 18.5a9 9 0 1 1 14.6 0',
  'M12 13.5l4.2-4.7M13.2 13.5a1.2 1.2 0 1 1-2.4 0a1.2 1.2 0 1 1 2.4 0',
  'M12 4.5v1.6M4.8 9.3l1.3.7M19.2 9.3l-1.3.7',
)
/**
 * Left and right arcs mirror each other about x = 12: a start at 9 becomes 15, and the sweep flag
 * turns from 1 to 0.
 */
export const TvTelemetry = drawing(
  'M13.2 8.5a1.2 1.2 0 1 1-2.4 0a1.2 1.2 0 1 1 2.4 0M12 9.7V16',
  'M9 11.5a4.2 4.2 0 0 1 0-6M15 11.5a4.2 4.2 0 0 0 0-6',
  'M6.3 14a7.9 7.9 0 0 1 0-11M17.7 14a7.9 7.9 0 0 0 0-11',
  'M7.5 16h9l-1.7 4.5H9.2z',
)
export const TvInductiveModem = drawing(
  'M12 2v20',
  'M7 7.5c0-1.4 2.2-2.5 5-2.5s5 1.1 5 2.5S14.8 10 12 10s-5-1.1-5-2.5z',
  'M7 7.5v6C7 14.9 9.2 16 12 16s5-1.1 5-2.5v-6',
  'M4.2 13.5a6 6 0 0 1 0-6M19.8 13.5a6 6 0 0 0 0-6',
)
