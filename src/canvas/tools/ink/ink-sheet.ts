import { type EdgeRect, intersectRects, offsetRect, ZERO_RECT } from '@/core/geometry/rectangles'
import type { ViewportInstance } from '../../viewport/viewport-instance'

/** Sides and places in the window */
type WindowRect = EdgeRect<'client'>

interface SheetLook {
  readonly blendMode?: string | undefined
  /** Of the drawing as a whole: where strokes cross themselves, they get no darker. */
  readonly opacity: number
}

const viewportBox = (viewport: ViewportInstance): WindowRect => {
  const { left, top } = viewport.getBoundingClientRect()
  return offsetRect<string>(viewport.getViewBox(), left, top)
}

/** The part of the page that can be seen: ink must not run over the toolbars. */
function visiblePart(page: DOMRect, viewport: ViewportInstance | null): WindowRect {
  const box: WindowRect = { left: page.left, top: page.top, right: page.right, bottom: page.bottom }
  return viewport ? (intersectRects(box, viewportBox(viewport)) ?? ZERO_RECT) : box
}

/** A stack of canvases over the whole window, on which a stroke is seen until its markup is on the page. */
export class InkSheet {
  readonly #container = document.createElement('div')
  readonly #layers: CanvasRenderingContext2D[] = []
  #used = 0

  constructor() {
    this.#container.style.cssText = 'position:fixed;inset:0;z-index:10000;pointer-events:none'
  }

  /** For the next stroke */
  prepare({ blendMode = '', opacity }: SheetLook): void {
    this.#used = 0
    const { style } = this.#container
    style.display = ''
    style.mixBlendMode = blendMode
    style.opacity = String(opacity)
    if (!this.#container.isConnected) document.body.append(this.#container)
  }

  /** The next canvas, above the last one: its origin is the page's upper left corner, and its unit a pixel of the page. */
  nextLayer(page: DOMRect, viewport: ViewportInstance | null): CanvasRenderingContext2D | undefined {
    const context = this.#layers[this.#used] ?? this.#addLayer()
    if (!context) return undefined
    this.#used++
    const { canvas } = context
    const ratio = window.devicePixelRatio
    const width = Math.ceil(canvas.clientWidth * ratio)
    const height = Math.ceil(canvas.clientHeight * ratio)
    // A new size clears a canvas as well, but costs more.
    if (canvas.width === width && canvas.height === height) context.reset()
    else Object.assign(canvas, { width, height })
    context.setTransform(ratio, 0, 0, ratio, page.left * ratio, page.top * ratio)
    const { left, top, right, bottom } = visiblePart(page, viewport)
    context.beginPath()
    context.rect(left - page.left, top - page.top, right - left, bottom - top)
    context.clip()
    return context
  }

  #addLayer(): CanvasRenderingContext2D | undefined {
    const canvas = document.createElement('canvas')
    canvas.style.cssText = 'position:absolute;inset:0;width:100%;height:100%'
    const context = canvas.getContext('2d')
    if (!context) return undefined
    this.#container.append(canvas)
    this.#layers.push(context)
    return context
  }

  set isVisible(isVisible: boolean) {
    this.#container.style.visibility = isVisible ? '' : 'hidden'
  }

