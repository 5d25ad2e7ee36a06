import { afterEach, beforeEach, describe, expect, it } from 'vitest'
import { METRIC_IDENTITY } from '@/annotations/measurement/scales'
import { normalizeAnnotation } from '@/annotations/records'
import type { DocumentKey } from '@/core/document-keys'
import { rectToPath } from '@/core/geometry/path-commands'
import { pdfDataCache } from '../open-documents'
import { makeMixedDocument, pageWithText } from '../sample-document'
import { type DocumentHandle, getDocumentHandle } from '../worker/document-handle'
import { pdfSdkClient } from '../worker/pdf-sdk-client'
import { openDocumentFromBuffer, sdkGetAllPagesData, sdkGetPageAnnotations } from '../worker/pdf-worker-client'
import { documentStore } from './browser-storage'
import { disposeAfter, exportDocumentAs, exportDocumentWithAnnotations, splitDocument } from './document-export'

const square = { left: 30, top: 40, right: 60, bottom: 80 }
const rectangle = (fields = {}) =>
  normalizeAnnotation({ type: 'rectangle', geometry: rectToPath(square), stroke: '#ff0000', strokeWidth: 2, ...fields })

let key: DocumentKey
let handle: DocumentHandle

beforeEach(async () => {
  const pages = ['a', 'b'].map(pageWithText)
  key = await makeMixedDocument([pages, pages, pages])
  handle = getDocumentHandle(key)
})

afterEach(async () => {
  await pdfDataCache.forceFreeUnusedResources()
  expect((await pdfSdkClient.reportMemory()).documents).toEqual([])
  await documentStore.clear()
})

const read = async (file: Blob) =>
  disposeAfter(sdkGetAllPagesData)(await openDocumentFromBuffer(await file.arrayBuffer()))

describe('an export', () => {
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
    const counts = await disposeAfter((document) =>
      Promise.all([0, 1, 2].map(async (page) => Object.keys(await sdkGetPageAnnotations(document, page)).length)),
    )(await openDocumentFromBuffer(await file.arrayBuffer()))
    expect(counts).toEqual([1, 0, 1])
  })

  it('takes only the wanted pages, each with its own markups', async () => {
    const target = await exportDocumentWithAnnotations(handle, { pages: [2, 0], annotations: { 0: [rectangle()] } })
    await disposeAfter(async (document) => {
      expect((await sdkGetAllPagesData(document)).map(({ dimensions }) => dimensions.width)).toEqual([100, 200])
      expect(Object.keys(await sdkGetPageAnnotations(document, 1))).toHaveLength(1)
    })(target)
  })

  it('can be a picture of the first page, with its markups', async () => {
    const picture = await exportDocumentAs(handle, 'image/png', {
      annotations: [[rectangle({ fill: '#ff0000', fillOpacity: 1 })]],
    })
    const image = await createImageBitmap(picture)
    expect([picture.type, image.width, image.height]).toEqual(['image/png', 555, 833])
    const context = new OffscreenCanvas(1, 1).getContext('2d')
    context?.drawImage(image, -45 * (555 / 200), -240 * (555 / 200))
    expect([...(context?.getImageData(0, 0, 1, 1).data ?? [])]).toEqual([255, 0, 0, 255])
    await expect(exportDocumentAs(handle, 'text/plain')).rejects.toThrow('Unsupported mimeType conversions')
  })

  it('splits, and scales go with their pages', async () => {
    const scale = { ...METRIC_IDENTITY, factor: 20 }
    const parts = await Promise.all((await splitDocument(handle, [0], { calibrations: [null, null, scale] })).map(read))
    expect(parts.map((pages) => pages.map(({ calibrations }) => calibrations?.factor))).toEqual([
      [undefined],
      [undefined, 20],
    ])
  })

  it('leaves nothing open when it fails on the way', async () => {
    await expect(exportDocumentWithAnnotations(handle, { pages: [0, 7] })).rejects.toThrow()
  })
})
