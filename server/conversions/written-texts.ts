import {
  type EdgeRect,
  intersectRects,
  rectArea,
  rectCenter,
  rectContainsPoint,
  rectHeight,
  rectWidth,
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
import { hasEnded, isProse, type Line, textOf } from './paragraphs'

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
  // Their boxes may reach far behind short words, over the next question.
  const isTyped = annotation.name('Subtype') === 'FreeText'
  const step = room > 2.5 * size ? 1.5 * size : room
  return texts.map((text, index) => {
    const right = isTyped ? Math.min(box.right, box.left + 0.6 * size * text.length) : box.right
    const place = { ...box, right, top: box.top + index * step, bottom: box.top + (index + 1) * step }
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

type Paragraphs = readonly (readonly Line[])[]

/** Labels may stand as close to each other as the lines of a sentence. */
const goesOn = (line: Line | undefined, next: Line | undefined) =>
  line !== undefined &&
  next !== undefined &&
  (/^\p{Ll}/u.test(textOf(next)) || (isProse(line) && (!hasEnded(line) || hasEnded(next))))

/** Where the paragraph ends beside which an answer stands: there, it tears nothing. */
function findEnd(question: Line, lines: readonly Line[], paragraphs: Paragraphs): Line | undefined {
  const isIn = (row: Line, { box }: Line) => rectContainsPoint(row.box, rectCenter(box))
  const rows = paragraphs.find((paragraph) => paragraph.some((row) => isIn(row, question))) ?? []
  const at = rows.findIndex((row) => isIn(row, question))
  const end = goesOn(rows[at - 1], rows[at]) || goesOn(rows[at], rows[at + 1]) ? rows.at(-1) : undefined
  return end && lines.findLast((line) => isIn(end, line))
}

/** "Number", right above its field, beside which an explanation may stand */
const isTitle = (line: Line, { left, top }: ViewRect) =>
  Math.abs(line.box.left - left) < line.size / 4 && Math.abs(top - line.box.bottom) < line.size / 6 && !isToFill(line)

/** Behind which line somebody reads an answer: its question stands before it or, with those of its row, above it. */
function findQuestion({ box }: Line, lines: readonly Line[], paragraphs: Paragraphs): Line | undefined {
  const upright = lines.filter(({ isUpright }) => isUpright)
  const before = upright.filter((line) => line.box.left < box.left).sort((a, b) => b.box.left - a.box.left)
  // What was typed beneath its own label may touch the next row of labels.
  const isLabelled = upright.some(
    (line) =>
      Math.abs(box.left - line.box.left) < 2 * line.size &&
      Math.abs(box.top - line.box.bottom) < line.size &&
      /\p{L}/u.test(textOf(line)),
  )
  const question =
    before.find((line) => areLevel(box, line.box)) ??
    // In high cells, answers may stand a little above or beneath their question, but fields touch other rows, too, and
    // what stands right beneath a question touches the next one. Above a line to write on, it is meant for that.
    before.find((line) => {
      const { right, top, bottom } = line.box
      const isItsOwn = !isLabelled && (top < box.top || right < box.left + line.size || isToFill(line))
      return isItsOwn && Math.min(bottom, box.bottom) - Math.max(top, box.top) > line.size / (top < box.top ? 3 : 10)
    })
  const explained = question && findEnd(question, lines, paragraphs)
  const isExplanation = (line: Line) => findEnd(line, lines, paragraphs) === explained
  // The explanation may begin beside the title. Headings of tables stand above it.
  const isBeside = ({ box: title, size }: Line) =>
    overlaps(title, box) &&
    title.bottom < box.top + 1 &&
    title.bottom > box.top - 2 * size &&
    before.some((line) => line.box.right < title.left && line.box.top < title.bottom && isExplanation(line))
  if (question && !(explained && upright.some((line) => isTitle(line, box) || isBeside(line)))) return question
  const above = upright.filter((line) => rectCenter(box).y > line.box.bottom)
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

/** Sentences have "e.g. ..." and ". . . .", too. */
const isToFill = (line: Line) => line.blanks.length > 0 || /[_…]|\.{4}|([.-] ?)\1{5}/.test(textOf(line))

/** As many lines of prose make a page one to read, not to fill in. */
const FEWEST = 3

/** Typed on sentences or in their margin, it answers no question: it stays where it stands, as pen strokes do. */
function isNote(annotation: PdfDictionary, { box }: Line, lines: readonly Line[]): boolean {
  if (annotation.name('Subtype') !== 'FreeText' || normalAppearance(annotation) === undefined) return false
  if (lines.filter(isProse).length >= FEWEST) {
    const text = unionRectList(lines.map((line) => line.box))
    if (box.left > text.right || box.right < text.left) return true
  }
  return lines.some((line) => {
    const shared = intersectRects(line.box, box)
    // A single sign is one, too, and large letters that cover the line, but not what stands on those behind a whole page, or
    // beneath the small ones of a box.
    const width = Math.min(line.size, rectWidth(box) / 2)
    const highest = Math.max(rectHeight(line.box), line.box.top < box.top ? rectHeight(box) : 0)
    const height = Math.min(0.9 * rectHeight(line.box), highest / 2)
    const isOn = shared && rectWidth(shared) > width && rectHeight(shared) > height
    return isOn && !isToFill(line)
  })
}

/** Also what stands on its highest line */
const isWrittenIn = (figure: ViewRect, { box }: Line) =>
  rectContainsPoint({ ...figure, top: figure.top - rectHeight(box) / 2 }, rectCenter(box))

/**
 * Adds what was filled into a form, or written on the page, which isn't in its own drawing: on the line that is there for
 * it, or behind its question. Figures grow round what was written in them.
 */
export function addWrittenTexts(parted: Parted, page: EnginePage, readParagraphs: () => Paragraphs): Parted {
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

  const paragraphs = readParagraphs()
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
    const question = blanks[0] ?? findQuestion(first, lines, paragraphs)
    const isInGap =
      question && isToFill(question) && areLevel(question.box, first.box) && overlaps(question.box, first.box)
    const end = question && !isInGap ? findEnd(question, lines, paragraphs) : undefined
    const place = end ?? question
    const isBeneath = end !== undefined && (areLevel(first.box, end.box) || first.box.top < end.box.top)
    const put = (line: Line): Line => {
      const { left } = line.box
      const box = isBeneath
        ? { left, right: left, top: end.box.bottom, bottom: end.box.bottom + rectHeight(end.box) }
        : line === first && place && areLevel(line.box, place.box)
          ? putBeside(line.box, place)
          : line.box
      return { ...line, box, cells: [box], isBeneath }
    }
    answers.set(place, [...(answers.get(place) ?? []), ...[first, ...others].map(put)])
  }
  const all = lines.flatMap((line) => [...(filled.has(line) ? [] : [line]), ...(answers.get(line) ?? [])])
  return { ...parted, figures, lines: [...(answers.get(undefined) ?? []), ...all] }
}
