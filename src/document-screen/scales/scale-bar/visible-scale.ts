import { useEffect, useMemo } from 'react'
import { isMeasurementType } from '@/annotations/kinds'
import { selectCurrentToolRecord } from '@/canvas/toolbox/current-tool'
import { useCurrentPageIndex, usePagesShareView } from '@/canvas/viewport/current-page'
import type { ViewportInstance } from '@/canvas/viewport/viewport-instance'
import { useStoreSelector } from '@/core/store/access'
import { type DocumentKey, type PageKey, pageKeyOf } from '@/core/values/document-keys'
import { getPageScale, inUnitsOfPage, type PageScale } from '@/documents/store/page-scales'
import { getDocumentPageIds, getPageById } from '@/documents/store/pages-slice'
import { getLastClickedPageId } from '@/documents/store/viewer-state'
import { scaleBannerPage } from '@/sync/annotation-intents/scale-banner'

interface VisibleScale {
  /** The page that the user works on */
  readonly pageKey: PageKey | undefined
  readonly scale: PageScale | undefined
  /** The user is about to measure on a page that has no scale. */
  readonly isWanted: boolean
}

/** Undefined for a page that the document doesn't have */
export function usePageKey(documentKey: DocumentKey, pageId: string): PageKey | undefined {
  const page = useStoreSelector(getPageById(pageId))
  return useMemo(() => (page ? pageKeyOf(documentKey, page) : undefined), [documentKey, page])
}

export function usePageKeyAt(documentKey: DocumentKey, index: number): PageKey | undefined {
  const pageId = useStoreSelector((state) => getDocumentPageIds(documentKey)(state)[index] ?? '')
  return usePageKey(documentKey, pageId)
}

export function useVisibleScale(viewport: ViewportInstance | null, documentKey: DocumentKey): VisibleScale {
  const inView = usePageKeyAt(documentKey, useCurrentPageIndex(viewport))
  const clicked = usePageKey(documentKey, useStoreSelector(getLastClickedPageId) ?? '')
  const pageKey = clicked ?? inView
  const scale = useStoreSelector((state) => {
    const ofPage = getPageScale(state, pageKey?.pageId)
    return ofPage && inUnitsOfPage(state, pageKey?.pageId, ofPage)
  })
  const isMeasuring = useStoreSelector((state) => {
    const tool = selectCurrentToolRecord(state)
    return isMeasurementType(tool?.type ?? tool?.name)
  })
  const isShared = usePagesShareView(viewport)
  const isWanted = isMeasuring && !scale && !isShared && pageKey !== undefined && pageKey.pageId === inView?.pageId
  return { pageKey, scale, isWanted }
}

/** While a page asks for its scale, what is measured there doesn't wait for one. */
export function useAskingPage(pageKey: PageKey | undefined, isAsking: boolean): void {
  useEffect(() => {
    if (!isAsking || !pageKey) return
    scaleBannerPage.bannerPageKey = pageKey
    return () => {
      scaleBannerPage.bannerPageKey = null
    }
  }, [pageKey, isAsking])
}
