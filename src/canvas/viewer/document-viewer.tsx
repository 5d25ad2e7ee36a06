import './viewer.css'
import {
  type ComponentType,
  type ReactNode,
  type Ref,
  useEffect,
  useImperativeHandle,
  useMemo,
  useRef,
  useState,
} from 'react'
import type { Point } from '@/core/geometry/points'
import type { Sides } from '@/core/geometry/rectangles'
import { useLatestRef } from '@/core/hooks/values'
import type { ModifierShortcut } from '@/core/keyboard/keys'
import { hasEventMark } from '@/core/messaging/event-marks'
import { getState, useStoreSelector } from '@/core/store/access'
import {
  type DocumentKey,
  documentKeyString,
  isBookDocumentKey,
  isMultiBookDocumentKey,
  isMultiBookKey,
} from '@/core/values/document-keys'
import { canvasBookSelectionClear } from '@/documents/annotations/selection'
import { PdfDocumentComponent } from '@/documents/opening/document-handle'
import { getLayersOfDocument } from '@/documents/store/layers'
import { getDocumentPageIds, getPageById } from '@/documents/store/pages-slice'
import { getViewSetting } from '@/documents/store/tabs'
import { resetSettings, setFocusedDocumentPageKey, setHiddenLayerIds } from '@/documents/store/viewer-state'
import type { DocumentViewerInstance } from '../viewport/viewer-interface'
import { EViewport } from '../viewport/viewport'
import type { ViewportInstance } from '../viewport/viewport-instance'
import { showDocumentToConsole } from './document-pages'
import { useDocumentRef } from './document-ref'
import { createDocumentViewer, type ViewerState } from './document-viewer-instance'
import { useHyperlinkCreationCleanup } from './hyperlink-cleanup'
import { layoutPageIndex, pagesPerSpread } from './layouts'
import { useLeaveGuard } from './leave-guard'
import { LoadingDocument } from './loading-document'
import { getCanvasOverlay } from './overlay'
import type { PageContentProps } from './page-content'
import { PagesAhead } from './pages-ahead'
import { ViewFollower } from './view-follower'
import { useViewSettingsParameter } from './view-settings-parameter'
import { useViewerCommands } from './viewer-commands'
import { ViewerPages } from './viewer-pages'
import { buildViewerScene } from './viewer-scene'

export interface DocumentViewerProps {
  readonly documentKey: DocumentKey
  /** All pages of the document by default */
  readonly pages?: readonly string[] | undefined
  readonly pageContentComponent?: ComponentType<PageContentProps> | undefined
  readonly loadingComponent?: ReactNode
  readonly viewerRef?: Ref<DocumentViewerInstance>
  /** What covers the pages, in pixels, if that is known already */
  readonly padding?: Sides | undefined
  /** The part of the padding that only keeps pages off the edges */
  readonly room?: number | undefined
  readonly noViewportPadding?: boolean | undefined
  /** The modifiers with which the wheel zooms */
  readonly zoomBehavior?: ModifierShortcut | undefined
  /** Pages fade in whenever it changes. */
  readonly transitionKey?: string | undefined
  readonly onOpenDocumentError?: ((failure: unknown) => void) | undefined
  readonly className?: string | undefined
  /** Lies still over the pages. */
  readonly children?: ReactNode
}

/** Pixels that the wheel must turn to turn a page, and milliseconds until it turns the next one */
const PAGE_TURN_SCROLL = 8
const PAGE_TURN_PAUSE = 400
/** A page that is higher than the view by so many pixels counts as wholly in view. */
const PAGE_TURN_TOLERANCE = 20

/** Shows an open document: its pages, and the way through them by wheel, hand, keys and address */
export function DocumentViewer(props: DocumentViewerProps) {
  const { documentKey, viewerRef, loadingComponent, transitionKey, children } = props
  const state = useViewerState(props)
  const { scene, isContinuousMode } = state
  const latest = useLatestRef(state)
  const [viewer] = useState(() => createDocumentViewer(latest))
  useImperativeHandle(viewerRef, () => viewer, [viewer])
  const documentRef = useDocumentRef()
  const turnPage = usePageTurning(viewer, latest)

  useEffect(() => {
    showDocumentToConsole(documentKey)
  }, [documentKey])
  useEffect(() => resetSettings(documentKey.documentId), [documentKey.documentId])
  useOverlayPrivacy(documentKey)
  useViewSettingsParameter()
  useViewerCommands(documentKey, viewer)
  useLeaveGuard()
  useHyperlinkCreationCleanup(documentKey)

  function onClick(event: PointerEvent) {
    canvasBookSelectionClear(documentKey)
    if (isMultiBookKey(documentKey) && !hasEventMark(event, 'viewportClickPrevented')) setFocusedDocumentPageKey(null)
  }
  const firstShown = layoutPageIndex(state.nonContinuousPage, state)
  const spread = isContinuousMode ? 'all' : firstShown
  const fadeKey = `${transitionKey ?? spread} ${documentKeyLabel(documentKey)}`
  const [firstFadeKey] = useState(fadeKey)
  const fade = isContinuousMode ? 'viewer-fade' : 'viewer-turn'
  const hasPages = scene.items.length > 0

  return (
    <PdfDocumentComponent
      documentKey={documentKey}
      documentRef={documentRef}
      onOpenDocumentError={props.onOpenDocumentError}
      renderPages={() => (
        <EViewport
          viewer={viewer}
          scene={scene}
          padding={props.padding}
          room={props.room}
          noPadding={props.noViewportPadding}
          translationPadding={isContinuousMode ? 100 : 0}
          zoomBehavior={props.zoomBehavior}
          onClick={onClick}
          onScroll={turnPage}
          className={props.className}
          renderContent={(pages, scrollBars) => (
            <>
              {/* The first pages are wanted at once. */}
              <div key={fadeKey} className={fadeKey === firstFadeKey ? undefined : fade}>
                {pages}
              </div>
              {scrollBars}
            </>
          )}
          renderPaddedChildren={() =>
            !hasPages && <LoadingDocument documentId={documentKey.documentId}>{loadingComponent}</LoadingDocument>
          }
          staticChildren={
            <>
              <ViewFollower viewer={viewer} documentKey={documentKey} scene={scene} />
              {/* Not among the pages, which are made anew with every turn */}
              {!isContinuousMode && (
                <PagesAhead
                  documentKey={documentKey}
                  pageIds={state.allPages.slice(Math.max(0, firstShown - 2), firstShown + 4)}
                />
              )}
              {children}
            </>
          }
        >
          <ViewerPages documentKey={documentKey} scene={scene} contentComponent={props.pageContentComponent} />
        </EViewport>
      )}
    />
  )
}

