import type { Point } from '@/core/geometry/points'

const POINTS_IN_CELL = 4

/** Finds the nearest of many points at once: they lie sorted into cells, and only near cells are looked through. */
export class PointGrid {
  private readonly left: number
  private readonly bottom: number
  private readonly cellSize: number
  private readonly columns: number
  private readonly rows: number
  /** Where the points of each cell begin in `sorted`. */
  private readonly starts: Uint32Array
  private readonly sorted: Float64Array

  /** Takes x and y of each point in turn. */
  constructor(coordinates: Float64Array) {
    let [left, bottom, right, top] = [Infinity, Infinity, -Infinity, -Infinity]
    for (let i = 0; i < coordinates.length; i += 2) {
      const x = coordinates[i] ?? 0
      const y = coordinates[i + 1] ?? 0
      if (x < left) left = x
      if (x > right) right = x
      if (y < bottom) bottom = y
      if (y > top) top = y
    }
    this.left = left
    this.bottom = bottom
    const count = coordinates.length / 2
    const [width, height] = [right - left || 1, top - bottom || 1]
    this.cellSize = Math.max(
      Math.sqrt((width * height * POINTS_IN_CELL) / (count || 1)),
      Math.max(width, height) / 2000,
    )
    this.columns = Math.floor(width / this.cellSize) + 1
    this.rows = Math.floor(height / this.cellSize) + 1
    this.starts = new Uint32Array(this.columns * this.rows + 1)
    this.sorted = new Float64Array(coordinates.length)
    for (let i = 0; i < coordinates.length; i += 2) {
      const cell = this.cellOf(coordinates[i] ?? 0, coordinates[i + 1] ?? 0)
      this.starts[cell + 1] = (this.starts[cell + 1] ?? 0) + 1
    }
    for (let cell = 0; cell < this.starts.length - 1; cell++) {
      this.starts[cell + 1] = (this.starts[cell + 1] ?? 0) + (this.starts[cell] ?? 0)
    }
    const next = this.starts.slice()
    for (let i = 0; i < coordinates.length; i += 2) {
      const cell = this.cellOf(coordinates[i] ?? 0, coordinates[i + 1] ?? 0)
      const place = (next[cell] ?? 0) * 2
      next[cell] = place / 2 + 1
      this.sorted[place] = coordinates[i] ?? 0
      this.sorted[place + 1] = coordinates[i + 1] ?? 0
    }
  }

  private column(x: number) {
    return Math.min(this.columns - 1, Math.max(0, Math.floor((x - this.left) / this.cellSize)))
  }

  private row(y: number) {
    return Math.min(this.rows - 1, Math.max(0, Math.floor((y - this.bottom) / this.cellSize)))
  }

  private cellOf(x: number, y: number) {
    return this.row(y) * this.columns + this.column(x)
  }

  nearest({ x, y }: Point): Point | undefined {
    const { sorted, starts, columns, rows, cellSize } = this
    const [column, row] = [this.column(x), this.row(y)]
    let best = Infinity
    let found = -1
    const look = (cell: number) => {
      const end = (starts[cell + 1] ?? 0) * 2
      for (let i = (starts[cell] ?? 0) * 2; i < end; i += 2) {
        const dx = (sorted[i] ?? 0) - x
        const dy = (sorted[i + 1] ?? 0) - y
        const distance = dx * dx + dy * dy
        if (distance < best) {
          best = distance
          found = i
        }
      }
    }
    // Ring by ring, until the next one can't hold anything nearer.
    for (let ring = 0; ring < Math.max(columns, rows); ring++) {
      if (found >= 0 && ((ring - 1) * cellSize) ** 2 > best) break
      for (let r = Math.max(0, row - ring); r <= Math.min(rows - 1, row + ring); r++) {
        const isEdge = Math.abs(r - row) === ring
        const step = isEdge || !ring ? 1 : 2 * ring
        for (let c = column - ring; c <= column + ring; c += step) {
          if (c >= 0 && c < columns) look(r * columns + c)
        }
      }
    }
    return found < 0 ? undefined : { x: sorted[found] ?? 0, y: sorted[found + 1] ?? 0 }
  }
}
