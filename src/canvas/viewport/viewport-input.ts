import { mouseClientPoint } from '@/core/geometry/event-points'
import {
  type ClientPoint,
  midpoint,
  type Point,
  pointDistance,
  subtractPoints,
  type ViewPoint,
} from '@/core/geometry/points'
import { hasExactModifiers, type ModifierShortcut, matchesShortcut } from '@/core/keyboard/keys'
import { keyboardShortcuts } from '@/core/keyboard/shortcuts'
import { isTextEntryTarget } from '@/core/keyboard/streams'
import { hasEventMark, isKeyUsed, markEvent } from '@/core/messaging/event-marks'
import { annotationBlocks, openPopovers } from '@/ui/kit/annotation-blocks'
import { isDialogFocused, isDialogOpen } from '@/ui/kit/dialog/dialog-focus'
import { AxisLock, type AxisLockOptions, DRAG_SNAP_OPTIONS, WHEEL_SNAP_OPTIONS } from './axis-lock'
import { leaveFields } from './canvas-focus'
import { Momentum } from './momentum'
import { StepGlide } from './step-glide'
import { hearTrackpadPinches, isTrackpadPinch, trackpadZoom, WHEEL_NOTCH } from './trackpad-pinch'
import type { ViewportInstance } from './viewport-instance'

export interface ViewportInputProps {
  /** The modifiers with which the wheel zooms */
  readonly zoomBehavior?: ModifierShortcut | undefined
  /** A click that nothing in the scene has taken */
  readonly onClick?: ((event: PointerEvent) => void) | undefined
  /** By how many pixels the view is about to be scrolled */
  readonly onScroll?: ((delta: Point, viewport: ViewportInstance) => void) | undefined
}

/** Pixels of the wheel that would zoom out completely; a frame leaves at least a tenth. */
const WHEEL_ZOOM_DIVISOR = 350
/** Milliseconds without any turn before a notch */
const NOTCH_GAP = 40
/** How finely a zoom glides: by so many pixels the scene grows to nearly three times its size. */
const ZOOM_PIXELS = 500
const KEYBOARD_PAN_STEP = 100
/** Pixels along either axis that make a press a drag and no click */
const CLICK_TOLERANCE = 3
/** Pixels that two fingers come nearer or part in a frame though they only push the view */
const PINCH_TOLERANCE = 4
/** Pixels in a line, for browsers that count the wheel in lines */
const LINE_HEIGHT = 40

const { viewportMouseZoom, viewportMouseZoomAlt, viewportHorizontalScroll, viewportPanZoom } = keyboardShortcuts

const KEYBOARD_PANS = [
  { shortcut: keyboardShortcuts.viewportTranslateUp, x: 0, y: KEYBOARD_PAN_STEP },
  { shortcut: keyboardShortcuts.viewportTranslateDown, x: 0, y: -KEYBOARD_PAN_STEP },
  { shortcut: keyboardShortcuts.viewportTranslateLeft, x: KEYBOARD_PAN_STEP, y: 0 },
  { shortcut: keyboardShortcuts.viewportTranslateRight, x: -KEYBOARD_PAN_STEP, y: 0 },
]

/** Moves the view for the sum of all input of a frame. `time` is that of the latest event. */
type Move = (x: number, y: number, time: number) => void
type Fingers = readonly [ClientPoint, ClientPoint]

/**
 * Chromium takes a quick drag for the beginning of a scroll that glides on, though nothing here scrolls, and the next tap
 * for its end: a button that is tapped within half a second would hear no click.
 */
function keepFromGliding(event: TouchEvent): void {
  const isForWindow = event.touches.length > 1 && isWindowEnlarged()
  if (event.cancelable && !isTextEntryTarget(event) && !isForWindow) event.preventDefault()
}

/**
 * By two fingers on a list, say. The bars may be out of view then, and nothing but two fingers brings them back. The scale
 * tells nothing: where iPads show a site larger for good, it never is 1.
 */
const isWindowEnlarged = () => !!visualViewport && visualViewport.width * 1.01 < document.documentElement.clientWidth

