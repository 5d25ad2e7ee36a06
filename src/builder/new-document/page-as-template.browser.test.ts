import { expect, test, vi } from 'vitest'
import { getState } from '@/core/store/access'
import { createVirtualDocumentAction } from '@/documents/operations/document-edits'
import { getDocumentPageIds } from '@/documents/store/pages-slice'
import { samplePdf } from '@/engine/sample-pdf'
import { addToVirtualDocument, changePagesWithHistory } from '../document-builder/page-history'
import { openNewDocumentDialog } from './open-dialog'
import { makeTemplateOfPage } from './page-as-template'
import { measurePage } from './template-source'

vi.mock(import('./open-dialog'), async (load) => ({ ...(await load()), openNewDocumentDialog: vi.fn() }))

test('a template is made of the page that was chosen, wherever it has moved meanwhile', async () => {
  const documentId = createVirtualDocumentAction()
  const pages = [{}, { entries: '/Rotate 90' }, {}]
  await addToVirtualDocument(documentId, [new File([samplePdf(pages)], 'a.pdf', { type: 'application/pdf' })])
  const [, pageId = ''] = getDocumentPageIds(documentId)(getState())
  await makeTemplateOfPage({ documentId, pageId })
  const source = vi.mocked(openNewDocumentDialog).mock.lastCall?.[0]?.templateSource
  await changePagesWithHistory(documentId, { type: 'movePages', ids: [pageId], before: null })
  const found = await source?.findPage(source.pageIndex)
  const { width = 0, height = 0 } = found ? await measurePage(found) : {}
  expect(width).toBeGreaterThan(height)
})
