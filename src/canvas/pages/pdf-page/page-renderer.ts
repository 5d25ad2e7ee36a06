import { reportErrorOnce } from '@/core/diagnostics/crash-reporting'
import { CancelledError, isConnectionFailure } from '@/core/errors'
import { type EdgeRect, inflateRectSides, rectDiagonal } from '@/core/geometry/rectangles'
import { isCanvasReadable } from '@/core/images/canvas-pixels'
import { copyBitmap, decodeImageUrl } from '@/core/images/load'
import { sdkDrawPage, sdkRasterizePage } from '@/documents/worker/pdf-worker-client'
import { RASTER_ZOOM } from '@/pdf-worker/contract'
import { REST_MS } from '../../viewport/scene-layer'
import {
  holdOwnRaster,
  isSameLook,
  type PageRasterCacheEntry,
  type RasterName,
  readPageRaster,
  releasePageRaster,
  storePageRaster,
} from '../rasters/page-rasters'
import { type PageWork, pagePriority, RASTER_PRIORITIES, rasterTaskKey, rasterTaskQueue } from '../rasters/raster-queue'
import type { RasterWork } from '../rasters/task-queue'
import { forgetPicture, tellPictureShown } from './file-markups'
import { PagePictures, type PaperSize, wholePage } from './page-pictures'
import { PageReader } from './page-reader'
import {
  countPagesInView,
  findTier,
  isInView,
  type PageView,
  type SharpPicture,
  scaleInView,
  type Tier,
} from './page-view'
import { isScaleGoodFor, measureWindow, type RasterScales, rasterScalesFor } from './raster-scales'
import { SharpAim } from './sharp-aim'

/** Of the sign that a page is on its way, in pixels of the screen */
const LOADING_SIZE = 26

/** With more pages in view than this, those around it are not drawn in full: they are small, and many. */
const MOST_PAGES_FOR_PRELOADING = 12

/** After which a page is asked for again whose file could not be fetched */
const TRY_AGAIN_MS = 2000

type PageDrawing<T> = (...input: Parameters<typeof sdkDrawPage>) => Promise<T>

/** Keeps the pictures of one page as good as the view needs them, and asks for no more than that. */
export class PageRenderer {
  readonly #pictures: PagePictures
  /** Called when there is something to see. */
  readonly #onLoad: () => void
  #view: PageView | undefined
  /** The pictures that this page holds */
  readonly #held: Record<RasterName, PageRasterCacheEntry | null> = { low: null, high: null }
  /** The pictures of earlier times for which this device was asked, and whether it has answered */
  readonly #looked = new Map<RasterName, boolean>()
  #life = new AbortController()
  #tier: Tier | undefined
  #scales: RasterScales = { low: 0, high: 0 }
  /** Runs while the view moves. */
  #restTimer: ReturnType<typeof setTimeout> | undefined
  /** Runs while the page's file can't be fetched. */
  #retryTimer: ReturnType<typeof setTimeout> | undefined
  readonly #aim = new SharpAim()
  readonly #reader = new PageReader()
  #sharp: SharpPicture | null = null
  /** Of the exact picture of a thumbnail, which is held in place of the large one */
  #thumbnailSize: Pick<PaperSize, 'width' | 'height'> | undefined
  /** Those of the picture that is seen now; null as in the file */
  #shownAnnotations: PageView['annotations'] | undefined
  #isEmpty = true
  /** What is seen is unfinished: the page takes long. */
  #isPart = false

  constructor(host: HTMLElement | SVGElement, onLoad: () => void) {
    this.#pictures = new PagePictures(host)
    this.#onLoad = onLoad
  }

