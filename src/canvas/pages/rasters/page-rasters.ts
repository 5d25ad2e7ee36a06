import { serialQueue } from '@/core/async/calls'
import { reportError } from '@/core/diagnostics/crash-reporting'
import { UnexpectedError } from '@/core/errors'
import { canvasToBlob, isCanvasReadable } from '@/core/images/canvas-pixels'
import { copyBitmap, decodeImageUrl } from '@/core/images/load'
import type { PageKey } from '@/core/values/document-keys'
import { readPageThumbnail, writePageThumbnail } from '@/documents/storage/page-thumbnails'
import { createTaskQueue } from './task-queue'

/** The whole page in a few thousand pixels, or as large as the window */
export type RasterName = 'low' | 'high'

/** All that decides how a page looks. A picture that was drawn with anything else is out of date. */
export interface RasterLook {
  /** How the page lies before the reader, in degrees */
  readonly rotation: number
  /** Of the markups that are part of the picture */
  readonly annotationsHash: string
  readonly layersHash: string
  readonly strokeIgnoreWeight: boolean
  readonly strokeThicknessScale: number
  readonly contentColor: string | null
}

/**
 * A picture of a page, shared by all views that show it: each holds it and lets go of it once. As long as its file is
 * being made, there is a bitmap instead of the address.
 */
export interface PageRasterCacheEntry extends RasterLook {
  readonly storeKey: string
  readonly scale: number
  readonly url?: string | undefined
  readonly bitmap?: ImageBitmap | undefined
}

interface HeldRaster extends PageRasterCacheEntry {
  url?: string | undefined
  bitmap?: ImageBitmap | undefined
  refCount: number
}

declare global {
  interface WindowEventMap {
    /** There is a new picture of a page. */
    pageRasterized: CustomEvent<{ readonly pageKey: PageKey; readonly name: RasterName }>
  }
}

type PageId = Pick<PageKey, 'pageId'>

/** Also the key of the picture's file on this device */
const rasterStoreKey = ({ pageId }: PageId, name: RasterName): string => `${pageId}/${name}`

export const isSameLook = (a: RasterLook, b: RasterLook): boolean =>
  a.rotation === b.rotation &&
  a.annotationsHash === b.annotationsHash &&
  a.layersHash === b.layersHash &&
  a.strokeIgnoreWeight === b.strokeIgnoreWeight &&
  a.strokeThicknessScale === b.strokeThicknessScale &&
  a.contentColor === b.contentColor

/** The latest picture of each page and size that somebody holds */
const pageRasterCache = new Map<string, HeldRaster>()
/** With those that a newer one has replaced, as long as they are still shown */
const liveRasters = new Set<HeldRaster>()

function hold(raster: HeldRaster): HeldRaster {
  raster.refCount += 1
  return raster
}

export function releasePageRaster(entry: PageRasterCacheEntry | null | undefined): void {
  if (!entry) return
  const raster = entry as HeldRaster
  UnexpectedError.assertSentry(raster.refCount > 0, 'REF COUNT NEGATIVE', { storeKey: raster.storeKey })
  if (raster.refCount <= 0) return
  raster.refCount -= 1
  if (raster.refCount > 0) return
  if (raster.url) URL.revokeObjectURL(raster.url)
  raster.bitmap?.close()
  liveRasters.delete(raster)
  if (pageRasterCache.get(raster.storeKey) === raster) pageRasterCache.delete(raster.storeKey)
}

function keep(raster: HeldRaster): void {
  pageRasterCache.set(raster.storeKey, raster)
  liveRasters.add(raster)
}

// ---- reading ----

/** One after another, the most urgent first: what is in view must not wait for the pages around it. */
const reads = createTaskQueue()

async function readStored(key: string, signal: AbortSignal): Promise<void> {
  const stored = await readPageThumbnail(key)
  if (!stored || signal.aborted) return
  const { blob, ...data } = stored.data
  const url = URL.createObjectURL(blob)
  // Decoded first, or the page would stay white for a moment.
  const isDecoded = await decodeImageUrl(url).then(
    () => true,
    () => false,
  )
  const isInTime = !signal.aborted && !pageRasterCache.has(key)
  if (!isDecoded || !isInTime) {
    URL.revokeObjectURL(url)
    return
  }
  const raster: HeldRaster = {
    storeKey: key,
    url,
    refCount: 1,
    scale: data.scale ?? 0,
    rotation: data.rotation ?? 0,
    annotationsHash: String(data.annotationsHash),
    layersHash: String(data.layersHash),
    strokeIgnoreWeight: data.strokeIgnoreWeight ?? false,
    strokeThicknessScale: data.strokeThicknessScale ?? 1,
    contentColor: data.contentColor ?? null,
  }
  keep(raster)
  // Held until all who wait for it had their turn.
  setTimeout(() => releasePageRaster(raster))
}

interface RasterRead {
  readonly signal?: AbortSignal
  /** The smaller, the sooner */
  readonly priority?: () => number
}

