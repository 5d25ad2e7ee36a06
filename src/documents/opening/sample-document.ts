import { pageDimensionsFromCrop } from '@/annotations/page-dimensions'
import { samplePdf } from '@/engine/sample-pdf'
import { putDocumentFile } from '../storage/browser-storage'
import { addDocument } from '../store/documents-slice'
import type { PageRecord } from '../store/page-records'
import { setDocumentPages } from '../store/pages-slice'

// For tests in the browser, with the real worker.

type SamplePages = Parameters<typeof samplePdf>[0]

/** The text's baseline begins at 20, 50. */
export const pageWithText = (text: string) => ({ content: `BT /F1 12 Tf 20 50 Td (${text}) Tj ET` })

export const keepFile = (id: string, pages: SamplePages, options?: Parameters<typeof samplePdf>[1]) =>
  putDocumentFile(id, 'application/pdf', samplePdf(pages, options), id)

let count = 0

/**
 * A document of three pages: the second page of its own file; the first page of another, turned by a quarter; and the
 * second page of a third one, cropped.
 */
export async function makeMixedDocument(files: readonly [SamplePages, SamplePages, SamplePages]) {
  const documentId = `mixed-${++count}`
  const [second, third] = [`${documentId}-second`, `${documentId}-third`]
  await Promise.all([documentId, second, third].map((id, index) => keepFile(id, files[index] ?? [])))
  const page = (index: number, id: string, pageNumber: number, crop: PageRecord['cropBounds'], rotation: number) => ({
    id: `${documentId}-${index}`,
    index,
    documentKey: { documentId },
    resourceReference: { id, pageNumber },
    rotation,
    dimensions: pageDimensionsFromCrop(crop ?? [0, 0, 0, 0], rotation),
  })
  addDocument({ id: documentId, title: 'Mixed', isVirtual: true, hasRetrievedDataFromDocument: true, pageCount: 3 })
  setDocumentPages(documentId, [
    page(0, documentId, 2, [0, 300, 200, 0], 0),
    page(1, second, 1, [0, 300, 200, 0], 90),
    page(2, third, 2, [10, 100, 110, 20], 0),
  ])
  return { documentId }
}
