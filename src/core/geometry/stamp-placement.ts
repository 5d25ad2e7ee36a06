import { degreesToRadians, type Radians } from './angles'
import { type MutablePoint, makePoint } from './points'

// All in points on a page whose y axis points up.

export interface StampPlacement {
  /** Such as "top-left" or "center-center"; anything else counts as bottom and right. */
  position: string
  marginTopPt: number
  marginBottomPt: number
  marginLeftPt: number
  marginRightPt: number
  pageLeft: number
  pageBottom: number
  pageWidth: number
  pageHeight: number
  textWidth: number
  textHeight: number
}

/** Where the lower left corner of the stamped box goes. */
export function placeArtifact(stamp: StampPlacement): MutablePoint {
  const { position, pageLeft, pageBottom, pageWidth, pageHeight, textWidth, textHeight } = stamp
  let x = pageLeft + pageWidth - stamp.marginRightPt - textWidth
  if (position.endsWith('-left')) x = pageLeft + stamp.marginLeftPt
  else if (position.endsWith('-center')) x = pageLeft + (pageWidth - textWidth) / 2
  let y = pageBottom + stamp.marginBottomPt
  if (position.startsWith('top-')) y = pageBottom + pageHeight - stamp.marginTopPt - textHeight
  else if (position.startsWith('center-')) y = pageBottom + (pageHeight - textHeight) / 2
  return makePoint(x, y)
}

/** Lower left corners of a centred grid, row by row from the bottom. A tile larger than the area still gets one place. */
export function tilePositions(
  x0: number,
  y0: number,
  width: number,
  height: number,
  tileWidth: number,
  tileHeight: number,
  gap: number,
): MutablePoint[] {
  const stepX = tileWidth + gap
  const stepY = tileHeight + gap
  const columns = Math.max(1, Math.floor((width + gap) / stepX))
  const rows = Math.max(1, Math.floor((height + gap) / stepY))
  const startX = x0 + (width - (columns * stepX - gap)) / 2
  const startY = y0 + (height - (rows * stepY - gap)) / 2
  return Array.from({ length: rows * columns }, (_, i) =>
    makePoint(startX + (i % columns) * stepX, startY + Math.floor(i / columns) * stepY),
  )
}

export type WatermarkRotation = 'none' | 'diagonal' | 'reverse-diagonal' | 'custom'

export function watermarkAngle(
  rotation: WatermarkRotation,
  customDegrees: number,
  pageWidth: number,
  pageHeight: number,
): Radians {
  if (rotation === 'custom') return degreesToRadians(customDegrees)
  if (rotation === 'none') return 0
  const diagonal = Math.atan2(pageHeight, pageWidth)
  return rotation === 'diagonal' ? diagonal : -diagonal
}
