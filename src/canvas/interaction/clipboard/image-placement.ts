import { type PageDimensions, toPagePoint } from '@/annotations/page-dimensions'
import { type Matrix2D, quarterTurnMatrix } from '@/core/geometry/matrices'
import { type PathCommand, rectToPath } from '@/core/geometry/path-commands'
import type { PagePoint } from '@/core/geometry/points'
import { rectCenter } from '@/core/geometry/rectangles'
import type { ImageSize } from '@/core/images/load'

/** At most this part of the page's width and height */
const INSERTED_SIZE = 0.5

interface ImagePlacement {
  readonly geometry: PathCommand[]
  /** Turns the image upright on a turned page. */
  readonly matrix: Matrix2D
}

const centreOf = (dimensions: PageDimensions): PagePoint =>
  toPagePoint({ point: { x: dimensions.width / 2, y: dimensions.height / 2 }, dimensions, scale: 1 })

/** Where a new image lies, with its middle at the point */
export function placeImage(
  dimensions: PageDimensions,
  image: ImageSize,
  { x, y }: PagePoint = centreOf(dimensions),
): ImagePlacement {
  const { width, height, turns } = dimensions
  const scale = INSERTED_SIZE * Math.min(width / image.width, height / image.height)
  const [halfWidth, halfHeight] = [(image.width * scale) / 2, (image.height * scale) / 2]
  const box = { left: x - halfWidth, top: y - halfHeight, right: x + halfWidth, bottom: y + halfHeight }
  return { geometry: rectToPath(box), matrix: quarterTurnMatrix(turns, rectCenter(box)) }
}
