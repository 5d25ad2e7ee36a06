import { beforeEach, expect, it, vi } from 'vitest'
import type { PageKey } from '@/core/values/document-keys'
import { readPageThumbnail } from '@/documents/storage/page-thumbnails'
import { type RasterLook, type RasterName, readPageRaster, releasePageRaster, storePageRaster } from './page-rasters'

const look: RasterLook = {
  rotation: 0,
  annotationsHash: '_',
  layersHash: 'x',
  strokeIgnoreWeight: false,
  strokeThicknessScale: 1,
  contentColor: null,
}

let pageKey: PageKey
beforeEach(() => {
  pageKey = { documentId: 'd', pageId: crypto.randomUUID(), page: 1 }
})

const bitmap = (size: number) => createImageBitmap(new ImageData(size, size))
function file(size: number): Promise<Blob> {
  const canvas = new OffscreenCanvas(size, size)
  canvas.getContext('2d')
  return canvas.convertToBlob()
}
const store = async (name: RasterName = 'low', size = 8) =>
  storePageRaster({
    pageKey,
    name,
    picture: await (name === 'low' ? file(size) : bitmap(size)),
    scale: 1,
    look,
    isTransparent: false,
    documentId: 'd',
  })

const isAlive = (url = '') =>
  fetch(url).then(
    () => true,
    () => false,
  )
const storedPicture = () =>
  vi.waitFor(async () => expect(await readPageThumbnail(`${pageKey.pageId}/low`)).toBeTruthy())

it('shows a page as it was stored, reads it once for all views, and lets go of it with the last one', async () => {
  await store()
  await storedPicture()
  const [a, b] = await Promise.all([readPageRaster(pageKey, 'low'), readPageRaster(pageKey, 'low')])
  expect(a).toBe(b)
  expect(a).toMatchObject({ ...look, scale: 1 })
  releasePageRaster(a)
  await new Promise((resolve) => setTimeout(resolve, 10))
  expect(await isAlive(b?.url)).toBe(true)
  releasePageRaster(b)
  expect(await isAlive(b?.url)).toBe(false)
})

it('leaves nothing behind when a read is given up, and still answers those who wait', async () => {
  await store()
  await storedPicture()
  const gone = new AbortController()
  const [first, second] = [readPageRaster(pageKey, 'low', gone), readPageRaster(pageKey, 'low')]
  gone.abort()
  expect(await first).toBeNull()
  const raster = await second
  expect(await isAlive(raster?.url)).toBe(true)
  releasePageRaster(raster)
  expect(await isAlive(raster?.url)).toBe(false)
})

it('gives a large picture to the views before its file is made, and drops it when they have gone', async () => {
  const seen: unknown[] = []
  const taken: Awaited<ReturnType<typeof readPageRaster>>[] = []
  const onRasterized = async () => {
    const raster = await readPageRaster(pageKey, 'high')
    taken.push(raster)
    seen.push(raster?.bitmap?.width ?? raster?.url)
  }
  window.addEventListener('pageRasterized', onRasterized)
  await store('high', 64)
  window.removeEventListener('pageRasterized', onRasterized)
  expect(seen).toEqual([64, expect.stringContaining('blob:')])
  for (const raster of taken) releasePageRaster(raster)
  expect(await isAlive(taken[0]?.url)).toBe(false)
})

it('replaces a picture without taking it from those who still show it', async () => {
  await store()
  const old = await readPageRaster(pageKey, 'low')
  const onRasterized = vi.fn(() => void readPageRaster(pageKey, 'low').then(releasePageRaster))
  window.addEventListener('pageRasterized', onRasterized)
  await store('low', 16)
  window.removeEventListener('pageRasterized', onRasterized)
  expect(onRasterized).toHaveBeenCalledOnce()
  expect(await isAlive(old?.url)).toBe(true)
  releasePageRaster(old)
  expect(await isAlive(old?.url)).toBe(false)
})
