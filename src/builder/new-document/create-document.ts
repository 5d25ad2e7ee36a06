import type { CustomTemplate } from '@/account/custom-templates'
import { UnexpectedError } from '@/core/errors'
import { getState } from '@/core/store/access'
import { disposeAfter } from '@/documents/files/document-export'
import { getOrientedPageSize, PAGE_SIZES } from '@/documents/store/page-sizes'
import { loadDocument } from '@/documents/worker/open-documents'
import { sdkCreateBlankDocumentFile } from '@/documents/worker/pdf-worker-client'
import { createLocalDocument } from '@/sync/local-documents'
import { type DocumentDraft, paperColorHex, toPageSize, usualPageSize } from './document-draft'

const WHITE = '#FFFFFF'

/** The PDF that a draft describes */
export async function createBlankFile(draft: DocumentDraft, template: CustomTemplate | undefined): Promise<File> {
  const { title, orientation, grid } = draft
  const size = toPageSize(template?.pageSize ?? draft.pageSize)
  UnexpectedError.assert(size, 'A page has no size', { pageSize: draft.pageSize })
  const options = { title, pagesCount: Number(draft.pagesCount) }
  if (!template) {
    const color = paperColorHex(draft.color)
    return sdkCreateBlankDocumentFile({
      ...options,
      pageSize: getOrientedPageSize(size, orientation),
      grid: grid === 'blank' ? null : grid,
      color: color === WHITE ? null : color,
    })
  }
  const templateDocument = await loadDocument(template.blob ?? '', template.id)
  UnexpectedError.assert(templateDocument, 'The file of a template is missing', { id: template.id })
  return disposeAfter((opened) => sdkCreateBlankDocumentFile({ ...options, pageSize: size, templateDocument: opened }))(
    templateDocument,
  )
}

export interface OpenNewOptions {
  readonly withoutAutoUpload?: boolean | undefined
}

/** Keeps the file as a document of this device, and shows it. */
export const openNewDocument = (file: File, title: string, options: OpenNewOptions = {}) =>
  createLocalDocument({ file, title }, { ...options, trackData: { location: 'BlankDocument' } })

const NOTEBOOK = { title: 'New Document', pagesCount: 10, grid: 'Notebook' }

/** Ten lined pages, without a question */
export async function createNotebookDocument(options: OpenNewOptions = {}): Promise<void> {
  const file = await sdkCreateBlankDocumentFile({ ...NOTEBOOK, pageSize: PAGE_SIZES[usualPageSize(getState())] })
  await openNewDocument(file, NOTEBOOK.title, options)
}
