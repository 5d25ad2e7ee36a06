import { describe, expect, it } from 'vitest'
import {
  angleDistance,
  degreesToQuarterTurns,
  quarterTurnsToDegrees,
  radiansToQuarterTurns,
  snapAngleAroundPivot,
} from './angles'
import { centroid, enforceMinimumGap, normalizeVector, pointBeyond } from './points'
import { closestPointOnSegment, closestPointOnSegments, segmentsCross, segmentsIntersect } from './segments'

const at = (x: number, y: number) => ({ x, y })

describe('points', () => {
  it('gives a vector without length the direction of the fallback', () => {
    expect(normalizeVector(at(0, 0))).toEqual(at(1, 0))
    expect(normalizeVector(at(0, 0), at(0, -1))).toEqual(at(0, -1))
    expect(normalizeVector(at(3, 4))).toEqual(at(0.6, 0.8))
  })

  it('walks on from the first point, away from the second', () => {
    expect(pointBeyond(at(10, 0), at(4, 0), 5)).toEqual(at(15, 0))
    expect(pointBeyond(at(10, 0), at(4, 0), -5)).toEqual(at(5, 0))
  })

  it('keeps points apart along each axis, with their other members', () => {
    expect(enforceMinimumGap(at(5, 5), at(5, 5), 1)).toEqual(at(6, 6))
    expect(enforceMinimumGap({ x: 4.5, y: 9, pressure: 1 }, at(5, 5), 1)).toEqual({ x: 4, y: 9, pressure: 1 })
  })

  it('has a centre for no points', () => expect(centroid([])).toEqual(at(0, 0)))
})

describe('angles', () => {
  it('converts quarter turns, also of values off the table', () => {
    expect([0, 1, 2, 3, -1].map(quarterTurnsToDegrees)).toEqual([0, 90, 180, 270, 270])
    expect([0, 90, 180, 270, 45].map(degreesToQuarterTurns)).toEqual([0, 1, 2, 3, 3])
    expect([-0.1, -1.6, 1.6, 2 * Math.PI].map(radiansToQuarterTurns)).toEqual([0, 3, 1, 0])
  })

  it('measures the shorter way round', () => expect(angleDistance(0.1, 2 * Math.PI - 0.1)).toBeCloseTo(0.2, 10))

  it('snaps a point to a multiple of the step around its pivot', () => {
    const snapped = snapAngleAroundPivot(at(10, 9), at(0, 0), Math.PI / 4)
    expect(snapped.x).toBeCloseTo(snapped.y, 10)
    expect(Math.hypot(snapped.x, snapped.y)).toBeCloseTo(Math.hypot(10, 9), 10)
  })
})

describe('segments', () => {
  it.each([
    ['before the start', at(-5, 3), at(0, 0)],
    ['beside the middle', at(5, 3), at(5, 0)],
    ['beyond the end', at(12, -1), at(10, 0)],
  ])('finds the closest point %s', (_, p, closest) =>
    expect(closestPointOnSegment([at(0, 0), at(10, 0)], p)).toEqual(closest),
  )

  it('prefers the later of two segments equally near', () => {
    const segments = [
      [at(0, 0), at(0, 10)],
      [at(10, 0), at(10, 10)],
    ] as const
    expect(closestPointOnSegments(at(5, 5), segments)).toEqual(at(10, 5))
    expect(closestPointOnSegments(at(5, 5), [])).toBeUndefined()
  })

  it('counts shared ends as an intersection, but not overlap', () => {
    expect(segmentsIntersect(at(0, 0), at(10, 0), at(10, 0), at(10, 5))).toBe(true)
    expect(segmentsIntersect(at(0, 0), at(10, 0), at(5, 0), at(15, 0))).toBe(false)
    expect(segmentsIntersect(at(0, 0), at(10, 0), at(11, -5), at(11, 5))).toBe(false)
    expect(segmentsCross([at(0, 0), at(10, 10)], [at(0, 10), at(10, 0)])).toBe(true)
  })
})
