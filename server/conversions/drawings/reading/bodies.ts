// Solid bodies and flat regions: of these, plots show the edges.

import { type PathCommand, pathCommands } from '@/core/geometry/path-commands'
import type { Point } from '@/core/geometry/points'
import { arcPath, endAfter, type Sight, type SpacePoint, type SplineCurve, splinePath } from '../curves'
import { type BodyRecord, type Pointer, pointersOf, readRecords, valuesOf } from './body-records'

const toPoint = ([x = 0, y = 0, z = 0]: readonly number[]): SpacePoint => ({ x, y, z })
const dot = (a: SpacePoint, b: SpacePoint) => a.x * b.x + a.y * b.y + a.z * b.z
const minus = (a: SpacePoint, b: SpacePoint) => ({ x: a.x - b.x, y: a.y - b.y, z: a.z - b.z })
const cross = (a: SpacePoint, b: SpacePoint) => ({
  x: a.y * b.z - a.z * b.y,
  y: a.z * b.x - a.x * b.z,
  z: a.x * b.y - a.y * b.x,
})

/** From the body's own place to where it is seen: by its own turn, place and size */
function findPlace(records: readonly BodyRecord[], { matrix: [a, b, c, d, e, f], lift }: Sight) {
  const transform = records.find(({ name }) => name === 'transform')
  const [xx = 1, xy = 0, xz = 0, yx = 0, yy = 1, yz = 0, zx = 0, zy = 0, zz = 1, x = 0, y = 0, z = 0, size = 1] =
    transform ? valuesOf(transform).slice(-13) : []
  const see = (place: SpacePoint): Point => ({
    x: a * place.x + c * place.y + lift.x * place.z,
    y: b * place.x + d * place.y + lift.y * place.z,
  })
  /** Of a direction */
  const turn = (point: SpacePoint): Point =>
    see({
      x: (point.x * xx + point.y * yx + point.z * zx) * size,
      y: (point.x * xy + point.y * yy + point.z * zy) * size,
      z: (point.x * xz + point.y * yz + point.z * zz) * size,
    })
  const origin = see({ x, y, z })
  const place = (point: SpacePoint): Point => {
    const turned = turn(point)
    return { x: turned.x + origin.x + e, y: turned.y + origin.y + f }
  }
  return { turn, place }
}

/** As the kernel writes splines: how often each knot counts, then the points, with weights where it is a "nurbs" */
function readSpline({ fields }: BodyRecord) {
  const start = fields.findIndex((field) => field === 'nubs' || field === 'nurbs')
  if (start < 0) return undefined
  const values = fields.slice(start + 1).filter((field) => typeof field === 'number')
  const [degree = 0, , said = 0] = values
  const count = Math.min(said, values.length / 2)
  const knots: number[] = []
  for (let index = 0; index < count; index++) {
    const [knot = 0, times = 0] = values.slice(3 + index * 2, 5 + index * 2)
    // The first and last one count once more than it says.
    const isEnd = index === 0 || index === count - 1
    for (let time = 0; time < Math.min(times, degree) + (isEnd ? 1 : 0); time++) knots.push(knot)
  }
  const size = fields[start] === 'nurbs' ? 4 : 3
  const first = 3 + count * 2
  const points = Array.from({ length: Math.max(0, knots.length - degree - 1) }, (_, index) =>
    values.slice(first + index * size, first + (index + 1) * size),
  )
  return { degree, knots, points, weights: size === 4 ? points.map(([, , , weight]) => weight ?? 1) : [] }
}

/** Edges may run against their curve, and curves against their own points. */
const runsBack = ({ fields }: BodyRecord): boolean =>
  fields.find((field) => typeof field === 'boolean' || typeof field === 'string') === true

/** Which parts of its curve an edge is: all of it, where nothing else is said. It may run on where a closed one begins. */
function findRanges(edge: BodyRecord, curve: BodyRecord, knots: readonly number[]): SplineCurve['range'][] {
  const { fields } = edge
  const [from, to] = pointersOf(edge)
    .slice(-4, -2)
    .map((vertex) => fields[fields.indexOf(vertex) + 1])
  if (typeof from !== 'number' || typeof to !== 'number') return [undefined]
  const [start, end] = runsBack(edge) === runsBack(curve) ? [from, to] : [-to, -from]
  const [first = 0, last = 0] = [knots[0], knots.at(-1)]
  const turn = last - first
  const near = turn * 1e-6
  return [turn, 0, -turn].flatMap((by): SplineCurve['range'][] =>
    end + by > first + near && start + by < last - near ? [[start + by, end + by]] : [],
  )
}

/** Each record that follows the first one, until there is none or it begins again */
function chain(first: BodyRecord | undefined, next: (record: BodyRecord) => BodyRecord | undefined): BodyRecord[] {
  const found = new Set<BodyRecord>()
  for (let record = first; record && !found.has(record); record = next(record)) found.add(record)
  return [...found]
}

interface Circle {
  readonly centre: SpacePoint
  readonly radius: number
}

