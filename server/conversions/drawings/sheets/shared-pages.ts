// Which drawings of a model share a page: many people draw side by side, without a frame around each.

import {
  type EdgeRect,
  rectHeight,
  rectsOverlap,
  rectWidth,
  unionRectList,
  unionRects,
} from '@/core/geometry/rectangles'
import { clamp } from '@/core/values/numbers'
import { type Group, type Part, spread, weightOf } from './groups'

/** How large most of its parts are */
function grainOf({ parts }: Group): number {
  const sizes = parts.map(({ box }) => spread(box)).sort((a, b) => a - b)
  return sizes[Math.floor(sizes.length / 2)] ?? 0
}

/** Lines take some room on a page, too. */
function areaOf(rect: EdgeRect): number {
  const least = spread(rect) / 10
  return Math.max(rectWidth(rect), least) * Math.max(rectHeight(rect), least)
}

/** Drawings share a page that they fill so far: others are scattered. */
const FILLED = 0.2
/** What is drawn so many times larger would make the other one a dot. */
const FINER = 15
/** Beside a drawing, a few things are remarks. */
const REMARK = 40
/** So many remarks without a drawing are one themselves: holes to be drilled, or trees on a site. */
const SCATTERED = 40
/** So many sheets are tried for each drawing, from the nearest one on, and among so many of the largest ones. */
const NEAREST = 5
const LARGEST = 300
/** More drawings in between are a heap of their own. */
const MOST_BETWEEN = 12
/** What is so many times smaller stands apart where it would make the page so many times larger: others become dots. */
const SMALLER = 5
const LARGER = 1.5

interface SharedSheet<P extends Part> extends Group<P> {
  /** The area of what stands on it */
  readonly filled: number
  /** Of the largest drawing on it */
  readonly grain: number
  readonly isRemark: boolean
}

const joinSheets = <P extends Part>(sheets: readonly [SharedSheet<P>, ...SharedSheet<P>[]]): SharedSheet<P> => ({
  ...sheets[0],
  box: unionRectList(sheets.map(({ box }) => box)),
  parts: sheets.flatMap(({ parts }) => parts),
  filled: sheets.reduce((sum, { filled }) => sum + filled, 0),
})

/** With all drawings that lie between; nothing where these are too many, or too little for so large a page */
function withBetween<P extends Part>(
  pair: readonly [SharedSheet<P>, SharedSheet<P>],
  sheets: readonly SharedSheet<P>[],
): [SharedSheet<P>, ...SharedSheet<P>[]] | undefined {
  const taken: [SharedSheet<P>, ...SharedSheet<P>[]] = [...pair]
  let box = unionRects(pair[0].box, pair[1].box)
  for (;;) {
    const between = sheets.find((one) => !one.isRemark && rectsOverlap(one.box, box) && !taken.includes(one))
    if (!between) break
    if (taken.length > MOST_BETWEEN) return undefined
    taken.push(between)
    box = unionRects(box, between.box)
  }
  const filled = taken.reduce((sum, sheet) => sum + sheet.filled, 0)
  return filled > FILLED * areaOf(box) ? taken : undefined
}

/**
 * Puts together what people lay out side by side without a frame, as long as all can be read on one page. What lies between
 * comes along, and remarks always go with what they are about.
 */
export function shareSheets<P extends Part>(
  groups: readonly Group<P>[],
  canBeRead: (group: Group<P>) => boolean,
): Group<P>[] {
  if (groups.length > SCATTERED && groups.every((group) => weightOf(group) < REMARK))
    return [{ box: unionRectList(groups.map(({ box }) => box)), parts: groups.flatMap(({ parts }) => parts) }]
  let sheets = groups
    .toSorted((a, b) => weightOf(b) - weightOf(a))
    .map((group): SharedSheet<P> => {
      return { ...group, filled: areaOf(group.box), grain: grainOf(group), isRemark: weightOf(group) < REMARK }
    })
  let most = sheets.reduce((area, { filled }) => Math.max(area, filled), 0)
  for (const own of [...sheets]) {
    const near = sheets
      .slice(0, clamp(sheets.indexOf(own), 0, LARGEST))
      .map((sheet) => ({ sheet, area: areaOf(unionRects(sheet.box, own.box)) }))
      // Whatever lies between, others stay too far apart.
      .filter(({ sheet, area }) => sheet.filled + own.filled + MOST_BETWEEN * most > FILLED * area)
      .sort((a, b) => a.area - areaOf(a.sheet.box) - b.area + areaOf(b.sheet.box))
      .slice(0, NEAREST)
    for (const { sheet } of near) {
      const taken = withBetween([sheet, own], sheets)
      if (!taken) continue
      const [, ...others] = taken
      const isSmall = weightOf(own) < weightOf(sheet) / REMARK && spread(own.box) < spread(sheet.box) / SMALLER
      if (isSmall && spread(joinSheets(taken).box) > spread(sheet.box) * LARGER) continue
      const isBeside = own.isRemark && others.length === 1 && spread(own.box) < spread(sheet.box)
      const areAlike = others.every(({ grain }) => Math.max(sheet.grain / grain, grain / sheet.grain) < FINER)
      if (!isBeside && !(areAlike && canBeRead(joinSheets(taken)))) continue
      const joined = joinSheets(taken)
      most = Math.max(most, joined.filled)
      sheets = sheets.flatMap((one) => (one === sheet ? joined : others.includes(one) ? [] : one))
      break
    }
  }
  return sheets
}
