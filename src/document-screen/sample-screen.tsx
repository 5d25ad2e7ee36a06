import type { ComponentProps, ReactNode } from 'react'
import { expect, vi } from 'vitest'
import { page } from 'vitest/browser'
import { CanvasContextMenuRoot } from '@/canvas/interaction/context-menu/canvas-context-menu'
import { DocumentViewer } from '@/canvas/viewer/document-viewer'
import type { DocumentViewerInstance } from '@/canvas/viewport/viewer-interface'
import { replaceLocation } from '@/core/navigation/browser-history'
import type { DocumentKey } from '@/core/values/document-keys'
import { newId } from '@/core/values/ids'
import { keepFile } from '@/documents/opening/sample-document'
import { addDocument } from '@/documents/store/documents-slice'
import { addActiveTab } from '@/documents/store/tabs'
import { ShownDialogs } from '@/ui/kit/dialog/shown-dialog'
import { mount } from '@/ui/kit/mount'

/** For tests: opens a file with these pages, and beside them what the document screen shows there. */
export async function openBesidePages(
  pages: Parameters<typeof keepFile>[1],
  draw: (documentKey: DocumentKey) => ReactNode,
  options?: Parameters<typeof keepFile>[2],
  pageContentComponent?: ComponentProps<typeof DocumentViewer>['pageContentComponent'],
) {
  await page.viewport(900, 600)
  // Else it opens at the page where the test before has ended.
  replaceLocation((location) => ({ ...location, hash: '' }))
  // Tests that run at the same time share the files of this device.
  const documentId = newId()
  await keepFile(documentId, pages, options)
  addDocument({ id: documentId, title: 'Plan', role: 'owner' })
  addActiveTab({ id: documentId, documentId })
  const documentKey = { documentId }
  const ref: { current: DocumentViewerInstance | null } = { current: null }
  mount(
    <CanvasContextMenuRoot>
      <div style={{ width: 900, height: 600 }}>
        <DocumentViewer
          documentKey={documentKey}
          viewerRef={ref}
          padding={{ left: 300, top: 0, right: 0, bottom: 0 }}
          pageContentComponent={pageContentComponent}
        >
          <div className="dark absolute inset-y-0 left-0 w-[300px] bg-back-100 text-fore-100">{draw(documentKey)}</div>
        </DocumentViewer>
      </div>
      <ShownDialogs />
    </CanvasContextMenuRoot>,
  )
  const viewer = await vi.waitFor(() => {
    expect(ref.current?.viewport?.getScene()?.items).toHaveLength(pages.length)
    return ref.current as DocumentViewerInstance
  })
  return { documentKey, viewer }
}
