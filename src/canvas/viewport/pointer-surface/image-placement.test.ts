import { expect, test } from 'vitest'
import { pageDimensionsFromCrop } from '@/annotations/page-dimensions'
import { pathBounds, transformPath } from '@/core/geometry/path-commands'
import { rectCenter, rectSize } from '@/core/geometry/rectangles'
import { placeImageAtPageCentre, placeImageBox } from './image-placement'

const image = { width: 2000, height: 1000 }

test('an image stands upright in the middle of a turned page and takes its part of it', () => {
  const { geometry, matrix } = placeImageAtPageCentre(pageDimensionsFromCrop([0, 600, 800, 0], 90), image)
  const box = pathBounds(transformPath(geometry, matrix))
  // On the page as it lies in the file, the image is turned: the reader sees it 180 wide.
  expect([rectCenter(box), rectSize(box)]).toEqual([
    { x: 400, y: 300 },
    { x: 90, y: 180 },
  ])
})

test('a drag makes the image grow towards the pointer', () => {
  const place = { x: 300, y: 400 }
  const page = pageDimensionsFromCrop([0, 800, 600, 0], 0)
  const { geometry } = placeImageBox(page, place, image, { growthPoint: { x: 400, y: 400 } })
  expect(pathBounds(geometry)).toMatchObject({ left: 300 - 90, right: 300 + 90 + 100 })
})
