import {
  type EdgeRect,
  rectArea,
  rectCenter,
  rectContainsPoint,
  rectHeight,
  transformRect,
  unionRectList,
} from '@/core/geometry/rectangles'
import { clamp } from '@/core/values/numbers'
import { ownerOf } from '@/engine/generated-appearances'
import type { PdfDictionary } from '@/engine/objects/values'
import { type EnginePage, normalAppearance } from '@/engine/page'
import { writtenTextOf } from '@/engine/written-texts'
import { shownBounds } from '@/pdf-worker/pdf-objects'
import { areLevel } from './figure-rows'
import type { Parted } from './figures'
import { isProse, type Line, textOf } from './paragraphs'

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

export const readFilledLines = (page: EnginePage): Line[] =>
  page.annotations.flatMap((annotation) => (annotation.name('Subtype') === 'Widget' ? toLines(annotation, page) : []))

/** Typed notes that answer no question, each with its lines */
export const readNotes = (page: EnginePage): (readonly Line[])[] =>
  page.annotations
    .filter((annotation) => annotation.name('Subtype') === 'FreeText')
    .map((annotation) => toLines(annotation, page))
    .filter((lines) => lines.length > 0)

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

const isAsking = (line: Line) => line.blanks.length > 0 || /[_…]|\.{4}|[:?]$/.test(textOf(line))

/** As many lines of prose make a page one to read, not to fill in. */
const FEWEST = 3

/** Typed beside sentences or in their margin, it answers no question: it stays where it stands, as pen strokes do. */
function isNote(annotation: PdfDictionary, first: Line, lines: readonly Line[]): boolean {
  const { box } = first
  if (annotation.name('Subtype') !== 'FreeText' || normalAppearance(annotation) === undefined) return false
  const prose = lines.filter((line) => line.cells.length === 1 && isProse(line))
  if (prose.length >= FEWEST) {
    const text = unionRectList(lines.map((line) => line.box))
    if (box.left > text.right || box.right < text.left) return true
  }
  const near = lines.filter(
    ({ isUpright, size, box: { top, bottom } }) => isUpright && top - size < box.bottom && bottom + size > box.top,
  )
  if (!near.some((line) => prose.includes(line)) || near.some(isAsking)) return false
  // A label asks without a sign, too, unless the note lies on it.
  const label = findQuestion(first, lines)
  const isOn = label !== undefined && areLevel(label.box, box) && overlaps(label.box, box)
  return !label || isOn || prose.includes(label) || /[.,;!。，；！][)”"]?$/.test(textOf(label))
}

/** Also what stands on its highest line */
const isWrittenIn = (figure: ViewRect, { box }: Line) =>
  rectContainsPoint({ ...figure, top: figure.top - rectHeight(box) / 2 }, rectCenter(box))

/**
 * Adds what was filled into a form, or written on the page, which isn't in its own drawing: on the line that is there for
 * it, or behind its question. Figures grow round what was written in them.
 */
export function addWrittenTexts(parted: Parted, page: EnginePage): Parted {
  const { lines } = parted
  const written = page.annotations.flatMap((annotation) => {
    const [first, ...others] = toLines(annotation, page)
    return first && !isNote(annotation, first, lines) ? [{ annotation, first, others }] : []
  })
  if (!written.length) return parted
  const texts = new Set(written.map(({ annotation }) => annotation))
  const figures = parted.figures.map((figure) => {
    const inside = written.filter(
      ({ annotation, first }) => normalAppearance(annotation) !== undefined && isWrittenIn(figure, first),
    )
    for (const { annotation } of inside) texts.delete(annotation)
    return unionRectList([figure, ...inside.map(({ annotation }) => placeOf(annotation, page))])
  })
  // They would be seen in figures beside them, too.
  page.annotations = page.annotations.filter((annotation) => !texts.has(annotation))

  const answers = new Map<Line | undefined, Line[]>()
  const filled = new Set<Line>()
  const inRows = written
    .filter(({ annotation }) => texts.has(annotation))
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
  const all = lines.flatMap((line) => [...(filled.has(line) ? [] : [line]), ...(answers.get(line) ?? [])])
  return { ...parted, figures, lines: [...(answers.get(undefined) ?? []), ...all] }
}
