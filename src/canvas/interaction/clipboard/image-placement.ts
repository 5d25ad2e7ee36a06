import { type PageDimensions, toPagePoint } from '@/annotations/page-dimensions'
import { type Matrix2D, quarterTurnMatrix, transformPoint } from '@/core/geometry/matrices'
import { type PathCommand, rectToPath } from '@/core/geometry/path-commands'
import type { PagePoint } from '@/core/geometry/points'
import { rectFromCentre } from '@/core/geometry/rectangles'
import type { ImageSize } from '@/core/images/load'
import { clamp } from '@/core/values/numbers'

/** At most this part of the page's width and height */
const INSERTED_SIZE = 0.5

/** The middle of what is to lie around a point: near the page's edge it moves in, until all of it is on the page. */
export function middleWithRoom(point: PagePoint, size: ImageSize, dimensions: PageDimensions): PagePoint {
  const { matrix, inverseMatrix, width, height } = dimensions
  const seen = transformPoint(point, matrix)
  const x = clamp(seen.x, size.width / 2, width - size.width / 2)
  const y = clamp(seen.y, size.height / 2, height - size.height / 2)
  return transformPoint({ x, y }, inverseMatrix)
}

interface ImagePlacement {
  readonly geometry: PathCommand[]
  /** Turns the image upright on a turned page. */
  readonly matrix: Matrix2D
}

export const centreOf = (dimensions: PageDimensions): PagePoint =>
  toPagePoint({ point: { x: dimensions.width / 2, y: dimensions.height / 2 }, dimensions, scale: 1 })

/** Where a new image lies: around the point, if there is room */
export function placeImage(
  dimensions: PageDimensions,
  image: ImageSize,
  point: PagePoint = centreOf(dimensions),
): ImagePlacement {
  const { width, height, turns } = dimensions
  const scale = INSERTED_SIZE * Math.min(width / image.width, height / image.height)
  const size = { width: image.width * scale, height: image.height * scale }
  const middle = middleWithRoom(point, size, dimensions)
  return {
    geometry: rectToPath(rectFromCentre(middle, size.width, size.height)),
    matrix: quarterTurnMatrix(turns, middle),
  }
}