/** Lines along a tube: it has no edges there. */
function alongTube([from, to]: readonly [Circle, Circle], values: readonly number[]): [SpacePoint, SpacePoint][] {
  const [axis, long] = [toPoint(values.slice(3, 6)), toPoint(values.slice(6, 9))]
  const length = Math.hypot(long.x, long.y, long.z)
  const across = cross(axis, long)
  const pointOf = ({ centre, radius }: Circle, cos: number, sin: number): SpacePoint => ({
    x: centre.x + ((long.x * cos + across.x * sin) * radius) / length,
    y: centre.y + ((long.y * cos + across.y * sin) * radius) / length,
    z: centre.z + ((long.z * cos + across.z * sin) * radius) / length,
  })
  return QUARTERS.map(([cos, sin]) => [pointOf(from, cos, sin), pointOf(to, cos, sin)])
}

const QUARTERS = [
  [1, 0],
  [0, 1],
  [-1, 0],
  [0, -1],
] as const

/** All edges, as they are seen, and lines along round surfaces */
export function readEdges(bytes: Uint8Array, sight: Sight): PathCommand[] {
  const records = readRecords(bytes)
  const { turn, place } = findPlace(records, sight)
  const follow = (pointer: Pointer | undefined) => records[pointer?.to ?? -1]
  const endOf = (vertex: Pointer | undefined) => {
    const record = follow(vertex)
    const point = record && follow(pointersOf(record).at(-1))
    return point && toPoint(valuesOf(point))
  }
  const at = (record: BodyRecord, fromEnd: number) => follow(pointersOf(record).at(fromEnd))
  const seen = new Set<string>()
  const takeNew = (path: PathCommand[]): PathCommand[] => {
    // What leads away from the eye is a point, and the edges behind others look the same.
    const key = path.map((command) => (command.type === 'Z' ? '' : `${command.x.toFixed(6)} ${command.y.toFixed(6)}`))
    const names = [key.join(), key.toReversed().join()]
    if (new Set(key).size < 2 || names.some((name) => seen.has(name))) return []
    seen.add(key.join())
    return path
  }
  return records.flatMap((record) => {
    if (record.name === 'face') return findTube(record).flatMap(([start, end]) => takeNew(drawLine(start, end)))
    if (record.name !== 'edge') return []
    const [first, last, , pointer] = pointersOf(record).slice(-4)
    const [start, end, curve] = [endOf(first), endOf(last), follow(pointer)]
    return start && end && curve ? takeNew(drawEdge(start, end, curve, record)) : []
  })

  function findTube(face: BodyRecord): [SpacePoint, SpacePoint][] {
    const surface = at(face, -1)
    if (surface?.name !== 'cone-surface') return []
    const circles = chain(at(face, -4), (loop) => at(loop, -3)).map((loop): Circle | undefined => {
      const [edge, ...more] = chain(at(loop, -2), (side) => at(side, -6)).map((side) => at(side, -3))
      const curve = edge && more.length === 0 ? at(edge, -1) : undefined
      if (curve?.name !== 'ellipse-curve') return undefined
      const values = valuesOf(curve)
      return { centre: toPoint(values), radius: Math.hypot(...values.slice(6, 9)) }
    })
    const [from, to] = circles
    return from && to && circles.length === 2 ? alongTube([from, to], valuesOf(surface)) : []
  }

  function drawLine(start: SpacePoint, end: SpacePoint): PathCommand[] {
    return [pathCommands.MVec2(place(start)), pathCommands.LVec2(place(end))]
  }

  function drawEdge(start: SpacePoint, end: SpacePoint, curve: BodyRecord, edge: BodyRecord): PathCommand[] {
    if (curve.name === 'ellipse-curve') {
      const values = valuesOf(curve)
      const [centre, normal, long] = [0, 3, 6].map((index) => toPoint(values.slice(index, index + 3))) as [
        SpacePoint,
        SpacePoint,
        SpacePoint,
      ]
      const ratio = values[9] ?? 1
      const across = cross(normal, long)
      const short = { x: across.x * ratio, y: across.y * ratio, z: across.z * ratio }
      const angleOf = (point: SpacePoint) => {
        const spoke = minus(point, centre)
        return Math.atan2(dot(spoke, short) / dot(short, short), dot(spoke, long) / dot(long, long))
      }
      const [from, to] = runsBack(edge) ? [angleOf(end), angleOf(start)] : [angleOf(start), angleOf(end)]
      return arcPath(place(centre), turn(long), turn(short), from, endAfter(from, to))
    }
    const spline = curve.name === 'intcurve-curve' ? readSpline(curve) : undefined
    if (spline) {
      const { points, ...rest } = spline
      const controlPoints = points.map((point) => place(toPoint(point)))
      const ranges = findRanges(edge, curve, rest.knots)
      return ranges.flatMap((range) => splinePath({ ...rest, controlPoints, fitPoints: [], range }))
    }
    return drawLine(start, end)
  }
}