/** The picture as somebody shows it, or as this device keeps it. Let go of it with `releasePageRaster`. */
export async function readPageRaster(
  pageKey: PageId,
  name: RasterName,
  { signal, priority = () => 0 }: RasterRead = {},
): Promise<PageRasterCacheEntry | null> {
  if (signal?.aborted) return null
  const key = rasterStoreKey(pageKey, name)
  const cached = pageRasterCache.get(key)
  if (cached) return hold(cached)
  const reader = {}
  const giveUp = () => reads.cancel(reader)
  signal?.addEventListener('abort', giveUp)
  try {
    await reads.schedule(reader, key, { priority, run: (aborted) => readStored(key, aborted) })
  } catch (error) {
    reportError(new UnexpectedError('Page cache read error').withData({ name }).withCause(error))
  }
  signal?.removeEventListener('abort', giveUp)
  // What was drawn meanwhile is newer.
  const raster = pageRasterCache.get(key)
  return raster && !signal?.aborted ? hold(raster) : null
}

// ---- new pictures ----

/** A picture for the view that has drawn it, which nobody else gets and nobody keeps */
export function holdOwnRaster(picture: Blob, scale: number, look: RasterLook): PageRasterCacheEntry {
  const raster = { ...look, storeKey: '', scale, url: URL.createObjectURL(picture), refCount: 1 }
  liveRasters.add(raster)
  return raster
}

const LARGEST_LOSSLESS = 1_000_000

/** Lines and letters stay as they are, and take less room so; photographs would take far too much. */
async function encodePicture(picture: DrawnPicture, name: RasterName, isTransparent: boolean): Promise<Blob> {
  const bitmap = await (picture instanceof Blob ? createImageBitmap(picture) : copyBitmap(picture))
  const canvas = new OffscreenCanvas(bitmap.width, bitmap.height)
  const context = canvas.getContext('bitmaprenderer')
  if (!context) throw new UnexpectedError('This browser writes no pictures')
  context.transferFromImageBitmap(bitmap)
  const encode = (type: string, quality: number) => canvasToBlob(canvas, `image/${type}`, quality)
  if (name === 'low') return encode('webp', 0.8)
  const lossless = await encode('webp', 1)
  if (lossless.size <= LARGEST_LOSSLESS) return lossless
  return isTransparent ? encode('webp', 0.9) : encode('jpeg', 0.92)
}

/** One at a time: what is shown now needs the processor more. */
const encodeInTurn = { low: serialQueue()(encodePicture), high: serialQueue()(encodePicture) }

const announce = (pageKey: PageKey, name: RasterName) =>
  window.dispatchEvent(new CustomEvent('pageRasterized', { detail: { pageKey, name } }))

/** Small ones come as files that can be shown at once, large ones as pixels. */
type DrawnPicture = Blob | ImageBitmap

interface DrawnRaster {
  readonly pageKey: PageKey
  readonly name: RasterName
  /** A bitmap is closed here. */
  readonly picture: DrawnPicture
  readonly scale: number
  readonly look: RasterLook
  readonly isTransparent: boolean
  /** Whose file on this device it belongs to */
  readonly documentId: string
}

/**
 * Gives a new picture to all views of the page and keeps it on this device. When nobody holds it then, it is gone from
 * memory.
 */
export async function storePageRaster(drawn: DrawnRaster): Promise<void> {
  const { pageKey, name, picture, scale, look, isTransparent, documentId } = drawn
  const storeKey = rasterStoreKey(pageKey, name)
  const bitmap = picture instanceof Blob ? undefined : picture
  const raster: HeldRaster = { ...look, storeKey, scale, bitmap, refCount: 1 }
  if (picture instanceof Blob) raster.url = URL.createObjectURL(picture)
  keep(raster)
  announce(pageKey, name)
  try {
    // After a reload, it is drawn again.
    if (!isCanvasReadable()) return
    const blob = await encodeInTurn[name](picture, name, isTransparent)
    writePageThumbnail(storeKey, documentId, { ...look, scale, blob }).catch((failure) =>
      console.warn('Keeping the picture of a page failed', failure),
    )
    if (!bitmap) return
    const url = URL.createObjectURL(blob)
    raster.url = url
    await decodeImageUrl(url)
    raster.bitmap = undefined
    if (pageRasterCache.get(storeKey) === raster) announce(pageKey, name)
  } finally {
    if (!raster.bitmap) bitmap?.close()
    releasePageRaster(raster)
  }
}

if (typeof window === 'object') {
  Object.assign(window, {
    /** How often each picture in memory is held */
    debugRefObjectUrlCounter: () => ({
      refObjectUrlCounter: new Map([...liveRasters].map(({ url, refCount }) => [url, refCount])),
      memoryCache: new Map([...pageRasterCache].map(([key, { refCount }]) => [key, refCount])),
    }),
  })
}
