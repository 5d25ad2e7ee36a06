import { UnexpectedError } from '@/core/errors'
import { PDF_MIME_TYPE } from '@/core/files/file-types'
import { getState } from '@/core/store/access'
import type { PageKey } from '@/core/values/document-keys'
import { withExportOptions } from '@/document-actions/export'
import { exportDocumentAs } from '@/documents/files/document-export'
import { getDocumentById } from '@/documents/store/documents-slice'
import { getDocumentPageIds } from '@/documents/store/pages-slice'
import { openNewDocumentDialog } from './open-dialog'

/** Lets the user make a template of the page, or of another one, with all that is drawn on it. */
export async function makeTemplateOfPage({
  documentId,
  pageId,
}: Pick<PageKey, 'documentId' | 'pageId'>): Promise<void> {
  // The number that the user sees goes on meaning the same page, whatever is added or moved meanwhile.
  const pageIds = getDocumentPageIds(documentId)(getState())
  const title = getDocumentById(documentId)(getState())?.title ?? 'New Document'
  openNewDocumentDialog({
    view: 'customTemplates',
    templateSource: {
      title,
      pageIndex: Math.max(0, pageIds.indexOf(pageId)),
      countPages: async () => pageIds.length,
      // One page is there at once, whatever the document has.
      findPage: (index) =>
        withExportOptions(documentId, async (document, changes) => {
          const place = getDocumentPageIds(documentId)(getState()).indexOf(pageIds[index] ?? '')
          UnexpectedError.assert(place >= 0, 'The page for a template has gone')
          const options = { ...changes, withGrouping: true, pages: [place] }
          const pdf = await exportDocumentAs(document, PDF_MIME_TYPE, options)
          return { file: new File([pdf], title, { type: PDF_MIME_TYPE }), pageIndex: 0 }
        }),
    },
  })
}