const documentKeyLabel = (documentKey: DocumentKey): string =>
  isBookDocumentKey(documentKey) ? `${documentKey.bookId}-${documentKey.rev}` : documentKey.documentId

/** The index of a page that was turned to: it stays in view while pages in front of it come and go. */
function useTurnedPage(pages: readonly string[]): [index: number, turnTo: (index: number) => void] {
  const [turned, setTurned] = useState({ index: 0, pages })
  const turnTo = (index: number) => setTurned({ index, pages })
  if (turned.pages !== pages && pages.length > 0) {
    const index = pages.indexOf(turned.pages[turned.index] ?? '')
    turnTo(index < 0 ? Math.min(turned.index, pages.length - 1) : index)
  }
  return [turned.index, turnTo]
}

/** Lays the pages out as the user wants them. */
function useViewerState({ documentKey, pages }: DocumentViewerProps): ViewerState {
  const ownPages = useStoreSelector(getDocumentPageIds(documentKey))
  const allPages = pages ?? ownPages
  const fit = useStoreSelector(getViewSetting('pageFit'))
  const chosenLayout = useStoreSelector(getViewSetting('pageLayout'))
  const gridColumns = useStoreSelector(getViewSetting('pageLayoutGridColumns'))
  const horizontalLayout = useStoreSelector(getViewSetting('horizontalLayout'))
  const isContinuousWanted = useStoreSelector(getViewSetting('continuousMode'))
  const [nonContinuousPage, setNonContinuousPage] = useTurnedPage(allPages)

  const isDrawing = isBookDocumentKey(documentKey) && documentKey.kind === 'drawing'
  const layout = isDrawing && chosenLayout === 'cover' ? 'double' : chosenLayout
  const isMultiDocument = isMultiBookDocumentKey(documentKey)
  const isContinuousMode = layout === 'grid' || isMultiDocument || isContinuousWanted
  const first = layoutPageIndex(nonContinuousPage, { layout, isContinuousMode })
  const count = isContinuousMode ? allPages.length : pagesPerSpread(first, allPages.length, layout, gridColumns)
  const keyText = documentKeyString(documentKey)

  // biome-ignore lint/correctness/useExhaustiveDependencies: an equal key is the same document.
  const scene = useMemo(() => {
    const state = getState()
    return buildViewerScene({
      pages: isContinuousMode ? allPages : allPages.slice(first, first + count),
      allPages,
      // Whenever sizes change there is a new list of pages, too.
      getDocumentPage: (id) => getPageById(id)(state),
      documentKey,
      isMultiDocument,
      layout,
      fit,
      horizontalLayout,
      pageLayoutGridColumns: gridColumns,
    })
  }, [allPages, first, count, isContinuousMode, keyText, isMultiDocument, layout, fit, horizontalLayout, gridColumns])

  return { allPages, scene, layout, fit, isContinuousMode, nonContinuousPage, setNonContinuousPage }
}

/** Where only a few pages are shown, the wheel turns to the next ones once all of them are in view. */
function usePageTurning(viewer: DocumentViewerInstance, latest: { readonly current: ViewerState }) {
  const isLocked = useRef(false)
  return ({ y }: Point, viewport: ViewportInstance) => {
    const { isContinuousMode, scene } = latest.current
    if (isContinuousMode || isLocked.current || Math.abs(y) < PAGE_TURN_SCROLL) return
    const height = (scene.height ?? 0) * viewport.getTargetScale()
    if (height > viewport.getContentDimensions().height + PAGE_TURN_TOLERANCE) return
    isLocked.current = true
    setTimeout(() => {
      isLocked.current = false
    }, PAGE_TURN_PAUSE)
    if (y < 0) viewer.goPrev()
    else viewer.goNext()
  }
}

/** Nobody else's layers are to be seen through another document. */
function useOverlayPrivacy({ documentId }: DocumentKey): void {
  const isOverlaid = useStoreSelector((state) => getCanvasOverlay(state) !== null)
  const layers = useStoreSelector(getLayersOfDocument(documentId))
  useEffect(() => {
    if (!isOverlaid) return
    const privateLayers = Object.values(layers ?? {}).filter(({ isPrivate }) => isPrivate)
    setHiddenLayerIds(
      documentId,
      privateLayers.map(({ id }) => id),
    )
  }, [isOverlaid, layers, documentId])
}
