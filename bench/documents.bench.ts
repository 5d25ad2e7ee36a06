/*
 * Measures how stored documents are opened, put away and brought back. Some figures are times: the
 * first page of a large generated scan, and a round trip of a document with 5,000 pages. Others
 * count accesses to the browser's storage, by wrapping a method of the store while the work runs.
 * The documents go through the same global store and worker client throughout, so each figure uses
 * ids of its own and prepares its documents before the part that it times.
 */
import { pageDimensionsFromCrop } from '@/annotations/page-dimensions'
import { type AnnotationRecord, normalizeAnnotation } from '@/annotations/records'
import { dispatch, getState } from '@/core/store/access'
import { setWholeState } from '@/core/store/store'
import { setDocumentAnnotations } from '@/documents/annotations/collection'
import { getDocumentHandle } from '@/documents/opening/document-handle'
import { offloadDocumentData, restoreDocumentData } from '@/documents/opening/document-offload'
import { documentDataStore } from '@/documents/opening/put-away-data'
import { documentStore, findStoredFile, putDocumentFile } from '@/documents/storage/browser-storage'
import { addDocument, dropDocumentState } from '@/documents/store/documents-slice'
import { getPageAtIndex, setDocumentPages } from '@/documents/store/pages-slice'
import { pdfDataCache } from '@/documents/worker/open-documents'
import { sdkDrawPage } from '@/documents/worker/pdf-worker-client'
import { samplePdf } from '@/engine/sample-pdf'
import { figure } from './figure'

/**
 * Also the size of one picture: 1024 by 1024 pixels of one byte each.
 */
const MB = 1024 * 1024

/** A scanned book: each page is one grey picture of a megabyte. */
function scannedFile(pages: number): Uint8Array<ArrayBuffer> {
  // Grey values from 0 to 250 in a fixed pattern: pixel 0 is 0, pixel 1 is 7919 % 251 = 138. The
  // shift moves the pattern on by one every 32 pixels.
  const picture = Uint8Array.from({ length: MB }, (_, i) => (i * 7919 + (i >> 5)) % 251)
  const parts: Uint8Array[] = []
  const offsets: number[] = []
  let length = 0
  const add = (part: Uint8Array) => {
    parts.push(part)
    length += part.length
  }
  // Numbers an object by the order of the calls: its offset is pushed first, so the length of the
  // list is its number, starting at 1. The references written below rely on exactly this order.
  const addObject = (dictionary: string, stream?: Uint8Array) => {
    offsets.push(length)
    add(new TextEncoder().encode(`${offsets.length} 0 obj\n${dictionary}\n${stream ? 'stream\n' : 'endobj\n'}`))
    if (!stream) return
    // Only a reference is kept. The one picture is listed once per page and copied when the file
    // is put together.
    add(stream)
    add(new TextEncoder().encode('\nendstream\nendobj\n'))
  }
  add(new TextEncoder().encode('%PDF-1.7\n'))
  const draw = new TextEncoder().encode('595 0 0 842 0 0 cm /P Do')
  // Objects 1 to 3 are the catalogue, the page tree and the shared drawing commands. Then page and
  // picture alternate: page index 1 is object 6 and its picture object 7.
  const kids = Array.from({ length: pages }, (_, i) => `${4 + i * 2} 0 R`)
  addObject('<</Type/Catalog/Pages 2 0 R>>')
  addObject(`<</Type/Pages/Count ${pages}/Kids[${kids.join(' ')}]/MediaBox[0 0 595 842]>>`)
  addObject(`<</Length ${draw.length}>>`, draw)
  for (let i = 0; i < pages; i++) {
    addObject(`<</Type/Page/Parent 2 0 R/Contents 3 0 R/Resources<</XObject<</P ${5 + i * 2} 0 R>>>>>>`)
    const entries = '/Type/XObject/Subtype/Image/Width 1024/Height 1024/ColorSpace/DeviceGray/BitsPerComponent 8'
    addObject(`<<${entries}/Length ${picture.length}>>`, picture)
  }
  // Entries of the table must be exactly 20 bytes long. The header takes 9 bytes, so the first
  // object's entry is `0000000009 00000 n` and a line break of two characters.
  const table = offsets.map((offset) => `${`${offset}`.padStart(10, '0')} 00000 n\r\n`).join('')
  const size = offsets.length + 1
  // `length` is read before the table is added, so it is the position where the table starts. The
  // size counts the free entry 0 as well: 100 pages make 203 objects and a size of 204.
  const trailer = `trailer\n<</Size ${size}/Root 1 0 R>>\nstartxref\n${length}\n%%EOF\n`
  add(new TextEncoder().encode(`xref\n0 ${size}\n0000000000 65535 f\r\n${table}${trailer}`))
  // The total is known by now, so the file is allocated once and filled part by part.
  const bytes = new Uint8Array(length)
  let at = 0
  for (const part of parts) {
    bytes.set(part, at)
    at += part.length
  }
  return bytes
}

/**
 * Two steps make a stored document: an entry in the state and the file in the browser's storage,
 * both under the same id.
 */
async function keep(documentId: string, bytes: Uint8Array<ArrayBuffer>) {
  addDocument({ id: documentId })
  await putDocumentFile(documentId, 'application/pdf', bytes, documentId)
}

