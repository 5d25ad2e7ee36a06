import { describe, expect, it } from 'vitest'
import { SQRT2 } from '@/core/values/numbers'
import { scaleMatrix } from './matrices'
import { pathCommands } from './path-commands'
import {
  convexHull,
  ensurePositiveArea,
  fixedPolygonsBounds,
  fromFixedPoint,
  isSelfIntersecting,
  pathToPolygons,
  pointInPolygons,
  polygonArea,
  polygonsOverlap,
  polygonsToPath,
  rectToFixedPolygons,
  toFixedPoint,
  transformFixedPolygonsMut,
} from './polygons'
import {
  joinPolylines,
  polylineLength,
  simplifyPolyline,
  subtractQuadFromPolyline,
  subtractQuadsFromPolyline,
} from './polylines'
import { rectToQuad } from './quads'
import { makeRect } from './rectangles'
import { miterJoin, segmentQuad, strokeOutline, strokePolyline } from './stroke-outlines'

const at = (x: number, y: number) => ({ x, y })
const list = (...numbers: number[]) => {
  const points = []
  for (let i = 0; i < numbers.length; i += 2) points.push(at(numbers[i] ?? 0, numbers[i + 1] ?? 0))
  return points
}
const { M, L, C, Z } = pathCommands
const area = (polygons: ReturnType<typeof strokeOutline>) =>
  Math.abs(polygons.reduce((sum, ring) => sum + polygonArea(ring), 0)) / 1e8

describe('fixed point', () => {
  it('rounds halves upwards', () => {
    expect([1.23456789, -0.00005, 0.00005].map(toFixedPoint)).toEqual([12346, -0, 1])
    expect(fromFixedPoint(12346)).toBe(1.2346)
  })

  it('flattens curves from the last point of the ring', () => {
    const [ring = []] = pathToPolygons([M(0, 0), C(0, 10, 10, 10, 10, 0)])
    expect(ring).toHaveLength(17)
    expect([ring[0], ring[1], ring[16]]).toEqual([at(0, 0), at(0, 0), at(100000, 0)])
    expect(() => pathToPolygons([L(1, 1)])).toThrow('Invalid path, not starting with M')
  })

  it('maps polygons like points and gives them back as a path', () => {
    const polygons = transformFixedPolygonsMut(rectToFixedPolygons(makeRect(1, 2, 3, 4)), scaleMatrix(2))
    expect(fixedPolygonsBounds(polygons)).toEqual(makeRect(2, 4, 6, 8))
    expect(polygonsToPath([...polygons, []], scaleMatrix(0.5), true)).toEqual([M(1, 2), L(3, 2), L(3, 4), L(1, 4), Z()])
  })
})

describe('polygons', () => {
  it('tells the orientation and mends it', () => {
    const ring = list(0, 0, 1, 0, 1, 1, 0, 1)
    expect(polygonArea(ring)).toBe(-1)
    expect(ensurePositiveArea(ring)).toEqual(list(0, 0, 0, 1, 1, 1, 1, 0))
  })

  it('finds the hull without the points on its sides', () => {
    expect(convexHull(list(0, 0, 2, 0, 1, 1, 1, 0, 2, 2, 0, 2))).toEqual(list(0, 0, 2, 0, 2, 2, 0, 2))
    expect([convexHull([]), convexHull(list(1, 1)), convexHull(list(3, 3, 1, 1))]).toEqual([[], [], list(1, 1, 3, 3)])
  })

  it.each([
    ['a bow tie', list(0, 0, 10, 10, 10, 0, 0, 10), true],
    ['a square', list(0, 0, 10, 0, 10, 10, 0, 10), false],
    ['a triangle', list(0, 0, 10, 0, 5, 5), false],
    ['a ring whose closing edge crosses', list(0, 0, 10, 0, 10, 10, 5, -5), true],
  ])('knows whether %s crosses itself', (_, ring, crosses) => expect(isSelfIntersecting(ring)).toBe(crosses))

  it('sees touching and contained polygons as overlapping, but not one in a hole', () => {
    const square = rectToFixedPolygons(makeRect(0, 0, 10, 10))
    const overlaps = (left: number, top: number, right: number, bottom: number) =>
      polygonsOverlap(square, rectToFixedPolygons(makeRect(left, top, right, bottom)))
    expect([overlaps(10, 10, 20, 20), overlaps(2, 2, 3, 3), overlaps(-5, -5, 20, 20), overlaps(11, 0, 12, 9)]).toEqual([
      true,
      true,
      true,
      false,
    ])
    const frame = [...rectToFixedPolygons(makeRect(-5, -5, 20, 20)), ...rectToFixedPolygons(makeRect(-1, -1, 11, 11))]
    expect(polygonsOverlap(square, frame)).toBe(false)
    expect(pointInPolygons(frame, at(-20000, 0))).toBe(true)
  })
})

