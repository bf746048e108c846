// Draws the pictures of the instruments anew: `npx tsx scripts/render-instruments.ts [folder]` (needs Chromium; a few
// seconds). They are turned bodies with sound transducers, seen from above at an angle: a family has its shape, and a
// model in it differs by what its users see: larger transducers for a lower frequency, metal for deep water.
import { mkdir } from 'node:fs/promises'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { chromium } from 'playwright-core'

/** Twice the size at which the pages show them at most. */
const pixels = 400
/**
 * Free pixels on each side, so the longer dimension of a picture gets 400 - 2 * 14 = 372.
 */
const margin = 14

/**
 * In the instrument's space z runs along its axis from the lower end, and the unit is the radius
 * of the housing.
 */
type Vector = [x: number, y: number, z: number]
/**
 * In the plane of the picture, where y grows downwards as in SVG.
 */
type Point = [x: number, y: number]

/**
 * A slice of the turned body, standing on the one before it. With a height of 0 it changes the
 * radius at once, which gives a flat step.
 */
interface Section {
  height: number
  /** Radius at its top; the one at its bottom is that of the section below. */
  radius: number
  colour: string
  /** Bulges as half a ball does. */
  isRound?: boolean
}

interface Transducer {
  /** Middle of its face, in cylinder coordinates around the instrument's axis. */
  angle: number
  /**
   * From the axis; equal to the radius of the section there if the transducer is to sit on its
   * wall.
   */
  distance: number
  height: number
  /** From the axis, in degrees: 0 looks along it, 90 to the side. */
  tilt: number
  radius: number
}

interface Arm {
  angle: number
  height: number
}

interface Drawing {
  /** From the lower end to the upper one. */
  sections: Section[]
  transducers: Transducer[]
  arms?: Arm[]
  /** Lies on its side. */
  isLying?: boolean
}

/**
 * Colours must be written as `#` and six hex digits, because `shade` cuts the channels out by
 * position. They must also stand above `pictures`, which uses them while the module loads.
 */
const polymer = '#d3dde3'
const titanium = '#b3ab9d'
const slate = '#5d7685'
const face = '#26353f'
const [teal, blue, amber, coral] = ['#16929f', '#3a7fc4', '#d9982f', '#d9694a']

/**
 * The key becomes the name of the PNG file. Two drawings under one key share a picture and its
 * scale.
 */
const pictures: Record<string, Drawing[]> = {
  default: [{ sections: [...body(4.4, polymer, teal), dome(1, slate)], transducers: [] }],

  Ondrel2CM2000: [ondrelMeter(polymer)],
  Ondrel2DW2000: [ondrelMeter(titanium)],
  Ondrel2Profiler400: [ondrelProfiler(1.5)],
  Ondrel2Profiler600: [ondrelProfiler(1.3)],
  Ondrel2Profiler1000: [ondrelProfiler(1.12)],
  Ondrel2Profiler2000: [ondrelProfiler(0.94)],
  Ondrel2ZCell400: [ondrelProfiler(1.5, true)],
  Ondrel2ZCell600: [ondrelProfiler(1.3, true)],
  Ondrel2ZCell1000: [ondrelProfiler(1.12, true)],
  Ondrel2Profiler1000BothHeads: [ondrelProfiler(1.12), ondrelMeter(polymer, 0.36)],
  Ondrel2Profiler2000BothHeads: [ondrelProfiler(0.94), ondrelMeter(polymer)],

  Welm2400: [welm(1.6)],
  Welm2600: [welm(1.4)],
  Welm21000: [welm(1.2)],

  HorizontalProfiler2D400: [horizontalProfiler(1.45)],
  HorizontalProfiler2D1000: [horizontalProfiler(1.1)],
  HorizontalProfiler2D1000BothHeads: [horizontalProfiler(1.1), { ...ondrelMeter(polymer, 0.36, amber), isLying: true }],

  Veyra55: [veyra(2.9, 1.3)],
  Veyra100: [veyra(2.5, 1.5)],
  Veyra100DW: [veyra(2.5, 1.5, titanium)],
  Veyra100LADCP: [veyra(2.5, 3.4, titanium)],
  Veyra250: [veyra(2, 1.8)],
  Veyra500: [veyra(1.65, 2)],
  Veyra500DW: [veyra(1.65, 2, titanium)],
  Veyra1000: [veyra(1.35, 2.2)],
  Veyra1000DW: [veyra(1.35, 2.2, titanium)],

  Pellix2: [pellix(polymer)],
  Pellix2DW: [pellix(titanium)],
}

