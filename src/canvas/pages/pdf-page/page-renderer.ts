import type { PageDimensions } from '@/annotations/page-dimensions'
import type { AnnotationRecord } from '@/annotations/records'
import { reportErrorOnce } from '@/core/diagnostics/crash-reporting'
import type { PageKey } from '@/core/document-keys'
import { CancelledError } from '@/core/errors'
import { type EdgeRect, inflateRectSides, rectDiagonal } from '@/core/geometry/rectangles'
import { getState } from '@/core/store/access'
import { getPageById } from '@/documents/pages/pages-slice'
import { getDocumentById } from '@/documents/store/documents-slice'
import type { DocumentHandle } from '@/documents/worker/document-handle'
import { sdkDrawPage, sdkGetPageText } from '@/documents/worker/pdf-worker-client'
import type { LayerRenderOptions } from '@/pdf-worker/contract'
import { REST_MS } from '../../viewport/scene-layer'
import type { ViewportInstance } from '../../viewport/viewport-instance'
import {
  isSameLook,
  type PageRasterCacheEntry,
  type RasterLook,
  type RasterName,
  readPageRaster,
  releasePageRaster,
  storePageRaster,
} from '../rasters/page-rasters'
import { getCachedPageText, setCachedPageText } from '../rasters/page-text'
import {
  type PageWork,
  pageDistance,
  RASTER_PRIORITIES,
  rasterTaskKey,
  rasterTaskQueue,
  schedulePageAnnotationsLoad,
} from '../rasters/raster-queue'
import { PagePictures, type PaperSize, wholePage } from './page-pictures'

/** Pixels a point at raster scale 1: 200 an inch */
export const RASTER_ZOOM = 2.7777778

/** What the page's component knows; given anew whenever something of it changes. */
export interface PageView {
  readonly pageKey: PageKey
  readonly document: DocumentHandle
  /** Nothing is drawn before they are known. */
  readonly dimensions: PageDimensions | undefined
  /** Decide how large the pictures are, where they aren't shown at the page's own size. */
  readonly scaleDimensions?: PageDimensions | undefined
  readonly look: RasterLook
  /** The markups that are part of the picture; null for those that the file holds */
  readonly annotations: readonly AnnotationRecord[] | null
  readonly layers: LayerRenderOptions | null
  /** Without one the page counts as in view. */
  readonly viewport: ViewportInstance | null
  /** The page's place in the viewport's scene */
  readonly itemIndex: number
  /** Needs the small picture only, and neither text nor markups */
  readonly isThumbnail: boolean
  readonly highResOnly: boolean
  readonly noBackground: boolean
  /** Factor of the scale at which the page is shown */
  readonly scaler: number
  /** The page, or the part of it that is in view, as seen at zoom 1 */
  readonly findPart: (isWhole: boolean) => EdgeRect | null
}

/** How the page is seen now, the nearest look first */
type Tier = 'sharp' | 'high' | 'low' | 'near' | 'far' | 'away'
const IN_VIEW: readonly Tier[] = ['sharp', 'high', 'low']

/** Of the sign that a page is on its way, in pixels of the screen */
const LOADING_SIZE = 26

const LOW_PIXELS = 18_080
const MOST_HIGH_PIXELS = 2_167_520

/** The raster scale at which the page has so many pixels */
export const rasterScaleForPixelBudget = (budget: number, { width, height }: PageDimensions): number =>
  Math.sqrt(budget / (width * RASTER_ZOOM * height * RASTER_ZOOM))

/** Kept, for asking the window makes the browser lay everything out. */
let windowPixels = 0
function measureWindow(): void {
  windowPixels = window.innerWidth * window.innerHeight
}

function highResPixelBudget(): number {
  if (!windowPixels) measureWindow()
  return Math.min(windowPixels, MOST_HIGH_PIXELS) * 1.5
}

/** A picture made for a window of nearly the same size does as well. */
const isScaleGoodFor = (scale: number, wanted: number) => scale > wanted * 0.85 && scale < wanted * 1.5

/** With more pages in view than this, those around it are not drawn in full: they are small, and many. */
const MOST_PAGES_FOR_PRELOADING = 12

/** There, nobody sees single pixels: not all of them are needed. */
const isFineScreen = () => devicePixelRatio >= 2

/** So few are drawn exactly as large as they are shown: letters of a picture that was made smaller are uneven. */
const MOST_EXACT_PAGES = 6

interface SharpPicture {
  readonly look: RasterLook
  readonly scale: number
  readonly part: EdgeRect
}

const EDGES = ['left', 'top', 'right', 'bottom'] as const

