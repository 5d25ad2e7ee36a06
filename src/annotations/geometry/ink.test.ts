/*
 * Checks pen sweeps and the stroke outlines made from them, partly against numbers worked out by
 * hand and partly against a slow reference. The calligraphy cases feed points to one brush state,
 * so the order of calls within a case decides the widths. The outline cases compare areas: simple
 * shapes with a formula, a long scribble with the union of hulls from plainOutline. Outlines come
 * in fixed-point coordinates, 10,000 to the unit, and are scaled back before they are compared.
 */
import { describe, expect, it } from 'vitest'
import { clipperUnion, clipperXor } from '@/core/geometry/clipper'
import { pathCommands } from '@/core/geometry/path-commands'
import { convexHull, type Polygons, polygonArea, sampleEllipseArc, toFixedPointPoints } from '@/core/geometry/polygons'
import { polylineLength } from '@/core/geometry/polylines'
import {
  type BrushPoint,
  type BrushShape,
  type EllipseBrushState,
  ellipseBrushDot,
  getSlopeRadius,
  initBrushState,
  slopeRadiusBetween,
  sweepEllipseBrush,
  sweepPolylineBrush,
} from './ink-brush'
import { brushFootprint, brushTolerance, inkPathOutline, inkStrokeOutline, sweepBrushPolygon } from './ink-outline'

const round = (radius: number, quality?: number): BrushShape => ({
  type: 'ellipse',
  radiusX: radius,
  radiusY: radius,
  scale: 1,
  quality,
})
const calligraphy: BrushShape = { ...round(4), type: 'ellipse', radiusX: 4, radiusY: 4, isCalligraphy: true }
/**
 * The corners go round a rectangle 2 wide and 4 high, centred on the point of the pen.
 */
const NIB = {
  type: 'polyline' as const,
  shape: [
    { x: -1, y: -2 },
    { x: 1, y: -2 },
    { x: 1, y: 2 },
    { x: -1, y: 2 },
  ],
}
/**
 * The cast checks nothing, so only shapes of type ellipse may be passed.
 */
const ellipseState = (shape: BrushShape) => initBrushState(shape) as EllipseBrushState
/**
 * Ring areas are signed, so a hole that runs the other way round is taken off the sum. Dividing by
 * 1e8, which is 10,000 squared, gives square units.
 */
const area = (polygons: Polygons) => Math.abs(polygons.reduce((sum, ring) => sum + polygonArea(ring), 0)) / 1e8

describe('calligraphy', () => {
  it.each([
    [10, 0, 0.5],
    [10, 10, 1.5],
    [1, 10, 1.5],
    [0, -10, 0.5],
    [-10, 10, 1],
    [-10, 0, 0.5],
  ])('towards (%i, %i) is %f wide', (x, y, width) =>
    expect(slopeRadiusBetween({ x: 0, y: 0 }, { x, y })).toBeCloseTo(width, 10),
  )

  it('keeps its first width for two units and then follows the pen', () => {
    const state = ellipseState(calligraphy)
    expect(ellipseBrushDot(state, { x: 0, y: 0 }, (radiusX) => radiusX)).toBe(2)
    // All six sweeps change the same state, so they have to run in this order. The callback reads
    // the width after the sweep has updated it.
    const widths = [1, 1.9, 2, 2.1, 2.3, 2.6].map((y) => {
      const point = { x: 0, y }
      return sweepEllipseBrush(state, point, point, () => state.lastSlopeRadius)
    })
    // Straight down aims at 1.5, and an update goes 40% of the way there: 0.5 + 0.4 × 1 = 0.9,
    // then 0.9 + 0.4 × 0.6 = 1.14, then 1.14 + 0.4 × 0.36 = 1.284. At 2.1 the pen is only 0.1 past
    // the last update, so 0.9 stays.
    const expected = [0.5, 0.5, 0.9, 0.9, 1.14, 1.284]
    for (const [i, width] of expected.entries()) expect(widths[i]).toBeCloseTo(width, 10)
  })

  it('sweeps a segment that points backwards from its end', () => {
    const state = ellipseState(calligraphy)
    ellipseBrushDot(state, { x: 0, y: 0 }, () => undefined)
    sweepEllipseBrush(state, { x: 0, y: 0 }, { x: 5, y: 5 }, () => undefined)
    const ends = sweepEllipseBrush(state, { x: 5, y: 5 }, { x: 3, y: 3 }, (start, end) => [start, end])
    expect(ends).toEqual([
      { x: 3, y: 3 },
      { x: 5, y: 5 },
    ])
  })

  it('takes a forced width', () => {
    const state = { ...ellipseState(calligraphy), lastSlopePoint: { x: 0, y: 0 }, forceSlopeRadius: 1.2 }
    expect(getSlopeRadius(state, { x: 0, y: 0 }, { x: 9, y: 9 })).toBe(1.2)
  })
})