/** A housing of radius 1 with its end cap and a coloured band below the head. */
function body(height: number, colour: string, band: string): Section[] {
  // The first section has no height: it opens the bottom from the axis to 0.86, and the next one
  // bevels it out to the full radius.
  return [
    { height: 0, radius: 0.86, colour: slate },
    { height: 0.12, radius: 1, colour: slate },
    { height: 0.35, radius: 1, colour: slate },
    { height: height - 0.75, radius: 1, colour },
    { height: 0.2, radius: 1, colour: band },
    { height: 0.2, radius: 1, colour },
  ]
}

/**
 * Ends on the axis with radius 0, so it needs no lid. A true half ball would be as high as its
 * radius; this one is flattened to 0.62 of that.
 */
function dome(radius: number, colour: string): Section {
  return { height: 0.62 * radius, radius: 0, colour, isRound: true }
}

/** A blunt cone that carries slanted transducers, and its size for what else stands on it. */
function slantedHead(base: number, size: number, count: number, turn: number) {
  const collar = 0.28 * size
  const rise = 0.62 * size
  const top = 0.3 * size
  // The first section flares from the housing's radius of 1 to that of the head: 0.3 * 0.5 + 0.06
  // = 0.21 high for size 1.5. The second is the upright collar, the third the cone.
  const sections: Section[] = [
    { height: 0.3 * Math.abs(size - 1) + 0.06, radius: size, colour: slate },
    { height: collar, radius: size, colour: slate },
    { height: rise, radius: top, colour: slate },
  ]
  const start = base + sections[0].height
  // The direction at right angles to the cone's surface, so that the discs lie flat on it. Size
  // cancels out: atan(0.62 / 0.7) is about 41.5 degrees for each head.
  const tilt = (Math.atan2(rise, size - top) * 180) / Math.PI
  const transducers = Array.from({ length: count }, (_, index) => ({
    angle: turn + (360 / count) * index,
    distance: 0.655 * size,
    height: start + collar + rise / 2,
    tilt,
    radius: 0.36 * size,
  }))
  return { sections, transducers, collarMiddle: start + collar / 2, top: start + collar + rise }
}

function ondrelProfiler(size: number, hasSideBeams = false): Drawing {
  const height = 4.6
  const head = slantedHead(height, size, 3, -130)
  // A tilt of 90 looks straight out, and distance 1 is the housing's radius, so these lie on its
  // wall. Angle -90 faces the viewer; the two stand 35 degrees to either side of it.
  const side = { distance: 1, height: height - 0.95, tilt: 90, radius: 0.24 }
  const sideBeams = [-125, -55].map(angle => ({ ...side, angle }))
  return {
    sections: [...body(height, polymer, teal), ...head.sections],
    transducers: [...head.transducers, ...(hasSideBeams ? sideBeams : [])],
  }
}

/**
 * The transducers' distance repeats the head's radius of 0.92; change both together, or the discs
 * float off the wall or sink into it.
 */
function ondrelMeter(colour: string, radius = 0.27, band = teal): Drawing {
  const height = 3.9
  return {
    sections: [
      ...body(height, colour, band),
      { height: 0.06, radius: 0.92, colour: slate },
      { height: 0.9, radius: 0.92, colour: slate },
      dome(0.92, slate),
    ],
    transducers: [-145, -90, -35].map(angle => ({ angle, distance: 0.92, height: height + 0.52, tilt: 90, radius })),
  }
}

function welm(size: number): Drawing {
  const height = 3
  const head = slantedHead(height, size, 3, -135)
  // On the axis and looking along it, so the angle has no effect. Its radius of 0.24 fits on the
  // cone's blunt end of 0.3, both times the size.
  const middle = { angle: 0, distance: 0, height: head.top, tilt: 0, radius: 0.24 * size }
  return {
    sections: [...body(height, polymer, blue), ...head.sections],
    transducers: [...head.transducers, middle],
  }
}

function horizontalProfiler(size: number): Drawing {
  // Only the band of that profiler is teal, so the swap to amber leaves housing and head as they
  // are.
  return { ...ondrelProfiler(size), sections: recolour(ondrelProfiler(size).sections, teal, amber), isLying: true }
}

function veyra(size: number, height: number, colour = polymer): Drawing {
  const head = slantedHead(height, size, 4, -110)
  const middle = { angle: 0, distance: 0, height: head.top, tilt: 0, radius: 0.24 * size }
  const sections = recolour(body(height, colour, blue), blue, '#31507a')
  return {
    sections: [...sections, ...head.sections],
    transducers: [...head.transducers, middle],
  }
}

