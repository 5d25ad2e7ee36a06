import { afterEach, describe, expect, it, vi } from 'vitest'
import { isAppleSafari } from '@/core/platform/platform'
import {
  deleteStoredDocument,
  documentStore,
  findStoredFile,
  hasStoredDocument,
  listStoredDocumentRecords,
  putDocumentFile,
  readStoredDocument,
  restoreStoredDocument,
} from './browser-storage'
import { readPageThumbnail, writePageThumbnail } from './page-thumbnails'

// The one browser that can't read back stored blobs; all other tests run as in the others.
Object.defineProperty(navigator, 'vendor', { value: 'Apple Computer, Inc.' })
expect(isAppleSafari()).toBe(true)

const PDF = 'application/pdf'
const bytes = (...values: number[]) => new Uint8Array(values)
const read = async (key: string) => [...new Uint8Array((await readStoredDocument(key))?.data ?? [])]

afterEach(async () => {
  vi.restoreAllMocks()
  await documentStore.clear()
})

describe('a stored file', () => {
  it('is read as it was last written, also while it is being written', async () => {
    await putDocumentFile('a', PDF, bytes(1))
    const writing = putDocumentFile('a', PDF, bytes(0, 2, 3, 0).subarray(1, 3), 'owner', 'plan.pdf')
    expect(await read('a')).toEqual([2, 3])
    await writing
    expect(await readStoredDocument('a')).toMatchObject({ type: PDF, documentId: 'owner', fileName: 'plan.pdf' })
  })

  it('is kept as bytes where the browser refuses a Blob, and read as one', async () => {
    vi.spyOn(navigator, 'userAgent', 'get').mockReturnValue('CriOS')
    const put = IDBObjectStore.prototype.put
    vi.spyOn(IDBObjectStore.prototype, 'put').mockImplementation(function (this: IDBObjectStore, record) {
      if (record.val.data instanceof Blob) throw new DOMException('Private', 'UnknownError')
      return put.call(this, record)
    })
    await putDocumentFile('a', PDF, new File([bytes(1)], 'plan.pdf'))
    const file = await findStoredFile('a')
    expect([file?.type, file?.size]).toEqual([PDF, 1])
  })

  it('stays when a newer version can’t be written', async () => {
    await putDocumentFile('a', PDF, bytes(1))
    vi.spyOn(IDBObjectStore.prototype, 'put').mockImplementation(() => {
      throw new DOMException('Full', 'QuotaExceededError')
    })
    const writing = putDocumentFile('a', PDF, bytes(2))
    const reading = read('a')
    await expect(writing).rejects.toThrow('Full')
    expect(await reading).toEqual([1])
  })

  it('takes the room of what can be made again', async () => {
    await writePageThumbnail('page/low', 'doc', { blob: new Blob(['picture']) })
    vi.spyOn(IDBObjectStore.prototype, 'put').mockImplementationOnce(() => {
      throw new DOMException('Full', 'QuotaExceededError')
    })
    await putDocumentFile('a', PDF, bytes(1))
    expect([await read('a'), await readPageThumbnail('page/low')]).toEqual([[1], null])
  })

  it('gets a second key once', async () => {
    await putDocumentFile('a', PDF, bytes(1))
    expect(await restoreStoredDocument('missing', 'b')).toBe(false)
    expect(await restoreStoredDocument('a', 'b')).toBe(true)
    await putDocumentFile('a', PDF, bytes(2))
    expect(await restoreStoredDocument('a', 'b')).toBe(true)
    expect(await read('b')).toEqual([1])
    expect((await listStoredDocumentRecords('b')).map(({ key }) => key)).toEqual(['b'])
  })

  it('goes with its document', async () => {
    const put = async () => {
      for (const key of ['doc', 'resource']) await putDocumentFile(key, PDF, bytes(1), 'doc')
      await putDocumentFile('other', PDF, bytes(1), 'other')
    }
    const present = () => Promise.all(['doc', 'resource', 'other'].map(hasStoredDocument))
    await put()
    await deleteStoredDocument('doc', { includesResources: false })
    expect(await present()).toEqual([false, true, true])
    await put()
    await deleteStoredDocument('doc')
    expect(await present()).toEqual([false, false, true])
  })
})