/** Every sweep as the hull of its two ends, all united at once: slow, but hardly to be done wrong. */
function plainOutline(points: readonly BrushPoint[], shape: BrushShape): Polygons {
  const state = initBrushState(shape)
  const pieces = points.slice(0, 1).map((start) => brushFootprint(state, start))
  // Without the first point, entry i is point i + 1 of the stroke, so points[i] is where its sweep
  // starts.
  for (const [i, to] of points.slice(1).entries()) {
    const from = points[i] ?? to
    const hull =
      state.type === 'polyline'
        ? sweepPolylineBrush(state, from, to, (corners) => corners)
        : sweepEllipseBrush(state, from, to, (start, end, startX, startY, endX, endY) => {
            // 128 steps of pi / 64 go once round the ellipse. The next call adds the other ellipse
            // behind these corners, so that the hull spans both.
            const corners = sampleEllipseArc([], start, startX, startY, 0, Math.PI / 64, 128)
            return convexHull(sampleEllipseArc(corners, end, endX, endY, 0, Math.PI / 64, 128, 128))
          })
    pieces.push(toFixedPointPoints(hull))
  }
  return clipperUnion(pieces)
}

describe('outlines of strokes', () => {
  it('is exact to a part of the pen', () => {
    // The numbers are fixed-point units: 400 is 0.04 of a unit, and a quality of 0.5 halves it.
    expect([round(3), round(0.05), round(3, 0.5), NIB].map((shape) => brushTolerance(initBrushState(shape)))).toEqual([
      400, 100, 200, 1000,
    ])
  })

  it('outlines a dot and a line', () => {
    const dot = inkStrokeOutline([{ x: 3, y: 4 }], round(5))
    expect(dot).toHaveLength(1)
    expect(area(dot) / (25 * Math.PI)).toBeCloseTo(1, 1)
    const line = inkStrokeOutline(
      [
        { x: 0, y: 0 },
        { x: 10, y: 0 },
      ],
      round(5),
    )
    // A body of 10 by 10 and two half discs of radius 5.
    expect(area(line) / (100 + 25 * Math.PI)).toBeCloseTo(1, 2)
    for (const shape of [NIB.shape, NIB.shape.toReversed()]) {
      const ends = [
        { x: 0, y: 0 },
        { x: 10, y: 0 },
      ]
      // The nib covers 2 × 4 = 8 and drags its height of 4 over 10 units: 8 + 40 = 48, whichever
      // way its corners run.
      expect(area(inkStrokeOutline(ends, { type: 'polyline', shape }))).toBeCloseTo(48, 5)
    }
    expect(() => inkStrokeOutline([], round(5))).toThrow('Invalid ink polyline')
    expect(() => sweepBrushPolygon(initBrushState(round(5)), { x: 0, y: 0 }, [])).toThrow('Invalid segments')
  })

  // Tight turns, sharp corners, ways back and loops: where an outline built too cleverly has holes or bits missing.
  const scribble = Array.from({ length: 400 }, (_, i): BrushPoint => {
    const t = i / 12
    // Climbs for 25 points and falls for 25, which puts a sharp corner at each change.
    const corner = i % 50 < 25 ? i % 25 : 25 - (i % 25)
    return { x: 20 * Math.sin(t) + t * 2, y: 6 * Math.cos(2.3 * t) + corner / 3, radius: 0.6 + 0.4 * Math.sin(t * 3) }
  })

  it.each([
    ['thin pen', round(0.7)],
    ['marker', round(6)],
    ['flat pen', { ...round(4), type: 'ellipse', radiusX: 1, radiusY: 4 } as BrushShape],
    ['calligraphy pen', calligraphy],
    ['slanted nib', NIB],
  ])('covers what a %s touched, and nothing else', (_, shape) => {
    const outline = inkStrokeOutline(scribble, shape)
    const touched = plainOutline(scribble, shape)
    const perimeter = touched.reduce((sum, ring) => sum + polylineLength(ring, true), 0) / 1e4
    // Area that differs, divided by the length of the edge, is the average distance between the
    // two outlines.
    expect(area(clipperXor(outline, touched)) / perimeter).toBeLessThan(brushTolerance(initBrushState(shape)) / 1e4)
    // Extra rings would be holes or loose bits that the area alone could be too coarse to show.
    expect(outline.length).toBeLessThanOrEqual(touched.length)
  })

  it('takes ink without a width as an outline', () => {
    const { M, L, Z } = pathCommands
    const square = [M(0, 0), L(10, 0), L(10, 10), L(0, 10), Z()]
    expect(area(inkPathOutline(square))).toBe(100)
    expect(area(inkPathOutline([M(0, 0), L(100, 0)], 2)) / (200 + Math.PI)).toBeCloseTo(1, 3)
  })
})