describe('polylines', () => {
  it('measures and simplifies', () => {
    expect([polylineLength(list(0, 0, 3, 4), true), polylineLength(list(0, 0, 3, 0, 3, 4), true)]).toEqual([5, 12])
    expect(simplifyPolyline(list(0, 0, 1, 0.1, 2, 0), 0.05)).toEqual(list(0, 0, 1, 0.1, 2, 0))
    expect(simplifyPolyline(list(0, 0, 1, 0.1, 2, 0), 0.2)).toEqual(list(0, 0, 2, 0))
    expect(simplifyPolyline(list(1, 1), 0.2)).toEqual(list(1, 1, 1, 1))
    // A closed ring has coinciding ends: it must not collapse to a point.
    expect(simplifyPolyline(list(0, 0, 5, 0, 5, 5, 0, 5, 0, 0), 0.2)).toEqual(list(0, 0, 5, 0, 5, 5, 0, 5, 0, 0))
  })

  it('cuts gaps for captions and joins what meets', () => {
    const gap = rectToQuad(makeRect(5, 0, 15, 10))
    expect(subtractQuadFromPolyline(list(0, 5, 20, 5), gap)).toEqual([list(0, 5, 5, 5), list(15, 5, 20, 5)])
    expect(subtractQuadFromPolyline(list(10, 5, 20, 5), gap)).toEqual([list(15, 5, 20, 5)])
    expect(subtractQuadsFromPolyline(list(0, 5, 20, 5, 20, 9), [gap, rectToQuad(makeRect(18, 0, 30, 7))])).toEqual([
      list(0, 5, 5, 5),
      list(15, 5, 18, 5),
      list(20, 7, 20, 9),
    ])
    expect(joinPolylines([list(0, 0, 1, 0), list(1, 0, 2, 0), [], list(5, 5, 6, 6)])).toEqual([
      list(0, 0, 1, 0, 2, 0),
      list(5, 5, 6, 6),
    ])
  })
})

describe('stroke outlines', () => {
  it('covers a segment', () => {
    const quad = list(0, -10000, 100000, -10000, 100000, 10000, 0, 10000)
    expect(segmentQuad(at(0, 0), at(100000, 0), 10000)).toEqual(quad)
    expect(strokeOutline([M(0, 0), L(10, 0)], 1)).toEqual([quad])
  })

  it('miters a right angle only above the default limit', () => {
    const join = (limit: number) => miterJoin(at(0, 0), at(100000, 0), at(100000, 100000), 10000, limit)
    expect(join(SQRT2)).toEqual(list(0, -10000, 100000, -10000, 110000, 0, 100000, 10000, 0, 10000))
    expect(join(4)).toEqual(list(0, -10000, 110000, -10000, 110000, 10000, 0, 10000))
  })

  it.each([
    ['to the right', list(0, 0, 10, 0, 10, 10)],
    ['to the left', list(0, 0, 10, 0, 10, -10)],
  ])('unites the segments of a line that turns %s', (_, points) => {
    const fixed = points.map(({ x, y }) => at(x * 10000, y * 10000))
    // Two bars of 10 × 2, the corner square of 1 × 1 outside, and the one inside counted once.
    expect(area(strokePolyline(fixed, 1, 4))).toBeCloseTo(40, 6)
  })

  it('outlines the border of a shape, and cuts sharp corners off flat', () => {
    const square = [M(0, 0), L(10, 0), L(10, 10), L(0, 10), Z()]
    expect(area(strokeOutline(square, 1, -1))).toBeCloseTo(12 * 12 - 8 * 8, 6)
    const spike = [M(0, 0), L(10, 1), L(0, 2), Z()]
    expect(fixedPolygonsBounds(strokeOutline(spike, 1)).right).toBeLessThan(10.2)
  })

  it('has nothing to outline where all points coincide', () => {
    expect(strokeOutline([], 1)).toEqual([])
    expect(strokeOutline([M(1, 1), L(1, 1), L(1, 1), Z()], 1)).toEqual([])
  })
})
