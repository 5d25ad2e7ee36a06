// Areas that are filled with a pattern of lines. Each line is cut where it leaves the area, so that it ends there in other
// programs, too, and can be measured to.

import { invertMatrix, type Matrix2D, matrixScale, transformPoint } from '@/core/geometry/matrices'
import { type Path, type PathCommand, pathCommands } from '@/core/geometry/path-commands'
import type { Point } from '@/core/geometry/points'
import { pathToPoints, pointInPolygons } from '@/core/geometry/polygons'
import { type EdgeRect, rectCorners } from '@/core/geometry/rectangles'
import type { Dashes, Hatching, PatternLine } from '../records'

type Ring = readonly Point[]

/** Boxes around texts are holes. Some lie beside the area, and must not become areas themselves. */
export function ringsOf({ rings, holes }: Hatching): readonly Path[] {
  if (holes.length === 0) return rings
  const areas = rings.map(pathToPoints)
  const isInside = ([start]: Path) => start?.type === 'M' && pointInPolygons(areas, start)
  return [...rings, ...holes.filter(isInside)]
}

export interface HatchStroke {
  readonly path: Path
  readonly dashes: Dashes
  /** How far into its dashes it begins */
  readonly phase: number
}

/** In points: lines that lie closer to one another can't be told apart on paper. */
const CLOSEST = 0.12
const MOST_LINES = 20_000

const length = (dashes: Dashes) => dashes.reduce((sum, dash) => sum + Math.abs(dash), 0)

/** Where the lines of a pattern lie: along them, and across them in steps from one to the next */
function createGrid({ angle, base, offset }: PatternLine) {
  const [cos, sin] = [Math.cos(angle), Math.sin(angle)]
  const step = offset.y * cos - offset.x * sin
  return {
    step,
    shift: offset.x * cos + offset.y * sin,
    toGrid: ({ x, y }: Point): Point => ({
      x: (x - base.x) * cos + (y - base.y) * sin,
      y: ((y - base.y) * cos - (x - base.x) * sin) / step,
    }),
    fromGrid: (along: number, line: number): Point => ({
      x: base.x + along * cos - line * step * sin,
      y: base.y + along * sin + line * step * cos,
    }),
  }
}

/** Where each line crosses the rings' edges */
function findCrossings(rings: readonly Ring[], first: number, last: number): Map<number, number[]> {
  const crossings = new Map<number, number[]>()
  for (const ring of rings) {
    let from = ring.at(-1)
    for (const to of ring) {
      if (from && from.y !== to.y) {
        const [low, high] = from.y < to.y ? [from.y, to.y] : [to.y, from.y]
        const slope = (to.x - from.x) / (to.y - from.y)
        // An edge has its lower end, and not its upper one: where two meet, one of them counts.
        for (let line = Math.max(first, Math.ceil(low)); line < high && line <= last; line++) {
          const along = from.x + (line - from.y) * slope
          const known = crossings.get(line)
          if (known) known.push(along)
          else crossings.set(line, [along])
        }
      }
      from = to
    }
  }
  return crossings
}

const extent = (values: readonly number[]) =>
  values.reduce(([low, high], value) => [Math.min(low, value), Math.max(high, value)] as const, [
    Number.POSITIVE_INFINITY,
    Number.NEGATIVE_INFINITY,
  ] as const)

/**
 * The lines of a pattern that are seen in a part of the page; undefined where they are so dense that they fill the area.
 * The matrix leads from the hatching's place to the page.
 */
export function hatchStrokes(
  pattern: PatternLine,
  rings: readonly Ring[],
  matrix: Matrix2D,
  seen: EdgeRect,
): HatchStroke[] | undefined {
  const { step, shift, toGrid, fromGrid } = createGrid(pattern)
  if (!(Math.abs(step) * matrixScale(matrix) > CLOSEST)) return undefined
  const lying = rings.map((ring) => ring.map(toGrid))
  const view = rectCorners(seen).map((corner) => toGrid(transformPoint(corner, invertMatrix(matrix))))
  const [low, high] = extent(lying.flatMap((ring) => ring.map(({ y }) => y)))
  const [lowest, highest] = extent(view.map(({ y }) => y))
  const [left, right] = extent(view.map(({ x }) => x))
  const [first, last] = [Math.ceil(Math.max(low, lowest)), Math.floor(Math.min(high, highest))]
  if (last - first > MOST_LINES) return undefined
  const period = length(pattern.dashes)
  const strokes: HatchStroke[] = []
  const whole: PathCommand[] = []
  for (const [line, crossings] of findCrossings(lying, first, last)) {
    crossings.sort((a, b) => a - b)
    for (let index = 0; index + 1 < crossings.length; index += 2) {
      const [from = 0, to = 0] = [crossings[index], crossings[index + 1]]
      if (to < left || from > right || !(to > from)) continue
      const path = [pathCommands.MVec2(fromGrid(from, line)), pathCommands.LVec2(fromGrid(to, line))]
      if (period === 0) whole.push(...path)
      else strokes.push({ path, dashes: pattern.dashes, phase: (((from - line * shift) % period) + period) % period })
    }
  }
  return whole.length > 0 ? [...strokes, { path: whole, dashes: [], phase: 0 }] : strokes
}
