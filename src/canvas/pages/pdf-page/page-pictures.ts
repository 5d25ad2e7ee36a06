import { toCssMatrix } from '@/core/geometry/matrices'
import { type EdgeRect, rectHeight, rectToBox, rectWidth } from '@/core/geometry/rectangles'
import { isWebKit } from '@/core/platform/platform'
import type { PageRasterCacheEntry } from '../rasters/page-rasters'

const SVG = 'http://www.w3.org/2000/svg'

export interface PaperSize {
  readonly width: number
  readonly height: number
  /** How the page lies now, in degrees */
  readonly rotation: number
}

type PictureElement = HTMLElement | SVGElement

function place(element: PictureElement, { left, top, width, height }: ReturnType<typeof rectToBox>): void {
  const box = element instanceof SVGElement ? { x: left, y: top, width, height } : { left, top, width, height }
  for (const [name, value] of Object.entries(box)) {
    if (element instanceof SVGElement) element.setAttribute(name, `${value}`)
    else element.style.setProperty(name, `${value}px`)
  }
}

/** A picture of the whole page. It is a file, so that the browser may drop its pixels when it is short of memory. */
class WholePicture {
  shown: PageRasterCacheEntry | null = null
  element: HTMLImageElement | SVGImageElement | undefined
  readonly #host: PictureElement
  readonly #isLowest: boolean

  constructor(host: PictureElement, isLowest: boolean) {
    this.#host = host
    this.#isLowest = isLowest
  }

  /** Does nothing as long as the file is being made. */
  show(raster: PageRasterCacheEntry, paper: PaperSize): void {
    const { url } = raster
    if (!url) return
    this.element ??= this.#create()
    if (this.shown !== raster) {
      if (this.element instanceof HTMLImageElement) this.element.src = url
      else this.element.setAttribute('href', url)
    }
    this.shown = raster
    // A page that was just turned shows its old picture, turned, until there is a new one.
    const turn = (paper.rotation - raster.rotation + 360) % 360
    const isAcross = turn % 180 !== 0
    const [width, height] = isAcross ? [paper.height, paper.width] : [paper.width, paper.height]
    place(this.element, { left: (paper.width - width) / 2, top: (paper.height - height) / 2, width, height })
    this.element.style.transform = turn ? `rotate(${turn}deg)` : ''
  }

  clear(): void {
    this.element?.remove()
    this.element = undefined
    this.shown = null
  }

  #create() {
    const element = this.#host instanceof SVGElement ? document.createElementNS(SVG, 'image') : new Image()
    if (element instanceof SVGElement) element.setAttribute('preserveAspectRatio', 'none')
    else Object.assign(element, { alt: '', draggable: false, decoding: this.#isLowest ? 'sync' : 'async' })
    Object.assign(element.style, {
      position: 'absolute',
      maxWidth: 'none',
      transformBox: 'fill-box',
      transformOrigin: 'center',
    })
    // Lower pictures come first.
    if (this.#isLowest) this.#host.prepend(element)
    else this.#host.insertBefore(element, this.#host.querySelector('canvas, foreignObject'))
    return element
  }
}

/** What is to be seen at once, or exactly: pixels that need no file. Lies over the other pictures. */
class FreshPicture {
  /** The part of the page that it shows */
  box: EdgeRect | null = null
  #canvas: HTMLCanvasElement | undefined
  readonly #host: PictureElement

  constructor(host: PictureElement) {
    this.#host = host
  }

  /** The bitmap is used up. Without alpha, the browser needn't draw what lies below. */
  show(bitmap: ImageBitmap, box: EdgeRect, alpha: boolean): void {
    this.#canvas ??= this.#create()
    const { width, height } = bitmap
    Object.assign(this.#canvas, { width, height })
    this.#canvas.getContext('bitmaprenderer', { alpha })?.transferFromImageBitmap(bitmap)
    this.box = box
    const frame = this.#frame(this.#canvas)
    if (frame instanceof SVGElement) place(frame, rectToBox(box))
    else {
      // Lengths of the style are rounded to a 64th, which far zoomed in are many pixels; those of a matrix are not.
      const [x, y] = [rectWidth(box) / width, rectHeight(box) / height]
      frame.style.transform = toCssMatrix([x, 0, 0, y, box.left, box.top])
    }
  }

  clear(): void {
    if (this.#canvas) this.#frame(this.#canvas).remove()
    this.#canvas = undefined
    this.box = null
  }

  #frame(canvas: HTMLCanvasElement): PictureElement {
    return this.#host instanceof SVGElement && canvas.parentElement ? canvas.parentElement : canvas
  }

  #create(): HTMLCanvasElement {
    const canvas = document.createElement('canvas')
    canvas.setAttribute('aria-label', 'High Res PDF Raster')
    if (this.#host instanceof SVGElement) {
      Object.assign(canvas.style, { display: 'block', width: '100%', height: '100%' })
      const frame = document.createElementNS(SVG, 'foreignObject')
      frame.append(canvas)
      this.#host.append(frame)
    } else {
      Object.assign(canvas.style, {
        position: 'absolute',
        top: '0',
        left: '0',
        maxWidth: 'none',
        transformOrigin: '0 0',
      })
      this.#host.append(canvas)
    }
    return canvas
  }
}

const rectanglePath = ({ left, top, right, bottom }: EdgeRect) => `M${left} ${top}H${right}V${bottom}H${left}Z`

/** The pictures of a page, one over another: the small one, the large one, and what is exactly as sharp as the screen. */
export class PagePictures {
  readonly low: WholePicture
  readonly high: WholePicture
  readonly sharp: FreshPicture
  readonly #host: PictureElement

  constructor(host: PictureElement) {
    this.#host = host
    this.low = new WholePicture(host, true)
    this.high = new WholePicture(host, false)
    this.sharp = new FreshPicture(host)
  }

  get isEmpty(): boolean {
    return !this.low.shown && !this.high.shown && !this.sharp.box
  }

  /** Says that the page is on its way; the size is that of the sign, on the page. */
  showLoading(size: number | null): void {
    const { style } = this.#host
    if (size !== null) style.setProperty('--loading-size', `${size}px`)
    if (size === null) this.#host.removeAttribute('data-loading')
    else this.#host.setAttribute('data-loading', isWebKit() ? 'drawn' : '')
    this.#host.removeAttribute('data-failed')
  }

  /** Until the next try, the style sheet says that the page can't be drawn. */
  showFailure(): void {
    this.#host.toggleAttribute('data-loading', false)
    this.#host.toggleAttribute('data-failed', true)
  }

  /** Transparent pictures must not show through each other. Call it after each change. */
  separate(paper: PaperSize): void {
    const { element: low } = this.low
    const { element: high } = this.high
    const hole = this.sharp.box && rectanglePath(this.sharp.box)
    const whole = rectanglePath({ left: 0, top: 0, right: paper.width, bottom: paper.height })
    const clipPath = hole ? `path(evenodd, "${whole}${hole}")` : ''
    if (low) Object.assign(low.style, { clipPath, visibility: high ? 'hidden' : '' })
    if (high) high.style.clipPath = clipPath
  }

  clear(): void {
    this.low.clear()
    this.high.clear()
    this.sharp.clear()
  }
}

export const wholePage = ({ width, height }: Pick<PaperSize, 'width' | 'height'>): EdgeRect => ({
  left: 0,
  top: 0,
  right: width,
  bottom: height,
})
