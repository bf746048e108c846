import { shallowRef, triggerRef } from 'vue'
import type { Ellipsoid } from '../fit/ellipsoid'
import type { PlanePoint, Point } from '../fit/points'

/** What the field chart shows; the flat one passes over z. */
export interface FieldScene {
  /** All axes go from −range to range. */
  range: number
  measured: Point[]
  corrected: Point[]
  /** Closed lines: the ellipse, or the rings of the ellipsoid. */
  outlines: Point[][]
  /** A line from the origin into each quadrant or octant. */
  markers: { end: Point; isCovered: boolean }[]
  latest?: Point
}

export type FieldDrawing = ReturnType<typeof createFieldDrawing>

/** Keeps the scene apart from the charts, which come and go with the tab and paint it once per frame at most. */
export function createFieldDrawing(range: number) {
  const scene = shallowRef(emptyScene(range))

  function change(changes: Partial<FieldScene>): void {
    Object.assign(scene.value, changes)
    triggerRef(scene)
  }

  return {
    scene,
    updateData(point: Point): void {
      scene.value.measured.push(point)
      change({ latest: point })
    },
    updateConfidenceEllipse(outline: PlanePoint[]): void {
      change({ outlines: [...scene.value.outlines, outline.map(point => ({ ...point, z: 0 }))] })
    },
    updateConfidenceEllipsoid: (ellipsoid: Ellipsoid) => change({ outlines: listRings(ellipsoid) }),
    updateCorrectedData: (points: Point[]) => change({ corrected: scene.value.corrected.concat(points) }),
    /** For four quadrants or eight octants. */
    updateMarkers(counts: number[], length: number, threshold: number): void {
      const markers = counts.map((count, index) => {
        const [x, y, z] = [1, 2, 4].map(bit => (index & bit ? length : -length))
        return { end: { x, y, z }, isCovered: count >= threshold }
      })
      change({ markers })
    },
    setAxisLimits: (newRange: number) => change({ range: newRange }),
    clearLineSeries: () => change({ latest: undefined }),
    clearData: (newRange: number) => void (scene.value = emptyScene(newRange)),
  }
}

function emptyScene(range: number): FieldScene {
  return { range, measured: [], corrected: [], outlines: [], markers: [] }
}

/** Seven parallels and eight meridians. */
function listRings({ center, radii }: Ellipsoid): Point[][] {
  const at = (latitude: number, longitude: number): Point => ({
    x: center.x + radii.x * Math.cos(latitude) * Math.cos(longitude),
    y: center.y + radii.y * Math.cos(latitude) * Math.sin(longitude),
    z: center.z + radii.z * Math.sin(latitude),
  })
  const around = Array.from({ length: 48 }, (_, k) => (2 * Math.PI * k) / 48)
  const eighths = Array.from({ length: 8 }, (_, n) => (Math.PI * n) / 8)
  return [
    ...eighths.slice(1).map(fromPole => around.map(angle => at(fromPole - Math.PI / 2, angle))),
    ...eighths.map(longitude => around.map(angle => at(angle, longitude))),
  ]
}
