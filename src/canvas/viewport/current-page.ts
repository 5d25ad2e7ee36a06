import { useEffect, useMemo, useState } from 'react'
import { throttle } from '@/core/async/calls'
import { rectArea } from '@/core/geometry/rectangles'
import { useStableCallback } from '@/core/hooks/callbacks'
import { useStoreSelector } from '@/core/store/access'
import type { RootState } from '@/core/store/root-state'
import { type DocumentKey, makePageKey, type PageKey } from '@/core/values/document-keys'
import type { PageRecord } from '@/documents/store/page-records'
import { getPageAtIndex } from '@/documents/store/pages-slice'
import type { ViewportInstance } from './viewport-instance'

type Viewport = ViewportInstance | null | undefined

const READ_INTERVAL_MS = 150

/** What something reads off the view. The component is drawn again a few times a second at most, and only for news. */
function useViewportReading<T extends number | boolean>(
  viewport: Viewport,
  read: (viewport: ViewportInstance) => T,
  start: T,
): T {
  const readNow = useStableCallback(() => (viewport ? read(viewport) : start))
  const [value, setValue] = useState(readNow)
  useEffect(() => {
    const update = () => setValue(readNow())
    const updateSoon = throttle(update, READ_INTERVAL_MS, { eager: true })
    const listener = () => void updateSoon().catch(() => undefined)
    const stops = viewport && [viewport.onTransform(listener), viewport.onSceneChangeEvent(listener)]
    update()
    return () => {
      for (const stop of stops ?? []) stop()
      updateSoon.cancel()
    }
  }, [viewport, readNow])
  return value
}

/** From 0 */
export const useCurrentPageIndex = (viewport: Viewport): number =>
  useViewportReading(viewport, ({ viewer }) => viewer.getCurrentPage(), 0)

/** The key of a page; of the document itself where it has no such page */
export const pageKeyAt =
  <Key extends DocumentKey | null | undefined>(documentKey: Key, index: number | null | undefined) =>
  (state: RootState): PageKey | Key =>
    keyOf(documentKey, documentKey && typeof index === 'number' ? findPage(documentKey, index)(state) : null)

const findPage = (documentKey: DocumentKey, index: number) => getPageAtIndex(documentKey.documentId, index)

const keyOf = <Key>(documentKey: Key, page: PageRecord | null): PageKey | Key =>
  page?.documentKey ? makePageKey({ pageId: page.id, index: page.index, documentKey: page.documentKey }) : documentKey

export function useCurrentPageKey<Key extends DocumentKey | null | undefined>(
  viewport: Viewport,
  documentKey: Key,
): PageKey | Key {
  const index = useCurrentPageIndex(viewport)
  const page = useStoreSelector((state) => (documentKey ? findPage(documentKey, index)(state) : null))
  return useMemo(() => keyOf(documentKey, page), [documentKey, page])
}

export const useThrottledViewportScale = (viewport: Viewport): number =>
  useViewportReading(viewport, (instance) => instance.getScale(), 1)

/** Whether two pages are seen about equally well: the better one is the nearest, but not by more than the ratio. */
export function usePagesShareView(viewport: Viewport, ratio = 2.65): boolean {
  return useViewportReading(viewport, (instance) => arePagesAlike(instance, ratio), false)
}

function arePagesAlike(viewport: ViewportInstance, ratio: number): boolean {
  const areas = viewport
    .getVisibleItemIndices()
    .flatMap((index) => {
      const box = viewport.getSceneItemVisibleBox(index)
      return box ? { index, area: rectArea(box) } : []
    })
    .sort((a, b) => b.area - a.area)
  const [largest, second] = areas
  if (!largest || !second?.area) return false
  return largest.index === viewport.itemViewportDistances.nearest && largest.area / second.area < ratio
}
