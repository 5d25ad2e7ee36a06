// Pictures, and what lies in other files or belongs to other programs

import type * as acad from '@node-projects/acad-ts'
import { composeMatrices, scaleMatrix } from '@/core/geometry/matrices'
import { pointsToPath, transformPathRaw } from '@/core/geometry/path-commands'
import type { Point } from '@/core/geometry/points'
import { rectCorners, rectFromPoints } from '@/core/geometry/rectangles'
import type { Shape } from '../records'
import { readEmbeddedPicture } from './embedded-pictures'
import { turned } from './texts'

export const nameOfFile = (path: string) => path.split(/[\\/]/).at(-1) ?? ''

export const rectToPoints = (a: Point, b: Point): Point[] => rectCorners(rectFromPoints(a, b))

/** The corners of a picture count in its pixels, from the middle of the first one. */
export function pictureOutline({
  insertPoint,
  uVector: u,
  vVector: v,
  size,
  clipBoundaryVertices,
}: acad.CadWipeoutBase) {
  const [first, second] = clipBoundaryVertices
  const ring: readonly Point[] =
    clipBoundaryVertices.length === 2 && first && second
      ? rectToPoints(first, second)
      : clipBoundaryVertices.length > 2
        ? clipBoundaryVertices
        : rectToPoints({ x: -0.5, y: -0.5 }, { x: size.x - 0.5, y: size.y - 0.5 })
  const corners = ring.map(({ x, y }) => {
    const [across, up] = [x + 0.5, size.y - y - 0.5]
    return { x: insertPoint.x + u.x * across + v.x * up, y: insertPoint.y + u.y * across + v.y * up }
  })
  return pointsToPath(corners, true)
}

export function readUnderlay({
  insertPoint,
  clipBoundaryVertices,
  rotation,
  xScale,
  yScale,
  definition,
}: acad.UnderlayEntity): Shape {
  const [first, second, third] = clipBoundaryVertices
  const ring = first && second && !third ? rectToPoints(first, second) : clipBoundaryVertices
  const place = composeMatrices(scaleMatrix(xScale, yScale), turned(insertPoint, rotation))
  const path = ring.length > 0 ? transformPathRaw(pointsToPath(ring, true), place) : pointsToPath([insertPoint])
  return { kind: 'missing', path, name: nameOfFile(definition?.file ?? '') }
}

/** A table or picture of another program, which keeps it in the drawing */
export function readForeign({
  upperLeftCorner: a,
  lowerRightCorner: b,
  sourceApplication,
  binaryData,
}: acad.Ole2Frame): Shape {
  const picture = readEmbeddedPicture(binaryData)
  if (picture) return { kind: 'picture', picture, place: [b.x - a.x, 0, 0, a.y - b.y, a.x, b.y] }
  const path = pointsToPath(rectToPoints(a, b), true)
  return { kind: 'missing', path, name: sourceApplication || 'Object of another program' }
}
