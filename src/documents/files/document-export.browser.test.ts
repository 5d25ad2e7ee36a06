/*
 * Exports small sample PDFs held in the browser's store, opens each result again through the
 * worker and compares what it finds with what went in. A fresh three-page document, put together
 * from three files, is made before each test; some tests build another with annotations or page
 * labels of its own. Options go by the page's index in the document, while results are read by
 * position in the export, so the two differ once pages are picked or reordered. No test passes
 * `records`, so `exportDocumentAs` builds its PDFs page by page and doesn't hand out a stored
 * file. The teardown belongs to every test: it fails when a document was left open in the worker.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { METRIC_IDENTITY } from '@/annotations/measurement/scales'
import { type AnnotationRecord, isReferenceAnnotation, normalizeAnnotation } from '@/annotations/records'
import { rectToPath } from '@/core/geometry/path-commands'
import { setErrorDisplay } from '@/core/storage/tell-user'
import { getState } from '@/core/store/access'
import type { DocumentKey } from '@/core/values/document-keys'
import { EngineDocument } from '@/engine/document'
import { readPageLabels } from '@/engine/page-labels'
import { type DocumentHandle, getDocumentHandle } from '../opening/document-handle'
import { keepFile, makeMixedDocument, pageWithText } from '../opening/sample-document'
import { documentStore } from '../storage/browser-storage'
import { addDocument } from '../store/documents-slice'
import { getPageAtIndex } from '../store/pages-slice'
import { pdfDataCache } from '../worker/open-documents'
import { pdfSdkClient } from '../worker/pdf-sdk-client'
import {
  openDocumentFromBuffer,
  sdkGetAllPagesData,
  sdkGetDocumentBookmarks,
  sdkGetDocumentLayers,
  sdkGetPageAnnotations,
} from '../worker/pdf-worker-client'
import {
  disposeAfter,
  exportDocumentAs,
  exportDocumentWithAnnotations,
  getPreparedDocumentFile,
} from './document-export'

/**
 * Measured upwards from the bottom of the page, as the picture test shows: its middle is at x 45,
 * y 60.
 */
const square = { left: 30, top: 40, right: 60, bottom: 80 }
/**
 * The given fields come last and so replace the defaults, even the type: the same shape serves as
 * a hyperlink or as an image.
 */
const rectangle = (fields = {}) =>
  normalizeAnnotation({ type: 'rectangle', geometry: rectToPath(square), stroke: '#ff0000', strokeWidth: 2, ...fields })

let key: DocumentKey
let handle: DocumentHandle

beforeEach(async () => {
  const pages = ['a', 'b'].map(pageWithText)
  key = await makeMixedDocument([pages, pages, pages])
  handle = getDocumentHandle(key)
})

// The cache has to let go first, for files it merely keeps for later would count as open too. What
// the worker still lists then was leaked by the test.
afterEach(async () => {
  await pdfDataCache.forceFreeUnusedResources()
  expect((await pdfSdkClient.reportMemory()).documents).toEqual([])
  await documentStore.clear()
})

const read = async (file: Blob) =>
  disposeAfter(sdkGetAllPagesData)(await openDocumentFromBuffer(await file.arrayBuffer()))

