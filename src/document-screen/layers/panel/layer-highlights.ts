import { useEffect, useMemo, useRef } from 'react'
import type { ViewportInstance } from '@/canvas/viewport/viewport-instance'
import { useStableCallback } from '@/core/hooks/callbacks'
import { useDebouncedCallback } from '@/core/hooks/timers'
import { getState, useStoreSelector } from '@/core/store/access'
import type { RootState } from '@/core/store/root-state'
import { type DocumentKey, pageKeyOf } from '@/core/values/document-keys'
import { type AnnotationMap, getPageAnnotationMap } from '@/documents/annotations/collection'
import {
  canvasAnnotationsHighlightsSet,
  getHighlights,
  HIGHLIGHT_HOVER,
  type Highlights,
  highlightsForAnnotations,
} from '@/documents/annotations/selection'
import { getLayersOfDocument, layerIdOf } from '@/documents/store/layers'
import { getDocumentPageIds, getPageById } from '@/documents/store/pages-slice'

const HOVER_DEBOUNCE_MS = 30

/** The markups of the pages in view */
function markupsInView(state: RootState, documentKey: DocumentKey, viewport: ViewportInstance | null): AnnotationMap[] {
  if (!viewport) return []
  const { first, last } = viewport.getVisibleItemsRange()
  return getDocumentPageIds(documentKey.documentId)(state)
    .slice(first, last + 1)
    .flatMap((pageId) => {
      const page = getPageById(pageId)(state)
      const markups = page && getPageAnnotationMap(state, pageKeyOf(documentKey, page))
      return markups ? [markups] : []
    })
}

interface LayerHighlights {
  /** The layers of the markups that the pointer is over on the page */
  readonly highlighted: ReadonlySet<string>
  /** Shows what a layer has in view. */
  readonly enter: (layerId: string) => void
  readonly leave: () => void
}

/** Shows on the pages which markups a layer has, and in the list to which layers the markups under the pointer belong. */
export function useLayerHighlights(documentKey: DocumentKey, viewport: ViewportInstance | null): LayerHighlights {
  const own = useRef<Highlights>(undefined)
  const highlights = useStoreSelector(getHighlights)
  const highlighted = useMemo(() => {
    const layerIds = new Set<string>()
    const ids = Object.keys(highlights ?? {})
    if (ids.length === 0 || highlights === own.current) return layerIds
    const layers = getLayersOfDocument(documentKey.documentId)(getState())
    for (const markups of markupsInView(getState(), documentKey, viewport)) {
      for (const id of ids) if (markups[id]) layerIds.add(layerIdOf(markups[id], layers))
    }
    return layerIds
  }, [highlights, documentKey, viewport])

  const highlight = useStableCallback((layerId: string) => {
    const markups = markupsInView(getState(), documentKey, viewport).flatMap((onPage) => Object.values(onPage))
    const layers = getLayersOfDocument(documentKey.documentId)(getState())
    own.current = highlightsForAnnotations(
      markups.filter((markup) => layerIdOf(markup, layers) === layerId),
      HIGHLIGHT_HOVER,
    )
    canvasAnnotationsHighlightsSet(own.current)
  })
  const enter = useDebouncedCallback(highlight, HOVER_DEBOUNCE_MS, true)
  const leave = useStableCallback(() => {
    enter.cancel()
    if (getHighlights(getState()) === own.current) canvasAnnotationsHighlightsSet({})
  })
  useEffect(() => leave, [leave])
  return { highlighted, enter, leave }
}
