/*
 * Runs document handles against small PDF files in the browser's storage, with a real worker and,
 * in the second group, real React roots. Most tests store a document record and its files, open a
 * handle, and ask for page widths, because the width tells which page of which file was found. The
 * id of the newest document is shared through a variable, so newDocument has to run before
 * anything that uses it. After each test the mocks are undone, unused open files are freed and the
 * storage is emptied.
 */
import { createRoot } from 'react-dom/client'
import { afterEach, describe, expect, it, vi } from 'vitest'
import { pageDimensionsFromCrop } from '@/annotations/page-dimensions'
import { getState } from '@/core/store/access'
import { samplePdf } from '@/engine/sample-pdf'
import { documentStore, putDocumentFile } from '../storage/browser-storage'
import { selectDocumentBookmarks } from '../store/bookmarks'
import { addDocument, changeDocument, getDocumentById } from '../store/documents-slice'
import { getLayersOfDocument } from '../store/layers'
import { getDocumentPageIds, getDocumentPages, setDocumentPages } from '../store/pages-slice'
import { parsePage } from '../store/stored-documents'
import { pdfDataCache } from '../worker/open-documents'
import { OpenFailure } from '../worker/open-failure'
import { sdkGetDocumentLayers, sdkGetPageDimensions } from '../worker/pdf-worker-client'
import { type DocumentHandle, getDocumentHandle, PdfDocumentComponent } from './document-handle'

const pageOfWidth = (width: number) => ({ entries: `/MediaBox[0 0 ${width} 100]` })
/**
 * Each width makes one page that is 100 high: widths 100 and 200 give a file of two pages.
 */
const keep = (id: string, ...widths: number[]) =>
  putDocumentFile(id, 'application/pdf', samplePdf(widths.map(pageOfWidth)), id)
const widthOf = async (handle: DocumentHandle, index: number) => (await sdkGetPageDimensions(handle, index)).width

/**
 * The size that page records get in the store, 100 by 100. A width of 300 or 400 can therefore
 * only come from a file.
 */
const dimensions = pageDimensionsFromCrop([0, 100, 100, 0], 0)

let documentId = ''
let count = 0
const newDocument = (fields = {}) => {
  // A new id each time, so that no test meets the record of an earlier one.
  documentId = `document ${count++}`
  addDocument({ id: documentId, title: 'Plan', ...fields })
  return { documentId }
}

afterEach(async () => {
  vi.restoreAllMocks()
  await pdfDataCache.forceFreeUnusedResources()
  await documentStore.clear()
})

