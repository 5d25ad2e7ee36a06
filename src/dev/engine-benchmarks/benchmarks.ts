/*
 * Times work of the PDF worker on a sample book. Each benchmark has a setup, a repeated run and a
 * cleanup, and the runner puts just the repetitions on the clock. Some get an open document from
 * the setup; others open what they need in the run, so that this counts too. Documents made during
 * a run are closed within it, or they would pile up over the repetitions.
 */
import { normalizeAnnotation } from '@/annotations/records'
import { parseSvgPath } from '@/core/geometry/path-commands'
import { exportDocumentAs, exportDocumentWithAnnotations } from '@/documents/files/document-export'
import { pdfToImages } from '@/documents/files/file-conversion'
import { pdfDataCache } from '@/documents/worker/open-documents'
import { startOwnWorker } from '@/documents/worker/own-worker'
import { pdfSdkClient } from '@/documents/worker/pdf-sdk-client'
import type { EngineDocumentRef } from '@/pdf-worker/contract'
import { SAMPLE_GROUPS } from '../markups/samples'
import { sampleBook } from '../viewer/sample-documents'

/**
 * Used both to make the book and to walk through it, so the two stay in step.
 */
const PAGES = 20

let book: File | undefined

/** Twenty pages of text */
function bookFile(): File {
  // Made at the first call and kept, so all benchmarks work on the same file.
  book ??= new File([sampleBook(PAGES)], 'test.pdf', { type: 'application/pdf' })
  return book
}

interface Benchmark {
  /** Makes what `run` works on, outside the time that counts; `after` puts it away, also when a run has failed. */
  readonly before: () => Promise<EngineDocumentRef | undefined>
  /**
   * Gets the same document at each repetition, so it should leave it fit for the next one.
   */
  readonly run: (document: EngineDocumentRef) => Promise<unknown>
  readonly after: (document: EngineDocumentRef) => Promise<unknown>
}

const open = () => pdfSdkClient.getDocumentFromFile(bookFile())
const close = (document: EngineDocumentRef) => pdfSdkClient.disposeDocument(document)

/**
 * Opens and closes the book around the work, also when the work throws. Used inside a run, both
 * ends are part of the measured time.
 */
async function withBook(work: (document: EngineDocumentRef) => Promise<unknown>): Promise<void> {
  const document = await open()
  try {
    await work(document)
  } finally {
    await close(document)
  }
}

const onBook = (run: Benchmark['run']): Benchmark => ({ before: open, run, after: close })
/**
 * For runs that bring their own input: the setup yields nothing and the cleanup has nothing to do.
 */
const alone = (run: () => Promise<unknown>): Benchmark => ({
  before: async () => undefined,
  run,
  after: async () => {},
})

const onEachPage =
  (work: (document: EngineDocumentRef, page: number) => Promise<unknown>) => async (document: EngineDocumentRef) => {
    // Pages go one after the other, so a run is 20 awaited calls and measures no overlap between
    // them.
    for (let page = 0; page < PAGES; page++) await work(document, page)
  }

const readPages = onEachPage((document, page) => pdfSdkClient.getPageText(document, page))

async function copyPages(document: EngineDocumentRef): Promise<void> {
  // A new target for each run, so copies from earlier repetitions don't add to its size.
  const target = await pdfSdkClient.createDocument()
  try {
    await onEachPage((source, page) => pdfSdkClient.duplicateDocumentPage(source, page, target))(document)
  } finally {
    await close(target)
  }
}

async function snapshot(document: EngineDocumentRef): Promise<void> {
  const viewClipBox = [
    { x: 100, y: 100 },
    { x: 200, y: 200 },
  ] as const
  const cut = await pdfSdkClient.snapshotPage(document, 0, null, { viewClipBox })
  try {
    const bytes = await pdfSdkClient.getDocumentBuffer(cut)
    // An empty result fails the benchmark instead of passing as a fast one.
    if (bytes.byteLength === 0) throw new Error('snapshot produced an empty buffer')
  } finally {
    await close(cut)
  }
}

async function convertToPictures(): Promise<void> {
  // Starting and ending the worker lies within the run, so its cost is in the figure.
  const worker = startOwnWorker()
  try {
    await pdfToImages(bookFile(), { sdk: worker.sdk, toExtension: 'png' })
  } finally {
    worker.end()
  }
}

