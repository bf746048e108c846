import { expect, it } from 'vitest'
import { createFieldDrawing } from './field-drawing'
import { projectCube } from './paint-cube'
import { useSeriesChart } from './use-series-chart'

it('points each marker into the quadrant whose count it shows', () => {
  const drawing = createFieldDrawing(500)
  drawing.updateMarkers([25, 3, 40, 20], 250, 20)
  expect(drawing.scene.value.markers.map(({ end, isCovered }) => [end.x, end.y, isCovered])).toEqual([
    [-250, -250, true],
    [250, -250, false],
    [-250, 250, true],
    [250, 250, true],
  ])
})

it.each([0, 0.5, 2.4, -1])('keeps the cube on the canvas, with z up, from the azimuth %d', azimuth => {
  const project = projectCube({ azimuth, elevation: 0.6, range: 500, width: 480, height: 450 })
  for (let corner = 0; corner < 8; corner++) {
    const [x, y, z] = [1, 2, 4].map(bit => (corner & bit ? 500 : -500))
    const drawn = project({ x, y, z })
    expect(Math.max(Math.abs(drawn.x - 240) / 240, Math.abs(drawn.y - 225) / 225)).toBeLessThan(1)
    expect(project({ x, y, z: z + 1 }).y).toBeLessThan(drawn.y)
  }
})

it('appends series over their sample number, and starts anew for another number of series or another scale', () => {
  const chart = useSeriesChart({ seriesLabels: ['a', 'b', 'c'], xScale: 2, historyLength: 1 })
  const read = () => Object.values(chart.dataset.value.readBack().data).map(column => [...column])
  chart.updateData([[5], [], []])
  chart.updateData([[], [], []])
  chart.updateData([[6, 7], [8], []])
  expect(read()).toEqual([
    [0.5, 1],
    [6, 7],
    [8, NaN],
    [NaN, NaN],
  ])

  chart.updateData([1, 2])
  chart.updateHandler({ xScale: 2 })
  expect(read()).toEqual([[0], [1], [2]])
  expect(chart.series.value.map(({ label }) => label)).toEqual(['Prefix 0', 'Prefix 1'])
  chart.updateHandler({ xScale: 1 })
  expect(read()).toEqual([[], [], []])
  expect(() => chart.updateData([])).toThrow('Must at least contain one series')
})
