import { unzipSync } from 'fflate'
import { afterEach, expect, it, vi } from 'vitest'
import { blobToFile, dataUriToBlob, fetchBlob } from './blobs'
import { downloadBlob, packFiles } from './downloads'
import { sendXhr } from './xhr'

afterEach(() => vi.restoreAllMocks())

function catchDownloads() {
  const downloads: { name: string; content: Promise<ArrayBuffer> }[] = []
  vi.spyOn(HTMLAnchorElement.prototype, 'click').mockImplementation(function (this: HTMLAnchorElement) {
    downloads.push({ name: this.download, content: fetch(this.href).then((answer) => answer.arrayBuffer()) })
  })
  return downloads
}

it('packs files of one name under numbered names', async () => {
  const file = (text: string, name: string) => blobToFile(new Blob([text]), name)
  const zip = await packFiles([file('a', 'Plan.pdf'), file('b', 'Plan.pdf'), file('c', 'plan (2).pdf')], 'all.zip')
  expect(zip.name).toBe('all.zip')
  const entries = unzipSync(new Uint8Array(await zip.arrayBuffer()))
  const texts = Object.entries(entries).map(([name, bytes]) => [name, new TextDecoder().decode(bytes)])
  expect(texts).toEqual([
    ['Plan.pdf', 'a'],
    ['Plan (3).pdf', 'b'],
    ['plan (2).pdf', 'c'],
  ])
})

it('names downloads after the file', () => {
  const downloads = catchDownloads()
  downloadBlob(new Blob(['x']))
  downloadBlob(new File(['x'], 'a.txt'))
  downloadBlob(new File(['x'], 'a.txt'), 'b.txt')
  downloadBlob(undefined)
  expect(downloads.map(({ name }) => name)).toEqual(['New document', 'a.txt', 'b.txt'])
})

it('reads blobs from data and object addresses', async () => {
  const blob = dataUriToBlob('data:image/png;base64,AAEC')
  expect([blob.type, blob.size]).toEqual(['image/png', 3])
  expect(() => dataUriToBlob('data:image/png')).toThrow('Invalid data URI')

  const url = URL.createObjectURL(blob)
  expect((await fetchBlob(url)).size).toBe(3)
  URL.revokeObjectURL(url)
  await expect(fetchBlob(url)).rejects.toMatchObject({ uniqueCode: 'NOT_FOUND_BLOB_URL' })
  await expect(fetchBlob('http://localhost:1/')).rejects.toMatchObject({ code: 'NETWORK' })
})

it('sends nothing when cancelled before, and tells a cancelled request from a failed one', async () => {
  const request = new XMLHttpRequest()
  request.open('GET', '/')
  const send = vi.spyOn(request, 'send')
  const cancelled = { uniqueCode: 'CANCELLED_XHR_REQUEST' }
  await expect(sendXhr(request, null, { signal: AbortSignal.abort() })).rejects.toMatchObject(cancelled)
  expect(send).not.toHaveBeenCalled()

  const controller = new AbortController()
  const answer = sendXhr(request, null, { signal: controller.signal })
  controller.abort()
  await expect(answer).rejects.toMatchObject(cancelled)
})