const SNAPSHOT_KEY = 'test-snapshot-resource'

const bigSnapshot: Benchmark = {
  async before() {
    // The book goes into the cache under the key that the annotation refers to, and this has to
    // happen before the first run. The document returned is the blank page that the snapshot is
    // put on.
    pdfDataCache.dangerouslyInsertResource(SNAPSHOT_KEY, await open())
    return pdfSdkClient.createBlankDocument({ pagesCount: 1, color: '#ffffff', pageSize: { width: 595, height: 842 } })
  },
  async run(document) {
    // The path is a rectangle 300 wide and 200 high, which lies inside the page of 595 by 842.
    const snapshot = normalizeAnnotation({
      id: 'test-snapshot',
      type: 'snapshot',
      geometry: parseSvgPath('M100 500L400 500L400 300L100 300Z'),
      resourceReferences: [{ key: SNAPSHOT_KEY, uri: 'stub' }],
    })
    // The export is a document of its own, closed here so that repetitions don't gather them.
    await close(await exportDocumentWithAnnotations(document, { annotations: [[snapshot]], pages: [0] }))
  },
  async after(document) {
    await close(document)
    // The cached book isn't the document passed in, so closing that one doesn't cover it; it is
    // left to the cache.
    await pdfDataCache.forceFreeUnusedResources()
  },
}

/**
 * Takes the first sample group as the annotations of a single page; without a group that list is
 * empty.
 */
const everyType = () => [(SAMPLE_GROUPS[0]?.samples ?? []).map(({ annotation }) => annotation)]

/** What the PDF worker does most, as the page asks for it */
export const ENGINE_BENCHMARKS = {
  openAndClose: alone(() => withBook(async () => undefined)),
  flatten: alone(() => pdfSdkClient.createDocumentFromFlattening({ file: bookFile(), title: 'whatever' })),
  getPagesText: onBook(readPages),
  getDocumentAndPagesText: alone(() => withBook(readPages)),
  searchPagesText: onBook(onEachPage((document, page) => pdfSdkClient.searchPage(document, page, 'and'))),
  rasterizePages: onBook(
    onEachPage((document, page) => pdfSdkClient.rasterizePage(document, page, null, { scale: 1, annotations: null })),
  ),
  getDocumentAndGetBookmarks: alone(() => withBook((document) => pdfSdkClient.getDocumentBookmarks(document))),
  getBookmarks: onBook((document) => pdfSdkClient.getDocumentBookmarks(document)),
  retrievePagesAnnotations: onBook(onEachPage((document, page) => pdfSdkClient.getPageAnnotations(document, page))),
  exportDocumentAsPdf: onBook(async (document) => close(await exportDocumentWithAnnotations(document))),
  duplicatePages2: onBook(copyPages),
  duplicatePages: alone(() => withBook(copyPages)),
  exportDocumentAsImage: onBook((document) => exportDocumentAs(document, 'image/png')),
  convertPdfToImage: alone(convertToPictures),
  exportBigSnapshot: bigSnapshot,
  exportWithAllAnnotationTypes: onBook(async (document) =>
    close(await exportDocumentWithAnnotations(document, { annotations: everyType() })),
  ),
  snapshot: onBook(snapshot),
} as const satisfies Record<string, Benchmark>

export type BenchmarkName = keyof typeof ENGINE_BENCHMARKS

/** Milliseconds of all repetitions together */
export async function runBenchmark(
  name: BenchmarkName,
  repetitions: number,
  onProgress?: (done: number) => void,
): Promise<number> {
  // The wider type gives all benchmarks one call signature, whichever name was passed.
  const { before, run, after }: Benchmark = ENGINE_BENCHMARKS[name]
  // For benchmarks made by "alone" this is undefined in spite of the cast; their runs don't use
  // it. A setup that throws leaves before the try, so no cleanup follows.
  const document = (await before()) as EngineDocumentRef
  try {
    const start = performance.now()
    for (let done = 1; done <= repetitions; done++) {
      await run(document)
      // Called inside the measured time, so a slow callback raises the result. The count starts at
      // 1 and ends at the number of repetitions.
      onProgress?.(done)
    }
    // Worked out before the cleanup in "finally", which therefore doesn't count. Divide by the
    // repetitions for the mean of one run.
    return performance.now() - start
  } finally {
    await after(document)
  }
}