/**
 * Two sections without height make the steps: from the foot of 0.4 in to the mast of 0.17, and out
 * again to the end piece of 0.34.
 */
function pellix(colour: string): Drawing {
  const height = 4.2
  return {
    sections: [
      ...body(height, colour, coral),
      { height: 0.25, radius: 0.4, colour: slate },
      { height: 0, radius: 0.17, colour: slate },
      { height: 1.1, radius: 0.17, colour: slate },
      { height: 0, radius: 0.34, colour: slate },
      { height: 0.28, radius: 0.34, colour: slate },
    ],
    transducers: [{ angle: 0, distance: 0, height: height + 1.63, tilt: 0, radius: 0.22 }],
    arms: [90, -150, -30].map(angle => ({ angle, height: height + 1.5 })),
  }
}

function recolour(sections: Section[], from: string, to: string): Section[] {
  return sections.map(section => (section.colour === from ? { ...section, colour: to } : section))
}

/** Draws in its own units; the picture is fitted to what was drawn. */
function draw({ sections, transducers, arms = [], isLying = false }: Drawing) {
  // Angles in radians: the viewer looks down by about 24 degrees. An upright instrument leans by
  // 7, a lying one by 70, and its turn of -29 brings the head towards the viewer.
  const elevation = 0.42
  const lean = isLying ? 1.22 : 0.13
  const turn = isLying ? -0.5 : 0
  const shapes: string[] = []
  // Filled by `project` as a side effect; `compose` measures the drawing by it, so whatever is
  // drawn must pass through there.
  const points: Point[] = []

  /** Leans the instrument to the right, then turns it towards the viewer. */
  const place = ([x, y, z]: Vector): Vector => {
    const leaned: Vector = [x * Math.cos(lean) + z * Math.sin(lean), y, z * Math.cos(lean) - x * Math.sin(lean)]
    return [
      leaned[0] * Math.cos(turn) - leaned[1] * Math.sin(turn),
      leaned[0] * Math.sin(turn) + leaned[1] * Math.cos(turn),
      leaned[2],
    ]
  }
  const project = (vector: Vector): Point => {
    const [x, y, z] = place(vector)
    // The viewer stands on the side of negative y, so what lies farther back appears higher. The
    // minus turns "up" into SVG's direction.
    const point: Point = [x, -(z * Math.cos(elevation) + y * Math.sin(elevation))]
    points.push(point)
    return point
  }
  /** Positive when a face with this normal is seen. */
  const facing = (normal: Vector) => {
    const [, y, z] = place(normal)
    // The scalar product with the direction to the viewer. `place` only rotates, so a normal can
    // go through it like a point.
    return z * Math.sin(elevation) - y * Math.cos(elevation)
  }
  const ring = (height: number, radius: number) =>
    turnAround(angle => project([radius * Math.cos(angle), radius * Math.sin(angle), height]))

  const [low, high] = [project([0, 0, 0]), project([0, 0, 1])]
  const length = Math.hypot(high[0] - low[0], high[1] - low[1])
  // Unit vector at right angles to the axis in the picture. The gradients follow it, so light
  // falls from the left on an upright instrument and from above on a lying one.
  const across: Point = [-(high[1] - low[1]) / length, (high[0] - low[0]) / length]

  let height = 0
  let radius = 0
  // Nothing is sorted by depth: later shapes cover earlier ones. Going from the lower end to the
  // upper works because the upper end faces the viewer in both poses. `height` and `radius` carry
  // the top of one section over as the bottom of the next.
  sections.forEach((section, index) => {
    const top = height + section.height
    const widest = Math.max(radius, section.radius)
    const middle = project([0, 0, (height + top) / 2])
    // Rings on an ellipse between bottom and top: at 0.6 of the height the radius is sqrt(1 -
    // 0.36) = 0.8 of that at the bottom.
    const bulge = (section.isRound ? [0.2, 0.4, 0.6, 0.75, 0.87, 0.95] : []).flatMap(part =>
      ring(height + part * section.height, radius * Math.sqrt(1 - part * part)),
    )
    const id = `g${gradientCount++}`
    const [from, to] = [-widest, widest].map(side => [middle[0] + across[0] * side, middle[1] + across[1] * side])
    // A slanted surface catches more light from above.
    const slant = radius > section.radius && section.height > 0 ? 0.1 : 0
    // The outline of a slice between two rings is the convex hull of both, so one polygon shows
    // its whole visible wall.
    shapes.push(
      `<linearGradient id="${id}" gradientUnits="userSpaceOnUse" x1="${from[0]}" y1="${from[1]}" x2="${to[0]}" y2="${to[1]}">
        <stop offset="0" stop-color="${shade(section.colour, -0.3 + slant)}"/>
        <stop offset=".3" stop-color="${shade(section.colour, 0.3 + slant)}"/>
        <stop offset=".62" stop-color="${shade(section.colour, -0.02 + slant)}"/>
        <stop offset="1" stop-color="${shade(section.colour, -0.42 + slant)}"/></linearGradient>`,
      polygon(hull([...ring(height, radius), ...bulge, ...ring(top, section.radius)]), `url(#${id})`),
    )
    // Only the last section needs a lid, since the others are covered by what stands on them, and
    // a dome ends in a point.
    const isFlat = index === sections.length - 1 && section.radius > 0
    if (isFlat && facing([0, 0, 1]) > 0) shapes.push(polygon(ring(top, section.radius), shade(section.colour, 0.22)))
    height = top
    radius = section.radius
  })

  // After the sections, so that these lie over the body.
  for (const arm of arms) drawArm(arm)
  for (const transducer of transducers) drawTransducer(transducer)
  return { shapes, points }

  function drawTransducer({ angle, distance, height, tilt, radius }: Transducer) {
    const [azimuth, slope] = [(angle * Math.PI) / 180, (tilt * Math.PI) / 180]
    const out: Vector = [Math.cos(azimuth), Math.sin(azimuth), 0]
    // Between the axis and `out`: tilt 0 gives (0, 0, 1), tilt 90 gives `out` itself. With `side`
    // and `up` it forms three unit vectors at right angles, the latter two spanning the face.
    const normal: Vector = [out[0] * Math.sin(slope), out[1] * Math.sin(slope), Math.cos(slope)]
    // Without this, transducers at the back would be painted over the body. The one at 110 degrees
    // on an upright profiler gets about -0.25 and is dropped; the limit above 0 also drops faces
    // seen almost edge-on.
    if (facing(normal) < 0.12) return
    const side: Vector = [-out[1], out[0], 0]
    const up: Vector = [-out[0] * Math.cos(slope), -out[1] * Math.cos(slope), Math.sin(slope)]
    // A circle on the face, moved by `lift` along its normal. `at` gives x or y; z is written out
    // apart because `out` and `side` have none.
    const disc = (size: number, lift: number) =>
      turnAround(turned => {
        const [a, b] = [size * Math.cos(turned), size * Math.sin(turned)]
        const at = (index: 0 | 1) => out[index] * distance + normal[index] * lift + side[index] * a + up[index] * b
        return project([at(0), at(1), height + normal[2] * lift + up[2] * b])
      })
    // The hull of the circles at 0 and 0.06 is the rim, a short cylinder; the smaller discs are
    // then laid on its front.
    shapes.push(
      polygon(hull([...disc(radius, 0), ...disc(radius, 0.06)]), shade(slate, -0.35)),
      polygon(disc(radius, 0.06), shade(slate, 0.45)),
      polygon(disc(radius * 0.86, 0.06), face),
      polygon(disc(radius * 0.6, 0.06), shade(face, 0.12)),
    )
  }

  /** A thin tube that reaches out and up, with a receiver at its end that looks to the middle. */
  function drawArm({ angle, height }: Arm) {
    const azimuth = (angle * Math.PI) / 180
    const at = (distance: number, rise: number) =>
      project([distance * Math.cos(azimuth), distance * Math.sin(azimuth), height + rise])
    const [start, bend, end] = [at(0.2, 0), at(0.95, 0.1), at(0.98, 0.95)]
    // A point turns into "x,y" as text, which is what a path expects. `bend` is the control point
    // of the curve: it pulls the tube outwards, but the tube doesn't pass through it.
    const path = `M${start}Q${bend} ${end}`
    const line = (colour: string, width: number) =>
      `<path d="${path}" fill="none" stroke="${colour}" stroke-width="${width}" stroke-linecap="round"/>`
    const tip = at(0.86, 1.06)
    // A narrow light line over a wide dark one makes the tube look round.
    shapes.push(
      line(shade(slate, -0.3), 0.2),
      line(shade(slate, 0.25), 0.09),
      `<path d="M${end}L${tip}" stroke="${face}" stroke-width=".27" stroke-linecap="round"/>`,
    )
  }
}

