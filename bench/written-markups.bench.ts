/*
 * Measures how long the PDF worker needs to write 100 markups onto each of 100 pages and return
 * the file. withDocument creates a blank document, lends it to a function and disposes of it
 * afterwards; exportAll fills such a document page by page. One worker serves the warm-up and the
 * measured run alike.
 */
import type { AnnotationRecord } from '@/annotations/records'
import { composeMatrices, translationMatrix } from '@/core/geometry/matrices'
import { pathCommands } from '@/core/geometry/path-commands'
import { createWorkerClient } from '@/core/messaging/worker-rpc'
import { newId } from '@/core/values/ids'
import { SAMPLE_GROUPS } from '@/dev/markups/samples'
import { type EngineDocumentRef, PDF_SERVICE_NAME, type PdfSdkService } from '@/pdf-worker/contract'
import { figure } from './figure'

/**
 * The URL stands inside the constructor call because Vite recognizes a worker to bundle by this
 * form.
 */
const worker = new Worker(new URL('../src/pdf-worker/worker.ts', import.meta.url), { type: 'module' })
const client = createWorkerClient<PdfSdkService>(worker, PDF_SERVICE_NAME)

const PAGES = 100
const MARKUPS_PER_PAGE = 100

const { M, L, Z } = pathCommands

/** A finished stroke of the pen: an outline of 120 points. */
const stroke = (): AnnotationRecord['geometry'] => [
  M(0, 0),
  ...Array.from({ length: 120 }, (_, i) => {
    // The first 60 points lead out, the others back: i = 30 and i = 90 both give x = 60, with y at
    // -14.38 and -12.38. The 2 units between them are the stroke's width.
    const along = i < 60 ? i : 120 - i
    return L(along * 2, Math.round(Math.sin(along / 6) * 1500) / 100 + (i < 60 ? 0 : 2))
  }),
  Z(),
]

const samples = SAMPLE_GROUPS.flatMap((group) => group.samples)
  .map(({ annotation }) => annotation)
  .filter(({ type }) => type !== 'image' && type !== 'snapshot')

const markups = Array.from({ length: MARKUPS_PER_PAGE }, (_, index) => {
  const { uri, scaleId, ...sample } = samples[(index * 7) % samples.length] as AnnotationRecord
  // Ten columns and ten rows; index 99 is moved by 450 and 675, still within the page of 595 by
  // 842.
  const place = translationMatrix((index % 10) * 50, Math.floor(index / 10) * 75)
  // On marked-up plans and lecture notes, half of all markups are ink.
  const ink = {
    type: 'ink',
    stroke: null,
    strokeOpacity: 0,
    fill: '#0000ff',
    fillOpacity: 1,
    geometry: stroke(),
  } as const
  // Odd indexes become ink and lose the sample's matrix along with its shape. Even ones keep
  // theirs and are moved to their place afterwards.
  const record =
    index % 2 ? { ...sample, ...ink, matrix: place } : { ...sample, matrix: composeMatrices(sample.matrix, place) }
  return { ...record, metadata: { userName: 'Ada' } }
})

async function withDocument<T>(use: (document: EngineDocumentRef) => Promise<T>): Promise<T> {
  const document = await client.createDocument()
  const pageSize = { width: 595, height: 842 }
  // Pages are added one after another, since each call refers to the index before the new page,
  // starting with -1.
  for (let index = 0; index < PAGES; index++) await client.addNewPage(document, index - 1, { pageSize })
  const result = await use(document)
  await client.disposeDocument(document)
  return result
}

async function exportAll(document: EngineDocumentRef): Promise<ArrayBuffer> {
  for (let index = 0; index < PAGES; index++) {
    // The same 100 markups go onto every page, so each copy needs an id of its own.
    const own = markups.map((markup) => ({ ...markup, id: newId() }))
    await client.applyAnnotationsToPage(document, index, own)
  }
  return client.getDocumentBuffer(document)
}

figure('export of 10,000 markups over 100 pages', {
  unit: 'ms',
  limit: 10_000,
  async measure() {
    // Once before, for fonts and code that is not warm yet.
    await withDocument((document) => client.applyAnnotationsToPage(document, 0, markups))
    return withDocument(async (document) => {
      const start = performance.now()
      const file = await exportAll(document)
      const time = performance.now() - start
      const read = performance.now()
      // Reading back starts after the time was taken; it is logged but not part of the figure.
      for (let index = 0; index < PAGES; index++) await client.getPageAnnotations(document, index)
      console.log(
        `file: ${(file.byteLength / 1e6).toFixed(1)} MB; read again in ${(performance.now() - read).toFixed(0)} ms`,
      )
      return time
    })
  },
})