describe('an open document', () => {
  it('comes back when its worker got stuck', async () => {
    const key = newDocument()
    await keep(documentId, 100)
    const handle = getDocumentHandle(key)
    await handle.initPromise
    expect(await widthOf(handle, 0)).toBe(100)
    // A worker that never answers again.
    const { postMessage } = Worker.prototype
    // Mocked on the prototype, this also silences the worker that is already running. The real
    // method was taken before, to be put back later.
    const silence = vi.spyOn(Worker.prototype, 'postMessage').mockReturnValue()
    // Only intervals are faked; other timers go on in real time.
    vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval'] })
    try {
      // The expectation is attached before the failure comes, so that the rejection never goes
      // unhandled.
      const stuck = expect(widthOf(handle, 0)).rejects.toThrow('busy for too long')
      await vi.waitFor(() => expect(silence).toHaveBeenCalled())
      // Messages must get through again before the clock jumps, or the last request of this test
      // would go unanswered too.
      silence.mockImplementation(postMessage)
      vi.advanceTimersByTime(70_000)
      await stuck
    } finally {
      vi.useRealTimers()
    }
    expect(await widthOf(handle, 0)).toBe(100)
  })

  it('learns its pages from its file, once for all who open it', async () => {
    const key = newDocument()
    await keep(documentId, 100, 200)
    // Both handles exist before either has opened the file, so their openings overlap.
    const handles = [getDocumentHandle(key), getDocumentHandle(key)]
    expect(await Promise.all(handles.map((handle) => widthOf(handle, 1)))).toEqual([200, 200])
    // Widths can arrive before the store is filled; taking over the file's data is part of init.
    await Promise.all(handles.map(({ initPromise }) => initPromise))
    expect(getDocumentById(documentId)(getState())).toMatchObject({ pageCount: 2, hasRetrievedDataFromDocument: true })
    expect(getDocumentPages(documentId)(getState()).map(({ dimensions }) => dimensions?.width)).toEqual([100, 200])
  })

  it('knows the scales of all drawings before anybody can measure there, also when it is opened again', async () => {
    const key = newDocument()
    const viewport = (box: string, perPoint: number) => `<</BBox[${box}]/Measure<</X[<</U(mm)/C ${perPoint}>>]>>>>`
    // A point is 1/72 inch, or about 0.3527778 mm. At 35.27778 mm per point the drawing has the
    // scale 1:100, and at 3.527778 mm it has 1:10.
    const sheet = { entries: `/VP[${viewport('0 0 200 300', 35.27778)}${viewport('9 9 50 50', 3.527778)}]` }
    await putDocumentFile(documentId, 'application/pdf', samplePdf([{}, sheet]), documentId)
    await getDocumentHandle(key).initPromise
    const pages = getDocumentPages(documentId)(getState())
    // The second round sends the pages through parsePage, which must keep the scales. The first
    // page has no drawings, hence undefined.
    for (const known of [pages, pages.map(parsePage)]) {
      const factors = known.map((page) => page?.scaledDrawings?.drawings.map(({ scale }) => scale.factor))
      expect(factors).toEqual([undefined, [100, 10]])
    }
  })

  it('takes over the bookmarks and layers of its file, which names the layers for good', async () => {
    const key = newDocument()
    // The outline has one entry, whose target 100002 is the second page, and the one optional
    // content group becomes the layer.
    const file = samplePdf([{}, {}], {
      catalog: '/Outlines 1000 0 R/OCProperties<</OCGs[1002 0 R]/D<</Order[1002 0 R]>>>>',
      objects: {
        1000: '<</Type/Outlines/First 1001 0 R/Last 1001 0 R/Count 1>>',
        1001: '<</Title(Second floor)/Parent 1000 0 R/Dest[100002 0 R/Fit]>>',
        1002: '<</Type/OCG/Name(Doors)>>',
      },
    })
    await putDocumentFile(documentId, 'application/pdf', file, documentId)
    const handle = getDocumentHandle(key)
    await handle.initPromise
    const state = getState()
    expect(selectDocumentBookmarks(state, documentId)).toMatchObject([
      { title: 'Second floor', pageId: getDocumentPageIds(documentId)(state)[1] },
    ])
    const [layer] = Object.values(getLayersOfDocument(documentId)(state) ?? {})
    expect(layer).toMatchObject({ label: 'Doors', referenceId: expect.any(String) })

    // Frees the file, so that the layers have to be read anew; an id made up at each reading would
    // differ now.
    await pdfDataCache.forceFreeUnusedResources()
    const [again] = Object.values((await sdkGetDocumentLayers(handle)) ?? {})
    expect(again?.referenceId).toBe(layer?.referenceId)
  })

  it('finds each page in the file that holds it, and turns it as the user did', async () => {
    const key = newDocument({ isVirtual: true })
    await keep('first file', 100, 200, 300)
    await keep('second file', 400)
    const page = (index: number, id: string, pageNumber: number, rotation?: number) => ({
      id: `${index}`,
      index,
      resourceReference: { id, pageNumber },
      dimensions,
      rotation,
    })
    // The order differs from that in the files, and one file is used twice, so neither an index
    // nor a file alone tells the page.
    setDocumentPages(documentId, [page(0, 'first file', 3), page(1, 'second file', 1, 270), page(2, 'first file', 1)])
    const handle = getDocumentHandle(key)
    // The first is page 3 of its file, 300 wide. The second is 400 by 100, and turned by 270
    // degrees it is 100 wide. The third is page 1 of the first file, again 100 wide.
    expect(await Promise.all([0, 1, 2].map((index) => widthOf(handle, index)))).toEqual([300, 100, 100])
    // The rotation asked for is added to the page's own: 270 and 90 make a full turn, so the width
    // is 400 again.
    expect((await sdkGetPageDimensions(handle, 1, 90)).width).toBe(400)
  })

  it('of the server waits until its pages are known', async () => {
    const key = newDocument({ isCloud: true, apv: 2 })
    const handle = getDocumentHandle(key)
    const page = handle.getPage(0)
    // Settles though the pages aren't known: init skips that part and waits only for what was
    // offloaded.
    await handle.initPromise
    expect(handle.ready).toBe(false)
    changeDocument(documentId, { apv: 3 })
    setDocumentPages(documentId, [{ id: 'first', index: 0, dimensions }])
    // No component watches the record here, so init has to be called again by hand. The test keeps
    // no file for this document, and only the waiting page matters, so a failure is ignored.
    handle.init().catch(() => undefined)
    expect(await page).toMatchObject({ id: 'first' })
  })
})

