import { useContext, useEffect } from 'react'
import { CanvasContextMenuRoot } from '@/canvas/interaction/context-menu/canvas-context-menu'
import { DocumentRefProvider } from '@/canvas/viewer/document-ref'
import { DocumentViewer } from '@/canvas/viewer/document-viewer'
import { dispatch, useStoreSelector } from '@/core/store/access'
import type { DocumentKey } from '@/core/values/document-keys'
import { DocumentHandleContext } from '@/documents/opening/document-handle'
import { offloadDocumentData, restoreDocumentData } from '@/documents/opening/document-offload'
import { getDocumentById } from '@/documents/store/documents-slice'
import { can } from '@/documents/store/role-permissions'
import { getDocumentRole } from '@/documents/worker/open-documents'
import { NewLayerDialogProvider } from '../layers/dialogs/new-layer-dialog'
import { useVisibleDrawing } from '../layers/focus-mode/visible-drawing'
import { PageContent } from '../page-content/page-content'
import { SelectionMenu } from '../selection/menu/selection-menu'
import { SelectionDataProvider } from '../selection/selection-data'
import { MarkupToolbar, TOOLBAR_SIZE, useMarkupToolbarHeight } from '../toolbars/markup-toolbar/markup-toolbar'
import { useToolKeys } from '../toolbars/tool-selection'
import { BAR_HEIGHT, DocumentBar } from './bar'
import { Favorites } from './favorites'
import { Panels } from './panels'
import { ScaleControls } from './scale-controls'

/** Paper touches neither the bar nor the window. */
const ROOM = 12
const PADDING = { top: BAR_HEIGHT + TOOLBAR_SIZE + ROOM, right: ROOM, bottom: ROOM, left: ROOM }

function OpenDocumentBar({ documentKey }: Pick<DocumentPageProps, 'documentKey'>) {
  const document = useContext(DocumentHandleContext)
  const height = useMarkupToolbarHeight()
  useToolKeys(documentKey)
  return (
    document && (
      <>
        <DocumentBar document={document} />
        <div className="dark absolute inset-x-0 z-20" style={{ top: BAR_HEIGHT, height }}>
          <MarkupToolbar documentKey={documentKey} />
        </div>
      </>
    )
  )
}

/** Only what is on the screen is in memory; whoever comes back to this tab also sees what was drawn in another one. */
function useDocumentData({ documentId }: DocumentKey): void {
  useEffect(() => {
    const onFocus = () => {
      // A failure has been told.
      if (document.visibilityState === 'visible') dispatch(restoreDocumentData({ documentId })).catch(() => undefined)
    }
    document.addEventListener('visibilitychange', onFocus)
    return () => {
      document.removeEventListener('visibilitychange', onFocus)
      void dispatch(offloadDocumentData({ documentId }))
    }
  }, [documentId])
}

/** Among many tabs, the document's name comes first. */
function useWindowTitle({ documentId }: DocumentKey): void {
  const title = useStoreSelector((state) => getDocumentById(documentId)(state)?.title)
  useEffect(() => {
    const before = document.title
    if (title) document.title = `${title} – ${before}`
    return () => {
      document.title = before
    }
  }, [title])
}

interface DocumentPageProps {
  readonly documentKey: DocumentKey
  readonly onOpenDocumentError: (failure: unknown) => void
}

/** An open document with the few controls that drawing on it takes */
export function DocumentPage(props: DocumentPageProps) {
  useDocumentData(props.documentKey)
  useWindowTitle(props.documentKey)
  useVisibleDrawing(props.documentKey)
  const role = useStoreSelector(getDocumentRole(props.documentKey))
  return (
    <DocumentRefProvider>
      <NewLayerDialogProvider>
        <CanvasContextMenuRoot>
          <SelectionDataProvider documentKey={props.documentKey} canMarkup={can('document/markup', role)}>
            <DocumentViewer
              {...props}
              padding={PADDING}
              room={ROOM}
              pageContentComponent={PageContent}
              className="dark bg-desk"
            >
              <OpenDocumentBar documentKey={props.documentKey} />
              <Panels documentKey={props.documentKey} top={BAR_HEIGHT + TOOLBAR_SIZE} />
              <ScaleControls documentKey={props.documentKey} />
              <Favorites documentKey={props.documentKey} top={BAR_HEIGHT + TOOLBAR_SIZE} />
              <SelectionMenu />
            </DocumentViewer>
          </SelectionDataProvider>
        </CanvasContextMenuRoot>
      </NewLayerDialogProvider>
    </DocumentRefProvider>
  )
}
