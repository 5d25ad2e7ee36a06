import { useContext } from 'react'
import { DocumentRefProvider } from '@/canvas/pages/viewer/document-ref'
import { DocumentViewer } from '@/canvas/pages/viewer/document-viewer'
import type { DocumentKey } from '@/core/document-keys'
import { DocumentHandleContext } from '@/documents/worker/document-handle'
import { PageContent } from '../page-content/page-content'
import { BAR_HEIGHT, DocumentBar } from './bar'

const PADDING = { top: BAR_HEIGHT, right: 0, bottom: 0, left: 0 }

function OpenDocumentBar() {
  const document = useContext(DocumentHandleContext)
  return document && <DocumentBar document={document} />
}

interface DocumentPageProps {
  readonly documentKey: DocumentKey
  readonly onOpenDocumentError: (failure: unknown) => void
}

/** An open document with the few controls that drawing on it takes */
export function DocumentPage(props: DocumentPageProps) {
  return (
    <DocumentRefProvider>
      <DocumentViewer {...props} padding={PADDING} pageContentComponent={PageContent} className="dark bg-desk">
        <OpenDocumentBar />
      </DocumentViewer>
    </DocumentRefProvider>
  )
}
