import { reorderBidiRuns } from '@/core/text/bidi'
import type { EngineDocument } from '@/engine/document'
import type { PackedPageText, PageTextResult } from './contract'
import { unpackPageText } from './packed-text'
import { readLinesInOrder } from './reading-order'

/** Every letter and line of a page, in page space. Letters stand from left to right, with levels to read them by. */
export function packPageText(document: EngineDocument, pageIndex: number): PackedPageText {
  const lines = readLinesInOrder(document.page(pageIndex))
  const letters = lines.flatMap((line) => line.letters)
  const places = new Float64Array(letters.length * 3)
  for (const [index, { start, end, level }] of letters.entries()) places.set([start, end, level], index * 3)
  return {
    lines: lines.map(({ matrix, bottom, top, headingLevel, letters: own }) => ({
      ...{ matrix, bottom, top, headingLevel },
      text: `${reorderBidiRuns(own)}\n`,
      letterCount: own.length,
    })),
    letters: letters.map(({ text }) => text),
    places,
  }
}

export const getPageText = (document: EngineDocument, pageIndex: number): PageTextResult =>
  unpackPageText(packPageText(document, pageIndex))
