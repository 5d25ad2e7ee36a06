// Details that are drawn larger or smaller than what is around them: their dimensions say so.

import { type Matrix2D, matrixScale } from '@/core/geometry/matrices'
import { type EdgeRect, intersectRects, rectCenter, rectContainsPoint, transformRect } from '@/core/geometry/rectangles'
import { groupedBy } from '@/core/values/lists'
import { gather } from './groups'
import { median, type PlacedLength, type Ruler, readMillimetres, rulerWithin } from './lengths'
import type { ScaledArea, SurveyedDrawing } from './sheet-records'

/** Fewer wrong lengths may be mistakes on the drawing. */
const LEAST = 3
/** In parts of their size: dimensions that stand closer together belong to one detail. */
const NEAR = 0.1
const EXACT = 0.02
/** More times larger or smaller are typing errors. */
const MOST = 50

interface Detail {
  readonly box: EdgeRect
  readonly ruler: Ruler
}

function findDetails(written: readonly PlacedLength[], ruler: Ruler): Detail[] {
  const measured = written.flatMap(({ box, ...length }) => {
    const read = readMillimetres(length, ruler)
    if (!read) return []
    const drawn = length.length * ruler.unit
    const isTrue = Math.abs(read.value - drawn) < Math.max(read.step, EXACT * read.value)
    return [{ box, share: isTrue ? 1 : read.value / drawn }]
  })
  const isTrue = ({ share }: { readonly share: number }) => share === 1
  const others = groupedBy(
    measured.filter((one) => !isTrue(one) && one.share < MOST && one.share > 1 / MOST),
    ({ share }) => Math.round(Math.log(share) / EXACT / 2),
  )
  return [...others.values()].flatMap((alike) => {
    const share = median(alike.map((one) => one.share))
    const parts = alike.map(({ box }) => ({ box, isFrame: false, isPlain: false, weight: 1 }))
    return gather(parts, NEAR).flatMap(({ box, parts: own }) => {
      const isMixed = measured.some((one) => isTrue(one) && rectContainsPoint(box, rectCenter(one.box)))
      return own.length < LEAST || isMixed ? [] : [{ box, ruler: { ...ruler, unit: ruler.unit * share } }]
    })
  })
}

/** How long things are on a part of a page that shows so much of the model: as most of its dimensions say, and its details. */
export function measureArea(seen: EdgeRect, toPage: Matrix2D, box: EdgeRect, drawing: SurveyedDrawing): ScaledArea[] {
  const ruler = rulerWithin(seen, drawing)
  const scale = matrixScale(toPage)
  const within = drawing.written.filter((length) => rectContainsPoint(seen, rectCenter(length.box)))
  const details = findDetails(within, ruler).flatMap((detail) => {
    const own = intersectRects(transformRect(detail.box, toPage), box)
    return own ? [{ box: own, ruler: detail.ruler, scale }] : []
  })
  return [{ box, ruler, scale }, ...details]
}
