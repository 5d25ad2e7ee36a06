import { type CustomTemplate, uploadCustomTemplate } from '@/account/custom-templates'
import { PDF_MIME_TYPE } from '@/core/files/file-types'
import { newUuid } from '@/core/values/ids'
import { disposeAfter } from '@/documents/files/document-export'
import {
  saveDocumentFile,
  sdkGetDocumentFromFile,
  sdkGetPageCount,
  sdkGetPageDimensions,
  sdkPrepareDocumentForTemplate,
  sdkRasterizePage,
} from '@/documents/worker/pdf-worker-client'
import type { EngineDocumentRef } from '@/pdf-worker/contract'
import { putImageBlob } from '@/ui/kit/cached-image/image-cache'
import { templateImageKey } from './page-preview'

interface PageInFile {
  readonly file: File
  readonly pageIndex: number
}

/** What a template can be made of: a file, or a document of the application */
export interface TemplateSource {
  readonly title: string
  /** The page that is proposed */
  readonly pageIndex: number
  readonly countPages: () => Promise<number>
  readonly findPage: (index: number) => Promise<PageInFile>
}

async function withFile<R>(file: File, use: (document: EngineDocumentRef) => Promise<R>): Promise<R> {
  const document = await sdkGetDocumentFromFile(file, newUuid())
  if (!document) throw new Error('The file can not be opened')
  return disposeAfter(use)(document)
}

export const templateFromFile = (file: File): TemplateSource => ({
  title: file.name,
  pageIndex: 0,
  countPages: () => withFile(file, sdkGetPageCount),
  findPage: async (pageIndex) => ({ file, pageIndex }),
})

/** As the page lies before the reader, in points */
export const measurePage = ({ file, pageIndex }: PageInFile) =>
  withFile(file, (document) => sdkGetPageDimensions(document, pageIndex))

interface NewTemplate {
  /** The same in each try: the server may have it, though its answer was lost. */
  readonly id: string
  readonly name: string
  readonly flattenAnnotations: boolean
}

const PICTURE_SIZE = { maxWidth: 298, maxHeight: 422 }

/** Cuts the page out, keeps it here, and gives it to the account. */
export async function createTemplate(
  { file: source, pageIndex }: PageInFile,
  { id, name, flattenAnnotations }: NewTemplate,
): Promise<CustomTemplate> {
  const { page, pageSize } = await withFile(source, async (document) => {
    const { width, height } = await sdkGetPageDimensions(document, pageIndex)
    return {
      pageSize: `${Math.round(width)}x${Math.round(height)}`,
      page: await sdkPrepareDocumentForTemplate(document, pageIndex, { flattenAnnotations }),
    }
  })
  const file = new File([page], `${name}.pdf`, { type: PDF_MIME_TYPE })
  const picture = await withFile(file, (document) => sdkRasterizePage(document, 0, null, PICTURE_SIZE))
  const template = { id, name, pageSize }
  await uploadCustomTemplate(template, file)
  // Without room for them, both come from the server when they are needed.
  await Promise.allSettled([putImageBlob(templateImageKey(id), picture), saveDocumentFile(id, file)])
  return template
}
