// Lines and curves

import * as acad from '@node-projects/acad-ts'
import { IDENTITY_MATRIX } from '@/core/geometry/matrices'
import { type PathCommand, pointsToPath, transformPathRaw } from '@/core/geometry/path-commands'
import { addPoints, type Point, scalePoint, subtractPoints } from '@/core/geometry/points'
import { arcPath, circleArc, endAfter, planeMatrix, type Sight, type SpacePoint, seePlace, splinePath } from '../curves'
import type { Shape, WrittenLength } from '../records'
import { type BroadVertex, polylineShapes } from './polylines'

/** Through places in space */
export function strokes(
  places: readonly SpacePoint[],
  draw: (points: readonly Point[]) => PathCommand[] = (points) => pointsToPath(points),
): Shape[] {
  const seenFrom = (sight: Sight) => draw(places.map((place) => seePlace(place, sight)))
  return [{ kind: 'stroke', path: draw(places), ...(places.some(({ z }) => z !== 0) && { seenFrom }) }]
}

export const inPlane = (shapes: readonly Shape[], normal: SpacePoint, elevation: number): Shape[] => {
  const plane = planeMatrix(normal, elevation)
  const isFlat = plane.every((value, index) => value === IDENTITY_MATRIX[index])
  return shapes.map((shape) => {
    if ((isFlat && elevation === 0) || !('path' in shape)) return shape
    const placed = isFlat ? shape : { ...shape, path: transformPathRaw(shape.path, plane) }
    const seenFrom = (sight: Sight) => transformPathRaw(shape.path, planeMatrix(normal, elevation, sight))
    return placed.kind === 'stroke' ? { ...placed, seenFrom } : placed
  })
}

export const readCircle = (
  { center, radius, normal }: Pick<acad.Circle, 'center' | 'radius' | 'normal'>,
  from?: number,
  to?: number,
) => inPlane([{ kind: 'stroke', path: circleArc(center, radius, from, to) }], normal, center.z)

export function readEllipse(entity: acad.Ellipse): Shape[] {
  const { center, majorAxisEndPoint: u, normal, radiusRatio, startParameter: from, endParameter: to } = entity
  // The shorter axis lies across the longer one, in the ellipse's own plane.
  const v = acad.XYZ.cross(normal, u)
  const beside = ({ x, y, z }: SpacePoint, share = 1) => {
    return { x: center.x + x * share, y: center.y + y * share, z: center.z + z * share }
  }
  return strokes([center, beside(u), beside(v, radiusRatio)], ([middle = center, long = center, short = center]) =>
    arcPath(middle, subtractPoints(long, middle), subtractPoints(short, middle), from, endAfter(from, to)),
  )
}

export function readSpline({ degree, knots, weights, controlPoints, fitPoints }: acad.Spline): Shape[] {
  const count = controlPoints.length
  return strokes([...controlPoints, ...fitPoints], (points) =>
    splinePath({ degree, knots, weights, controlPoints: points.slice(0, count), fitPoints: points.slice(count) }),
  )
}

export const cornersOf = ({ vertices }: acad.Polyline) =>
  [...vertices].filter((vertex) => vertex instanceof acad.Vertex)

/** Part of the frame around a curve, not of the curve */
const FRAME = 16

export function readPolyline(entity: acad.Polyline2D | acad.Polyline3D): Shape[] {
  const corners = cornersOf(entity).filter(({ flags }) => !(flags & FRAME))
  if (entity instanceof acad.Polyline3D)
    return strokes(
      corners.map(({ location }) => location),
      (points) => pointsToPath(points, entity.isClosed),
    )
  const vertices = corners.map(
    ({ location: { x, y }, bulge, startWidth, endWidth }): BroadVertex => ({
      ...{ x, y, bulge },
      startWidth: startWidth || entity.startWidth,
      endWidth: endWidth || entity.endWidth,
    }),
  )
  return inPlane(polylineShapes(vertices, entity.isClosed), entity.normal, entity.elevation)
}

export function readLwPolyline({ vertices, constantWidth, isClosed, normal, elevation }: acad.LwPolyline): Shape[] {
  const corners = vertices.map(
    ({ location: { x, y }, bulge, startWidth, endWidth }): BroadVertex => ({
      ...{ x, y, bulge },
      startWidth: constantWidth || startWidth,
      endWidth: constantWidth || endWidth,
    }),
  )
  return inPlane(polylineShapes(corners, isClosed), normal, elevation)
}

/** Walls and roads: several lines at fixed distances from one */
export function readMultiLine({ vertices, flags, style }: acad.MLine): Shape[] {
  const count = style?.elements.length || (vertices[0]?.segments.length ?? 0)
  return Array.from({ length: count }, (_, index): Shape => {
    const points = vertices.map(({ position, miter, segments }) =>
      addPoints(position, scalePoint(miter, segments[index]?.parameters[0] ?? 0)),
    )
    return { kind: 'stroke', path: pointsToPath(points, (flags & 2) !== 0) }
  })
}

const LINEAR = [acad.DimensionAligned, acad.DimensionRadius, acad.DimensionDiameter]

/** What is written beside the lines of a dimension */
export const readWritten = (dimension: acad.Dimension): WrittenLength[] =>
  [...(dimension.block?.entities ?? [])].flatMap((text) => {
    const isText = text instanceof acad.MText || text instanceof acad.TextEntity
    const isLinear = LINEAR.some((kind) => dimension instanceof kind)
    return isText && isLinear ? { text: text.value, length: dimension.measurement, height: text.height } : []
  })

export function readEndless(entity: acad.XLine | acad.Ray): Shape {
  const isHalf = entity instanceof acad.Ray
  return { kind: 'endless', from: isHalf ? entity.startPoint : entity.firstPoint, direction: entity.direction, isHalf }
}