/** Whether one shows the other's pixels, at the same places of the screen */
function isSamePicture(a: SharpPicture | null, b: SharpPicture): boolean {
  const isNear = (difference: number) => Math.abs(difference) * b.scale * RASTER_ZOOM < 0.05
  const isSamePart = a && EDGES.every((edge) => isNear(a.part[edge] - b.part[edge]))
  return isSamePart === true && isNear((a.scale / b.scale - 1) * b.part.right) && isSameLook(a.look, b.look)
}

/** Keeps the pictures of one page as good as the view needs them, and asks for no more than that. */
export class PageRenderer {
  readonly #pictures: PagePictures
  /** Called when there is something to see. */
  readonly #onLoad: () => void
  #view: PageView | undefined
  /** The pictures that this page holds */
  readonly #held: Record<RasterName, PageRasterCacheEntry | null> = { low: null, high: null }
  /** Whether this device was asked for pictures of earlier times */
  #hasLooked = false
  #life = new AbortController()
  #tier: Tier | undefined
  readonly #scales = { low: 0, high: 0 }
  /** Runs while the view moves. */
  #restTimer: ReturnType<typeof setTimeout> | undefined
  /** What the view showed of the page when it rested last */
  #aim: Omit<SharpPicture, 'look'> | null = null
  #sharp: SharpPicture | null = null
  #isEmpty = true
  #hasReadText = false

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
    if (before?.dimensions !== view.dimensions || before?.scaleDimensions !== view.scaleDimensions) {
      this.#measure()
      this.#clearSharp()
      this.#aimSoon()
    }
    if (!before || this.#life.signal.aborted) void this.#lookForStored()
    else this.#update()
  }

  /** The view has moved: nearly always nothing has to be done. */
  readonly onTransform = (): void => {
    const tier = this.#findTier()
    if (tier === 'sharp') this.#aimSoon()
    if (tier !== this.#tier) this.#update()
  }

  /** Large pictures take their places now. */
  readonly onIdle = (): void => this.#update()

  #reset(): void {
    this.#life.abort()
    // Every letter with its place: too much to keep for each page that was ever seen.
    if (this.#hasReadText && this.#view) setCachedPageText(this.#view.pageKey.pageId, null)
    this.#hasReadText = false
    clearTimeout(this.#restTimer)
    this.#restTimer = undefined
    rasterTaskQueue.cancel(this)
    for (const name of ['low', 'high'] as const) this.#hold(name, null)
    this.#pictures.clear()
    this.#hasLooked = false
    this.#tier = undefined
    this.#aim = null
    this.#sharp = null
  }

  // ---- pictures that are there ----

  #hold(name: RasterName, raster: PageRasterCacheEntry | null): void {
    releasePageRaster(this.#held[name])
    this.#held[name] = raster
  }

  async #lookForStored(): Promise<void> {
    const view = this.#view
    if (!view) return
    this.#life = new AbortController()
    const { signal } = this.#life
    const names = view.isThumbnail
      ? (['low'] as const)
      : view.highResOnly
        ? (['high'] as const)
        : (['low', 'high'] as const)
    await Promise.all(names.map((name) => this.#take(name)))
    if (signal.aborted) return
    this.#hasLooked = true
    this.#update()
  }

  /** Takes the newest picture of this size. */
  async #take(name: RasterName): Promise<void> {
    const view = this.#view
    const { signal } = this.#life
    if (!view || (name === 'low' ? view.highResOnly : view.isThumbnail)) return
    const raster = await readPageRaster(view.pageKey, name, signal)
    if (signal.aborted) return releasePageRaster(raster)
    if (!raster) return
    this.#hold(name, raster)
    this.#update()
  }

  // ---- what is wanted ----

  #scaleInView(): number {
    const { viewport, scaler = 1 } = this.#view ?? {}
    const scale = viewport ? viewport.getScale() / RASTER_ZOOM : 1
    return scale * scaler * (isFineScreen() ? 0.75 : 1)
  }

  #measure(): void {
    const dimensions = this.#view?.scaleDimensions ?? this.#view?.dimensions
    if (!dimensions) return
    this.#scales.low = rasterScaleForPixelBudget(LOW_PIXELS, dimensions)
    this.#scales.high = rasterScaleForPixelBudget(highResPixelBudget(), dimensions) * 0.8
  }

  #findTier(): Tier {
    const { viewport, itemIndex = 0, isThumbnail } = this.#view ?? {}
    if (isThumbnail) return 'low'
    const distance = viewport?.itemViewportDistances.distanceOf(itemIndex) ?? 0
    if (distance >= 1) return distance < 2 ? 'near' : distance < 4 ? 'far' : 'away'
    const scale = this.#scaleInView()
    if (scale <= this.#scales.low) return 'low'
    const isExact = !isFineScreen() && this.#pagesInView() <= MOST_EXACT_PAGES
    return scale > this.#scales.high || isExact ? 'sharp' : 'high'
  }

