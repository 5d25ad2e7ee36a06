import {
  type EdgeRect,
  inflateRect,
  intersectRects,
  rectArea,
  rectCenter,
  rectContainsPoint,
  rectContainsRect,
  rectHeight,
  rectsOverlap,
  rectWidth,
  unionRectList,
  ZERO_RECT,
} from '@/core/geometry/rectangles'
import { groupedBy } from '@/core/values/lists'
import type { PdfDictionary } from '@/engine/objects/values'
import type { EnginePage } from '@/engine/page'
import { isStroke, writtenTextOf } from '@/engine/written-texts'
import type { LineLetter, TextLine } from '@/pdf-worker/text-lines'
import { mergeBoxes } from './figures'
import type { Line } from './paragraphs'
import { BOX_FONT } from './symbols'
import type { RowPart } from './table-rows'
import { isTick, seeLine, TICK } from './tick-boxes'
import { placeOf } from './written-texts'

type ViewRect = EdgeRect<'view'>
type Lines = readonly Line[]

/** Strokes and typed crosses. Takes them off the page: beneath them, boxes to tick couldn't be read. */
export function takeMarks(page: EnginePage): readonly PdfDictionary[] {
  const marks = page.annotations.filter((mark) => isStroke(mark) || TICK.test(writtenTextOf(mark).trim()))
  if (marks.length) page.annotations = page.annotations.filter((annotation) => !marks.includes(annotation))
  return marks
}

const OPEN_BOX = /^[☐▢□❏❑○]$/
const tick = (box: LineLetter): LineLetter =>
  box.text === '○' ? { ...box, text: '●' } : { ...box, text: '☒', font: BOX_FONT }
const findBoxes = (lines: readonly TextLine[], page: EnginePage) =>
  lines
    .filter(({ letters }) => letters.some(({ text }) => OPEN_BOX.test(text)))
    .flatMap((line) => seeLine(line, page))
    .flatMap(({ line, places }) => places.map((place, index) => ({ place, letter: line.letters[index] })))
    .filter(({ letter }) => letter && OPEN_BOX.test(letter.text))

/** The ticks of a form's fields are letters of the page by now, and each stands alone on its box. */
export function tickByFields(lines: readonly TextLine[], page: EnginePage): readonly TextLine[] {
  const boxes = findBoxes(lines, page)
  if (!boxes.length) return lines
  const alone = lines.filter(({ letters: [first, second] }) => first && !second && isTick(first))
  const ticks = new Map<LineLetter | undefined, TextLine>()
  for (const { line, places } of alone.flatMap((one) => seeLine(one, page))) {
    const box = boxes.find(({ place }) => places.every((tick) => rectContainsPoint(place, rectCenter(tick))))
    if (box && box.letter !== line.letters[0]) ticks.set(box.letter, line)
  }
  const taken = new Set(ticks.values())
  return lines
    .filter((line) => !taken.has(line))
    .map((line) => ({ ...line, letters: line.letters.map((letter) => (ticks.has(letter) ? tick(letter) : letter)) }))
}

/** In points: signatures are larger. */
const LARGEST_TICK = 30

const sharedArea = (a: ViewRect, b: ViewRect) => rectArea(intersectRects(a, b) ?? ZERO_RECT)

/** Boxes that somebody has ticked by pen or keys. All other marks return to the page. */
export function tickByHand(
  lines: readonly TextLine[],
  marks: readonly PdfDictionary[],
  page: EnginePage,
): readonly RowPart[] {
  if (!marks.length) return lines
  const boxes = findBoxes(lines, page)
  /** The one on which most of it lies: it may touch others. */
  const boxOf = (mark: PdfDictionary): LineLetter | undefined => {
    const seen = placeOf(mark, page)
    // A text may have more room than its cross.
    const place = isStroke(mark) ? seen : { ...seen, right: Math.min(seen.right, seen.left + rectHeight(seen)) }
    if (Math.max(rectWidth(place), rectHeight(place)) > LARGEST_TICK) return undefined
    const touched = boxes.filter((box) => rectsOverlap(box.place, place))
    return touched.sort((a, b) => sharedArea(b.place, place) - sharedArea(a.place, place))[0]?.letter
  }
  const ticks = groupedBy(marks, boxOf)
  page.annotations = [...page.annotations, ...(ticks.get(undefined) ?? [])]
  return lines.map((line) => {
    const taken = line.letters.flatMap((letter) => ticks.get(letter) ?? [])
    if (!taken.length) return line
    return { ...line, letters: line.letters.map((letter) => (ticks.has(letter) ? tick(letter) : letter)), taken }
  })
}

/** In points: nearer ones belong to one word or drawing. */
const NEAR = 4
/** Of its area: what lies on less text, such as a sketch beneath a paragraph, needs room of its own. */
const LEAST_TEXT = 0.1

/** Also typed notes: what answers a question is text by now. */
export const isHandwriting = (annotation: PdfDictionary): boolean =>
  isStroke(annotation) || (annotation.name('Subtype') === 'FreeText' && writtenTextOf(annotation) !== '')

/** What was written and drawn by pen */
interface Handwriting {
  /** By the paragraph on which it lies */
  readonly onText: ReadonlyMap<Lines | undefined, readonly ViewRect[]>
  readonly apart: readonly ViewRect[]
}

/** The paragraph at whose height it stands */
export const findBeside = (box: ViewRect, paragraphs: readonly Lines[]) =>
  paragraphs.findLast((lines) => lines.some((line) => line.box.top < box.bottom)) ?? paragraphs[0]

export function findHandwriting(
  page: EnginePage,
  paragraphs: readonly Lines[],
  figures: readonly ViewRect[],
): Handwriting {
  const written = page.annotations.filter(isHandwriting)
  const places = written.map((annotation) => placeOf(annotation, page))
  const outside = places.filter((place) => !figures.some((figure) => rectContainsRect(figure, place)))
  const boxes = mergeBoxes(outside.map((place) => inflateRect(place, NEAR)))
  const text = paragraphs.length ? unionRectList(paragraphs.flat().map(({ box }) => box)) : ZERO_RECT
  const onText = groupedBy(boxes, (box) => {
    // In the margin
    if (box.left > text.right - 2 * NEAR || box.right < text.left + 2 * NEAR) return findBeside(box, paragraphs)
    const covered = (lines: Lines) => lines.reduce((sum, line) => sum + sharedArea(box, line.box), 0)
    const [most] = paragraphs.map((lines) => ({ lines, area: covered(lines) })).sort((a, b) => b.area - a.area)
    return most && most.area > LEAST_TEXT * rectArea(box) ? most.lines : undefined
  })
  const apart = onText.get(undefined) ?? []
  // What is written with no text between it stays as it stands. Typed notes take no pieces of words with them.
  const whole = unionRectList(apart)
  const isBetween = (box: ViewRect) =>
    written.every(isStroke) ? rectContainsPoint(whole, rectCenter(box)) : rectsOverlap(whole, box)
  const isParted = paragraphs.some((lines) => lines.some(({ box }) => isBetween(box)))
  return { onText, apart: isParted || !apart.length ? apart : [whole] }
}
