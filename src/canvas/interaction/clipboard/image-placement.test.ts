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
