// Filled areas: their borders and patterns

import * as acad from '@node-projects/acad-ts'
import { type PathCommand, pathCommands, pointsToPath } from '@/core/geometry/path-commands'
import { colorOf } from '../colours'
import { arcPath, endAfter, planeMatrix, splinePath, vertexPath } from '../curves'
import type { Color, Hatching } from '../records'
import { toColor } from './looks'

function readEdge(edge: acad.HatchBoundaryPathEdge): PathCommand[] {
  if (edge instanceof acad.HatchBoundaryPathLine) return pointsToPath([edge.start, edge.end])
  if (edge instanceof acad.HatchBoundaryPathPolyline) {
    // Their height is the bulge. Two half circles are a whole one, so the way back to the first counts, too.
    const corners = edge.vertices.map(({ x, y, z: bulge }) => ({ x, y, bulge }))
    return vertexPath([...corners, ...corners.slice(0, 1)])
  }
  if (edge instanceof acad.HatchBoundaryPathArc || edge instanceof acad.HatchBoundaryPathEllipse) {
    const { center, startAngle, endAngle, counterClockWise } = edge
    const side = counterClockWise ? 1 : -1
    const isCircle = edge instanceof acad.HatchBoundaryPathArc
    const u = isCircle ? { x: edge.radius, y: 0 } : edge.majorAxisEndPoint
    const ratio = (isCircle ? 1 : edge.minorToMajorRatio) * side
    return arcPath(center, u, { x: -u.y * ratio, y: u.x * ratio }, startAngle, endAfter(startAngle, endAngle))
  }
  if (edge instanceof acad.HatchBoundaryPathSpline) {
    const weights = edge.isRational ? edge.controlPoints.map(({ z }) => z) : []
    return splinePath({ ...edge, controlPoints: edge.controlPoints, weights })
  }
  return []
}

/** One ring of all edges, which follow one another */
function readRing({ edges }: acad.HatchBoundaryPath): PathCommand[] {
  const ring = edges.flatMap((edge, index) => {
    const [start, ...rest] = readEdge(edge)
    if (start?.type !== 'M') return []
    return [index === 0 ? start : pathCommands.LVec2(start), ...rest]
  })
  return ring.length > 0 ? [...ring, pathCommands.Z()] : ring
}

enum Boundary {
  Outer = 1,
  Text = 8,
  Next = 16,
  Open = 32,
}

/** Which borders count by the style of a hatch: all, the outer ones with their holes, or the outer ones alone */
const COUNTED = [undefined, Boundary.Outer | Boundary.Next | Boundary.Text, Boundary.Outer]

function readHatch({ paths, normal, elevation, style, isSolid, pattern, gradientColor }: acad.Hatch): Hatching {
  // Programs show nothing of those that aren't closed.
  const closed = paths.filter(({ flags }) => !(flags & Boundary.Open))
  const kinds = COUNTED[style]
  const named = closed.filter(({ flags }) => !kinds || flags & kinds)
  // Some programs don't tell them apart.
  const counted = named.length > 0 ? named : closed
  const isHole = ({ flags }: acad.HatchBoundaryPath) => (flags & Boundary.Text) !== 0
  const colors = gradientColor?.enabled ? gradientColor.colors.map(({ color }) => toColor(color)) : []
  return {
    kind: 'hatching',
    place: planeMatrix(normal, elevation),
    placeFrom: (sight) => planeMatrix(normal, elevation, sight),
    rings: counted.filter((path) => !isHole(path)).map(readRing),
    holes: counted.filter(isHole).map(readRing),
    lines:
      isSolid || colors.length > 0
        ? []
        : pattern.lines.map(({ angle, basePoint, offset, dashLengths }) => ({
            ...{ angle, offset },
            base: basePoint,
            dashes: dashLengths,
          })),
    isFilled: isSolid || colors.length > 0,
    colors,
  }
}

/** Behind the lines of its pattern, where its program has noted a colour: its first byte tells of what kind */
function readGround({ extendedData }: acad.Hatch): Color | undefined {
  const [note] = extendedData.tryGetByName('HATCHBACKGROUNDCOLOR').value?.records ?? []
  const value = note instanceof acad.ExtendedDataInteger32 ? note.value : 0
  const [kind = 0, red = 0, green = 0, blue = 0] = [24, 16, 8, 0].map((shift) => (value >>> shift) & 255)
  return kind === 0xc2 ? colorOf(red, green, blue) : kind === 0xc3 ? blue : undefined
}

export function readHatches(hatch: acad.Hatch): Hatching[] {
  const own = readHatch(hatch)
  const ground = own.isFilled ? undefined : readGround(hatch)
  return ground === undefined ? [own] : [{ ...own, lines: [], isFilled: true, colors: [ground] }, own]
}
