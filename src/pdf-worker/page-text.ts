import { transformXY } from '@/core/geometry/matrices'
import { reorderBidiRuns } from '@/core/text/bidi'
import type { EngineDocument } from '@/engine/document'
import type { PageTextCharacter, PageTextLine, PageTextResult, QuadSegments } from './contract'
import { readTextLines, type TextLine } from './text-lines'

/** A part of a line at its full height. Written out, for it runs for every letter. */
function linePart({ matrix, bottom, top }: TextLine, start: number, end: number) {
  const topLeft = transformXY(start, top, matrix)
  const topRight = transformXY(end, top, matrix)
  const bottomRight = transformXY(end, bottom, matrix)
  const bottomLeft = transformXY(start, bottom, matrix)
  const segments: QuadSegments = [
    [topLeft, topRight],
    [topRight, bottomRight],
    [bottomRight, bottomLeft],
    [bottomLeft, topLeft],
  ]
  return { topLeft, topRight, bottomRight, bottomLeft, segments }
}

/** Every letter and line of a page, in page space. Letters stand from left to right, with levels to read them by. */
export function getPageText(document: EngineDocument, pageIndex: number): PageTextResult {
  const rects: PageTextCharacter[] = []
  const lines: PageTextLine[] = []
  for (const [lineIndex, line] of readTextLines(document.page(pageIndex)).entries()) {
    const startIndex = rects.length
    let [left, right] = [Infinity, -Infinity]
    for (const { text, start, end, level } of line.letters) {
      const { topLeft, topRight, bottomRight, bottomLeft, segments } = linePart(line, start, end)
      rects.push({ topLeft, topRight, bottomRight, bottomLeft, segments, text, lineIndex, level })
      left = Math.min(left, start)
      right = Math.max(right, end)
    }
    const text = `${reorderBidiRuns(line.letters)}\n`
    lines.push({ ...linePart(line, left, right), text, startIndex, endIndex: rects.length - 1 })
  }
  return { rects, lines }
}
