import {
  type Degrees,
  degreesToQuarterTurns,
  type QuarterTurns,
  type Radians,
  radiansToQuarterTurns,
} from '@/core/geometry/angles'
import {
  composeMatrices,
  flipVerticalMatrix,
  invertMatrix,
  type Matrix2D,
  matrixRotation,
  matrixScale,
  quarterTurnMatrix,
  transformPoint,
  translationMatrix,
  uniformScaleMatrix,
} from '@/core/geometry/matrices'
import type { PagePoint, Point } from '@/core/geometry/points'
import {
  type EdgeRect,
  type PageBox,
  pageBoxToRect,
  rectHeight,
  rectWidth,
  type Sides,
  transformRect,
} from '@/core/geometry/rectangles'

/** How a page lies before the reader at zoom 1: y grows downwards, from the upper left corner of what is visible. */
export interface PageDimensions {
  readonly width: number
  readonly height: number
  /** The page's own size where it is shown at another. */
  readonly ownWidth: number
  readonly ownHeight: number
  /** From the page's PDF space, where y grows upwards. */
  readonly matrix: Matrix2D<'page'>
  readonly inverseMatrix: Matrix2D<string, 'page'>
  readonly rotation: Radians
  readonly turns: QuarterTurns
  readonly crop: PageBox
  readonly box: EdgeRect
  readonly pageScale: number
  /** Absent where the page's units are points, as nearly everywhere: sheets of more than five metres have larger ones. */
  readonly pointsPerUnit?: number | undefined
  /** The fixed point of the zoom, if it isn't the origin. */
  readonly scaleOrigin?: Point
  /** The PDF's own page, where it was put on a larger sheet. */
  readonly innerDimensions?: PageDimensions
}

interface PageView {
  readonly width: number
  readonly height: number
  readonly matrix: Matrix2D
  readonly crop: PageBox
  readonly pointsPerUnit?: number | null | undefined
}

export function toPageDimensions({ width, height, matrix, crop, pointsPerUnit }: PageView): PageDimensions {
  const rotation = matrixRotation(matrix)
  return {
    width,
    height,
    ownWidth: width,
    ownHeight: height,
    matrix,
    inverseMatrix: invertMatrix(matrix),
    rotation,
    turns: radiansToQuarterTurns(rotation),
    crop,
    box: { left: 0, top: 0, right: width, bottom: height },
    pageScale: matrixScale(matrix),
    ...(pointsPerUnit && { pointsPerUnit }),
  }
}

/** How far a crop box moves the page's corner, as seen once the page is turned. */
export function cropOffsetForTurns(base: Sides, crop: Sides, turns: QuarterTurns): Sides {
  const left = crop.left - base.left
  const top = crop.top - base.top
  const right = crop.right - base.right
  const bottom = crop.bottom - base.bottom
  if (turns === 0) return { left: -left, top, right: -right, bottom }
  if (turns === 1) return { left: -bottom, top: -left, right: -top, bottom: -right }
  if (turns === 2) return { left: right, top: -bottom, right: left, bottom: -top }
  return { left: top, top: right, right: bottom, bottom: left }
}

const NO_SIDES: Sides = { left: 0, top: 0, right: 0, bottom: 0 }

function pageMatrixForCrop(crop: PageBox, rotation: Degrees): Matrix2D<'page'> {
  const turns = degreesToQuarterTurns(rotation)
  const { left, top } = cropOffsetForTurns(NO_SIDES, crop, turns)
  return composeMatrices(flipVerticalMatrix(), quarterTurnMatrix(turns), translationMatrix(left, top))
}

/** Left, top, right and bottom, as the server keeps the boxes of pages. */
export type CropBounds = readonly [left: number, top: number, right: number, bottom: number]

export function pageDimensionsFromCrop(
  [left, top, right, bottom]: CropBounds,
  rotation: Degrees,
  pointsPerUnit?: number | null,
): PageDimensions {
  const crop: PageBox = { left, top, right, bottom }
  const matrix = pageMatrixForCrop(crop, rotation)
  const view = transformRect(pageBoxToRect(crop), matrix)
  return toPageDimensions({ width: rectWidth(view), height: rectHeight(view), matrix, crop, pointsPerUnit })
}

export function computePageDimensions({
  rotation,
  cropBounds,
  extendedCropBounds,
  pointsPerUnit,
}: {
  readonly rotation: Degrees
  readonly cropBounds: CropBounds
  readonly extendedCropBounds?: CropBounds | null
  readonly pointsPerUnit?: number | null | undefined
}): PageDimensions {
  const inner = pageDimensionsFromCrop(cropBounds, rotation, pointsPerUnit)
  if (!extendedCropBounds) return inner
  return { ...pageDimensionsFromCrop(extendedCropBounds, rotation, pointsPerUnit), innerDimensions: inner }
}

export function samePageDimensions(a: PageDimensions | null | undefined, b: PageDimensions | null | undefined) {
  if (!a || !b) return false
  const isOfSameSize = a.width === b.width && a.height === b.height && a.pointsPerUnit === b.pointsPerUnit
  return isOfSameSize && a.matrix.every((value, index) => value === b.matrix[index])
}

/** A point on a displayed page at some zoom, in the page's PDF space. */
export const toPagePoint = ({
  point,
  dimensions,
  scale,
}: {
  readonly point: Point
  readonly dimensions: Pick<PageDimensions, 'inverseMatrix' | 'scaleOrigin'>
  readonly scale: number
}): PagePoint =>
  transformPoint(transformPoint(point, uniformScaleMatrix(1 / scale, dimensions.scaleOrigin)), dimensions.inverseMatrix)
