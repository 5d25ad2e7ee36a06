/*
 * Checks the rectangle and quad functions with hand-worked numbers, and against each other where a
 * turn makes exact values awkward. The rectangle tests share one 10 by 10 square, and the growing
 * and inset tests share a turned quad. Results that went through a rotation are compared with
 * toBeCloseTo, because rounding leaves small differences.
 */
import { describe, expect, it } from 'vitest'
import { rotationMatrix, transformPoint } from './matrices'
import {
  inflateQuad,
  quadArea,
  quadContainsPoint,
  quadCornerAt,
  quadEdgeMidpointAt,
  quadHeight,
  quadInsetsBetween,
  quadWidth,
  rectToQuad,
  segmentQuadCrossings,
  transformQuad,
} from './quads'
import {
  boundsOfPoints,
  closestPointOnRect,
  deflateRect,
  distanceToRect,
  growRectByFactor,
  intersectRects,
  makeRect,
  rectCorners,
  rectsOverlap,
  segmentRectCrossings,
  signedDistanceToRect,
  transformRect,
  unionRectList,
} from './rectangles'

const at = (x: number, y: number) => ({ x, y })
const square = makeRect(0, 0, 10, 10)

describe('rectangles', () => {
  it('intersects rectangles that touch, but calls them not overlapping', () => {
    const neighbour = makeRect(10, 0, 20, 10)
    // The largest left and the smallest right are both 10, which still counts as a shared
    // rectangle.
    expect(intersectRects(square, neighbour)).toEqual(makeRect(10, 0, 10, 10))
    expect(rectsOverlap(square, neighbour)).toBe(false)
    expect(intersectRects(square, makeRect(11, 0, 20, 10))).toBeUndefined()
  })

  it('shrinks no further than to the middle and grows about it', () => {
    // Six from each side would put the left at 6 and the right at 4; they meet at 5.
    expect(deflateRect(square, 6)).toEqual(makeRect(5, 5, 5, 5))
    // The amounts go top, right, bottom, left, while makeRect takes left, top, right, bottom.
    expect(deflateRect(square, 1, 2, 3, 4)).toEqual(makeRect(4, 1, 8, 7))
    // Factor 4 adds 80 to the width of 20, so 40 on each side, and 20 above and below.
    expect(growRectByFactor(makeRect(0, 0, 20, 10), 4)).toEqual(makeRect(-40, -20, 60, 30))
  })

  it('joins lists of any length', () => {
    expect(unionRectList([])).toEqual(makeRect(0, 0, 0, 0))
    expect(unionRectList([square, makeRect(-5, 3, 2, 30)])).toEqual(makeRect(-5, 0, 10, 30))
  })

  it('measures distances from outside and inside', () => {
    expect([at(2, 5), at(0, 5), at(15, 10), at(13, 14)].map((p) => signedDistanceToRect(square, p))).toEqual([
      -2, 0, 5, 5,
    ])
    expect(closestPointOnRect(square, at(5, 2))).toEqual(at(5, 0))
    expect(closestPointOnRect(square, at(15, 5))).toEqual(at(10, 5))
    // The point inside is 2 from the outline, yet its distance to the rectangle is 0.
    expect([at(5, 2), at(13, 14)].map((p) => distanceToRect(square, p))).toEqual([0, 5])
  })

  it('bounds a turned and skewed rectangle like its corners', () => {
    // Coefficients of both signs make the smallest and largest terms come from different sides.
    const matrix = [1.5, -0.7, 0.4, -2, 30, 9] as const
    const mapped = boundsOfPoints(rectCorners(makeRect(-3, 4, 8, 11)).map((p) => transformPoint(p, matrix)))
    const bounds = transformRect(makeRect(-3, 4, 8, 11), matrix)
    for (const side of ['left', 'top', 'right', 'bottom'] as const) expect(bounds[side]).toBeCloseTo(mapped[side], 10)
  })

  it('finds where a line enters and leaves', () => {
    // Crossings follow the order of the edges, right before left, and not the direction of the
    // line.
    expect(segmentRectCrossings([at(-5, 5), at(15, 5)], square)).toEqual([at(10, 5), at(0, 5)])
  })
})

describe('quads', () => {
  const turned = transformQuad(rectToQuad(makeRect(0, 0, 10, 20)), rotationMatrix(0.7, at(3, 3)))
  // Negating x reverses the order of the corners, which makes growing depend on the sign
  // correction.
  const mirrored = transformQuad(turned, [-1, 0, 0, 1, 0, 0])

  it('holds the points between its turned sides', () => {
    const diamond = { topLeft: at(5, 0), topRight: at(10, 5), bottomRight: at(5, 10), bottomLeft: at(0, 5) }
    expect(quadContainsPoint(diamond, at(5, 5))).toBe(true)
    expect(quadContainsPoint(diamond, at(1, 1))).toBe(false)
    // The line passes through two corners, and each belongs to two edges.
    expect(segmentQuadCrossings(at(20, 5), at(-10, 5), diamond).map(({ x }) => x)).toEqual([10, 10, 0, 0])
  })

  it.each([
    ['turned', turned],
    ['mirrored', mirrored],
  ])('grows a %s quad outwards on every side', (_, quad) => {
    const grown = inflateQuad(quad, 2)
    // Two on either side: 10 becomes 14, and the height 20 becomes 24.
    expect(quadWidth(grown)).toBeCloseTo(14, 10)
    expect(quadHeight(grown)).toBeCloseTo(24, 10)
    expect(quadArea(grown)).toBeCloseTo(14 * 24, 8)
  })

  it('tells how far one quad reaches beyond another', () => {
    for (const inset of quadInsetsBetween(turned, inflateQuad(turned, 3))) expect(inset).toBeCloseTo(3, 10)
  })

  it('names sides and corners after quarter turns', () => {
    const quad = rectToQuad(square)
    expect([1, -1, 4, -5].map((turns) => quadEdgeMidpointAt(quad, 'top', turns))).toEqual([
      at(10, 5),
      at(0, 5),
      at(5, 0),
      at(0, 5),
    ])
    // Stepping on from the last corner wraps round to the first.
    expect(quadCornerAt(quad, 'bottomLeft', 1)).toEqual(at(0, 0))
  })
})