/** Moves the view by wheel, trackpad, mouse, pen, fingers and keys: once a frame, however many events there are. */
export class ViewportInput {
  readonly #viewport: ViewportInstance
  readonly #props: { readonly current: ViewportInputProps }
  readonly #momentum: Momentum
  readonly #glide: StepGlide
  readonly #zoomGlide: StepGlide
  #zoomCentre: ClientPoint = { x: 0, y: 0 }
  #lastWheel = Number.NEGATIVE_INFINITY
  readonly #axisLock = new AxisLock()
  #pending: { x: number; y: number; time: number } | undefined
  #frame = 0
  #dragStart: ClientPoint = { x: 0, y: 0 }
  #isClick = false
  readonly #touches = new Map<number, ClientPoint>()
  /** Where two fingers hold the scene */
  #held: Fingers | undefined

  constructor(viewport: ViewportInstance, props: { readonly current: ViewportInputProps }) {
    this.#viewport = viewport
    this.#props = props
    const translate = (dx: number, dy: number) => !viewport.isAnimating && viewport.translate(dx, dy)
    this.#momentum = new Momentum(translate)
    this.#glide = new StepGlide(translate)
    this.#zoomGlide = new StepGlide(
      (_x, pixels) =>
        !viewport.isAnimating && viewport.zoomBy(Math.exp(pixels / ZOOM_PIXELS), this.#toView(this.#zoomCentre)),
    )
  }

