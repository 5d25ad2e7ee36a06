import { expect, test } from 'vitest'
import { transformPoint } from '@/core/geometry/matrices'
import { computePageDimensions, samePageDimensions, toPagePoint } from './page-dimensions'

// A crop box that doesn't start at the origin, 200 wide and 100 high.
const cropBounds = [10, 120, 210, 20] as const

test.each([
  // The page's upper left corner and a point 30 to the right of it and 5 below, seen on the screen.
  [0, 0, { width: 200, height: 100 }, { x: 0, y: 0 }, { x: 30, y: 5 }],
  [90, 1, { width: 100, height: 200 }, { x: 100, y: 0 }, { x: 95, y: 30 }],
  [180, 2, { width: 200, height: 100 }, { x: 200, y: 100 }, { x: 170, y: 95 }],
  [270, 3, { width: 100, height: 200 }, { x: 0, y: 200 }, { x: 5, y: 170 }],
])('a page turned by %d degrees', (rotation, turns, size, corner, point) => {
  const dimensions = computePageDimensions({ rotation, cropBounds })
  expect(dimensions).toMatchObject({ turns, ...size })
  expect(transformPoint({ x: 10, y: 120 }, dimensions.matrix)).toEqual(corner)
  expect(transformPoint({ x: 40, y: 115 }, dimensions.matrix)).toEqual(point)
  const zoomed = { x: point.x * 4, y: point.y * 4 }
  expect(toPagePoint({ point: zoomed, dimensions, scale: 4 })).toEqual({ x: 40, y: 115 })
})

test('a page on a larger sheet keeps its own dimensions', () => {
  const plain = computePageDimensions({ rotation: 0, cropBounds })
  const extended = computePageDimensions({ rotation: 0, cropBounds, extendedCropBounds: [0, 300, 400, 0] })
  expect(plain.innerDimensions).toBeUndefined()
  expect(extended).toMatchObject({ width: 400, height: 300, innerDimensions: plain })
  expect(samePageDimensions(plain, extended.innerDimensions)).toBe(true)
  expect(samePageDimensions(plain, extended)).toBe(false)
  expect(samePageDimensions(plain, undefined)).toBe(false)
})
