import { useContext } from 'react'
import { useCanvasContextMenu } from '@/canvas/interaction/context-menu/canvas-context-menu'
import { selectPageText } from '@/canvas/interaction/page-text'
import { sentenceAtPoint } from '@/canvas/interaction/text-geometry'
import type { PagePoint } from '@/core/geometry/points'
import { quadToRect } from '@/core/geometry/quads'
import { type EdgeRect, rectCenter } from '@/core/geometry/rectangles'
import { getState, useStoreSelector } from '@/core/store/access'
import { type DocumentKey, pageKeyOf } from '@/core/values/document-keys'
import { DocumentHandleContext } from '@/documents/opening/document-handle'
import type { HitPlace } from '@/documents/opening/text-search'
import { getPageAtIndex } from '@/documents/store/pages-slice'
import { can } from '@/documents/store/role-permissions'
import { getDocumentRole } from '@/documents/worker/open-documents'
import { sdkGetPageText } from '@/documents/worker/pdf-worker-client'
import { announce } from '@/ui/toasts/announce'

/** Selects the sentence of a hit and opens the menu of selected words: so it is marked without a mouse. */
export function useHitMenu(documentKey: DocumentKey) {
  const menu = useCanvasContextMenu()
  const pdfDocument = useContext(DocumentHandleContext)
  const role = useStoreSelector(getDocumentRole(documentKey))
  return async ({ pageIndex, index }: HitPlace, left: number, top: number) => {
    const [quad] = getState().ui.canvasSearchResults?.results[pageIndex]?.[index]?.quads ?? []
    const page = getPageAtIndex(documentKey.documentId, pageIndex)(getState())
    if (!menu || !pdfDocument || !quad || !page) return
    const pagePoint: PagePoint = rectCenter(quadToRect(quad) as EdgeRect<'page'>)
    const sentence = sentenceAtPoint(await sdkGetPageText(pdfDocument, pageIndex), pagePoint)
    if (!sentence) return
    const pageKey = pageKeyOf(documentKey, page)
    selectPageText(pageKey, sentence)
    announce(`Selected: ${sentence.map(({ text }) => text.trim()).join(' ')}`)
    const cannotWrite = !can('document/markup', role)
    menu.open({ left, top, kind: 'text', pageKey, pagePoint, annotationIds: null, cannotWrite, pdfDocument })
  }
}