  /** Returns what stops listening. */
  listen(container: HTMLElement): () => void {
    const end = new AbortController()
    const { signal } = end
    container.addEventListener('wheel', this.#onWheel, { signal, passive: false })
    hearTrackpadPinches(container, signal)
    const { documentElement } = document
    documentElement.addEventListener('wheel', this.#onPinchBeside, { signal, passive: false })
    hearTrackpadPinches(documentElement, signal)
    container.addEventListener('touchmove', keepFromGliding, { signal, passive: false })
    // Before any tool can keep the events for itself: a press stops what glides, and two fingers always hold the view.
    container.addEventListener('pointerdown', this.#onPress, { signal, capture: true })
    document.addEventListener('pointerdown', this.#onPressOver, { signal, capture: true })
    document.addEventListener('pointermove', this.#onTouchMove, { signal, capture: true })
    document.addEventListener('pointerup', this.#onTouchEnd, { signal, capture: true })
    document.addEventListener('pointercancel', this.#onTouchEnd, { signal, capture: true })
    window.addEventListener('keydown', this.#onKeyDown, { signal })
    const shareFingers = () => {
      container.style.touchAction = isWindowEnlarged() ? 'pinch-zoom' : ''
    }
    shareFingers()
    visualViewport?.addEventListener('resize', shareFingers, { signal })
    const stops = [this.#viewport.onBlock(this.#stopGliding), this.#viewport.onSceneChangeEvent(this.#stopSteps)]
    return () => {
      end.abort()
      for (const stop of stops) stop()
      this.#stopGliding()
      cancelAnimationFrame(this.#frame)
    }
  }

  readonly #stopSteps = (): void => {
    this.#glide.stop()
    this.#zoomGlide.stop()
  }

  readonly #stopGliding = (): void => {
    this.#momentum.stop()
    this.#stopSteps()
  }

  /** Adds to what the next frame does; the first event of a frame decides what that is. */
  #collect({ timeStamp }: Event, x: number, y: number, move: Move): void {
    if (!this.#pending) {
      const sum = { x: 0, y: 0, time: 0 }
      this.#pending = sum
      this.#frame = requestAnimationFrame(() => {
        this.#pending = undefined
        // Whatever moves the view by itself ends under the hand.
        this.#viewport.stopAnimation()
        this.#momentum.giveWay()
        move(sum.x, sum.y, sum.time)
      })
    }
    this.#pending.x += x
    this.#pending.y += y
    this.#pending.time = timeStamp
  }

  readonly #zoomAbout =
    (centre: ClientPoint, toFactor = wheelZoom, isNotch = false): Move =>
    (_x, y) => {
      const factor = toFactor(y)
      this.#zoomCentre = centre
      if (isNotch) this.#zoomGlide.add(0, Math.log(factor) * ZOOM_PIXELS)
      else this.#viewport.zoomBy(factor, this.#toView(centre))
    }

  #toView({ x, y }: ClientPoint): ViewPoint {
    const { left, top } = this.#viewport.getBoundingClientRect()
    return { x: x - left, y: y - top }
  }

  readonly #scroll =
    (lock?: AxisLockOptions, isNotch = false): Move =>
    (x, y, time) => {
      this.#props.current.onScroll?.({ x, y }, this.#viewport)
      if (lock) this.#axisLock.update(x, y, lock, time)
      const axis = lock ? this.#axisLock.axis : 'free'
      const dx = axis === 'vertical' ? 0 : -x
      const dy = axis === 'horizontal' ? 0 : -y
      this.#momentum.follow(dx, dy, time)
      if (isNotch) this.#glide.add(dx, dy)
      else this.#viewport.translate(dx, dy)
    }

  readonly #onWheel = (event: WheelEvent) => {
    if (!this.#viewport.scene?.items.length) return
    event.preventDefault()
    event.stopPropagation()
    const { zoomBehavior = viewportMouseZoom } = this.#props.current
    const { x, y } = wheelPixels(event, this.#viewport.getDimensions().height)
    const isNotch = this.#isNotch(event, Math.max(Math.abs(x), Math.abs(y)))
    const isAlternative = zoomBehavior === viewportMouseZoom && hasExactModifiers(event, viewportMouseZoomAlt)
    if (isTrackpadPinch(event)) {
      this.#collect(event, x, y, this.#zoomAbout(mouseClientPoint(event), trackpadZoom))
    } else if (isAlternative || hasExactModifiers(event, zoomBehavior)) {
      this.#collect(event, x, y, this.#zoomAbout(mouseClientPoint(event), wheelZoom, isNotch))
    } else if (hasExactModifiers(event, viewportHorizontalScroll) || this.#goesSideways()) {
      // Some systems turn the wheel sideways themselves.
      this.#collect(event, Math.abs(y) > Math.abs(x) ? y : x, 0, this.#scroll(undefined, isNotch))
    } else {
      this.#collect(event, x, y, this.#scroll(WHEEL_SNAP_OPTIONS, isNotch))
    }
  }

  /**
   * The pointer often rests on the toolbar still. There, two fingers would enlarge the whole window, and over the pages nobody
   * gets back from that.
   */
  readonly #onPinchBeside = (event: WheelEvent) => {
    // The fingers have begun to make the enlarged window small again, and go on at its end.
    if (!event.cancelable) return
    // The bar of a selection has passed it on.
    if (event.defaultPrevented || isDialogOpen()) return
    if (isTrackpadPinch(event) && visualViewport?.scale === 1) this.#onWheel(event)
  }

  /** Whether a mouse's wheel was turned by a notch. Fingers on a trackpad begin slowly, and then tell of every frame. */
  #isNotch({ timeStamp }: WheelEvent, pixels: number): boolean {
    const isAlone = timeStamp - this.#lastWheel > NOTCH_GAP
    this.#lastWheel = timeStamp
    return pixels >= WHEEL_NOTCH && (isAlone || this.#glide.isMoving || this.#zoomGlide.isMoving)
  }

  /** Where pages follow each other from left to right, and nothing of them lies above or below the view */
  #goesSideways(): boolean {
    const { items = [], columns = 1, horizontalLayout, height = 0 } = this.#viewport.scene ?? {}
    if (!horizontalLayout || items.length <= columns) return false
    return height * this.#viewport.getTargetScale() <= this.#viewport.getContentDimensions().height + 1
  }

  readonly onDragStart = (event?: PointerEvent) => {
    if (!event) return
    this.#momentum.grab(event.timeStamp)
    this.#dragStart = mouseClientPoint(event)
    // The right button opens a menu for what it has just selected.
    this.#isClick = event.button === 0
  }

  readonly onMove = (_moved: Point, step: Point, event: PointerEvent) => {
    if (this.#held) return
    const isZoom = hasExactModifiers(event, viewportPanZoom)
    this.#collect(event, -step.x, -step.y, isZoom ? this.#zoomAbout(this.#dragStart) : this.#scroll(DRAG_SNAP_OPTIONS))
  }

  readonly onDragStop = (event: PointerEvent, moved: Point = { x: 0, y: 0 }) => {
    const isStill = Math.abs(moved.x) < CLICK_TOLERANCE && Math.abs(moved.y) < CLICK_TOLERANCE
    const isTaken = event.type === 'pointercancel' || hasEventMark(event, 'viewportClickPrevented')
    if (isStill && this.#isClick && !isTaken) this.#props.current.onClick?.(event)
    this.#momentum.release(event.timeStamp)
  }

  readonly #onPress = (event: PointerEvent) => {
    leaveFields()
    this.#stopGliding()
    const closesPopover = event.button === 0 && openPopovers.isBlocked()
    const closesOther = event.button === 0 && annotationBlocks.isBlocked()
    // The pages are gliding back from beside the panel that this press has closed.
    if (closesOther || (closesPopover && !isDrawing(event))) keepFromPages(event)
    // Pages still make room for the toolbar of the tool with which somebody begins to draw.
    else this.#viewport.stopAnimation()
    if (closesPopover) markEvent(event, 'popoverClosed')
    this.#addFinger(event)
  }

  /** One of two fingers may land on the bar of a selection, which floats over the pages. */
  readonly #onPressOver = (event: PointerEvent) => {
    if (event.target instanceof Element && event.target.closest('[data-selection-menu="insitu"]'))
      this.#addFinger(event)
  }

  #addFinger(event: PointerEvent): void {
    if (event.pointerType !== 'touch') return
    // The first finger: whatever is still known of others is out of date.
    if (event.isPrimary) this.#touches.clear()
    this.#touches.set(event.pointerId, mouseClientPoint(event))
    this.#held = this.#fingers()
    if (!this.#held) return
    this.#isClick = false
    this.#momentum.grab(event.timeStamp)
  }

  readonly #onTouchMove = (event: PointerEvent) => {
    if (!this.#touches.has(event.pointerId)) return
    this.#touches.set(event.pointerId, mouseClientPoint(event))
    if (this.#held) this.#collect(event, 0, 0, this.#followFingers)
  }

  readonly #onTouchEnd = (event: PointerEvent) => {
    const wasHeld = this.#held !== undefined
    if (!this.#touches.delete(event.pointerId)) return
    this.#held = this.#fingers()
    if (wasHeld && !this.#held) this.#momentum.release(event.timeStamp)
  }

  #fingers(): Fingers | undefined {
    const [a, b, ...more] = this.#touches.values()
    return a && b && !more.length && !isWindowEnlarged() ? [a, b] : undefined
  }

  /** The scene sticks to both fingers. */
  readonly #followFingers: Move = (_x, _y, time) => {
    const before = this.#held
    const now = this.#fingers()
    if (!before || !now) return
    this.#held = now
    const centre = midpoint(...now)
    const step = subtractPoints(centre, midpoint(...before))
    const distance = pointDistance(...before)
    const newDistance = pointDistance(...now)
    if (Math.abs(newDistance - distance) < PINCH_TOLERANCE) {
      this.#props.current.onScroll?.({ x: -step.x, y: -step.y }, this.#viewport)
    }
    this.#momentum.follow(step.x, step.y, time)
    this.#viewport.pinch(step, newDistance / Math.max(distance, 1), this.#toView(centre))
  }

  readonly #onKeyDown = (event: KeyboardEvent) => {
    if (matchesShortcut(event, keyboardShortcuts.cancel)) window.dispatchEvent(new CustomEvent('onPageToolStop'))
    if (isTextEntryTarget(event) || isDialogFocused() || isKeyUsed(event)) return
    const pan = KEYBOARD_PANS.find(({ shortcut }) => matchesShortcut(event, shortcut))
    if (!pan) return
    if (!event.repeat) {
      this.#viewport.animateTranslate(pan.x, pan.y)
      return
    }
    // A held key moves on before the last step has ended: steps that each begin anew would stutter.
    const rest = subtractPoints(this.#viewport.getTargetTranslation(), this.#viewport.getTranslation())
    this.#viewport.stopAnimation()
    this.#glide.add(pan.x + rest.x, pan.y + rest.y)
  }
}

/** The tool in hand draws on the page that was pressed. */
const isDrawing = ({ target }: Event) =>
  target instanceof Element && Boolean(target.closest('[data-playground]')?.querySelector('[data-drawing]'))

/** It closes what is open beside the pages, and only that hears of it. */
function keepFromPages(press: PointerEvent): void {
  press.stopPropagation()
  document.dispatchEvent(new PointerEvent(press.type, press))
}

const wheelZoom = (pixels: number) => 1 - Math.min(0.9, pixels / WHEEL_ZOOM_DIVISOR)

function wheelPixels({ deltaX, deltaY, deltaMode }: WheelEvent, pageHeight: number): Point {
  const unit = { [WheelEvent.DOM_DELTA_LINE]: LINE_HEIGHT, [WheelEvent.DOM_DELTA_PAGE]: pageHeight }[deltaMode] ?? 1
  return { x: deltaX * unit, y: deltaY * unit }
}
