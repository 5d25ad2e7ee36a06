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

/** Groups of groups: what is scattered over a part of the drawing */
export const gatherGroups = <P extends Part>(groups: readonly Group<P>[], reach: number): Group<P>[] =>
  join(groups, () => reach)

/** So many of the parts lie inside of the frames where these are sheets. Walls have their dimensions around them. */
const HELD = 0.93

/** Sheets that touch, each with a frame around it */
export function splitByFrames<P extends Part>(group: Group<P>): Group<P>[] {
  const frames = group.parts.filter(({ isFrame, box }) => isFrame && spread(box) > spread(group.box) / 40)
  const outer = frames.filter(
    ({ box }, index) =>
      !frames.some(
        (other, at) =>
          other.box !== box && rectContainsRect(other.box, box) && (spread(other.box) > spread(box) || at < index),
      ),
  )
  const largest = outer.reduce((most, { box }) => Math.max(most, spread(box)), 0)
  const sheets = outer.filter(({ box }) => spread(box) > largest / 3)
  if (sheets.length < 2) return [group]
  const held = groupedBy(group.parts, ({ box }) =>
    sheets.find((sheet) => rectContainsPoint(sheet.box, rectCenter(box))),
  )
  const free = held.get(undefined) ?? []
  const isFull = sheets.every((sheet) => (held.get(sheet)?.length ?? 0) > 4)
  if (!isFull || free.length > (1 - HELD) * group.parts.length) return [group]
  return [...sheets.map((sheet) => ({ box: sheet.box, parts: held.get(sheet) ?? [] })), ...gather(free, 0)]
}

/** In parts of its size: so near its edge, and so much of it, runs the frame of a sheet. */
const EDGE = 0.01
const LENGTH = 0.97

/** A window of a house has lines around it, too. */
const LEAST_PARTS = 15

/** Whether lines run around all of it, as around a sheet */
export function hasFrame({ box, parts }: Group): boolean {
  if (parts.length < LEAST_PARTS) return false
  const [width, height] = [rectWidth(box), rectHeight(box)]
  const near = EDGE * Math.max(width, height)
  const isWide = ({ box: part }: Part) => rectWidth(part) >= LENGTH * width
  const isHigh = ({ box: part }: Part) => rectHeight(part) >= LENGTH * height
  return (
    parts.some((part) => isWide(part) && part.box.top - box.top < near) &&
    parts.some((part) => isWide(part) && box.bottom - part.box.bottom < near) &&
    parts.some((part) => isHigh(part) && part.box.left - box.left < near) &&
    parts.some((part) => isHigh(part) && box.right - part.box.right < near)
  )
}

/** From left to right, row by row */
export function inReadingOrder<P extends Part>(groups: readonly Group<P>[]): Group<P>[] {
  const isAbove = (a: EdgeRect, b: EdgeRect) => a.top > (b.top + b.bottom) / 2 && b.bottom < (a.top + a.bottom) / 2
  return groups.toSorted(({ box: a }, { box: b }) => (isAbove(a, b) ? -1 : isAbove(b, a) ? 1 : a.left - b.left))
}
