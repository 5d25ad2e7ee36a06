import { expect, test } from 'vitest'
import { centredCrop, cropSide, moveCrop, zoomCrop } from './picture-crop'

const picture = { width: 2000, height: 1000 }

test('the frame starts in the middle and never leaves the picture', () => {
  const start = centredCrop(picture)
  expect(cropSide(picture, 0)).toBe(1000)
  expect(moveCrop(picture, start, { x: 115, y: 50 })).toEqual({ x: 500, y: 500, zoom: 0 })
  expect(moveCrop(picture, start, { x: 9999, y: 0 })).toEqual({ x: 500, y: 500, zoom: 0 })
})

test('zooming out at an edge brings the frame back into the picture', () => {
  const corner = moveCrop(picture, zoomCrop(picture, centredCrop(picture), 9), { x: -9999, y: -9999 })
  expect(corner.x + cropSide(picture, 9) / 2).toBeCloseTo(2000)
  expect(zoomCrop(picture, corner, 0)).toEqual({ x: 1500, y: 500, zoom: 0 })
  expect(zoomCrop(picture, corner, 12).zoom).toBe(9)
})
