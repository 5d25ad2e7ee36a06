import { serialQueue } from '@/core/async/calls'
import { reportError } from '@/core/diagnostics/crash-reporting'
import type { PageKey } from '@/core/document-keys'
import { UnexpectedError } from '@/core/errors'
import { decodeImageUrl } from '@/core/images/load'
import { readPageThumbnail, writePageThumbnail } from '@/documents/files/page-thumbnails'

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
export const rasterStoreKey = ({ pageId }: PageId, name: RasterName): string => `${pageId}/${name}`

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

/** One after another, for a page that has just been opened must not wait for those that rush by. */
const readInTurn = serialQueue()(async (key: string, isWanted: () => boolean) =>
  isWanted() ? readPageThumbnail(key) : null,
)

/** What is being read, with the signals of all who wait for it */
const reads = new Map<string, { readonly result: Promise<void>; readonly signals: AbortSignal[] }>()

async function readStored(key: string, isWanted: () => boolean): Promise<void> {
  const stored = await readInTurn(key, isWanted)
  if (!stored || !isWanted()) return
  const { blob, ...data } = stored.data
  const url = URL.createObjectURL(blob)
  // Decoded first, or the page would stay white for a moment.
  const isDecoded = await decodeImageUrl(url).then(
    () => true,
    () => false,
  )
  const isInTime = isWanted() && !pageRasterCache.has(key)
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

/** The picture as somebody shows it, or as this device keeps it. Let go of it with `releasePageRaster`. */
export async function readPageRaster(
  pageKey: PageId,
  name: RasterName,
  signal: AbortSignal = new AbortController().signal,
): Promise<PageRasterCacheEntry | null> {
  if (signal.aborted) return null
  const key = rasterStoreKey(pageKey, name)
  const cached = pageRasterCache.get(key)
  if (cached) return hold(cached)
  let read = reads.get(key)
  if (!read) {
    const signals: AbortSignal[] = []
    const isWanted = () => signals.some(({ aborted }) => !aborted)
    // Starts in a moment, when the first signal is there.
    const result = Promise.resolve().then(() => readStored(key, isWanted))
    read = { result: result.finally(() => reads.delete(key)), signals }
    reads.set(key, read)
  }
  read.signals.push(signal)
  try {
    await read.result
  } catch (error) {
    reportError(new UnexpectedError('Page cache read error').withData({ name }).withCause(error))
  }
  // What was drawn meanwhile is newer.
  const raster = pageRasterCache.get(key)
  return raster && !signal.aborted ? hold(raster) : null
}

// ---- new pictures ----

const LARGEST_LOSSLESS = 1_000_000

/** Lines and letters stay as they are, and take less room so; photographs would take far too much. */
async function encodePicture(bitmap: ImageBitmap, name: RasterName, isTransparent: boolean): Promise<Blob> {
  const canvas = new OffscreenCanvas(bitmap.width, bitmap.height)
  const context = canvas.getContext('bitmaprenderer')
  if (!context) throw new UnexpectedError('This browser writes no pictures')
  context.transferFromImageBitmap(await createImageBitmap(bitmap))
  const encode = (type: string, quality: number) => canvas.convertToBlob({ type: `image/${type}`, quality })
  if (name === 'low') return encode('webp', 0.8)
  const lossless = await encode('webp', 1)
  if (lossless.size <= LARGEST_LOSSLESS) return lossless
  return isTransparent ? encode('webp', 0.9) : encode('jpeg', 0.92)
}

/** One at a time: what is shown now needs the processor more. */
const encodeInTurn = { low: serialQueue()(encodePicture), high: serialQueue()(encodePicture) }

const announce = (pageKey: PageKey, name: RasterName) =>
  window.dispatchEvent(new CustomEvent('pageRasterized', { detail: { pageKey, name } }))

interface DrawnRaster {
  readonly pageKey: PageKey
  readonly name: RasterName
  /** Closed here */
  readonly bitmap: ImageBitmap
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
  const { pageKey, name, bitmap, scale, look, isTransparent, documentId } = drawn
  const storeKey = rasterStoreKey(pageKey, name)
  const raster: HeldRaster = { ...look, storeKey, scale, bitmap, refCount: 1 }
  keep(raster)
  // A small picture has its file in no time.
  if (name === 'high') announce(pageKey, name)
  try {
    const blob = await encodeInTurn[name](bitmap, name, isTransparent)
    writePageThumbnail(storeKey, documentId, { ...look, scale, blob }).catch((failure) =>
      console.warn('Keeping the picture of a page failed', failure),
    )
    const url = URL.createObjectURL(blob)
    raster.url = url
    await decodeImageUrl(url)
    raster.bitmap = undefined
    if (pageRasterCache.get(storeKey) === raster) announce(pageKey, name)
  } finally {
    if (!raster.bitmap) bitmap.close()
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
