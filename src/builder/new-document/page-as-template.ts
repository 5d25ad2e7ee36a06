import { PDF_MIME_TYPE } from '@/core/files/file-types'
import { getState } from '@/core/store/access'
import type { PageKey } from '@/core/values/document-keys'
import { withExportOptions } from '@/document-actions/export'
import { exportDocumentAs } from '@/documents/files/document-export'
import { getDocumentById } from '@/documents/store/documents-slice'
import { openNewDocumentDialog } from './open-dialog'

/** Lets the user make a template of the page, with all that is drawn on it. */
export async function makeTemplateOfPage({ documentId, page }: Pick<PageKey, 'documentId' | 'page'>): Promise<void> {
  const pdf = await withExportOptions(documentId, (document, changes) =>
    exportDocumentAs(document, PDF_MIME_TYPE, { ...changes, withGrouping: true, pages: [page - 1] }),
  )
  const title = getDocumentById(documentId)(getState())?.title ?? 'New Document'
  openNewDocumentDialog({
    view: 'customTemplates',
    templateSource: new File([pdf], title, { type: PDF_MIME_TYPE }),
  })
}
