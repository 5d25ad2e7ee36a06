import { type ComponentType, memo, startTransition, useEffect, useMemo, useState } from 'react'
import { useIsLater } from '@/core/hooks/timers'
import { getState, useStoreSelector } from '@/core/store/access'
import { type DocumentKey, isMultiBookPartKey, type PageKey, pageKeyOf } from '@/core/values/document-keys'
import { getBookSelection } from '@/documents/annotations/selection'
import { getPageById } from '@/documents/store/pages-slice'
import { getFocusedDocumentPageKey, getLastClickedPageId, setLastClickedPageId } from '@/documents/store/viewer-state'
import { isOnPage, useToolsAnnotation } from '../toolbox/edited-annotation'
import type { SceneItem } from '../viewport/scene'
import { useItemViewportDistance, useViewportEvent } from '../viewport/viewport-context'
import type { ViewportInstance } from '../viewport/viewport-instance'
import { type PageContentProps, VisibleContent } from './page-content'
import { PageImage } from './page-image'
import { PageLabel } from './page-label'
import { PageWords } from './page-words'

/** Milliseconds */
const CONTENT_DELAY = 50

/** Pages that rush by get nothing that can be touched. */
export function useHasContent(viewport: ViewportInstance, itemIndex: number): boolean {
  const [hasContent, setHasContent] = useState(false)
  const isTime = useIsLater(CONTENT_DELAY)
  const update = () => {
    const isCalm = viewport.isIdle || Date.now() - viewport.lastTransform > CONTENT_DELAY
    if (isTime && !hasContent && isCalm && viewport.isSceneItemVisible(itemIndex, 2)) {
      startTransition(() => setHasContent(true))
    }
  }
  useEffect(update)
  useViewportEvent(viewport, 'onIdle', update)
  return hasContent
}

/** In a combined view every page is a document of its own: only so many load what belongs to them. */
const FETCHED_PAGES = 16

/** Of a page of a combined view that is neither near nor in focus */
function useCannotFetch(viewport: ViewportInstance, itemIndex: number, pageKey: PageKey): boolean {
  const isPart = isMultiBookPartKey(pageKey)
  const [isFar, setIsFar] = useState(isPart)
  useItemViewportDistance(isPart ? viewport : null, itemIndex, (place) => {
    setIsFar(isPart && (place?.distanceIndex ?? FETCHED_PAGES) >= FETCHED_PAGES)
  })
  const isFocused = useStoreSelector((state) => getFocusedDocumentPageKey(state)?.pageId === pageKey.pageId)
  return isFar && !isFocused
}

interface VisiblePageProps {
  readonly viewport: ViewportInstance
  readonly documentKey: DocumentKey
  readonly item: SceneItem
  readonly itemIndex: number
  /** Between the pages, in points */
  readonly margin: number
  readonly contentComponent: ComponentType<PageContentProps> | undefined
}

/** One page in its place in the scene: its pictures, and over them all that can be touched */
export const VisiblePage = memo(function VisiblePage(props: VisiblePageProps) {
  const { viewport, item, itemIndex, margin } = props
  const page = useStoreSelector(getPageById(item.key))
  const { id = item.key, index = itemIndex, dimensions, label = '' } = page ?? {}
  const ownKey = page?.documentKey
  // biome-ignore lint/correctness/useExhaustiveDependencies: an equal key is the same document.
  const pageKey = useMemo(
    () => pageKeyOf(props.documentKey, { id, index, documentKey: ownKey }),
    [id, index, props.documentKey.documentId, ownKey?.documentId],
  )
  const isSelected = useStoreSelector((state) => Object.keys(getBookSelection(state, pageKey) ?? {})[0] === id)
  const isDrawnOn = useToolsAnnotation((unfinished) => isOnPage(unfinished, pageKey))
  const hasContent = useHasContent(viewport, itemIndex)
  const cannotFetch = useCannotFetch(viewport, itemIndex, pageKey)
  if (!dimensions) return null

  function noteClick() {
    if (getLastClickedPageId(getState()) !== id) setLastClickedPageId(id)
  }
  const place = { pageKey, viewport, viewportIndex: itemIndex, dimensions }
  return (
    <div
      data-page-number={index + 1}
      className="absolute top-0 left-0 flex forced-color-adjust-none"
      style={{
        width: dimensions.width,
        height: dimensions.height,
        transform: `translate(${item.left}px, ${item.top}px)`,
        // Handles and buttons of what is worked on reach over the next page.
        zIndex: isSelected || isDrawnOn ? 2 : 1,
      }}
      onPointerDown={noteClick}
    >
      {isMultiBookPartKey(pageKey) && <PageLabel {...place} label={label} size={margin * 0.75} />}
      <div aria-hidden className="absolute inset-0 bg-white" data-cy="loadedImageTiles">
        <PageImage {...place} background={page?.extendedBackground} />
      </div>
      {hasContent && <PageWords pageKey={pageKey} pageIndex={index} viewer={viewport.viewer} />}
      {hasContent && (
        <VisibleContent
          {...place}
          documentKey={props.documentKey}
          pageIndex={index}
          cannotFetch={cannotFetch}
          component={props.contentComponent}
        />
      )}
    </div>
  )
})
