import { beforeEach, expect, it, vi } from 'vitest'
import { isAppleSafari } from '@/core/platform/platform'
import { deleteStoredDocument } from './browser-storage'
import { makeRoomForThumbnails, readPageThumbnail, writePageThumbnail } from './page-thumbnails'

// The one browser that can't read back stored blobs; all other tests run as in the others.
Object.defineProperty(navigator, 'vendor', { value: 'Apple Computer, Inc.' })
expect(isAppleSafari()).toBe(true)

const blob = new Blob([new Uint8Array(1000).fill(7)], { type: 'image/webp' })
// Tests before this one leave pictures behind.
beforeEach(() => makeRoomForThumbnails(0))

const write = async (keys: readonly string[]) => {
  for (const key of keys) await writePageThumbnail(key, 'doc', { blob, scale: 2 })
}

it('keeps pictures of pages until their document goes', async () => {
  await write(['p1/high', 'p2/low'])
  const stored = await readPageThumbnail('p1/high')
  expect(stored).toMatchObject({ documentKey: 'doc', data: { scale: 2 } })
  expect(stored?.data.blob.type).toBe('image/webp')
  expect(new Uint8Array((await stored?.data.blob.arrayBuffer()) ?? new ArrayBuffer())).toEqual(
    new Uint8Array(1000).fill(7),
  )

  await deleteStoredDocument('doc')
  expect(await readPageThumbnail('p2/low')).toBeNull()
})

it('deletes the oldest pictures when there are too many', async () => {
  // Pictures that other tests have left in this browser would count as well.
  await makeRoomForThumbnails(0)
  const keys = ['old', 'older', 'new', 'newest']
  const now = vi.spyOn(Date, 'now')
  for (const [key, time] of [
    ['new', 3],
    ['older', 1],
    ['newest', 4],
    ['old', 2],
  ] as const) {
    now.mockReturnValue(time)
    await write([key])
  }
  now.mockRestore()
  const present = async () => (await Promise.all(keys.map(readPageThumbnail))).map((picture) => picture !== null)

  await makeRoomForThumbnails(4000)
  expect(await present()).toEqual([true, true, true, true])
  await makeRoomForThumbnails(3000)
  expect(await present()).toEqual([false, false, true, true])
})