  /** Starts to follow the view; returns what ends it all. */
  start(): () => void {
    const onRasterized = ({ detail }: WindowEventMap['pageRasterized']) => {
      if (detail.pageKey.pageId === this.#view?.pageKey.pageId) void this.#take(detail.name)
    }
    let resizeTimer: ReturnType<typeof setTimeout> | undefined
    const onResize = () => {
      clearTimeout(resizeTimer)
      resizeTimer = setTimeout(() => {
        measureWindow()
        this.#measure()
        this.#update()
      }, 300)
    }
    window.addEventListener('pageRasterized', onRasterized)
    window.addEventListener('resize', onResize)
    return () => {
      clearTimeout(resizeTimer)
      window.removeEventListener('pageRasterized', onRasterized)
      window.removeEventListener('resize', onResize)
      this.#reset()
      this.#view = undefined
    }
  }

  show(view: PageView): void {
    const before = this.#view
    if (before && before.pageKey.pageId !== view.pageKey.pageId) this.#reset()
    this.#view = view
    if (before?.dimensions !== view.dimensions) {
      this.#measure()
      this.#clearSharp()
      this.#aimSoon()
    } else if (before.scaler !== view.scaler) this.#aimSoon()
    if (!before || this.#life.signal.aborted) {
      this.#life = new AbortController()
      void this.#lookFor(view.highResOnly ? 'high' : 'low')
    } else this.#update()
  }

  /** The view has moved: nearly always nothing has to be done. */
  readonly onTransform = (): void => {
    const tier = this.#view && findTier(this.#view, this.#scales)
    if (tier === 'sharp') {
      if (this.#aim.isReading(this.#view?.viewport)) this.#takeAim()
      this.#aimSoon()
    }
    if (tier !== this.#tier) this.#update()
  }

  /** Large pictures take their places now. */
  readonly onIdle = (): void => this.#update()

  #reset(): void {
    this.#life.abort()
    this.#reader.stop()
    if (this.#view && !this.#view.isThumbnail) forgetPicture(this.#view.pageKey.pageId)
    this.#shownAnnotations = undefined
    clearTimeout(this.#restTimer)
    this.#restTimer = undefined
    clearTimeout(this.#retryTimer)
    rasterTaskQueue.cancel(this)
    for (const name of ['low', 'high'] as const) this.#hold(name, null)
    this.#pictures.clear()
    this.#looked.clear()
    this.#isPart = false
    this.#tier = undefined
    this.#aim.forget()
    this.#sharp = null
    this.#thumbnailSize = undefined
  }

  // ---- pictures that are there ----

  #hold(name: RasterName, raster: PageRasterCacheEntry | null): void {
    releasePageRaster(this.#held[name])
    this.#held[name] = raster
  }

  /** A page that was seen before needn't be drawn again. */
  async #lookFor(name: RasterName): Promise<void> {
    const { signal } = this.#life
    this.#looked.set(name, false)
    await this.#take(name)
    if (signal.aborted) return
    this.#looked.set(name, true)
    this.#update()
  }

  /** Takes the newest picture of this size. */
  async #take(name: RasterName): Promise<void> {
    const view = this.#view
    const { signal } = this.#life
    // Others may draw what this view has no use for.
    if (!view || (name === 'low' ? view.highResOnly : view.isThumbnail)) return
    const priority = () => pagePriority(view, RASTER_PRIORITIES[name], RASTER_PRIORITIES.preload)
    const raster = await readPageRaster(view.pageKey, name, { signal, priority })
    if (signal.aborted) return releasePageRaster(raster)
    if (!raster) return
    this.#hold(name, raster)
    this.#update()
  }

  // ---- what is wanted ----

  #measure(): void {
    const view = this.#view
    if (view) this.#scales = rasterScalesFor(view.dimensions)
  }

  #update(): void {
    const view = this.#view
    if (!view) return
    const before = this.#tier
    const tier = findTier(view, this.#scales)
    this.#tier = tier
    const isPreloaded = tier === 'near' && countPagesInView(view) <= MOST_PAGES_FOR_PRELOADING

    this.#schedule(view, 'low', !view.highResOnly)
    this.#schedule(view, 'high', !view.isThumbnail && (tier === 'high' || tier === 'sharp' || isPreloaded))
    if (isInView(tier) || isPreloaded) this.#reader.schedule(view)
    if (tier === 'sharp' && before !== 'sharp') this.#aimSoon()
    this.#scheduleSharp(view, tier)
    this.#showHeld(view, tier)
  }

  // ---- work ----

  #schedule(view: PageView, name: RasterName, isWanted: boolean): void {
    if (isWanted && !this.#looked.has(name)) void this.#lookFor(name)
    if (!this.#looked.get(name)) return
    const key = rasterTaskKey(view.pageKey, name)
    const scale = this.#scales[name] * devicePixelRatio
    const held = this.#held[name]
    const isValid = held && isSameLook(held, view.look) && isScaleGoodFor(held.scale, scale)
    if (!isWanted || isValid) {
      rasterTaskQueue.cancel(this, key)
      return
    }
    this.#enqueue(view, name, {
      priority: () => this.#priority(view, name),
      params: [view.look, scale],
      run: (signal) => this.#drawWhole(view, name, scale, signal),
    })
  }

  #priority(view: PageView, name: RasterName): number | null {
    const { empty, low, high, sharp, preload } = RASTER_PRIORITIES
    if (name === 'low') return pagePriority(view, this.#pictures.isEmpty ? empty : low, preload)
    // Of pages that rush by, the small picture is all that anybody sees.
    if (view.viewport?.isIdle === false) return null
    // Where no exact picture follows, this is the one that can be read.
    return pagePriority(view, this.#tier === 'high' ? sharp : high, preload, 20)
  }

  async #drawWhole(view: PageView, name: RasterName, scale: number, signal: AbortSignal): Promise<void> {
    const { pageKey, look, noBackground: isTransparent, document } = view
    // Where no file can be made of a bitmap, it comes as one.
    const picture = await (name === 'low' || !isCanvasReadable()
      ? this.#draw(sdkRasterizePage, view, scale)
      : this.#draw(sdkDrawPage, view, scale))
    if (signal.aborted) {
      if (picture instanceof ImageBitmap) picture.close()
      return
    }
    const stored = storePageRaster({ pageKey, name, picture, scale, look, isTransparent, documentId: document.id })
    stored.catch((failure) => console.error('Keeping a picture failed', failure))
  }

  #enqueue({ pageKey }: PageView, work: PageWork, task: RasterWork): void {
    rasterTaskQueue.schedule(this, rasterTaskKey(pageKey, work), task).catch((failure) => {
      if (CancelledError.is(failure)) return
      if (isConnectionFailure(failure)) return this.#tryAgain()
      reportErrorOnce(`page ${work}`, failure)
      if (this.#pictures.isEmpty) this.#pictures.showFailure()
      else if (this.#isPart) this.#pictures.showLoading(null)
    })
  }

  /** Once for all work that has failed, each piece as often as it was asked for. */
  #tryAgain(): void {
    clearTimeout(this.#retryTimer)
    this.#retryTimer = setTimeout(this.onIdle, TRY_AGAIN_MS)
  }

  async #draw<T>(draw: PageDrawing<T>, view: PageView, scale: number, part?: EdgeRect): Promise<T> {
    const { document, pageKey, annotations, includeReferenceAnnotations, layers, look, noBackground } = view
    const start = performance.now()
    const picture = await draw(document, pageKey.page - 1, null, {
      scale,
      annotations,
      includeReferenceAnnotations,
      layers,
      noBackground,
      strokeThicknessScale: look.strokeThicknessScale,
      strokeIgnoreWeight: look.strokeIgnoreWeight,
      contentColor: look.contentColor,
      onPart: (bitmap) => this.#showPart(view, bitmap, part),
      // The worker leaves out pixels that are not whole; rounding must not cost any.
      ...(part && { viewClipBox: rectDiagonal(inflateRectSides(part, 0, 0.01 / scale, 0.01 / scale, 0)) }),
    })
    this.#aim.drawingTime = performance.now() - start
    return picture
  }

  /** Better than an empty page, until there is a whole picture. */
  #showPart(view: PageView, bitmap: ImageBitmap, part: EdgeRect = wholePage(this.#paper(view))): void {
    const isWanted = this.#view?.pageKey.pageId === view.pageKey.pageId && (this.#isPart || this.#pictures.isEmpty)
    if (!isWanted) {
      bitmap.close()
      return
    }
    this.#isPart = true
    this.#pictures.sharp.show(bitmap, part, view.noBackground)
    this.#settle(view)
  }

  // ---- exactly what is in view ----

  #aimSoon(): void {
    clearTimeout(this.#restTimer)
    this.#restTimer = setTimeout(this.#takeAim, this.#view?.viewport?.isUntouched ? 0 : REST_MS)
  }

  readonly #takeAim = (): void => {
    this.#restTimer = undefined
    if (!this.#view) return
    this.#aim.take(this.#view, this.#scales)
    this.#update()
  }

  #scheduleSharp(view: PageView, tier: Tier): void {
    const key = rasterTaskKey(view.pageKey, 'sharp')
    // What is being drawn may be right, or nearly.
    if (tier === 'sharp' && this.#restTimer !== undefined) return
    const wanted = tier === 'sharp' ? this.#aim.findMissing(this.#sharp, view.look) : null
    if (!wanted) {
      rasterTaskQueue.cancel(this, key)
      return
    }
    const { sharp, default: ahead, preload } = RASTER_PRIORITIES
    this.#enqueue(view, 'sharp', {
      // Pages that somebody reads come before the thumbnails beside them.
      priority: () => pagePriority(view, wanted.isInView && !view.isThumbnail ? sharp : ahead, preload),
      params: [wanted],
      run: async (signal) => {
        if (view.isThumbnail) return this.#drawThumbnail(view, wanted, signal)
        const bitmap = await this.#draw(sdkDrawPage, view, wanted.scale, wanted.part)
        if (signal.aborted) return bitmap.close()
        this.#showSharp(view, bitmap, wanted)
        // There may be time for more.
        setTimeout(this.onIdle)
      },
    })
  }

  /** As a file: a canvas in each of many pages would make scrolling them slow. */
  async #drawThumbnail(view: PageView, picture: SharpPicture, signal: AbortSignal): Promise<void> {
    const { scale } = picture
    const raster = holdOwnRaster(await this.#draw(sdkRasterizePage, view, scale), scale, view.look)
    const image = await decodeImageUrl(raster.url ?? '')
    if (signal.aborted) return releasePageRaster(raster)
    this.#hold('high', raster)
    const zoom = scale * RASTER_ZOOM
    // Its last pixels may reach beyond the page: only at exactly their size all of them stay sharp.
    this.#isPart = false
    this.#pictures.sharp.clear()
    this.#thumbnailSize = { width: image.naturalWidth / zoom, height: image.naturalHeight / zoom }
    this.#sharp = picture
    this.#update()
  }

  #showSharp(view: PageView, bitmap: ImageBitmap, picture: SharpPicture): void {
    const { left, top } = picture.part
    const zoom = picture.scale * RASTER_ZOOM
    // The worker draws whole pixels: only at exactly their size they stay sharp.
    const box = { left, top, right: left + bitmap.width / zoom, bottom: top + bitmap.height / zoom }
    this.#isPart = false
    this.#pictures.sharp.show(bitmap, box, view.noBackground)
    this.#sharp = picture
    this.#settle(view)
  }

  // ---- what is shown ----

  #showHeld(view: PageView, tier: Tier): void {
    const { low, high } = this.#held
    const paper = this.#paper(view)
    const pictures = this.#pictures
    if (low && tier !== 'away') pictures.low.show(low, paper)
    else pictures.low.clear()

    const isHighWanted = tier === 'high' || tier === 'sharp' || tier === 'near' || !low
    // Large pictures would make a moving view stumble.
    const mayChange = pictures.high.shown || !low || !view.viewport || view.viewport.isIdle
    // Pixels without a file look ragged where they are shown much smaller, as in a grid.
    const isShrunk = scaleInView(view) < this.#scales.high / 2
    if (!high || !isHighWanted || tier === 'away') pictures.high.clear()
    else if (mayChange && high.url) pictures.high.show(high, { ...paper, ...this.#thumbnailSize })
    else if (mayChange && !this.#sharp && !isShrunk) void this.#showFresh(view, high)

    // Until the next picture is there, the exact one stays, though it may be the wrong size now.
    const isNeeded = this.#isPart
      ? !pictures.low.shown && !pictures.high.shown
      : tier === 'sharp' || (tier !== 'far' && tier !== 'away' && high && !pictures.high.shown)
    if (!isNeeded) this.#clearSharp()
    this.#settle(view)
  }

  /** Before its file is there, the large picture is shown as it came. */
  async #showFresh(view: PageView, high: PageRasterCacheEntry): Promise<void> {
    if (!high.bitmap) return
    const { signal } = this.#life
    const bitmap = await copyBitmap(high.bitmap)
    const isInTime = !signal.aborted && this.#held.high === high && !high.url && !this.#sharp
    if (!isInTime) return bitmap.close()
    this.#isPart = false
    this.#pictures.sharp.show(bitmap, wholePage(this.#paper(view)), view.noBackground)
    this.#settle(view)
  }

  #clearSharp(): void {
    this.#isPart = false
    this.#pictures.sharp.clear()
    this.#sharp = null
    if (this.#thumbnailSize) this.#hold('high', null)
    this.#thumbnailSize = undefined
  }

  #settle(view: PageView): void {
    const wasEmpty = this.#isEmpty
    this.#isEmpty = this.#pictures.isEmpty
    const { width, height } = view.dimensions
    const size = Math.min(LOADING_SIZE / (view.viewport?.getScale() ?? 1), width / 2, height / 2)
    // Nothing turns where nobody sees it.
    this.#pictures.showLoading((this.#isEmpty || this.#isPart) && isInView(this.#tier) ? size : null)
    if (view.noBackground) this.#pictures.separate(this.#paper(view))
    this.#tellAnnotations(view)
    if (wasEmpty && !this.#isEmpty) this.#onLoad()
  }

  #tellAnnotations({ annotations, isThumbnail, look, pageKey }: PageView): void {
    const { low, high, sharp } = this.#pictures
    const seen = this.#sharp?.look ?? (sharp.box ? this.#held.high : (high.shown ?? low.shown))
    if (isThumbnail || seen?.annotationsHash !== look.annotationsHash || this.#shownAnnotations === annotations) return
    this.#shownAnnotations = annotations
    tellPictureShown(pageKey.pageId, annotations)
  }

  #paper({ dimensions, look }: PageView): PaperSize {
    return { width: dimensions.width, height: dimensions.height, rotation: look.rotation }
  }
}
