import { FillRule, union } from 'clipper2-ts'
import { describe } from 'vitest'
import type { BrushPoint, BrushShape } from '@/annotations/geometry/ink-brush'
import { inkStrokeOutline } from '@/annotations/geometry/ink-outline'
import { clipperUnionAll } from '@/core/geometry/clipper'
import { figure, timeOf } from './figure'

const PEN: BrushShape = { type: 'ellipse', radiusX: 1, radiusY: 1, scale: 1 }
const MARKER: BrushShape = { type: 'ellipse', radiusX: 5, radiusY: 5, scale: 1 }

/** Loops as in handwriting, line below line. */
function writing(count: number, x: number, y: number): BrushPoint[] {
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

  const page = Array.from({ length: 500 }, (_, i) =>
    inkStrokeOutline(writing(100, (i % 20) * 28, Math.floor(i / 20) * 24), PEN),
  )
  figure('union of 500 ink strokes', { unit: 'ms', limit: 100, measure: () => timeOf(() => clipperUnionAll(page)) })

  const apart = Array.from({ length: 500 }, (_, i) =>
    inkStrokeOutline(writing(70, (i % 20) * 60, Math.floor(i / 20) * 40), PEN),
  )
  figure('union of 500 ink strokes that lie apart, against a plain union', {
    unit: 'times',
    limit: 0.2,
    measure: () => timeOf(() => clipperUnionAll(apart)) / timeOf(() => union(apart.flat(), [], FillRule.NonZero)),
  })
})
