import { transformXY } from '@/core/geometry/matrices'
import { boundsOfPoints, type EdgeRect, rectCenter, rectContainsPoint, rectHeight } from '@/core/geometry/rectangles'
import { clamp } from '@/core/values/numbers'
import type { PdfDictionary } from '@/engine/objects/values'
import { type EnginePage, normalAppearance, toBox } from '@/engine/page'
import { ownerOf, writtenTextOf } from '@/engine/written-texts'
import type { Line } from './paragraphs'

type ViewRect = EdgeRect<'view'>

const [SMALLEST, LARGEST, USUAL] = [6, 24, 12]

function toLines(annotation: PdfDictionary, page: EnginePage): Line[] {
  const rect = toBox(annotation.numbers('Rect'))
  const texts = writtenTextOf(annotation)
    .split(/\r\n?|\n/)
    .filter((text) => text.trim())
  if (!rect || !texts.length) return []
  const corners = [transformXY<'view'>(rect.left, rect.top, page.view().matrix)]
  corners.push(transformXY<'view'>(rect.right, rect.bottom, page.view().matrix))
  const box = boundsOfPoints(corners)
  const written = Number(/([\d.]+)\s+Tf/.exec(ownerOf(annotation, 'DA')?.text('DA') ?? '')?.[1])
  const size = clamp(written || Math.min(USUAL, 0.7 * rectHeight(box)), SMALLEST, LARGEST)
  const step = Math.min(rectHeight(box) / texts.length, 1.5 * size)
  return texts.map((text, index) => {
    const place = { ...box, top: box.top + index * step, bottom: box.top + (index + 1) * step }
    return {
      ...{ box: place, cells: [place], size, isUpright: true, typed: undefined, blanks: [], isWritten: true },
      runs: [{ text: text.trim(), font: '' }],
    }
  })
}

const isLevel = (a: ViewRect, b: ViewRect) => rectCenter(a).y > b.top && rectCenter(a).y < b.bottom

const distance = (a: ViewRect, b: ViewRect) =>
  Math.hypot(Math.max(0, b.left - a.right, a.left - b.right), Math.max(0, a.top - b.bottom))

/**
 * Adds what was filled into a form, or written on the page, which isn't in its own drawing: behind its question, which
 * stands before it or above it. Within a figure, it becomes part of that.
 */
export function addWrittenTexts(
  lines: readonly Line[],
  figures: readonly ViewRect[],
  page: EnginePage,
): readonly Line[] {
  const answers = new Map<Line | undefined, Line[]>()
  const isInFigure = ({ box }: Line) => figures.some((figure) => rectContainsPoint(figure, rectCenter(box)))
  const written = page.annotations.flatMap((annotation) => {
    const added = toLines(annotation, page)
    if (!normalAppearance(annotation) || !added.some(isInFigure)) return added
    page.flatten([annotation])
    return []
  })
  for (const answer of written.sort((a, b) => a.box.top - b.box.top || a.box.left - b.box.left)) {
    const before = lines.filter(({ box }) => isLevel(answer.box, box) && box.left < answer.box.left)
    const above = lines.filter(({ box }) => rectCenter(answer.box).y > box.bottom)
    const [question] = before.length
      ? before.sort((a, b) => b.box.left - a.box.left)
      : above.sort((a, b) => distance(answer.box, a.box) - distance(answer.box, b.box))
    answers.set(question, [...(answers.get(question) ?? []), answer])
  }
  if (!written.length) return lines
  return [...(answers.get(undefined) ?? []), ...lines.flatMap((line) => [line, ...(answers.get(line) ?? [])])]
}
