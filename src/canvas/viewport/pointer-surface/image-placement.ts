import { type PageDimensions, toPagePoint } from '@/annotations/page-dimensions'
import { type Matrix2D, quarterTurnMatrix } from '@/core/geometry/matrices'
import { type PathCommand, rectToPath } from '@/core/geometry/path-commands'
import { type PagePoint, pointDistance } from '@/core/geometry/points'
import { rectCenter } from '@/core/geometry/rectangles'
import type { ImageSize } from '@/core/images/load'

interface PlacementOptions {
  /** The part of the page that the image may take */
  readonly scaleRatio?: number
  /** The image grows from its place towards this point, and as far as that is away. */
  readonly growthPoint?: PagePoint
}

export interface ImagePlacement {
  readonly geometry: PathCommand[]
  /** Turns the image upright on a turned page. */
  readonly matrix: Matrix2D
}

/** By default the image is centred on the point. */
export function placeImageBox(
  { width, height, turns }: PageDimensions,
  point: PagePoint,
  image: ImageSize,
  { growthPoint = point, scaleRatio = 0.3 }: PlacementOptions = {},
): ImagePlacement {
  const scale = Math.min((width * scaleRatio) / image.width, (height * scaleRatio) / image.height)
  const halfWidth = (image.width * scale) / 2
  const halfHeight = (image.height * scale) / 2
  const growth = pointDistance(point, growthPoint) / 2
  const growX = (growth * image.width) / image.height
  const growY = (growth * image.height) / image.width
  const isAbove = point.y < growthPoint.y
  const isRight = point.x > growthPoint.x
  const box = {
    left: point.x - (isRight ? growX : 0) - halfWidth,
    top: point.y - (isAbove ? 0 : growY) - halfHeight,
    right: point.x + (isRight ? 0 : growX) + halfWidth,
    bottom: point.y + (isAbove ? growY : 0) + halfHeight,
  }
  return { geometry: rectToPath(box), matrix: quarterTurnMatrix(turns, rectCenter(box)) }
}

export function placeImageAtPageCentre(
  dimensions: PageDimensions,
  image: ImageSize,
  options?: PlacementOptions,
): ImagePlacement {
  const point = { x: dimensions.width / 2, y: dimensions.height / 2 }
  return placeImageBox(dimensions, toPagePoint({ point, dimensions, scale: 1 }), image, options)
}
