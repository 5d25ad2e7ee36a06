import type { TextMarkupType } from '@/annotations/kinds'
import { normalizeAnnotation } from '@/annotations/records'
import { TOOL_CATALOGUE } from '@/annotations/tool-catalogue'
import type { PagePoint } from '@/core/geometry/points'
import type { Thunk } from '@/core/store/access'
import { isVolatileDocumentKey, type PageKey } from '@/core/values/document-keys'
import { getTextSelect, setTextSelect } from '@/documents/store/viewer-state'
import { type AnyDocument, sdkGetPageText } from '@/documents/worker/pdf-worker-client'
import type { PageTextResult } from '@/pdf-worker/contract'
import { canvasPageAnnotationsCreate } from '@/sync/annotation-intents/page-intents'
import { announce } from '@/ui/toasts/announce'
import { getCachedPageText } from '../pages/rasters/page-text'
import { withComputedBounds } from '../renderers/annotation-bounds'
import { createAnnotationBaseForPage } from './new-annotations'
import { type TextQuad, textLinesToMarkup, wordAtPoint } from './text-geometry'

/** Without a text where that fails */
export type TextReading = Promise<PageTextResult | undefined>

/** For whoever points at a text before its turn to be read has come. Nothing where there is none to read. */
export function readPageText(pageKey: PageKey, document: AnyDocument | null | undefined): TextReading | undefined {
  if (!document || isVolatileDocumentKey(pageKey)) return undefined
  const text = getCachedPageText(pageKey.pageId) ?? sdkGetPageText(document, pageKey.page - 1)
  return Promise.resolve(text).catch(() => undefined)
}

/** Keeps what is selected of a page's own text. Only corners and words: the state is saved and has no use for more. */
export function selectPageText({ pageId }: PageKey, quads: readonly TextQuad[] | null): void {
  const kept = quads?.map(({ topLeft, topRight, bottomRight, bottomLeft, text }) => ({
    ...{ topLeft, topRight, bottomRight, bottomLeft, text },
  }))
  setTextSelect(kept ? { [pageId]: kept } : null)
}

/** Marks the selected text of the page or, without any, the word at the point. */
export const markupTextAtPoint =
  (pageKey: PageKey, toolId: TextMarkupType, point: PagePoint | undefined): Thunk<Promise<void>> =>
  async (_dispatch, getState) => {
    const selected = getTextSelect(getState())?.[pageKey.pageId]
    const text = selected || !point ? undefined : await getCachedPageText(pageKey.pageId)
    const quads = selected ?? (text && point && wordAtPoint(text, point))
    if (!quads?.length) return
    const annotation = normalizeAnnotation({
      ...createAnnotationBaseForPage(pageKey, { tool: TOOL_CATALOGUE[toolId] }),
      ...textLinesToMarkup(quads),
      type: toolId,
    })
    await canvasPageAnnotationsCreate(pageKey, withComputedBounds(annotation))
    announce(`${TOOL_CATALOGUE[toolId].visibleName} added on page ${pageKey.page}`)
  }

export const selectAllPageText =
  (pageKey: PageKey, document: AnyDocument): Thunk<Promise<void>> =>
  async () => {
    const { lines } = await sdkGetPageText(document, pageKey.page - 1)
    selectPageText(pageKey, lines.length > 0 ? lines : null)
    announce(lines.length > 0 ? `All text of page ${pageKey.page} is selected` : `Page ${pageKey.page} has no text`)
  }
