import {
  type EdgeRect,
  inflateRect,
  intersectRects,
  rectArea,
  rectCenter,
  rectContainsPoint,
  rectHeight,
  rectsOverlap,
  rectWidth,
  unionRectList,
  ZERO_RECT,
} from '@/core/geometry/rectangles'
import { groupedBy } from '@/core/values/lists'
import type { PdfDictionary } from '@/engine/objects/values'
import type { EnginePage } from '@/engine/page'
import { isStroke } from '@/engine/written-texts'
import type { LineLetter, TextLine } from '@/pdf-worker/text-lines'
import { mergeBoxes } from './figures'
import type { Line } from './paragraphs'
import { seeLine } from './tick-boxes'
import { placeOf } from './written-texts'

type ViewRect = EdgeRect<'view'>
type Lines = readonly Line[]

/** Takes them off the page: beneath them, boxes to tick couldn't be read. */
export function takeStrokes(page: EnginePage): readonly PdfDictionary[] {
  const strokes = page.annotations.filter(isStroke)
  if (strokes.length) page.annotations = page.annotations.filter((annotation) => !strokes.includes(annotation))
  return strokes
}

const OPEN_BOX = /^[☐▢□❏❑]$/
/** In points: signatures are larger. */
const LARGEST_TICK = 30

/** Boxes that somebody has ticked by pen. All other strokes return to the page. */
export function tickByPen(
  lines: readonly TextLine[],
  strokes: readonly PdfDictionary[],
  page: EnginePage,
): readonly TextLine[] {
  if (!strokes.length) return lines
  const places = strokes
    .map((stroke) => ({ stroke, box: placeOf(stroke, page) }))
    .filter(({ box }) => Math.max(rectWidth(box), rectHeight(box)) < LARGEST_TICK)
  const ticks = new Set<PdfDictionary>()
  const tick = (letter: LineLetter, place: ViewRect | undefined): LineLetter => {
    if (!place || !OPEN_BOX.test(letter.text)) return letter
    const found = places.filter(({ box }) => rectsOverlap(box, place))
    for (const { stroke } of found) ticks.add(stroke)
    return found.length > 0 ? { ...letter, text: '☒' } : letter
  }
  const ticked = lines.map((line) => {
    if (!line.letters.some(({ text }) => OPEN_BOX.test(text))) return line
    const [seen] = seeLine(line, page)
    return seen ? { ...line, letters: line.letters.map((letter, index) => tick(letter, seen.places[index])) } : line
  })
  page.annotations = [...page.annotations, ...strokes.filter((stroke) => !ticks.has(stroke))]
  return ticked
}

/** In points: nearer ones belong to one word or drawing. */
const NEAR = 4
/** Of its area: what lies on less text, such as a sketch beneath a paragraph, needs room of its own. */
const LEAST_TEXT = 0.1

/** What was written and drawn by pen */
interface Handwriting {
  /** By the paragraph on which it lies */
  readonly onText: ReadonlyMap<Lines | undefined, readonly ViewRect[]>
  readonly apart: readonly ViewRect[]
}

export function findHandwriting(page: EnginePage, paragraphs: readonly Lines[]): Handwriting {
  const strokes = page.annotations.filter(isStroke)
  const boxes = mergeBoxes(strokes.map((stroke) => inflateRect(placeOf(stroke, page), NEAR)))
  const onText = groupedBy(boxes, (box) => {
    const covered = (lines: Lines) =>
      lines.reduce((sum, line) => sum + rectArea(intersectRects(box, line.box) ?? ZERO_RECT), 0)
    const [most] = paragraphs.map((lines) => ({ lines, area: covered(lines) })).sort((a, b) => b.area - a.area)
    return most && most.area > LEAST_TEXT * rectArea(box) ? most.lines : undefined
  })
  const apart = onText.get(undefined) ?? []
  // Notes with no text between them stay as they stand.
  const whole = unionRectList(apart)
  const isParted = paragraphs.some((lines) => lines.some(({ box }) => rectContainsPoint(whole, rectCenter(box))))
  return { onText, apart: isParted || !apart.length ? apart : [whole] }
}
