// The parts of a drawing by which its sheets are told apart. Large blocks are taken apart: some hold a whole drawing, and
// others a text far beside it.

import type { Matrix2D } from '@/core/geometry/matrices'
import { composeMatrices, IDENTITY_MATRIX } from '@/core/geometry/matrices'
import { pointDistance } from '@/core/geometry/points'
import { pathToPoints } from '@/core/geometry/polygons'
import { boundsOfPoints, rectCorners, transformRect, unionRectList } from '@/core/geometry/rectangles'
import { isShown, isSomething, LAYER_OF_INSERT, type Reaches } from '../reach'
import type { Block, Layer, Thing } from '../records'
import { type Part, spread } from './groups'

export interface DrawnPart extends Part {
  readonly layer: Layer
  /** Something of it: much of a block is hidden with its insert. */
  readonly isSeen: boolean
}

/** Smaller blocks count as one part: so many times smaller than all of the drawing, and among so many others */
const SMALL = 12
const MANY = 40
const MOST_PARTS = 200_000

const counts = new WeakMap<Block, number>()

/** How much there is to see */
function weigh(thing: Thing): number {
  if (thing.kind !== 'insert') return 1
  const { block } = thing
  let count = counts.get(block)
  if (count === undefined) {
    // A block that holds itself is damage.
    counts.set(block, 0)
    count = block.things.reduce((sum, one) => sum + weigh(one), 0)
    counts.set(block, count)
  }
  return count * thing.places.length + thing.texts.length
}

/** Those of a rectangle, also where its line runs back over itself */
const MOST_CORNERS = 8

/** A polyline around a rectangle, with or without its last side */
function isRectangle(thing: Thing): boolean {
  if (thing.kind !== 'stroke' || thing.path.length > MOST_CORNERS || thing.path.some(({ type }) => type === 'C'))
    return false
  const points = pathToPoints(thing.path)
  const box = boundsOfPoints(points)
  const corners = rectCorners(box)
  const places = points.map((point) => corners.findIndex((corner) => pointDistance(corner, point) < spread(box) * 1e-3))
  const isAcross = places.some((place, index) => Math.abs(place - (places[index + 1] ?? place)) === 2)
  return new Set(places).size === 4 && !places.includes(-1) && !isAcross
}

const isPlain = ({ kind }: Thing) => kind === 'stroke' || kind === 'point'

/** Blocks in blocks: farther in, they count as seen. */
const DEEPEST = 4

const isHidden = ({ layer }: Thing, isInsertHidden: boolean) =>
  (isInsertHidden && layer.name === LAYER_OF_INSERT) || !isShown(layer)

function isSeen(thing: Thing, isInsertHidden: boolean, depth = 0): boolean {
  const isOut = isHidden(thing, isInsertHidden)
  if (thing.kind !== 'insert') return !isOut
  const isInside = (one: Thing) => isSeen(one, isOut, depth + 1)
  return depth > DEEPEST || thing.texts.some(isInside) || thing.block.things.some(isInside)
}

export function findParts(things: readonly Thing[], reaches: Reaches): DrawnPart[] {
  const whole = unionRectList(things.map((thing) => reaches.of(thing)).filter(isSomething))
  const parts: DrawnPart[] = []
  const add = (list: readonly Thing[], matrix: Matrix2D, isInsertHidden = false) => {
    for (const thing of list) {
      const reach = reaches.of(thing)
      if (!isSomething(reach) || parts.length > MOST_PARTS) continue
      const box = transformRect(reach, matrix)
      const isWhole =
        thing.kind !== 'insert' ||
        thing.outline ||
        thing.written ||
        (list.length > MANY && spread(box) < spread(whole) / SMALL)
      if (isWhole)
        parts.push({
          ...{ box, layer: thing.layer, weight: weigh(thing) },
          ...{ isFrame: isRectangle(thing), isPlain: isPlain(thing), isSeen: isSeen(thing, isInsertHidden) },
        })
      else {
        const isOut = isHidden(thing, isInsertHidden)
        for (const place of thing.places) add(thing.block.things, composeMatrices(place, matrix), isOut)
        add(thing.texts, matrix, isOut)
      }
    }
  }
  add(things, IDENTITY_MATRIX)
  return parts
}
