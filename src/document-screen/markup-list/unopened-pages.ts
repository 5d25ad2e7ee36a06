import type { AnnotationRecord } from '@/annotations/records'
import { RASTER_PRIORITIES, rasterTaskQueue } from '@/canvas/pages/rasters/raster-queue'
import { reportError } from '@/core/diagnostics/crash-reporting'
import { Listeners } from '@/core/messaging/listeners'
import { getState } from '@/core/store/access'
import { readPageAnnotations } from '@/documents/files/file-markups'
import type { DocumentHandle } from '@/documents/opening/document-handle'
import { getDocumentById } from '@/documents/store/documents-slice'
import type { PageRecord } from '@/documents/store/page-records'

/** What the file of a page holds; null where it can't be read */
type FileMarkups = readonly AnnotationRecord[] | null

/** Reads the markups of pages that nobody has opened, one page at a time, and only while no picture waits to be drawn. */
class FileMarkupReader {
  readonly #found = new Map<string, FileMarkups>()
  readonly #listeners = new Listeners<[]>()
  #waiting: readonly PageRecord[] = []
  #isReading = false

  constructor(readonly document: DocumentHandle) {}

  readonly onChange = this.#listeners.add

  get(pageId: string): FileMarkups | undefined {
    return this.#found.get(pageId)
  }

  /** Of all pages that are still wanted; none ends the reading. */
  want(pages: readonly PageRecord[]): void {
    this.#waiting = pages.filter(({ id }) => !this.#found.has(id))
    if (!this.#isReading) void this.#readNext()
  }

  async #readNext(): Promise<void> {
    const [page] = this.#waiting
    if (!page) return
    this.#isReading = true
    this.#waiting = this.#waiting.slice(1)
    const userId = getDocumentById(this.document.id)(getState())?.ownerId
    try {
      const found = await rasterTaskQueue.schedule(this, `${page.id}-listed markups`, {
        priority: () => RASTER_PRIORITIES.default + page.index,
        run: () => readPageAnnotations(this.document, { index: page.index, pageId: page.id, userId }),
      })
      this.#found.set(page.id, Object.values(found ?? {}))
    } catch (failure) {
      reportError(failure)
      this.#found.set(page.id, null)
    }
    this.#isReading = false
    this.#listeners.trigger()
    await this.#readNext()
  }
}

// They go with the document. Whoever opens the list again needn't wait for them.
const readers = new WeakMap<DocumentHandle, FileMarkupReader>()

export function markupReaderOf(document: DocumentHandle): FileMarkupReader {
  const reader = readers.get(document) ?? new FileMarkupReader(document)
  readers.set(document, reader)
  return reader
}