  clear(): void {
    for (const context of this.#layers.slice(0, this.#used)) context.reset()
    this.#used = 0
    // Empty canvases as large as the window would still be put together with every frame.
    this.#container.style.display = 'none'
  }

  /** Keeps the drawing on its page while that is moved or zoomed. Returns what ends it. */
  followViewportWhileInking(page: Element, viewport: ViewportInstance | null): () => void {
    if (!viewport) return () => {}
    const { style } = this.#container
    const start = page.getBoundingClientRect()
    const visible = viewportBox(viewport)
    const follow = () => {
      const now = page.getBoundingClientRect()
      const scaleX = now.width / start.width
      const scaleY = now.height / start.height
      const toSheetX = (x: number) => (x - now.left) / scaleX + start.left
      const toSheetY = (y: number) => (y - now.top) / scaleY + start.top
      const right = window.innerWidth - toSheetX(visible.right)
      const bottom = window.innerHeight - toSheetY(visible.bottom)
      style.transformOrigin = `${start.left}px ${start.top}px`
      style.transform = `translate(${now.left - start.left}px, ${now.top - start.top}px) scale(${scaleX}, ${scaleY})`
      style.clipPath = `inset(${toSheetY(visible.top)}px ${right}px ${bottom}px ${toSheetX(visible.left)}px)`
    }
    const stop = viewport.onTransform(follow)
    return () => {
      stop()
      for (const name of ['transform', 'transform-origin', 'clip-path']) style.removeProperty(name)
    }
  }

  /** Takes over what was drawn, on canvases that are no larger than the drawing. */
  copy(from: InkSheet, { left, top, right, bottom }: WindowRect): void {
    this.#container.style.cssText = from.#container.style.cssText
    const ratio = window.devicePixelRatio
    const [x, y] = [Math.floor(left * ratio), Math.floor(top * ratio)]
    const [width, height] = [Math.ceil(right * ratio) - x, Math.ceil(bottom * ratio) - y]
    for (const { canvas } of from.#layers.slice(0, from.#used)) {
      const context = this.#addLayer()
      if (!context) continue
      Object.assign(context.canvas, { width, height })
      const box = { left: x, top: y, width, height }
      for (const [side, length] of Object.entries(box)) context.canvas.style.setProperty(side, `${length / ratio}px`)
      context.drawImage(canvas, -x, -y)
    }
    document.body.append(this.#container)
  }

  remove(): void {
    this.#container.remove()
    // Else its memory would be free only when the browser next tidies up.
    for (const { canvas } of this.#layers) canvas.width = 0
  }
}

/** The line and its predicted end */
const PLAIN_LAYERS = 2
/** A fast hand begins the next stroke before the last one has become a markup. */
const MOST_SPARES = 2
/** Strokes that wait for their markups on sheets of their own: on a busy machine, they might be hundreds. */
const MOST_WAITING = 3

/**
 * The sheets that no stroke needs just now. Canvases as large as the window take longer to make than a frame, so the pens
 * of all pages share them.
 */
class InkSheets {
  readonly #spares: InkSheet[] = []
  readonly #taken = new Set<InkSheet>()
  #pens = 0

  /** For as long as a pen is in hand on some page; makes the first sheet before a stroke needs it. */
  readonly keep = (): (() => void) => {
    this.#pens++
    setTimeout(this.#makeFirst)
    return () => {
      this.#pens--
      // The next page or tool may have a pen, too.
      setTimeout(this.#forget)
    }
  }

  take(): InkSheet {
    const sheet = this.#spares.pop() ?? new InkSheet()
    this.#taken.add(sheet)
    return sheet
  }

  /** For a stroke that is drawn: where it stays until its markup is there */
  whileWaiting(sheet: InkSheet, drawing: WindowRect): InkSheet {
    if (this.#taken.size <= MOST_WAITING) return sheet
    const copy = new InkSheet()
    copy.copy(sheet, drawing)
    this.giveBack(sheet)
    return copy
  }

  giveBack(sheet: InkSheet): void {
    const isWhole = this.#taken.delete(sheet)
    if (!isWhole || this.#pens === 0 || this.#spares.length >= MOST_SPARES) return void sheet.remove()
    sheet.clear()
    this.#spares.push(sheet)
  }

  readonly #makeFirst = (): void => {
    if (this.#pens === 0 || this.#spares.length > 0) return
    const sheet = this.take()
    sheet.prepare({ opacity: 1 })
    for (let layer = 0; layer < PLAIN_LAYERS; layer++) sheet.nextLayer(new DOMRect(), null)
    this.giveBack(sheet)
  }

  readonly #forget = (): void => {
    if (this.#pens > 0) return
    for (const sheet of this.#spares.splice(0)) sheet.remove()
  }
}

export const inkSheets = new InkSheets()
