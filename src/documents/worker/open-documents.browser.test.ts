import { afterEach, describe, expect, it, vi } from 'vitest'
import { MemoryError } from '@/core/errors'
import { fontlessPdf, samplePdf } from '@/engine/sample-pdf'
import { documentStore, putDocumentFile } from '../storage/browser-storage'
import {
  clearPendingDocumentFile,
  getPendingDocumentFile,
  pdfDataCache,
  setPendingDocumentFile,
} from './open-documents'
import { withMemoryRetry } from './pdf-sdk-client'
import {
  closeDocument,
  openDocumentFromData,
  sdkDrawPage,
  sdkGetPageCount,
  sdkGetPageDimensions,
  sdkRotatePage,
  storeDocumentFile,
} from './pdf-worker-client'
import { connectWorkerHost } from './pdf-worker-host'

vi.mock('../annotations/resources', async (original) => ({
  ...(await original<object>()),
  getResourceDownloadUri: async () => ({ uri: URL.createObjectURL(new Blob([onePage()])) }),
}))

connectWorkerHost()

const onePage = () => samplePdf([{ content: '1 0 0 rg 0 0 200 300 re f' }])
const keep = (id: string, bytes = onePage()) => putDocumentFile(id, 'application/pdf', bytes, id)
const open = (id: string) => pdfDataCache.get(id, { documentKey: { documentId: id }, document: { id } })

/** Asks for a password that nobody knows. */
function lockedPdf() {
  const bytes = samplePdf([{}], {
    objects: { 1001: `<</Filter/Standard/V 1/R 2/P -4/O<${'0'.repeat(64)}>/U<${'1'.repeat(64)}>>>` },
  })
  const text = new TextDecoder('latin1').decode(bytes)
  const locked = text.replace('/Root 1 0 R', '/Root 1 0 R/Encrypt 1001 0 R/ID[<00><00>]')
  return Uint8Array.from(locked, (character) => character.charCodeAt(0))
}

afterEach(async () => {
  vi.restoreAllMocks()
  await pdfDataCache.forceFreeUnusedResources()
  await documentStore.clear()
})

describe('a document of this device', () => {
  it('keeps what was done to its pages', async () => {
    await keep('a')
    const file = await open('a')
    await sdkRotatePage(file, 0, 1)
    await storeDocumentFile(file)
    await pdfDataCache.release('a')
    await pdfDataCache.forceFreeUnusedResources()

    const again = await open('a')
    expect(await sdkGetPageDimensions(again, 0)).toMatchObject({ width: 300, height: 200 })
    await pdfDataCache.release('a')
  })

  it('is read once by all who use it, and from the picked file when there is one', async () => {
    await keep('a')
    const read = vi.spyOn(documentStore, 'get')
    setPendingDocumentFile('a', new Blob([onePage()]))
    expect(await open('a')).toBe(await open('a'))
    expect(read).not.toHaveBeenCalled()
    expect(getPendingDocumentFile('a')).toBeUndefined()
    for (const _ of [1, 2]) await pdfDataCache.release('a')

    await pdfDataCache.forceFreeUnusedResources()
    expect(await open('a')).toBe(await open('a'))
    expect(read).toHaveBeenCalledTimes(1)
    for (const _ of [1, 2]) await pdfDataCache.release('a')
  })

  it('opens again as long as its file can’t be stored', async () => {
    vi.spyOn(documentStore, 'set').mockRejectedValue(new DOMException('Full', 'QuotaExceededError'))
    const context = { documentKey: { documentId: 'a' }, document: { id: 'a' } }
    await pdfDataCache.get('a', { ...context, documentFile: new Blob([onePage()]) })
    await pdfDataCache.release('a')
    await pdfDataCache.forceFreeUnusedResources()
    expect(await sdkGetPageCount(await open('a'))).toBe(1)
    await pdfDataCache.release('a')
    clearPendingDocumentFile('a')
  })

  it.each([
    ['passwordRequired', lockedPdf(), 1],
    ['emptyFile', new Uint8Array(), 1],
    ['notPDF', new Uint8Array([1, 2, 3]), 1],
    ['invalidPDF', samplePdf([]), 2],
    ['sourceNotFound', undefined, 2],
  ])('that can’t be opened says %s', async (type, bytes, attempts) => {
    if (bytes) await keep('a', bytes)
    const read = vi.spyOn(documentStore, 'get')
    await expect(open('a')).rejects.toMatchObject({ type })
    expect(read).toHaveBeenCalledTimes(attempts)
    await pdfDataCache.release('a')
  })

  it('stays open while ten others are, or while somebody holds it', async () => {
    const ids = Array.from({ length: 12 }, (_, index) => `document ${index}`)
    const files = []
    for (const id of ids) {
      await keep(id)
      files.push(await open(id))
    }
    expect(files.some(({ disposed }) => disposed)).toBe(false)
    for (const id of ids.slice(1)) await pdfDataCache.release(id)
    expect(files.flatMap(({ disposed }, index) => (disposed ? [index] : []))).toEqual([1, 2])
    await pdfDataCache.release('document 0')
  })
})

it('finds the file of a document at the server that has lost its latest state, where this device has none', async () => {
  const document = { id: 'a', sentPageIds: ['1'], lostSince: 1 }
  const file = await pdfDataCache.get('a', { documentKey: { documentId: 'a' }, document, resourceId: 'a' })
  expect(await sdkGetPageCount(file)).toBe(1)
  await pdfDataCache.release('a')
})

it('fetches the font for letters that a file brings none for', async () => {
  const ink = async (code: string) => {
    const bytes = fontlessPdf('Korea1', 'UniKS-UCS2-H', 'HYSMyeongJo', code)
    const picture = await sdkDrawPage(await openDocumentFromData(bytes.buffer, code), 0, null, { maxWidth: 100 })
    const context = new OffscreenCanvas(picture.width, picture.height).getContext('2d')
    context?.drawImage(picture, 0, 0)
    const { data } = context?.getImageData(0, 0, picture.width, picture.height) ?? { data: [] }
    return data.filter((part) => part < 128).length
  }
  expect(await ink('AC00')).toBeGreaterThan((await ink('0020')) + 500)
})

it('refuses a closed document without asking the worker', async () => {
  const file = await openDocumentFromData(onePage().buffer, 'closed')
  await closeDocument(file)
  await expect(sdkGetPageCount(file)).rejects.toThrow('Document is disposed')
  await expect(closeDocument(file)).rejects.toThrow('Document is disposed')
})

it('calls once more when the worker is out of memory and an unused document could be closed', async () => {
  const call = vi.fn().mockRejectedValue(new MemoryError('MEMORY_OOM', 'Out of memory'))
  await expect(withMemoryRetry(call)()).rejects.toThrow('Out of memory')
  expect(call).toHaveBeenCalledTimes(1)

  await keep('unused')
  const unused = await open('unused')
  await pdfDataCache.release('unused')
  call.mockClear().mockRejectedValueOnce(new MemoryError('MEMORY_OOM', 'Out of memory')).mockResolvedValue('done')
  expect(await withMemoryRetry(call)('argument')).toBe('done')
  expect(call.mock.calls).toEqual([['argument'], ['argument']])
  expect(unused.disposed).toBe(true)
})
