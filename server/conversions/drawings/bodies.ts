// Solid bodies and flat regions. Of these, plots show the edges. A modelling kernel of its own writes them: record by record,
// which name one another by their numbers.

import { IDENTITY_MATRIX, type Matrix2D } from '@/core/geometry/matrices'
import { type PathCommand, pathCommands } from '@/core/geometry/path-commands'
import type { Point } from '@/core/geometry/points'
import { arcPath, endAfter, splinePath } from './curves'

interface SpacePoint extends Point {
  readonly z: number
}

class Pointer {
  constructor(readonly to: number) {}
}

/** Places and directions are three numbers in a row. */
type Field = number | boolean | string | Pointer

interface BodyRecord {
  /** "edge", or "ellipse-curve" */
  readonly name: string
  readonly fields: readonly Field[]
}

/** What the next value is */
enum Tag {
  Char = 2,
  Short = 3,
  Long = 4,
  Float = 5,
  Double = 6,
  Text = 7,
  LongerText = 8,
  LongText = 9,
  True = 10,
  False = 11,
  Pointer = 12,
  Name = 13,
  PartOfName = 14,
  Begin = 15,
  End = 16,
  EndOfRecord = 17,
  Literal = 18,
  Place = 19,
  Direction = 20,
  Choice = 21,
  Pair = 22,
  LongLong = 23,
}

/** "ASM BinaryFile4", then its version and how many records it has */
const HEADER = /^A(SM|CIS) BinaryFile/
const HEADER_LENGTH = 31

function toField(word: string): Field {
  if (word.startsWith('$')) return new Pointer(Number(word.slice(1)))
  const value = Number(word)
  return Number.isNaN(value) ? word === 'reversed' || word : value
}

/** Older files have words: "edge $-1 $3 $4 $7 $9 forward #" */
const readWords = (text: string): BodyRecord[] =>
  text.split('#').flatMap((record) => {
    const words = record.trim().split(/\s+/)
    // Before the first one stands what the whole is about.
    const start = words.findIndex((word, index) => /^[a-z]/i.test(word) && words[index + 1]?.startsWith('$'))
    return start < 0 ? [] : { name: words[start] ?? '', fields: words.slice(start + 1).map(toField) }
  })

function readRecords(bytes: Uint8Array): BodyRecord[] {
  if (!HEADER.test(new TextDecoder('latin1').decode(bytes.subarray(0, 15))))
    return readWords(new TextDecoder('latin1').decode(bytes))
  const view = new DataView(bytes.buffer, bytes.byteOffset, bytes.length)
  const records: BodyRecord[] = []
  let fields: Field[] = []
  let names: string[] = []
  let at = HEADER_LENGTH
  const skip = (length: number) => {
    at += length
    return at - length
  }
  const text = (length: number) => new TextDecoder('latin1').decode(bytes.subarray(skip(length), at))
  const numbers = (count: number) => {
    for (let index = 0; index < count; index++) fields.push(view.getFloat64(skip(8), true))
  }
  while (at < bytes.length) {
    const tag: Tag = view.getUint8(skip(1))
    if (tag === Tag.EndOfRecord) {
      records.push({ name: names.join('-'), fields })
      fields = []
      names = []
    } else if (tag === Tag.PartOfName || tag === Tag.Name) {
      const name = text(view.getUint8(skip(1)))
      // Later ones tell what kind of curve follows.
      const isOfRecord = fields.every((field) => typeof field === 'string' || typeof field === 'number')
      if (isOfRecord) names.push(name)
      else fields.push(name)
    } else if (tag === Tag.Char) skip(1)
    else if (tag === Tag.Short) fields.push(view.getInt16(skip(2), true))
    else if (tag === Tag.Long || tag === Tag.Choice) fields.push(view.getInt32(skip(4), true))
    else if (tag === Tag.Pointer) fields.push(new Pointer(view.getInt32(skip(4), true)))
    else if (tag === Tag.Float) fields.push(view.getFloat32(skip(4), true))
    else if (tag === Tag.Double) numbers(1)
    else if (tag === Tag.Place || tag === Tag.Direction) numbers(3)
    else if (tag === Tag.Pair) numbers(2)
    else if (tag === Tag.LongLong) skip(8)
    else if (tag === Tag.Text) fields.push(text(view.getUint8(skip(1))))
    else if (tag === Tag.LongerText) fields.push(text(view.getUint16(skip(2), true)))
    else if (tag === Tag.LongText || tag === Tag.Literal) fields.push(text(view.getUint32(skip(4), true)))
    else if (tag === Tag.True || tag === Tag.False) fields.push(tag === Tag.True)
    else if (tag !== Tag.Begin && tag !== Tag.End) break
  }
  return records
}

