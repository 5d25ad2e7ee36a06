// What belongs together on a drawing: many people lay out several sheets side by side, and plot them one by one.

import {
  type EdgeRect,
  inflateRect,
  rectCenter,
  rectContainsPoint,
  rectContainsRect,
  rectHeight,
  rectsOverlap,
  rectWidth,
  unionRectList,
  unionRects,
} from '@/core/geometry/rectangles'
import { groupedBy } from '@/core/values/lists'

/** A thing, or a part of a large one, as far as it reaches */
export interface Part {
  readonly box: EdgeRect
  /** A rectangle, as it is drawn around a sheet */
  readonly isFrame: boolean
  /** A mere line or dot */
  readonly isPlain: boolean
  /** How many things it stands for */
  readonly weight: number
}

export interface Group<P extends Part = Part> {
  readonly box: EdgeRect
  readonly parts: readonly P[]
}

export const spread = (rect: EdgeRect): number => rectWidth(rect) + rectHeight(rect)

/** Puts together boxes that are at most so far apart, until those of all groups lie farther from one another. */
function join<P extends Part>(pieces: readonly Group<P>[], gapOf: (box: EdgeRect) => number): Group<P>[] {
  const groups: { box: EdgeRect; parts: (readonly P[])[] }[] = []
  // The largest come first: nearly all others lie inside of one of them.
  for (const { box, parts } of pieces.toSorted((a, b) => spread(b.box) - spread(a.box))) {
    const around = groups.find((group) => rectContainsRect(group.box, box))
    if (around) {
      around.parts.push(parts)
      continue
    }
    const joined = { box, parts: [parts] }
    for (;;) {
      const at = groups.findIndex((group) =>
        rectsOverlap(inflateRect(group.box, Math.max(gapOf(group.box), gapOf(joined.box))), joined.box),
      )
      const [near] = at < 0 ? [] : groups.splice(at, 1)
      if (!near) break
      joined.box = unionRects(joined.box, near.box)
      joined.parts.push(...near.parts)
    }
    groups.push(joined)
  }
  return groups.map(({ box, parts }) => ({ box, parts: parts.flat() }))
}

/** So many parts are told apart one by one; more of them first by the squares of a grid. */
const FEW = 2000
const SQUARES = 100

function inSquares<P extends Part>(parts: readonly P[], whole: EdgeRect): Group<P>[] {
  const size = spread(whole) / SQUARES
  const squares = groupedBy(parts, ({ box }) => {
    const { x, y } = rectCenter(box)
    return spread(box) > size ? box : `${Math.floor((x - whole.left) / size)} ${Math.floor((y - whole.top) / size)}`
  })
  return [...squares.values()].map((own) => ({ box: unionRectList(own.map(({ box }) => box)), parts: own }))
}

/** What touches, or nearly does: the gap counts in parts of the size of what is beside it. */
export function gather<P extends Part>(parts: readonly P[], gap: number): Group<P>[] {
  const gapOf = (box: EdgeRect) => spread(box) * gap
  if (parts.length <= FEW)
    return join(
      parts.map((part) => ({ box: part.box, parts: [part] })),
      gapOf,
    )
  const groups = join(inSquares(parts, unionRectList(parts.map(({ box }) => box))), gapOf)
  // Of something small beside something far away, a square may have held all.
  return groups.length > 1 ? groups.flatMap((group) => gather(group.parts, gap)) : groups
}

export const weightOf = ({ parts }: Group): number => parts.reduce((sum, { weight }) => sum + weight, 0)

/** Fewer lines without a word are left-overs that nobody misses. */
const LEAST_LINES = 4

export const isOfUse = ({ parts }: Group): boolean =>
  parts.length >= LEAST_LINES || parts.some(({ isPlain }) => !isPlain)

/** Of its largest side: frames are larger. */
const LEAST_FRAME = 1 / 40
/** Lines of one length; more of them are a table. */
const MOST_LINES = 60

/** Rectangles of four lines, of which some people make their frames */
function findLineFrames({ box, parts }: Group): { readonly box: EdgeRect }[] {
  const size = spread(box)
  const near = size / 2000
  const place = (value: number) => Math.round(value / near)
  const lines = parts.filter((part) => part.isPlain && !part.isFrame && spread(part.box) > size * LEAST_FRAME)
  const upright = new Set(
    lines.flatMap(({ box: line }) =>
      rectWidth(line) < near ? [[line.left, line.top, line.bottom].map(place).join()] : [],
    ),
  )
  const level = groupedBy(
    lines.filter(({ box: line }) => rectHeight(line) < near),
    ({ box: line }) => [line.left, line.right].map(place).join(),
  )
  return [...level.values()].flatMap((alike) => {
    const rows = alike.toSorted((a, b) => a.box.top - b.box.top).slice(0, MOST_LINES)
    return rows.flatMap(({ box: first }, index) =>
      rows.slice(index + 1).flatMap(({ box: last }) => {
        const sides = [first.left, first.right].map((x) => [x, first.top, last.top].map(place).join())
        return sides.every((side) => upright.has(side)) ? [{ box: unionRects(first, last) }] : []
      }),
    )
  })
}

