// How far things reach: what lies beside a page isn't written there, and sheets side by side are told apart by it.

import type { Matrix2D } from '@/core/geometry/matrices'
import type { Path } from '@/core/geometry/path-commands'
import {
  boundsOfPoints,
  type EdgeRect,
  extendRectToPointsMut,
  inflateRect,
  intersectRects,
  type MutableRect,
  makeRect,
  rectCorners,
  transformRect,
} from '@/core/geometry/rectangles'
import type { Letters } from './lettering/letters'
import { type LaidText, layOutLine, layOutParagraphs } from './lettering/texts'
import type { Block, Layer, Thing } from './records'

const nothing = (): MutableRect => boundsOfPoints([]) as MutableRect

export const isSomething = ({ left, right, top, bottom }: EdgeRect): boolean =>
  right >= left && bottom >= top && Number.isFinite(right - left + bottom - top)

/** With the points that steer curves, which lie a little outside of them */
export function reachOfPath(path: Path): EdgeRect {
  const rect = nothing()
  for (const command of path) {
    if (command.type === 'Z') continue
    extendRectToPointsMut(rect, [command])
    if (command.type === 'C') {
      const { x1, y1, x2, y2 } = command
      extendRectToPointsMut(rect, [
        { x: x1, y: y1 },
        { x: x2, y: y2 },
      ])
    }
  }
  return rect
}

export const isShown = ({ isFrozen, isPlotted }: Layer): boolean => isPlotted && !isFrozen

/** What lies on it belongs to the layer of the insert through which it is seen. */
export const LAYER_OF_INSERT = '0'

const UNIT_SQUARE = makeRect(0, 0, 1, 1)

/** Of letters such as "g", in parts of the height of capital ones */
const DESCENT = 0.3

const isUpright = ([a, b, c, d]: Matrix2D) => (b === 0 && c === 0) || (a === 0 && d === 0)

export class Reaches {
  private readonly things = new WeakMap<Thing, EdgeRect>()
  private readonly blocks = new WeakMap<Block, EdgeRect>()
  private readonly texts = new WeakMap<Thing, LaidText>()

  constructor(private readonly letters: Letters) {}

  layOut(thing: Extract<Thing, { kind: 'line' | 'paragraphs' }>): LaidText {
    const known =
      this.texts.get(thing) ??
      (thing.kind === 'line' ? layOutLine(thing, this.letters) : layOutParagraphs(thing, this.letters))
    this.texts.set(thing, known)
    return known
  }

  /** In the place where the thing stands. What isn't seen has none. */
  of(thing: Thing): EdgeRect {
    const known = this.things.get(thing)
    if (known) return known
    // A block that holds itself is damage, and ends here.
    this.things.set(thing, nothing())
    const found = thing.kind === 'insert' || isShown(thing.layer) ? this.find(thing) : nothing()
    const reach = isSomething(found) ? found : nothing()
    this.things.set(thing, reach)
    return reach
  }

  ofBlock(block: Block): EdgeRect {
    const known = this.blocks.get(block)
    if (known) return known
    this.blocks.set(block, nothing())
    const rect = nothing()
    for (const thing of block.things) this.extend(rect, this.of(thing))
    this.blocks.set(block, rect)
    return rect
  }

  private extend(rect: MutableRect, other: EdgeRect): void {
    if (isSomething(other)) extendRectToPointsMut(rect, rectCorners(other))
  }

  private find(thing: Thing): EdgeRect {
    switch (thing.kind) {
      case 'stroke':
        return inflateRect(reachOfPath(thing.path), (thing.breadth ?? 0) / 2)
      case 'area':
      case 'body':
      case 'cover':
      case 'missing':
        return reachOfPath(thing.path)
      case 'picture':
        return transformRect(UNIT_SQUARE, thing.place)
      case 'point':
        return boundsOfPoints([thing.at])
      case 'endless':
        return nothing()
      case 'line':
      case 'paragraphs': {
        // Add-ons hide notes of theirs so.
        if (!(thing.height > 0)) return nothing()
        const { left, bottom, right, top, letters } = this.layOut(thing)
        // People empty texts, and programs keep them.
        if (!letters.some(({ run }) => run.text.trim())) return nothing()
        return transformRect(makeRect(left, bottom - DESCENT * thing.height, right, top), thing.place)
      }
      case 'hatching':
        return transformRect(boundsOfPoints(thing.rings.flatMap((ring) => rectCorners(reachOfPath(ring)))), thing.place)
      case 'insert':
        return this.findInsert(thing)
    }
  }

  private findInsert({ block, places, outline, texts, layer }: Extract<Thing, { kind: 'insert' }>): EdgeRect {
    const rect = nothing()
    if (layer.isFrozen) return rect
    const whole = this.ofBlock(block)
    if (isSomething(whole)) {
      const seen = outline ? intersectRects(whole, reachOfPath(outline)) : whole
      for (const place of seen ? places : []) {
        // A turned box is larger than what it holds: its parts are turned one by one.
        const parts = outline || isUpright(place) ? [seen] : block.things.map((thing) => this.of(thing))
        for (const part of parts) if (part && isSomething(part)) this.extend(rect, transformRect(part, place))
      }
    }
    for (const text of texts) this.extend(rect, this.of(text))
    return rect
  }
}