describe('a document on the screen', () => {
  const show = async (key: { documentId: string }, onError?: (failure: unknown) => void) => {
    const root = createRoot(document.body.appendChild(document.createElement('div')))
    const handle = await new Promise<DocumentHandle>((resolve) => {
      const documentRef = (shown: DocumentHandle | null) => {
        // React also calls the ref with null when the component goes away.
        if (shown) resolve(shown)
      }
      root.render(<PdfDocumentComponent documentKey={key} documentRef={documentRef} onOpenDocumentError={onError} />)
    })
    return { handle, root }
  }

  it('tells why it can’t be opened', async () => {
    vi.spyOn(console, 'error').mockReturnValue()
    const key = newDocument()
    const onError = vi.fn()
    const { handle, root } = await show(key, onError)
    // Once the handler was told, whoever waits gets a cancellation instead of the failure itself,
    // so it isn't reported twice.
    await expect(handle.initPromise).rejects.toMatchObject({ uniqueCode: 'CANCELLED_pdfDataManager' })
    expect(onError).toHaveBeenCalledWith(expect.objectContaining({ type: 'sourceNotFound' }))
    root.unmount()
  })

  it.each([
    ['without a connection, some of its pages can’t be fetched', 'noConnection'],
    ['a page was deleted again before it was seen here', 'unknownIssue'],
  ] as const)('stays though %s', async (_, type) => {
    // Taken before the mock is in place, so that the other file can still be opened in the usual
    // way.
    const { get } = pdfDataCache
    vi.spyOn(pdfDataCache, 'get').mockImplementation((file, context) =>
      file === 'fetched later' ? Promise.reject(new OpenFailure(type)) : get(file, context),
    )
    const key = newDocument({ isCloud: true, apv: 3, hasRemoteResources: true })
    const page = (index: number, id: string) => ({ id, index, resourceReference: { id, pageNumber: 1 }, dimensions })
    setDocumentPages(documentId, [page(0, 'fetched later'), page(1, 'on this device')])
    await keep('on this device', 200)
    const onError = vi.fn()
    const { handle, root } = await show(key, onError)
    // Not awaited yet, so that both files are asked for side by side. The first failure is weighed
    // against the other opening; without that one, it could go to onError.
    const late = expect(widthOf(handle, 0)).rejects.toMatchObject({ type })
    expect(await widthOf(handle, 1)).toBe(200)
    await late
    // The second file did open, so the failure reached only the caller who wanted the first page.
    expect(onError).not.toHaveBeenCalled()
    root.unmount()
  })
})