/**
 * Runs on across drawings, because two of them can share one SVG, where a repeated id would give
 * the second the gradients of the first.
 */
let gradientCount = 0

/**
 * Steps of 5 degrees, from 0 to 355; the polygon closes the circle itself.
 */
function turnAround(at: (angle: number) => Point): Point[] {
  return Array.from({ length: 72 }, (_, index) => at((index / 36) * Math.PI))
}

function polygon(points: Point[], fill: string) {
  const text = points.map(point => point.map(value => value.toFixed(4)).join(',')).join(' ')
  // The thin line of the same colour closes the seams between neighbours.
  return `<polygon points="${text}" fill="${fill}" stroke="${fill}" stroke-width=".012" stroke-linejoin="round"/>`
}

/** The convex outline of the points. */
function hull(points: Point[]): Point[] {
  // Sorts a copy from left to right, and by y where x is equal; both halves of the outline depend
  // on this order.
  const sorted = [...points].sort((a, b) => a[0] - b[0] || a[1] - b[1])
  const half = (list: Point[]) => {
    const line: Point[] = []
    for (const point of list) {
      while (line.length > 1 && isRightTurn(line[line.length - 2], line[line.length - 1], point)) line.pop()
      line.push(point)
    }
    // The last point is left out because the other half starts with it.
    return line.slice(0, -1)
  }
  // `reverse` changes `sorted` in place, which is fine only after the first half has been taken
  // from it.
  return [...half(sorted), ...half(sorted.reverse())]
}

