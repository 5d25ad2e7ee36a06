import { Suspense, useEffect } from 'react'
import { CanvasContextMenuRoot } from '@/canvas/interaction/context-menu/canvas-context-menu'
import { DocumentRefProvider } from '@/canvas/viewer/document-ref'
import { DocumentViewer } from '@/canvas/viewer/document-viewer'
import { lazyPart } from '@/core/async/load-part'
import { useSwipesWithin } from '@/core/hooks/leaving'
import { dispatch, useStoreSelector } from '@/core/store/access'
import type { DocumentKey } from '@/core/values/document-keys'
import { usePageViewAnalytics } from '@/document-actions/page-views'
import { offloadDocumentData, restoreDocumentData } from '@/documents/opening/document-offload'
import { getDocumentById } from '@/documents/store/documents-slice'
import { can } from '@/documents/store/role-permissions'
import { getDocumentRole } from '@/documents/worker/open-documents'
import { useSignatureTool } from '@/signatures/bank/signature-tool-keys'
import { announce } from '@/ui/toasts/announce'
import { usePanKey } from '../document-canvas/pan-key'
import { usePenEraser } from '../document-canvas/pen-eraser'
import { useToolRights } from '../document-canvas/tool-rights'
import { NewLayerDialogProvider } from '../layers/dialogs/new-layer-dialog'
import { resetFilters } from '../markup-list/view-state'
import { ExternalDocumentDialog } from '../notices/external-document-dialog'
import { PageContent } from '../page-content/page-content'
import { ROOM } from '../panels/grid/canvas-grid'
import { isLiveDocument } from '../route/live-document'
import { SelectionDataProvider } from '../selection/selection-data'
import { DocumentFrame } from './document-frame'

/** Only what is on the screen is in memory; whoever comes back to this tab also sees what was drawn in another one. */
function useDocumentData({ documentId }: DocumentKey): void {
  useEffect(() => {
    const onFocus = () => {
      // A failure has been told.
      if (document.visibilityState === 'visible') dispatch(restoreDocumentData({ documentId })).catch(() => undefined)
    }
    document.addEventListener('visibilitychange', onFocus)
    // Windows may stand side by side.
    window.addEventListener('focus', onFocus)
    return () => {
      document.removeEventListener('visibilitychange', onFocus)
      window.removeEventListener('focus', onFocus)
      void dispatch(offloadDocumentData({ documentId }))
    }
  }, [documentId])
}

/** Among many tabs, the document's name comes first. */
function useWindowTitle({ documentId }: DocumentKey): void {
  const title = useStoreSelector((state) => getDocumentById(documentId)(state)?.title)
  useEffect(() => {
    const before = document.title
    if (title) {
      document.title = `${title} – ${before}`
      // Screen readers say the window's title only when they come to the window.
      announce(title)
    }
    return () => {
      document.title = before
    }
  }, [title])
}

/** Nobody else is there before the document is. */
const LiveSession = lazyPart(async () => (await import('@/canvas/live/live-session')).LiveSession, Infinity)

/** What was looked for in one document would hide the markups of another. */
function useOwnMarkupFilters({ documentId }: DocumentKey): void {
  // biome-ignore lint/correctness/useExhaustiveDependencies: each document begins without filters.
  useEffect(() => () => void resetFilters(), [documentId])
}

interface DocumentPageProps {
  readonly documentKey: DocumentKey
  /** What is drawn on a document before that might belong to an older version of it. */
  readonly isResolved?: boolean
  readonly onOpenDocumentError: (failure: unknown) => void
}

/** An open document with the few controls that drawing on it takes */
export function DocumentPage({ isResolved = true, ...props }: DocumentPageProps) {
  useDocumentData(props.documentKey)
  useWindowTitle(props.documentKey)
  useOwnMarkupFilters(props.documentKey)
  useSwipesWithin()
  useToolRights(props.documentKey)
  usePanKey()
  usePenEraser()
  useSignatureTool()
  usePageViewAnalytics('QuilloryPDF.PageView.Canvas')
  const role = useStoreSelector(getDocumentRole(props.documentKey))
  const isLive = useStoreSelector(isLiveDocument(props.documentKey.documentId))
  return (
    <DocumentRefProvider>
      <NewLayerDialogProvider>
        <CanvasContextMenuRoot>
          <ExternalDocumentDialog documentId={props.documentKey.documentId} />
          <SelectionDataProvider documentKey={props.documentKey} canMarkup={can('document/markup', role)}>
            <DocumentViewer
              {...props}
              room={ROOM}
              pageContentComponent={isResolved ? PageContent : undefined}
              className="dark bg-desk"
            >
              {isLive && (
                <Suspense>
                  <LiveSession documentId={props.documentKey.documentId} />
                </Suspense>
              )}
              <DocumentFrame documentKey={props.documentKey} />
            </DocumentViewer>
          </SelectionDataProvider>
        </CanvasContextMenuRoot>
      </NewLayerDialogProvider>
    </DocumentRefProvider>
  )
}
