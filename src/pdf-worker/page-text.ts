import { orderRunsByLevel, reorderBidiRuns } from '@/core/text/bidi'
import type { EngineDocument } from '@/engine/document'
import type { LayerRenderOptions, PackedPageText, PageTextResult } from './contract'
import { unpackPageText } from './packed-text'
import { readLinesInOrder } from './reading-order'
import { shownPage } from './shown-pages'

/** Every letter and line of a page, in page space and in the order in which they are read. */
export function packPageText(
  document: EngineDocument,
  pageIndex: number,
  layers?: LayerRenderOptions | null,
): PackedPageText {
  const lines = readLinesInOrder(shownPage(document, pageIndex, layers)).map((line) => ({
    ...line,
    text: `${reorderBidiRuns(line.letters)}\n`,
    letters: orderRunsByLevel(line.letters),
  }))
  const letters = lines.flatMap((line) => line.letters)
  const places = new Float64Array(letters.length * 3)
  for (const [index, { start, end, level }] of letters.entries()) places.set([start, end, level], index * 3)
  return {
    lines: lines.map(({ matrix, bottom, top, text, headingLevel, letters: own }) => ({
      ...{ matrix, bottom, top, text, headingLevel },
      letterCount: own.length,
    })),
    letters: letters.map(({ text }) => text),
    places,
  }
}

export const getPageText = (document: EngineDocument, pageIndex: number): PageTextResult =>
  unpackPageText(packPageText(document, pageIndex))
