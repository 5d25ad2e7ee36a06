import {
  type EdgeRect,
  rectArea,
  rectCenter,
  rectContainsPoint,
  rectHeight,
  transformRect,
} from '@/core/geometry/rectangles'
import { clamp } from '@/core/values/numbers'
import { ownerOf } from '@/engine/generated-appearances'
import type { PdfDictionary } from '@/engine/objects/values'
import { type EnginePage, normalAppearance } from '@/engine/page'
import { writtenTextOf } from '@/engine/written-texts'
import { shownBounds } from '@/pdf-worker/pdf-objects'
import { areLevel } from './figure-rows'
import { type Line, textOf } from './paragraphs'

type ViewRect = EdgeRect<'view'>

export const placeOf = (annotation: PdfDictionary, page: EnginePage): ViewRect =>
  transformRect<string, 'view'>(shownBounds(page, annotation), page.view().matrix)

const [SMALLEST, LARGEST, USUAL] = [6, 24, 12]

/** In one line, or in several from the top on */
function toLines(annotation: PdfDictionary, page: EnginePage): Line[] {
  const box = placeOf(annotation, page)
  const texts = writtenTextOf(annotation)
    .split(/\r\n?|\n/)
    .filter((text) => text.trim())
  if (!texts.length || rectArea(box) === 0) return []
  const written = Number(/([\d.]+)\s+Tf/.exec(ownerOf(annotation, 'DA')?.text('DA') ?? '')?.[1])
  const size = clamp(written || Math.min(USUAL, 0.7 * rectHeight(box)), SMALLEST, LARGEST)
  const room = rectHeight(box) / texts.length
  const step = room > 2.5 * size ? 1.5 * size : room
  return texts.map((text, index) => {
    const place = { ...box, top: box.top + index * step, bottom: box.top + (index + 1) * step }
    return {
      ...{ box: place, cells: [place], size, isUpright: true, typed: undefined, blanks: [], isWritten: true },
      runs: [{ text: text.trim(), font: '' }],
    }
  })
}

export const readWrittenLines = (page: EnginePage): Line[] =>
  page.annotations.flatMap((annotation) => toLines(annotation, page))

const distance = (a: ViewRect, b: ViewRect) =>
  Math.hypot(Math.max(0, b.left - a.right, a.left - b.right), Math.max(0, a.top - b.bottom))

/** Prose that stands beside a field asks nothing. A sentence with a gap to fill in goes on beneath it. */
const isBesideProse = ({ left }: ViewRect, line: Line, next: Line | undefined) =>
  next !== undefined &&
  left > Math.max(line.box.right + line.size, next.box.right) &&
  Math.abs(next.box.left - line.box.left) < 1 &&
  /^\p{Ll}/u.test(textOf(next))

/** Behind which line somebody reads an answer: its question stands before it or, with those of its row, above it. */
function findQuestion({ box }: Line, lines: readonly Line[]): Line | undefined {
  const upright = lines.filter(({ isUpright }) => isUpright)
  const asking = upright.filter((line, index) => !isBesideProse(box, line, upright[index + 1]))
  const before = asking.filter((line) => areLevel(box, line.box) && line.box.left < box.left)
  if (before.length) return before.reduce((one, next) => (next.box.left > one.box.left ? next : one))
  const above = asking.filter((line) => rectCenter(box).y > line.box.bottom)
  if (!above.length) return undefined
  const nearest = above.reduce((one, next) => (distance(box, next.box) < distance(box, one.box) ? next : one))
  const others = upright.slice(upright.indexOf(nearest))
  const end = others.findIndex((line) => !areLevel(line.box, nearest.box))
  return others.at(end - (end < 0 ? 0 : 1))
}

/** Fields are higher than their texts, and may begin a little before the question ends. */
function putBeside({ left, right }: ViewRect, { box, blanks, size }: Line): ViewRect {
  const end = blanks.length > 0 ? box.left : box.right + 0.1
  const isTouching = left < end && end - left < size
  return { ...box, left: isTouching ? end : left, right: isTouching ? Math.max(right, end) : right }
}

const overlaps = (a: ViewRect, b: ViewRect) => a.left < b.right - 1 && a.right > b.left + 1

/**
 * Adds what was filled into a form, or written on the page, which isn't in its own drawing: on the line that is there for
 * it, or behind its question. Within a figure, it becomes part of that.
 */
export function addWrittenTexts(
  lines: readonly Line[],
  figures: readonly ViewRect[],
  page: EnginePage,
): readonly Line[] {
  const isInFigure = ({ box }: Line) => figures.some((figure) => rectContainsPoint(figure, rectCenter(box)))
  const written = page.annotations.flatMap((annotation) => {
    const [first, ...others] = toLines(annotation, page)
    return first ? [{ annotation, first, others }] : []
  })
  if (!written.length) return lines
  const isDrawn = ({ annotation, first }: (typeof written)[number]) =>
    normalAppearance(annotation) !== undefined && isInFigure(first)
  page.flatten(written.filter(isDrawn).map(({ annotation }) => annotation))

  const answers = new Map<Line | undefined, Line[]>()
  const filled = new Set<Line>()
  const inRows = written
    .filter((one) => !isDrawn(one))
    .sort(({ first: { box: a } }, { first: { box: b } }) => (areLevel(a, b) ? a.left - b.left : a.top - b.top))
  for (const { first, others } of inRows) {
    const blanks = lines.filter(
      ({ box, blanks: { length } }) =>
        length > 0 && [first, ...others].some((line) => areLevel(line.box, box) && overlaps(line.box, box)),
    )
    for (const blank of blanks) filled.add(blank)
    const place = blanks[0] ?? findQuestion(first, lines)
    const box = place && areLevel(first.box, place.box) ? putBeside(first.box, place) : first.box
    answers.set(place, [...(answers.get(place) ?? []), { ...first, box, cells: [box] }, ...others])
  }
  return [
    ...(answers.get(undefined) ?? []),
    ...lines.flatMap((line) => [...(filled.has(line) ? [] : [line]), ...(answers.get(line) ?? [])]),
  ]
}
