import { expect, test } from 'vitest'
import { pageDimensionsFromCrop } from '@/annotations/page-dimensions'
import { pathBounds, transformPath } from '@/core/geometry/path-commands'
import { rectCenter, rectSize } from '@/core/geometry/rectangles'
import { placeImage } from './image-placement'

test('an image stands upright in the middle of a turned page and takes its part of it', () => {
  const { geometry, matrix } = placeImage(pageDimensionsFromCrop([0, 600, 800, 0], 90), { width: 2000, height: 1000 })
  const box = pathBounds(transformPath(geometry, matrix))
  // On the page as it lies in the file, the image is turned: the reader sees it 300 wide.
  expect([rectCenter(box), rectSize(box)]).toEqual([
    { x: 400, y: 300 },
    { x: 150, y: 300 },
  ])
})

test('an image near the edge of the page moves in', () => {
  const { geometry } = placeImage(
    pageDimensionsFromCrop([0, 600, 800, 0], 0),
    { width: 800, height: 600 },
    { x: 790, y: 5 },
  )
  expect(pathBounds(geometry)).toEqual({ left: 400, top: 0, right: 800, bottom: 300 })
})