  #update(): void {
    const view = this.#view
    if (!view?.dimensions || !this.#hasLooked) return
    const before = this.#tier
    const tier = this.#findTier()
    this.#tier = tier
    const isInView = IN_VIEW.includes(tier)
    const isPreloaded = tier === 'near' && this.#pagesInView() <= MOST_PAGES_FOR_PRELOADING

    this.#schedule('low', !view.highResOnly)
    this.#schedule('high', tier === 'high' || tier === 'sharp' || isPreloaded)
    if (isInView || isPreloaded) this.#scheduleReading(view)
    if (tier === 'sharp' && before !== 'sharp') this.#aimSoon()
    this.#scheduleSharp(view, tier)
    this.#showHeld(view, tier)
  }

  #pagesInView(): number {
    return this.#view?.viewport?.itemViewportDistances.withinViewport.size ?? 1
  }

  // ---- work ----

  #priority(inView: number, preloaded: number, step = 10): number {
    const { viewport, itemIndex = 0 } = this.#view ?? {}
    const current = viewport?.getCurrentItem() ?? itemIndex
    // Documents can be longer than the room between two kinds of work.
    const steps = (distance: number) => Math.min(distance, 4999) * step
    const isInView = !viewport || viewport.isSceneItemVisible(itemIndex)
    return isInView
      ? inView + steps(Math.abs(current - itemIndex))
      : preloaded + steps(pageDistance(current, itemIndex))
  }

  #schedule(name: RasterName, isWanted: boolean): void {
    const view = this.#view
    if (!view) return
    const key = rasterTaskKey(view.pageKey, name)
    const scale = this.#scales[name] * devicePixelRatio
    const held = this.#held[name]
    const isValid = held && isSameLook(held, view.look) && isScaleGoodFor(held.scale, scale)
    if (!isWanted || isValid) {
      rasterTaskQueue.cancel(this, key)
      return
    }
    const { empty, preload } = RASTER_PRIORITIES
    const priority = () => {
      // Of pages that rush by, the small picture is all that anybody sees.
      if (name === 'high' && view.viewport?.isIdle === false) return null
      const isFirst = name === 'low' && this.#pictures.isEmpty
      return this.#priority(isFirst ? empty : RASTER_PRIORITIES[name], preload, name === 'low' ? 10 : 20)
    }
    this.#do(name, {
      priority,
      params: [view.look, scale],
      run: async (signal) => {
        const bitmap = await this.#draw(view, scale)
        if (signal.aborted) return bitmap.close()
        const { pageKey, look, noBackground: isTransparent, document } = view
        const stored = storePageRaster({ pageKey, name, bitmap, scale, look, isTransparent, documentId: document.id })
        stored.catch((failure) => console.error('Keeping a picture failed', failure))
      },
    })
  }

  #do(work: PageWork, task: Parameters<typeof rasterTaskQueue.schedule>[2]): void {
    const { pageKey } = this.#view ?? {}
    if (!pageKey) return
    rasterTaskQueue.schedule(this, rasterTaskKey(pageKey, work), task).catch((failure) => {
      if (CancelledError.is(failure)) return
      reportErrorOnce(`page ${work}`, failure)
      if (this.#pictures.isEmpty) this.#pictures.showFailure()
    })
  }

  #draw(view: PageView, scale: number, part?: EdgeRect): Promise<ImageBitmap> {
    const { document, pageKey, annotations, layers, look, noBackground } = view
    return sdkDrawPage(document, pageKey.page - 1, null, {
      scale,
      annotations,
      layers,
      noBackground,
      strokeThicknessScale: look.strokeThicknessScale,
      strokeIgnoreWeight: look.strokeIgnoreWeight,
      contentColor: look.contentColor,
      // The worker leaves out pixels that are not whole; rounding must not cost any.
      ...(part && { viewClipBox: rectDiagonal(inflateRectSides(part, 0, 0.01 / scale, 0.01 / scale, 0)) }),
    })
  }

  /** Text and markups of the file are read when the reader stays. */
  #scheduleReading({ pageKey, document, viewport, isThumbnail }: PageView): void {
    const isVolatile = 'type' in pageKey && pageKey.type === 'volatile'
    if (isThumbnail || isVolatile) return
    const priority = (behind: number) => () => {
      const isMoving = viewport && Date.now() - viewport.lastTransform < REST_MS
      return isMoving ? null : this.#priority(RASTER_PRIORITIES.low, RASTER_PRIORITIES.preload) + behind
    }
    const hasFile = getDocumentById(document.id)(getState())?.hasRetrievedDataFromDocument
    if (hasFile && !getPageById(pageKey.pageId)(getState())?.documentAnnotationsStatus) {
      schedulePageAnnotationsLoad(this, { pageKey, document, priority: priority(1) }).catch((failure) =>
        reportErrorOnce('page annotations', failure),
      )
    }
    if (getCachedPageText(pageKey.pageId)) return
    this.#do('text', {
      priority: priority(2),
      run: async () => {
        this.#hasReadText = true
        const text = sdkGetPageText(document, pageKey.page - 1)
        setCachedPageText(pageKey.pageId, text)
        await text
      },
    })
  }

  // ---- exactly what is in view ----

  #aimSoon(): void {
    clearTimeout(this.#restTimer)
    this.#restTimer = setTimeout(this.#takeAim, REST_MS)
  }

  readonly #takeAim = (): void => {
    this.#restTimer = undefined
    const scale = this.#scaleInView()
    // Where the whole page has no more pixels than its large picture, it needn't be drawn again for every move.
    const part = this.#view?.findPart(scale <= this.#scales.high)
    this.#aim = part ? { part, scale: scale * devicePixelRatio } : null
    this.#update()
  }

  #scheduleSharp(view: PageView, tier: Tier): void {
    const key = rasterTaskKey(view.pageKey, 'sharp')
    // What is being drawn may be right, or nearly.
    if (tier === 'sharp' && this.#restTimer !== undefined) return
    const wanted = tier === 'sharp' && this.#aim ? { ...this.#aim, look: view.look } : null
    if (!wanted || isSamePicture(this.#sharp, wanted)) {
      rasterTaskQueue.cancel(this, key)
      return
    }
    this.#do('sharp', {
      priority: () => this.#priority(RASTER_PRIORITIES.sharp, RASTER_PRIORITIES.preload),
      params: [wanted],
      run: async (signal) => {
        const bitmap = await this.#draw(view, wanted.scale, wanted.part)
        if (signal.aborted) return bitmap.close()
        this.#showSharp(view, bitmap, wanted)
      },
    })
  }

  #showSharp(view: PageView, bitmap: ImageBitmap, picture: SharpPicture): void {
    const { left, top } = picture.part
    const zoom = picture.scale * RASTER_ZOOM
    // The worker draws whole pixels: only at exactly their size they stay sharp.
    const box = { left, top, right: left + bitmap.width / zoom, bottom: top + bitmap.height / zoom }
    this.#pictures.sharp.show(bitmap, box)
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
    if (!high || !isHighWanted || tier === 'away') pictures.high.clear()
    else if (mayChange && high.url) pictures.high.show(high, paper)
    else if (mayChange && high.bitmap && !this.#sharp) void this.#showFresh(view, high)

    const isCovered = Boolean(pictures.high.shown) || !high
    if (tier !== 'sharp' && isCovered) this.#clearSharp()
    this.#settle(view)
  }

  /** Before its file is there, the large picture is shown as it came. */
  async #showFresh(view: PageView, high: PageRasterCacheEntry): Promise<void> {
    if (!high.bitmap) return
    const { signal } = this.#life
    const bitmap = await createImageBitmap(high.bitmap)
    const isInTime = !signal.aborted && this.#held.high === high && !high.url && !this.#sharp
    if (!isInTime) return bitmap.close()
    this.#pictures.sharp.show(bitmap, wholePage(this.#paper(view)))
    this.#settle(view)
  }

  #clearSharp(): void {
    this.#pictures.sharp.clear()
    this.#sharp = null
  }

  #settle(view: PageView): void {
    const wasEmpty = this.#isEmpty
    this.#isEmpty = this.#pictures.isEmpty
    const { width, height } = this.#paper(view)
    const size = Math.min(LOADING_SIZE / (view.viewport?.getScale() ?? 1), width / 2, height / 2)
    // Nothing turns where nobody sees it.
    const isAwaited = this.#isEmpty && this.#tier !== undefined && IN_VIEW.includes(this.#tier)
    this.#pictures.showLoading(isAwaited ? size : null)
    if (view.noBackground) this.#pictures.separate(this.#paper(view))
    if (wasEmpty && !this.#isEmpty) this.#onLoad()
  }

  #paper({ dimensions, look }: PageView): PaperSize {
    return { width: dimensions?.width ?? 0, height: dimensions?.height ?? 0, rotation: look.rotation }
  }
}