const pointersOf = ({ fields }: BodyRecord) => fields.filter((field) => field instanceof Pointer)

/** What follows the last pointer: the record's own values */
function valuesOf({ fields }: BodyRecord): number[] {
  const last = fields.findLastIndex((field) => field instanceof Pointer)
  return fields.slice(last + 1).filter((field) => typeof field === 'number')
}

const toPoint = ([x = 0, y = 0, z = 0]: readonly number[]): SpacePoint => ({ x, y, z })
const dot = (a: SpacePoint, b: SpacePoint) => a.x * b.x + a.y * b.y + a.z * b.z
const minus = (a: SpacePoint, b: SpacePoint) => ({ x: a.x - b.x, y: a.y - b.y, z: a.z - b.z })
const cross = (a: SpacePoint, b: SpacePoint) => ({
  x: a.y * b.z - a.z * b.y,
  y: a.z * b.x - a.x * b.z,
  z: a.x * b.y - a.y * b.x,
})

/** Where the drawing lies on a page, and where a unit of height leads to there: nowhere, seen from above */
export interface Sight {
  readonly matrix: Matrix2D
  readonly lift: Point
}

export const FROM_ABOVE: Sight = { matrix: IDENTITY_MATRIX, lift: { x: 0, y: 0 } }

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

/** All edges, as they are seen */
export function readEdges(bytes: Uint8Array, sight: Sight): PathCommand[] {
  const records = readRecords(bytes)
  const { turn, place } = findPlace(records, sight)
  const follow = (pointer: Pointer | undefined) => records[pointer?.to ?? -1]
  const endOf = (vertex: Pointer | undefined) => {
    const record = follow(vertex)
    const point = record && follow(pointersOf(record).at(-1))
    return point && toPoint(valuesOf(point))
  }
  const seen = new Set<string>()
  return records.flatMap((edge) => {
    if (edge.name !== 'edge') return []
    const [first, last, , pointer] = pointersOf(edge).slice(-4)
    const [start, end, curve] = [endOf(first), endOf(last), follow(pointer)]
    if (!start || !end || !curve) return []
    const path = drawEdge(start, end, curve, edge.fields.includes(true))
    // What leads away from the eye is a point, and the edges behind others look the same.
    const key = path.map((command) => (command.type === 'Z' ? '' : `${command.x.toFixed(3)} ${command.y.toFixed(3)}`))
    const names = [key.join(), key.toReversed().join()]
    if (new Set(key).size < 2 || names.some((name) => seen.has(name))) return []
    seen.add(key.join())
    return path
  })

  function drawEdge(start: SpacePoint, end: SpacePoint, curve: BodyRecord, isReversed: boolean): PathCommand[] {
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
      const [from, to] = isReversed ? [angleOf(end), angleOf(start)] : [angleOf(start), angleOf(end)]
      return arcPath(place(centre), turn(long), turn(short), from, endAfter(from, to))
    }
    const spline = curve.name === 'intcurve-curve' ? readSpline(curve) : undefined
    if (spline) {
      const { points, ...rest } = spline
      return splinePath({ ...rest, controlPoints: points.map((point) => place(toPoint(point))), fitPoints: [] })
    }
    return [pathCommands.MVec2(place(start)), pathCommands.LVec2(place(end))]
  }
}
