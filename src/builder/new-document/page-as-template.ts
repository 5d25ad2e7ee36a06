import { PDF_MIME_TYPE } from '@/core/files/file-types'
import { getState } from '@/core/store/access'
import type { PageKey } from '@/core/values/document-keys'
import { withExportOptions } from '@/document-actions/export'
import { exportDocumentAs } from '@/documents/files/document-export'
import { getDocumentById } from '@/documents/store/documents-slice'
import { getDocumentPageIds } from '@/documents/store/pages-slice'
import { openNewDocumentDialog } from './open-dialog'

/** Lets the user make a template of the page, or of another one, with all that is drawn on it. */
export async function makeTemplateOfPage({ documentId, page }: Pick<PageKey, 'documentId' | 'page'>): Promise<void> {
  const title = getDocumentById(documentId)(getState())?.title ?? 'New Document'
  openNewDocumentDialog({
    view: 'customTemplates',
    templateSource: {
      title,
      pageIndex: page - 1,
      countPages: async () => getDocumentPageIds(documentId)(getState()).length,
      // One page is there at once, whatever the document has.
      findPage: (index) =>
        withExportOptions(documentId, async (document, changes) => {
          const options = { ...changes, withGrouping: true, pages: [index] }
          const pdf = await exportDocumentAs(document, PDF_MIME_TYPE, options)
          return { file: new File([pdf], title, { type: PDF_MIME_TYPE }), pageIndex: 0 }
        }),
    },
  })
}