/** In parts of its size: so near the edge of a sheet runs its frame. */
const EDGE = 0.01
/** So many of the parts lie inside of the frames where these are sheets. */
const HELD = 0.93
/** Outside of each, a sheet may say its size and who has copied it. Walls have their dimensions around them. */
const OUTSIDE = 4

/** So many times longer than high are the floors of a riser diagram, or the rows of a table. */
const FLAT = 4.5

const isFlat = (box: EdgeRect): boolean =>
  Math.max(rectWidth(box), rectHeight(box)) > FLAT * Math.min(rectWidth(box), rectHeight(box))

/** Sheets that touch, each with a frame around it */
export function splitByFrames<P extends Part>(group: Group<P>): Group<P>[] {
  const frames = [
    ...group.parts.filter(({ isFrame, box }) => isFrame && spread(box) > spread(group.box) * LEAST_FRAME),
    ...findLineFrames(group),
  ]
  // Title blocks may stick out of their frame.
  const outer = frames
    .toSorted((a, b) => spread(b.box) - spread(a.box))
    .filter(
      ({ box }, at, sorted) => !sorted.slice(0, at).some((other) => rectContainsPoint(other.box, rectCenter(box))),
    )
  const [largest] = outer
  const sheets = outer.filter(({ box }) => largest && spread(box) > spread(largest.box) / 3 && !isFlat(box))
  if (sheets.length < 2) return [group]
  const held = groupedBy(group.parts, ({ box }) =>
    sheets.find((sheet) => rectContainsPoint(sheet.box, rectCenter(box))),
  )
  const free = held.get(undefined) ?? []
  const isFull = sheets.every((sheet) => (held.get(sheet)?.length ?? 0) > 4)
  const written = free.filter(({ isPlain }) => !isPlain).length
  if (!isFull || free.length > (1 - HELD) * group.parts.length || written > OUTSIDE * sheets.length) return [group]
  return [...sheets.map((sheet) => ({ box: sheet.box, parts: held.get(sheet) ?? [] })), ...gather(free, 0)]
}

/** In parts of its size: so much of it runs the frame of a sheet. */
const LENGTH = 0.97

/** Doors and windows have lines around them, too. Of these three, a sheet has two: many parts, the shape of paper, and words. */
const LEAST_PARTS = 15
const PAPER_SHAPE = { least: 1.25, most: 1.6 }

/** Whether lines run around all of it, as around a sheet */
export function hasFrame({ box, parts }: Group): boolean {
  const [width, height] = [rectWidth(box), rectHeight(box)]
  const shape = Math.max(width, height) / Math.min(width, height)
  const isPaper = shape > PAPER_SHAPE.least && shape < PAPER_SHAPE.most
  const signs = [parts.length >= LEAST_PARTS, isPaper, parts.some(({ isPlain }) => !isPlain)]
  if (signs.filter(Boolean).length < 2) return false
  const near = EDGE * Math.max(width, height)
  // Whatever covers all of it is no frame, unless it is a rectangle.
  const isLine = (part: Part) => part.isFrame || Math.min(rectWidth(part.box), rectHeight(part.box)) < near
  const lines = parts.filter(isLine)
  const wide = lines.filter(({ box: line }) => rectWidth(line) >= LENGTH * width)
  const high = lines.filter(({ box: line }) => rectHeight(line) >= LENGTH * height)
  return (
    wide.some(({ box: line }) => line.top - box.top < near) &&
    wide.some(({ box: line }) => box.bottom - line.bottom < near) &&
    high.some(({ box: line }) => line.left - box.left < near) &&
    high.some(({ box: line }) => box.right - line.right < near)
  )
}

/** From left to right, row by row */
export function inReadingOrder<P extends Part>(groups: readonly Group<P>[]): Group<P>[] {
  const isAbove = (a: EdgeRect, b: EdgeRect) => a.top > (b.top + b.bottom) / 2 && b.bottom < (a.top + a.bottom) / 2
  return groups.toSorted(({ box: a }, { box: b }) => (isAbove(a, b) ? -1 : isAbove(b, a) ? 1 : a.left - b.left))
}
