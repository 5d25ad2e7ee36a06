// Surfaces: filled ones, and those of which the edges are drawn

import type * as acad from '@node-projects/acad-ts'
import { pointsToPath } from '@/core/geometry/path-commands'
import type { Shape } from '../records'
import { cornersOf, inPlane, strokes } from './lines'

/** Its corners don't stand in the order of its outline. */
export const readSolid = ({
  firstCorner: a,
  secondCorner: b,
  thirdCorner: c,
  fourthCorner: d,
  normal,
}: acad.Solid): Shape[] => inPlane([{ kind: 'area', path: pointsToPath([a, b, d, c], true) }], normal, a.z)

export function readFace({ firstCorner, secondCorner, thirdCorner, fourthCorner, flags }: acad.Face3D): Shape[] {
  const corners = [firstCorner, secondCorner, thirdCorner, fourthCorner]
  return corners.flatMap((corner, index) =>
    flags & (2 ** index) ? [] : strokes([corner, corners[(index + 1) % 4] ?? corner]),
  )
}

/** Corners count from 1; below 0, the edge behind them isn't seen. */
export function readFaces(entity: acad.PolyfaceMesh): Shape[] {
  const { faces } = entity
  const corners = cornersOf(entity).map(({ location }) => location)
  return faces.flatMap(({ index1, index2, index3, index4 }) => {
    const ring = [index1, index2, index3, index4].filter((index) => index !== 0)
    return ring.flatMap((from, at) => {
      const [start, end] = [from, ring[(at + 1) % ring.length] ?? 0].map((index) => corners[Math.abs(index) - 1])
      return from > 0 && start && end ? strokes([start, end]) : []
    })
  })
}

export function readNet(entity: acad.PolygonMesh): Shape[] {
  const { mVertexCount: rows, nVertexCount: columns, flags } = entity
  const points = cornersOf(entity).map(({ location }) => location)
  const at = (row: number, column: number) => points.slice(row * columns + column, row * columns + column + 1)
  const along = Array.from({ length: rows }, (_, row) => points.slice(row * columns, (row + 1) * columns))
  const across = Array.from({ length: columns }, (_, column) => along.flatMap((_line, row) => at(row, column)))
  return [
    ...along.flatMap((line) => strokes(line, (points) => pointsToPath(points, (flags & 32) !== 0))),
    ...across.flatMap((line) => strokes(line, (points) => pointsToPath(points, (flags & 1) !== 0))),
  ]
}

export const readMesh = ({ vertices, faces }: acad.Mesh): Shape[] =>
  faces.flatMap((face) =>
    strokes(
      face.flatMap((index) => vertices[index] ?? []),
      (points) => pointsToPath(points, true),
    ),
  )
