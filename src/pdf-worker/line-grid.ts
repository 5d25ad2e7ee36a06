import type { EdgeRect } from '@/core/geometry/rectangles'

/** In points of the page */
const CELL_SIZE = 16

const cellAt = (position: number) => Math.floor(position / CELL_SIZE)
const cellKey = (column: number, row: number) => column * 65_536 + row

export type LineVisitor = (x1: number, y1: number, x2: number, y2: number) => void

/** Finds the lines near a place at once: nearly all are short and lie in cells, the long ones are few. */
export class LineGrid {
  /** x and y of both ends of each line in turn: what is looked through together lies together. */
  readonly #long: number[] = []
  /** The short ones, by the cell of their lower left corner: each reaches into the next cell at most. */
  readonly #short = new Map<number, number[]>()

  readonly add: LineVisitor = (x1, y1, x2, y2) => {
    this.#placeOf(x1, y1, x2, y2).push(x1, y1, x2, y2)
  }

  #placeOf(x1: number, y1: number, x2: number, y2: number): number[] {
    if (Math.max(Math.abs(x1 - x2), Math.abs(y1 - y2)) > CELL_SIZE) return this.#long
    const key = cellKey(cellAt(Math.min(x1, x2)), cellAt(Math.min(y1, y2)))
    const known = this.#short.get(key)
    if (known) return known
    const cell: number[] = []
    this.#short.set(key, cell)
    return cell
  }

  /** Hands over those that pass through the box. */
  eachNear(box: EdgeRect, visit: LineVisitor): void {
    const { left, top, right, bottom } = box
    lookThrough(this.#long, box, visit)
    for (let column = cellAt(left) - 1; column <= cellAt(right); column++) {
      for (let row = cellAt(top) - 1; row <= cellAt(bottom); row++) {
        const cell = this.#short.get(cellKey(column, row))
        if (cell) lookThrough(cell, box, visit)
      }
    }
  }
}

function lookThrough(lines: readonly number[], { left, top, right, bottom }: EdgeRect, visit: LineVisitor): void {
  const [middleX, middleY] = [(left + right) / 2, (top + bottom) / 2]
  const [reachX, reachY] = [right - middleX, bottom - middleY]
  for (let line = 0; line < lines.length; line += 4) {
    const x1 = lines[line] ?? 0
    const x2 = lines[line + 2] ?? 0
    if ((x1 < left && x2 < left) || (x1 > right && x2 > right)) continue
    const y1 = lines[line + 1] ?? 0
    const y2 = lines[line + 3] ?? 0
    if ((y1 < top && y2 < top) || (y1 > bottom && y2 > bottom)) continue
    // Long slanting lines pass by far away.
    const beside = (middleX - x1) * (y2 - y1) - (middleY - y1) * (x2 - x1)
    if (Math.abs(beside) > reachX * Math.abs(y2 - y1) + reachY * Math.abs(x2 - x1)) continue
    visit(x1, y1, x2, y2)
  }
}
