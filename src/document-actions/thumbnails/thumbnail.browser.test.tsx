import { beforeEach, expect, test, vi } from 'vitest'
import { getState } from '@/core/store/access'
import { newId } from '@/core/values/ids'
import { isOpenHere } from '@/documents/opening/other-tabs'
import { keepFile } from '@/documents/opening/sample-document'
import type { DocumentRecord } from '@/documents/store/document-records'
import { addDocument, changeDocument } from '@/documents/store/documents-slice'
import { changePages, getPageAtIndex } from '@/documents/store/pages-slice'
import { clearImageCache } from '@/ui/kit/cached-image/image-cache'
import { mount } from '@/ui/kit/mount'
import { expireDocumentPictures } from './expire-pictures'
import { Thumbnail } from './thumbnail'

const fetchThumbnails = vi.hoisted(() => vi.fn())
vi.mock('@/services/document-requests', async (original) => ({
  ...(await original<object>()),
  fetchDocumentThumbnails: fetchThumbnails,
}))

const request = vi.fn<typeof fetch>()
const picture = () => document.querySelector('img')

beforeEach(async () => {
  await clearImageCache()
  const canvas = new OffscreenCanvas(40, 20)
  canvas.getContext('2d')
  const png = await canvas.convertToBlob()
  request.mockReset().mockImplementation(async () => new Response(png))
  vi.stubGlobal('fetch', request)
})

const keepDocument = (fields: Partial<DocumentRecord> = {}): DocumentRecord => {
  const record = { id: newId(), title: 'Plan', ...fields }
  addDocument(record)
  return record
}

test('a document of this device is drawn without being opened', async () => {
  const record = keepDocument()
  await keepFile(record.id, [{}])
  mount(<Thumbnail document={record} size={100} />)
  await expect.poll(picture).not.toBeNull()
  expect(picture()?.offsetHeight).toBe(100)
  expect(isOpenHere(record.id)).toBe(false)
})

test('the picture of a page that was turned elsewhere gives way to a new one', async () => {
  const record = keepDocument()
  await keepFile(record.id, [{}])
  mount(<Thumbnail document={record} size={100} />)
  await expect.poll(picture).not.toBeNull()
  const before = picture()?.src
  const { id = '', dimensions } = getPageAtIndex(record.id, 0)(getState()) ?? {}
  if (!dimensions) throw new Error('The page has no size')
  changePages(record.id, { [id]: { dimensions: { ...dimensions, turns: 1 } } })
  await expect.poll(() => picture()?.src ?? before).not.toBe(before)
})

test('a cloud document shows the picture of the server; a refused address is asked for anew, once', async () => {
  const until = (minutes: number) => new Date(Date.now() + minutes * 60_000).toISOString()
  const old = `https://files.test/old?se=${until(-1)}`
  const refused = `https://files.test/refused?se=${until(10)}`
  const fresh = `https://files.test/fresh?se=${until(10)}`
  request.mockImplementationOnce(async () => new Response('', { status: 403 }))
  fetchThumbnails.mockResolvedValue({ uris: [fresh] })
  const record = keepDocument({ isCloud: true, thumbnail: refused, thumbnails: [old] })
  mount(<Thumbnail document={record} size={100} />)
  await expect.poll(picture).not.toBeNull()
  const addresses = request.mock.calls.map(([address]) => new URL(String(address)).pathname)
  expect(addresses).toEqual(['/refused', '/fresh'])
  expect(fetchThumbnails).toHaveBeenCalledOnce()

  const stop = expireDocumentPictures()
  changeDocument(record.id, { openedAt: 5 })
  changeDocument(record.id, { version: 2 })
  await expect.poll(() => request.mock.calls.length).toBe(3)
  await expect.poll(picture).not.toBeNull()
  stop()

  request.mockRejectedValue(new TypeError('Failed to fetch'))
  await clearImageCache()
  await expect.poll(() => document.querySelector('svg')).not.toBeNull()
})