function isRightTurn(a: Point, b: Point, c: Point) {
  // Zero counts too, so points on a straight line and duplicates drop out of the outline.
  return (b[0] - a[0]) * (c[1] - a[1]) - (b[1] - a[1]) * (c[0] - a[0]) <= 0
}

/** Mixes a colour with white (above 0) or with the dark of the sea (below). */
function shade(colour: string, amount: number) {
  const target = amount > 0 ? [255, 255, 255] : [12, 30, 42]
  const channels = target.map((value, index) => {
    const own = parseInt(colour.slice(1 + 2 * index, 3 + 2 * index), 16)
    // With `#26353f` and 0.12, red goes from 38 to 38 + 217 * 0.12, rounded to 64, and the whole
    // becomes `#404d56`. Amounts must stay within -1 and 1 to keep a channel in range.
    return Math.round(own + (value - own) * Math.abs(amount))
  })
  return `#${channels.map(value => value.toString(16).padStart(2, '0')).join('')}`
}

/** Several drawings stand side by side, or lie one above the other. */
function compose(drawings: Drawing[]) {
  const gap = 0.5
  let [width, height] = [0, 0]
  const parts = drawings.map(drawing => {
    const { shapes, points } = draw(drawing)
    const [xs, ys] = [points.map(([x]) => x), points.map(([, y]) => y)]
    const [left, top] = [Math.min(...xs), Math.min(...ys)]
    const [ownWidth, ownHeight] = [Math.max(...xs) - left, Math.max(...ys) - top]
    // The first drawing starts at 0 without a gap, as `width` and `height` are still 0. Later ones
    // start behind all that was placed so far.
    const [x, y] = drawing.isLying ? [0, height && height + gap] : [width && width + gap, 0]
    width = Math.max(width, x + ownWidth)
    height = Math.max(height, y + ownHeight)
    return `<g transform="translate(${x - left} ${y - top})">${shapes.join('')}</g>`
  })
  // One scale for both directions keeps the proportions. A composition 3 wide and 6 high gets 372
  // / 6 = 62, and is centred with 107 pixels at the sides and 14 above and below.
  const scale = (pixels - 2 * margin) / Math.max(width, height)
  const [x, y] = [(pixels - width * scale) / 2, (pixels - height * scale) / 2]
  return `<svg xmlns="http://www.w3.org/2000/svg" width="${pixels}" height="${pixels}">
    <g transform="translate(${x} ${y}) scale(${scale})">${parts.join('')}</g></svg>`
}

const folder = process.argv[2] ?? fileURLToPath(new URL('../public/instruments/png', import.meta.url))
await mkdir(folder, { recursive: true })
const browser = await chromium.launch({ executablePath: '/usr/bin/chromium', args: ['--no-sandbox'] })
try {
  // The viewport is as large as the SVG, so a screenshot holds the picture and nothing else; that
  // also needs the body's margin of 0.
  const page = await browser.newPage({ viewport: { width: pixels, height: pixels } })
  for (const [name, drawings] of Object.entries(pictures)) {
    await page.setContent(`<body style="margin:0">${compose(drawings)}`)
    // Without the page's white background, the surroundings of the instrument stay transparent.
    await page.screenshot({ path: join(folder, `${name}.png`), omitBackground: true })
  }
} finally {
  await browser.close()
}
