/*
 * Draws a heatmap as one layer of a chart, and answers for its extent and the value under the
 * cursor. At each drawing the layer asks its source for the grid, the rows and the fill, and hands
 * them to a `Picture`, which keeps the pixels between drawings. Columns and fills are compared by
 * identity there, so new values need new objects or a call of `repaintAll`.
 */
import type { AxisRange } from '../chart-types'
import { ordered } from '../plot/axis'
import type { Chart, ChartLayer, PlotView } from '../plot/chart'
import { colorOfCell, type HeatmapFill } from './colormaps'

export type Cells = ArrayLike<number>

/** The columns of a heatmap, however they are spaced. */
export interface HeatmapGrid {
  /**
   * Should give the same object for as long as a column is unchanged: a fresh copy would be
   * painted again at each drawing.
   */
  columnAt(x: number): Cells | undefined
  readonly extent: AxisRange
  readonly rowCount: number
}

/** Asked anew at each drawing. */
interface HeatmapSource {
  getGrid(): HeatmapGrid | undefined
  /**
   * Row `r` begins at `start + r * step`.
   */
  getRows(): { start: number; step: number }
  /**
   * A new object repaints the whole picture, even when its colours are equal.
   */
  getFill(): HeatmapFill
  label: string
  hasCursor: boolean
}

interface HeatmapLayer extends ChartLayer {
  /** For cells that were changed in place, which the layer cannot see. */
  repaintAll(): void
}

export function createHeatmapLayer(chart: Chart, source: HeatmapSource): HeatmapLayer {
  let picture: Picture | undefined

  return {
    isBehind: true,
    repaintAll() {
      picture = undefined
      chart.invalidate()
    },
    draw(context, view) {
      const grid = source.getGrid()
      if (!grid) return
      const [width, height] = [Math.round(view.box.width), Math.round(view.box.height)]
      if (picture?.width !== width || picture.height !== height) picture = new Picture(width, height)
      picture.draw(context, view, grid, source.getRows(), source.getFill())
    },
    findExtent(axis) {
      const grid = source.getGrid()
      const { start, step } = source.getRows()
      const extent = grid && ordered(axis === 'x' ? grid.extent : { start, end: start + step * grid.rowCount })
      // A scrolling grid without columns has NaN for its end, which must not reach the axis.
      return extent && Number.isFinite(extent.end - extent.start) ? extent : undefined
    },
    read(x, y) {
      if (!source.hasCursor || y === undefined) return undefined
      const { start, step } = source.getRows()
      // With rows from 0 in steps of 0.5, a y of 1.3 reads row 2; a y before the first row gives a
      // negative index and so no reading.
      const value = source.getGrid()?.columnAt(x)?.[Math.floor((y - start) / step)]
      return value === undefined
        ? undefined
        : { x, y, label: source.label, text: formatCell(value, source.getFill().unit) }
    },
  }
}

function formatCell(value: number, unit: string): string {
  return value > -Infinity ? `${value.toFixed(2)} ${unit}`.trimEnd() : 'NaN'
}

/**
 * The plot's pixels as a ring of columns, each of which remembers the cells that it shows. When the window scrolls by
 * a pixel, one column is painted, however long the history is.
 */
class Picture {
  readonly #context: OffscreenCanvasRenderingContext2D
  readonly #image: ImageData
  readonly #pixels: Uint32Array
  /** Per pixel row, the row of cells in it. */
  readonly #rows: Int32Array
  /**
   * By slot of the ring. Undefined at first, which suits an image that starts out clear.
   */
  readonly #shown: (Cells | undefined)[]
  #look = ''
  #fill?: HeatmapFill
  #origin = 0
  /**
   * NaN fails the comparison in `draw`, so the first drawing sets the origin.
   */
  #xPerPixel = NaN

  constructor(
    readonly width: number,
    readonly height: number,
  ) {
    this.#context = new OffscreenCanvas(width, height).getContext('2d')!
    this.#image = new ImageData(width, height)
    // A view of the image's own bytes: one packed colour written here is one pixel, and 0 is a
    // clear one.
    this.#pixels = new Uint32Array(this.#image.data.buffer)
    this.#rows = new Int32Array(height)
    this.#shown = new Array(width).fill(undefined)
  }

  draw(
    target: CanvasRenderingContext2D,
    { box, x, y }: PlotView,
    grid: HeatmapGrid,
    rows: { start: number; step: number },
    fill: HeatmapFill,
  ) {
    const { width, height } = this
    const look = [y.start, y.end, rows.start, rows.step].join()
    const isRestyled = look !== this.#look || fill !== this.#fill
    if (isRestyled) {
      for (let line = 0; line < height; line++) {
        const row = (y.end + ((y.start - y.end) * (line + 0.5)) / height - rows.start) / rows.step
        // -1 stands for no row. Larger numbers would wrap around in 32 bits and might hit a real
        // row.
        this.#rows[line] = row >= 0 && row < 2 ** 31 ? row : -1
      }
      this.#look = look
      this.#fill = fill
    }
    const xPerPixel = (x.end - x.start) / width
    // The span of a scrolling window wavers in its last digits.
    if (!(Math.abs(xPerPixel / this.#xPerPixel - 1) < 1e-6)) {
      this.#xPerPixel = xPerPixel
      // Pixel columns are counted from here. The slots need no clearing after a zoom, as each is
      // compared with the cells it should show now.
      this.#origin = x.start
    }

    const first = Math.round((x.start - this.#origin) / this.#xPerPixel)
    // `%` keeps the sign: at a width of 100, column 230 goes to slot 30, and column -30 to slot 70
    // only because the width is added.
    const firstSlot = ((first % width) + width) % width
    let changedFrom = width
    let changedTo = 0
    for (let i = 0; i < width; i++) {
      const slot = (firstSlot + i) % width
      const cells = grid.columnAt(this.#origin + (first + i + 0.5) * this.#xPerPixel)
      if (!isRestyled && cells === this.#shown[slot]) continue
      this.#paint(slot, cells, fill)
      changedFrom = Math.min(changedFrom, slot)
      changedTo = Math.max(changedTo, slot + 1)
    }
    // Copies one span from the lowest changed slot to the highest, with any unchanged ones between
    // them.
    if (changedTo > 0) this.#context.putImageData(this.#image, 0, 0, changedFrom, 0, changedTo - changedFrom, height)

    const [left, top] = [Math.round(box.left), Math.round(box.top)]
    target.imageSmoothingEnabled = false
    // The ring is drawn twice: at a width of 100 and a first slot of 30, this copy puts slots 30
    // to 99 at the left, and the next puts 0 to 29 after them.
    target.drawImage(this.#context.canvas, left - firstSlot, top)
    if (firstSlot > 0) target.drawImage(this.#context.canvas, left - firstSlot + width, top)
  }

  #paint(slot: number, cells: Cells | undefined, fill: HeatmapFill) {
    const count = cells?.length ?? 0
    for (let line = 0; line < this.height; line++) {
      const row = this.#rows[line]
      // Pixels lie line by line, so a column steps by the width. Lines outside the cells are
      // cleared, as the slot may hold an older column.
      this.#pixels[line * this.width + slot] = cells && row >= 0 && row < count ? colorOfCell(fill, cells[row]) : 0
    }
    this.#shown[slot] = cells
  }
}