describe('an export', () => {
  // Page 0 gets two rectangles, of which `withoutHidden` drops the hidden one, hence a count of 1.
  it('holds the pages as they are seen, with their markups and scales', async () => {
    const file = await exportDocumentAs(handle, 'application/pdf', {
      annotations: [[rectangle(), rectangle({ isHidden: true })], null, [rectangle()]],
      calibrations: { 1: { ...METRIC_IDENTITY, factor: 50 } },
    })
    const pages = await read(file)
    expect(pages.map(({ dimensions: { width, height } }) => [width, height])).toEqual([
      [200, 300],
      [300, 200],
      [100, 80],
    ])
    expect(pages.map(({ calibrations }) => calibrations?.factor)).toEqual([undefined, 50, undefined])
    // The file is opened a second time, since `read` has closed its document by now.
    const counts = await disposeAfter((document) =>
      Promise.all([0, 1, 2].map(async (page) => Object.keys(await sdkGetPageAnnotations(document, page)).length)),
    )(await openDocumentFromBuffer(await file.arrayBuffer()))
    expect(counts).toEqual([1, 0, 1])
  })

  it('keeps what the file has, but for what the user deleted or hid', async () => {
    // The type is pasted in as it stands, so it can carry further entries: `Square/F 2` makes a
    // square that the file itself hides.
    const annotation = (name: string, type: string) => `<</Type/Annot/Subtype/${type}/Rect[0 0 9 9]/NM(${name})>>`
    const names = ['kept', 'deleted', 'hidden', 'moved']
    const squares = [...names.map((name) => annotation(name, 'Square')), annotation('unseen', 'Square/F 2')].join('')
    // Neither has a counterpart among the markups.
    const others = annotation('field', 'Widget/FT/Tx') + annotation('file', 'FileAttachment')
    // The annotations lie on the second page of the first file, yet they are read at index 0 of
    // the document: an index there need not be the page's index in its file.
    const marked = await makeMixedDocument([[{}, { entries: `/Annots[${squares}${others}]` }], [{}], [{}, {}]])
    const source = getDocumentHandle(marked)
    const { annotations } = await source.data()
    // By the name in the file. Both `deleted` and `hidden` should end up taken off the copied
    // page, the first because it is a dereference already, the second because `withoutHidden`
    // turns it into one.
    const changes: Record<string, Partial<AnnotationRecord>> = {
      deleted: { type: 'documentDereference' },
      hidden: { isHidden: true, isPersistentReference: true } as Partial<AnnotationRecord>,
      moved: { matrix: [1, 0, 0, 1, 50, 0] },
    }
    const records = Object.values(await annotations({ index: 0, pageId: 'page' })).map((record) => ({
      ...record,
      ...changes[isReferenceAnnotation(record) ? record.referenceId : ''],
    }))
    // Seven annotations give five records: the form field and the attachment yield none, so only
    // the copied page can bring them along.
    expect(records).toHaveLength(5)
    const target = await exportDocumentWithAnnotations(source, { annotations: [[...records, rectangle()]] })
    const written = Object.values(await disposeAfter((file) => sdkGetPageAnnotations(file, 0))(target))
    // Seven less the two that were removed, plus the new rectangle, whose name isn't known
    // beforehand. The matrix moved one from 0 to 50.
    expect(written.map(({ referenceId, referenceBounds }) => [referenceId, referenceBounds.left])).toEqual([
      ['field', 0],
      ['file', 0],
      ['kept', 0],
      ['moved', 50],
      ['unseen', 0],
      [expect.any(String), expect.any(Number)],
    ])
    // What the file hides is still there and still hidden, unlike what the user hid.
    expect(written.map(({ isHidden }) => isHidden)).toEqual([false, false, false, false, true, false])
  })

  it('has what the file says of itself, unless it is only a part', async () => {
    await keepFile('labelled', [{}, {}], { catalog: '/PageLabels<</Nums[0<</S/r>>]>>' })
    addDocument({ id: 'labelled', title: 'Labelled' })
    const document = getDocumentHandle({ documentId: 'labelled' })
    // Without `pages` the document's properties are copied, labels included; any list of pages,
    // even one that names them all, prevents that.
    const labels = async (pages?: number[]) => {
      const file = await exportDocumentAs(document, 'application/pdf', { pages })
      return readPageLabels(await EngineDocument.open(new Uint8Array(await file.arrayBuffer())))
    }
    expect(await labels()).toMatchObject([{ style: 'r' }, { style: 'r' }])
    expect(await labels([0])).toBeUndefined()
  })

  it('leaves out layers, and takes bookmarks along', async () => {
    const layers = {
      dict: { a: { name: 'Walls', index: 0 }, b: { name: 'Notes', index: 1, isExcludedFromExport: true } },
    }
    const destination = { fitMode: 'full' } as const
    // Keyed by the parent's id, with `null` for the top level. Page 0 isn't exported, so bookmark
    // 1 goes and its child moves up to the top.
    const bookmarks = {
      null: [{ id: '1', title: 'Gone', pageIndex: 0, ...destination }],
      1: [{ id: '2', title: 'Below', pageIndex: 2, ...destination }],
    }
    // Document page 1 becomes position 0 and page 2 becomes position 1, which is why the markups
    // are read from page 0 and the bookmark leads to page number 2.
    const target = await exportDocumentWithAnnotations(handle, {
      pages: [1, 2],
      layers,
      bookmarks,
      annotations: { 1: [rectangle({ layerId: 'a' }), rectangle({ layerId: 'b' })] },
      hasLayerSupport: false,
    })
    await disposeAfter(async (file) => {
      const [walls, ...others] = Object.values((await sdkGetDocumentLayers(file)) ?? {})
      expect([walls?.label, others]).toEqual(['Walls', []])
      const markups = Object.values(await sdkGetPageAnnotations(file, 0))
      // The rectangle on the excluded layer is gone together with that layer; the other refers to
      // the layer by the id it has in the new file.
      expect(markups.map(({ layerReferenceId }) => layerReferenceId)).toEqual([walls?.referenceId])
      expect(await sdkGetDocumentBookmarks(file)).toMatchObject([{ title: 'Below', pageNumber: 2, parent: null }])
    })(target)
  })

  it('takes only the wanted pages, each with its own markups', async () => {
    // Leads to document page 2, which comes first in this export, so the link has to be rewritten
    // to page number 1.
    const uri = `#pageId-${getPageAtIndex(handle.id, 2)(getState())?.id}`
    const link = rectangle({ type: 'hyperlink', uri })
    const target = await exportDocumentWithAnnotations(handle, { pages: [2, 0], annotations: { 0: [link] } })
    await disposeAfter(async (document) => {
      expect((await sdkGetAllPagesData(document)).map(({ dimensions }) => dimensions.width)).toEqual([100, 200])
      const [written] = Object.values(await sdkGetPageAnnotations(document, 1))
      expect(written?.annotation?.uriData).toMatchObject({ type: 'page', pageNumber: 1 })
    })(target)
  })

  // The fill matters: the pixel checked below lies in the middle of the rectangle, where a stroke
  // alone would leave no red.
  it('can be a picture of the first page, with its markups', async () => {
    const picture = await exportDocumentAs(handle, 'image/png', {
      annotations: [[rectangle({ fill: '#ff0000', fillOpacity: 1 })]],
    })
    const image = await createImageBitmap(picture)
    expect([picture.type, image.width, image.height]).toEqual(['image/png', 555, 833])
    const context = new OffscreenCanvas(1, 1).getContext('2d')
    // Shifts the picture so that the rectangle's middle falls on the only pixel of the canvas. The
    // page is 200 by 300 and the picture 555 wide; y 60 from the bottom is 240 from the top, and
    // both offsets are scaled by 555 / 200.
    context?.drawImage(image, -45 * (555 / 200), -240 * (555 / 200))
    expect([...(context?.getImageData(0, 0, 1, 1).data ?? [])]).toEqual([255, 0, 0, 255])
    await expect(exportDocumentAs(handle, 'text/plain')).rejects.toThrow('Unsupported mimeType conversions')
  })

  // Scales are looked up by document index, not by place in the part: the one for page 2 turns up
  // second in the part made of pages 1 and 2.
  it('splits, and scales go with their pages', async () => {
    const calibrations = [null, null, { ...METRIC_IDENTITY, factor: 20 }]
    const split = (pages: number[]) => exportDocumentAs(handle, 'application/pdf', { pages, calibrations }).then(read)
    const parts = [await split([0]), await split([1, 2])]
    expect(parts.map((pages) => pages.map(({ calibrations }) => calibrations?.factor))).toEqual([
      [undefined],
      [undefined, 20],
    ])
  })

  it('says which markups the file lacks, until one has them all', async () => {
    const told = vi.fn()
    const takenBack = vi.fn()
    setErrorDisplay(told, takenBack)
    vi.spyOn(console, 'error').mockReturnValue()
    await exportDocumentAs(handle, 'application/pdf', { annotations: [[rectangle()], [rectangle()]] })
    expect(told).not.toHaveBeenCalled()
    // An image markup without a picture can't be written. It is left out and counted, while the
    // rectangle beside it is still written.
    const withoutPicture = rectangle({ type: 'image' })
    await exportDocumentAs(handle, 'application/pdf', { annotations: [[rectangle()], [withoutPicture, rectangle()]] })
    const about = expect.any(String)
    expect(told.mock.calls).toEqual([[expect.stringMatching(/^1 markup on page 2 of .* could not be written/), about]])
    // Only the calls of the last export are to count. It must take back the message under the same
    // key that it was told with.
    takenBack.mockClear()
    await exportDocumentAs(handle, 'application/pdf', { annotations: [[rectangle()], [rectangle()]] })
    expect(takenBack.mock.calls).toEqual([[told.mock.calls[0]?.[1]]])
  })

  // Page 0 succeeds first, so the target is already open when index 7, which the document lacks,
  // fails. The rejection is only half of the test; the teardown checks that everything was closed.
  it('leaves nothing open when it fails on the way', async () => {
    await expect(exportDocumentWithAnnotations(handle, { pages: [0, 7] })).rejects.toThrow()
  })

  it('can be preceded by the file itself, with names for all its annotations', async () => {
    const marked = await makeMixedDocument([
      [{ entries: '/Annots[<</Type/Annot/Subtype/Square/Rect[0 0 9 9]>>]' }],
      [{}],
      [{}, {}],
    ])
    const handle = getDocumentHandle(marked)
    const file = await getPreparedDocumentFile(handle, 'Plan.pdf')
    expect([file.name, file.type]).toEqual(['Plan.pdf', 'application/pdf'])
    // Elsewhere, the file has another id.
    const read = await disposeAfter((document) => sdkGetPageAnnotations(document, 0))(
      await openDocumentFromBuffer(await file.arrayBuffer()),
    )
    const names = (annotations: object) => Object.values(annotations).map(({ referenceId }) => referenceId)
    // Read from the document's own file after the export: the annotation had no name, and the one
    // given to it must be the same in both places, or markups here would refer to nothing there.
    const here = await handle.withResourceKey(handle.id, (own) => sdkGetPageAnnotations(own, 0))
    expect(names(read)).toEqual(names(here))
  })
})
