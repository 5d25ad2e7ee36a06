import {
  type EdgeRect,
  inflateRect,
  intersectRects,
  rectArea,
  rectHeight,
  rectsOverlap,
  rectWidth,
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

/** What was written by pen, and the text on which it lies. What lies on none needs room of its own. */
export function findHandwriting(page: EnginePage, paragraphs: readonly Lines[]): Map<Lines | undefined, ViewRect[]> {
  const strokes = page.annotations.filter(isStroke)
  const boxes = mergeBoxes(strokes.map((stroke) => inflateRect(placeOf(stroke, page), NEAR)))
  return groupedBy(boxes, (box) => {
    const covered = (lines: Lines) =>
      lines.reduce((sum, line) => sum + rectArea(intersectRects(box, line.box) ?? ZERO_RECT), 0)
    const [most] = paragraphs.map((lines) => ({ lines, area: covered(lines) })).sort((a, b) => b.area - a.area)
    return most?.area ? most.lines : undefined
  })
}