/** From the click on a document until its first page can be shown. */
async function openFirstPage(documentId: string): Promise<number> {
  const start = performance.now()
  // The sizes of the pages arrive in the state while the handle is being prepared. The loop
  // therefore asks the state again after each wait, and drawing begins only when page 0 has its
  // dimensions.
  const handle = getDocumentHandle({ documentId })
  // The screen lays the pages out before it draws them.
  while (!getPageAtIndex(documentId, 0)(getState())?.dimensions) await handle.initPromise
  const picture = await sdkDrawPage(handle, 0, null, { maxWidth: 430 })
  // Releases the bitmap at once instead of leaving it to the garbage collector.
  picture.close()
  return performance.now() - start
}

/**
 * Works on a sorted copy. Five values give the third smallest, an even number the upper of the two
 * in the middle, and none gives 0.
 */
const median = (values: readonly number[]) => values.toSorted((a, b) => a - b)[values.length >> 1] ?? 0

async function openLargeFile(): Promise<number> {
  // A small document goes first, so that what happens only at the first opening is not charged to
  // the large one.
  await keep('small', samplePdf([{}]))
  await openFirstPage('small')
  await keep('large', scannedFile(100))
  const reading: number[] = []
  const opening: number[] = []
  for (let i = 0; i < 5; i++) {
    // Frees what the cache can do without before each round, so that a round leans less on the one
    // before it.
    await pdfDataCache.forceFreeUnusedResources()
    const start = performance.now()
    // Reading the bytes alone is a baseline for the log. It shows how much of the opening is
    // storage, and is not subtracted from the figure.
    await (await findStoredFile('large'))?.arrayBuffer()
    reading.push(performance.now() - start)
    // As on the first day: nothing is known of the pages.
    dropDocumentState('large')
    addDocument({ id: 'large' })
    opening.push(await openFirstPage('large'))
  }
  console.log(`reading the file alone: ${median(reading).toFixed(0)} ms`)
  await pdfDataCache.forceFreeUnusedResources()
  return median(opening)
}

figure('documents: first page of a stored file of 100 MB', { unit: 'ms', limit: 500, measure: openLargeFile })

/** Counts how often the function is called while the work is done. */
async function countCalls<Key extends string>(
  object: Record<Key, (...args: never[]) => unknown>,
  key: Key,
  work: () => Promise<unknown>,
): Promise<number> {
  const original = object[key]
  let count = 0
  // The wrapper calls the original without its object, so this suits only functions that do not
  // use `this`. It passes the result on unchanged, and the count includes calls that fail.
  object[key] = ((...args: never[]) => {
    count++
    return original(...args)
  }) as typeof original
  try {
    await work()
  } finally {
    // Put back even if the work throws, or later figures would go on counting here.
    object[key] = original
  }
  return count
}

figure('documents: files read while switching 20 times between five', {
  unit: 'records',
  limit: 5,
  async measure() {
    const ids = ['1', '2', '3', '4', '5']
    // Stored before the counting starts, so only the reads of the switching are counted.
    for (const id of ids) await keep(id, samplePdf([{}]))
    return countCalls(documentStore, 'get', async () => {
      // Goes round the five in turn: i = 7 opens '3'. Each is opened four times and put away after
      // each time, so a limit of 5 allows one read per document.
      for (let i = 0; i < 20; i++) {
        const id = ids[i % ids.length] ?? ''
        await openFirstPage(id)
        await dispatch(offloadDocumentData({ documentId: id }))
      }
    })
  },
})

const PAGES = 5000

function fillLongDocument(): void {
  addDocument({ id: 'long', pageCount: PAGES, hasRetrievedDataFromDocument: true })
  const dimensions = pageDimensionsFromCrop([0, 842, 595, 0], 0)
  const ids = Array.from({ length: PAGES }, () => crypto.randomUUID())
  setDocumentPages(
    'long',
    ids.map((id, index) => ({ id, index, dimensions, documentKey: { documentId: 'long' } })),
  )
  // Three ink markups for each page, 15,000 in all. The page's id with a digit behind it keeps the
  // keys unique.
  const markups = (pageId: string): Record<string, AnnotationRecord> =>
    Object.fromEntries(
      [1, 2, 3].map((n) => [`${pageId}${n}`, normalizeAnnotation({ id: `${pageId}${n}`, type: 'ink', pageId })]),
    )
  const collection = Object.fromEntries(ids.map((id) => [id, markups(id)]))
  // Everything goes into the state in one step instead of one update per page.
  setWholeState(setDocumentAnnotations(getState(), { documentId: 'long' }, collection))
}

async function offloadAndRestore(): Promise<number> {
  // The document is made before the clock starts. Counting wraps this whole function, though, so
  // writes made while filling would count as well.
  fillLongDocument()
  const start = performance.now()
  await dispatch(offloadDocumentData({ documentId: 'long' }))
  await dispatch(restoreDocumentData({ documentId: 'long' }))
  return performance.now() - start
}

// One record for 5,000 pages means that the document is put away as a whole, not page by page.
figure('documents: writes to offload 5,000 pages', {
  unit: 'records',
  limit: 1,
  measure: () => countCalls(documentDataStore, 'set', offloadAndRestore),
})
figure('documents: reads to restore 5,000 pages', {
  unit: 'records',
  limit: 1,
  measure: () => countCalls(documentDataStore, 'get', offloadAndRestore),
})
figure('documents: offloading and restoring 5,000 pages', { unit: 'ms', limit: 1000, measure: offloadAndRestore })
