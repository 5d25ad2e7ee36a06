/*
 * Measures two steps of ink geometry: turning the points of a stroke into an outline, and uniting
 * the outlines of many strokes into one area. All strokes come from writing, which uses only sines
 * and remainders, so every run gets the same input. Outlines for the unions are made while the
 * figures are registered, outside the measured time.
 */
import { FillRule, union } from 'clipper2-ts'
import { describe } from 'vitest'
import type { BrushPoint, BrushShape } from '@/annotations/geometry/ink-brush'
import { inkStrokeOutline } from '@/annotations/geometry/ink-outline'
import { clipperUnionAll, roughenLargeAreas } from '@/core/geometry/clipper'
import type { Polygons } from '@/core/geometry/polygons'
import { figure, timeOf } from './figure'

const PEN: BrushShape = { type: 'ellipse', radiusX: 1, radiusY: 1, scale: 1 }
const MARKER: BrushShape = { type: 'ellipse', radiusX: 5, radiusY: 5, scale: 1 }

/** Loops as in handwriting, line below line. */
function writing(count: number, x: number, y: number): BrushPoint[] {
  // The loops move right by 0.45 a point and start a new line, 30 lower, after 500. Point 1200 has
  // turned by 300 and come 540 far, so its loop lies around 40 on the second line.
  return Array.from({ length: count }, (_, i) => {
    const turn = i / 4
    const size = 6 + 3 * Math.sin(turn / 7)
    const way = turn * 1.8
    return {
      x: x + (way % 500) + size * Math.cos(turn),
      y: y + Math.floor(way / 500) * 30 + size * Math.sin(turn) * 1.4,
      radius: 0.7 + 0.3 * Math.sin(turn / 3),
    }
  })
}

describe('ink', () => {
  const long = writing(5000, 0, 0)
  for (const [name, brush] of [
    ['pen', PEN],
    ['marker', MARKER],
  ] as const) {
    figure(`outline of a ${name} stroke of 5,000 points`, {
      unit: 'ms',
      limit: 300,
      measure: () => timeOf(() => inkStrokeOutline(long, brush)),
    })
  }

  // Nobody writes on a grid: what a union costs depends on how many heights there are.
  const strokes = (columnWidth: number, lineHeight: number) =>
    Array.from({ length: 500 }, (_, i) => {
      // The 500 strokes stand in 20 columns and 25 lines, each pushed a little off its place.
      const x = (i % 20) * columnWidth + Math.sin(i) * 5
      return inkStrokeOutline(writing(100, x, Math.floor(i / 20) * lineHeight + Math.cos(i * i) * 2), PEN)
    })
  const hitArea = (outlines: readonly Polygons[]) => clipperUnionAll(roughenLargeAreas(outlines))
  const plainUnion = (outlines: readonly Polygons[]) => timeOf(() => union(outlines.flat(), [], FillRule.NonZero))

  const page = strokes(28, 34)
  figure('union of 500 ink strokes', { unit: 'ms', limit: 100, measure: () => timeOf(() => hitArea(page)) })

  for (const [name, outlines, limit] of [
    ['scribbled over each other', strokes(28, 20), 0.5],
    ['that lie apart', strokes(60, 40), 0.1],
  ] as const) {
    figure(`union of 500 ink strokes ${name}, against a plain union`, {
      unit: 'times',
      limit,
      // Both times come from the same outlines and machine, so their ratio needs no yardstick: 20
      // ms against 50 is 0.4, which meets a limit of 0.5 but not one of 0.1.
      measure: () => timeOf(() => hitArea(outlines)) / plainUnion(outlines),
    })
  }
})
