import {
  composeMatrices,
  flipHorizontalMatrix,
  IDENTITY_MATRIX,
  type Matrix2D,
  matrixRotation,
  scaleMatrix,
  translationMatrix,
} from '@/core/geometry/matrices'
import { type EdgeRect, rectCenter, rectHeight, rectWidth } from '@/core/geometry/rectangles'
import type { AnnotationRecord } from '../records'
import { getAnnotationGeometry } from './geometry-by-type'

/** From a picture, which is one unit wide and high, onto the box. */
export const ontoBox = (box: EdgeRect): Matrix2D =>
  composeMatrices(scaleMatrix(rectWidth(box), rectHeight(box)), translationMatrix(box.left, box.top))

interface SnapshotFrame {
  readonly box: EdgeRect
  /** From a picture, which is one unit wide and high, into the box */
  readonly placement: Matrix2D
  /** By which all of it is then turned about the middle of the box */
  readonly angle: number
}

/** Where a snapshot lies before it is turned, and how it is turned. */
export function snapshotFrame(record: AnnotationRecord & { readonly type: 'snapshot' }): SnapshotFrame {
  const { left, top, width, height } = getAnnotationGeometry(record).drawable()
  const [a, b, c, d] = record.matrix
  const isMirrored = a * d - b * c < 0
  const box = { left, top, right: left + width, bottom: top + height }
  const mirror = isMirrored ? flipHorizontalMatrix(rectCenter(box)) : IDENTITY_MATRIX
  return {
    box,
    placement: composeMatrices(ontoBox(box), mirror),
    angle: isMirrored ? Math.atan2(-b, -a) : matrixRotation(record.matrix),
  }
}
