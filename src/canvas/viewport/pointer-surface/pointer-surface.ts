import { Subject } from 'rxjs'
import type { PageDimensions } from '@/annotations/page-dimensions'
import { UnexpectedError } from '@/core/errors'
import { mouseClientPoint } from '@/core/geometry/event-points'
import { type ClientPoint, subtractPoints } from '@/core/geometry/points'
import type { ModifierEvent } from '@/core/keyboard/keys'
import { markEvent } from '@/core/messaging/event-marks'
import { storeAccessor } from '@/core/store/access'
import { getUserLocalSettings, setUserLocalSetting } from '@/core/user/current-user'
import { leaveFields } from '../canvas-focus'
import { tellPageToolStop } from '../tool-events'
import { type PlaygroundGestureEvent, toGestureEvent } from './gesture-events'

export interface PointerSurfaceProps {
  readonly dimensions: PageDimensions
  /** Where the page isn't shown at the scale of its element */
  readonly getScale?: (() => number) | undefined
  readonly onStart?: ((event: PointerEvent) => void) | undefined
  readonly onLongPress?: ((event: PointerEvent, at: PlaygroundGestureEvent) => void) | undefined
  /** Leaves what is pressed to the viewport. */
  readonly isIdle?: (() => boolean) | undefined
  /** Nothing here can be zoomed: fingers draw also where only pens may, and beside the thumb that holds the device. */
  readonly forceAllowTouch?: boolean | undefined
}

const LONG_PRESS_DELAY = 666
/** A larger contact is the palm of a hand. */
const LARGE_CONTACT_SIZE = 120
/** Pixels along either axis that a hand can't help moving */
export const JITTER = 3

/** Pixels along either axis that a resting thumb rolls */
const RESTING_DRIFT = 16

const MODIFIER_KEYS: ReadonlySet<string> = new Set(['Meta', 'Shift', 'Control', 'Alt'])

/** The pens that touch the screen. While one does, fingers belong to the hand that holds it, on whichever page. */
const pens = new Set<number>()

/** Two fingers move the view, also when each of them touches another page. */
const fingers = new Set<number>()

/** One for all pages: which of them lies under the still pointer changes while the view moves. */
let lastMove: PointerEvent | undefined

const isPalm = ({ width, height }: PointerEvent) => Math.max(width, height) > LARGE_CONTACT_SIZE

/** The largest distance along an axis */
export function axisDistance(a: ClientPoint, b: ClientPoint): number {
  const { x, y } = subtractPoints(a, b)
  return Math.max(Math.abs(x), Math.abs(y))
}

/** Another finger or a pen has come, or the pointer or the tool was taken away. */
export type Interruption = 'secondPointer' | 'taken'

/**
 * Hears the pointer for the tool on a page, and decides which presses are meant for it: not a palm, not a second finger,
 * not a finger where only pens draw.
 */
export class PointerSurface {
  /** Accepted presses on the page */
  readonly start$ = new Subject<PointerEvent>()
  /** Moves anywhere, and again when a modifier key or the page has moved under a still pointer */
  readonly move$ = new Subject<PointerEvent>()
  readonly stop$ = new Subject<PointerEvent>()
  /** Whatever is under way must end without a result. */
  readonly interrupt$ = new Subject<Interruption>()
  /** Whether a press has become a gesture of the tool */
  readonly isDragging$ = new Subject<boolean>()
  readonly drop$ = new Subject<DragEvent>()
  readonly dragEnter$ = new Subject<DragEvent>()
  readonly dragLeave$ = new Subject<DragEvent>()
  readonly dragOver$ = new Subject<DragEvent>()

  /** Where the last accepted press was */
  currentMouse: PlaygroundGestureEvent | undefined
  lastUpEvent: PointerEvent | undefined
  /** The pointer that drags */
  dragAndDropInProgress: number | false = false
  dragAndDropBeyondThreshold = false
  /** The page has heard a press that may still become a click: it had no second finger, and asked for no menu. */
  isClick = false

  readonly #props: { readonly current: PointerSurfaceProps }
  readonly #getNode: () => Element | null | undefined
  #press: { readonly event: PointerEvent; readonly longPress: ReturnType<typeof setTimeout> } | undefined
  #mapped: PlaygroundGestureEvent | undefined

  constructor(props: { readonly current: PointerSurfaceProps }, getNode: () => Element | null | undefined) {
    this.#props = props
    this.#getNode = getNode
  }

  /** The place of an event on the page. Asking again for the same event costs nothing. */
  mapMouse(event: PointerEvent | MouseEvent | TouchEvent): PlaygroundGestureEvent {
    if (this.#mapped?.event !== event) this.#mapped = this.mapEvent(event)
    return this.#mapped
  }

  /** With `noBounds`, a place beside the page stays there. */
  mapEvent(event: PointerEvent | MouseEvent | TouchEvent, noBounds = false): PlaygroundGestureEvent {
    const node = this.#getNode()
    UnexpectedError.assert(node, 'The page has left the screen')
    const { dimensions, getScale } = this.#props.current
    return toGestureEvent(event, node, dimensions, { noBounds, scale: getScale?.() })
  }

  /** Returns what stops listening; then everything under way is interrupted. */
  listen(): () => void {
    // In Firefox, nothing but the document hears of what happens outside of the window.
    const container = document
    const end = new AbortController()
    const { signal } = end
    const capture = { signal, capture: true }
    container.addEventListener('pointerdown', this.#onPressAnywhere, capture)
    container.addEventListener('pointermove', this.#onMove, { signal })
    // Before the viewport hears of it, so that a gesture can take the click for itself.
    container.addEventListener('pointerup', this.#onStop, capture)
    container.addEventListener('pointercancel', this.#onPointerCancel, capture)
    // In WebKit, a drag that leaves the page selects words around it, and the next press would take them along.
    const selectNothing = (event: Event) => this.dragAndDropInProgress !== false && event.preventDefault()
    container.addEventListener('selectstart', selectNothing, capture)
    container.addEventListener('drop', (event) => this.drop$.next(event), { signal })
    container.addEventListener('dragenter', (event) => this.dragEnter$.next(event), { signal })
    container.addEventListener('dragleave', (event) => this.dragLeave$.next(event), { signal })
    container.addEventListener('dragover', (event) => this.dragOver$.next(event), { signal })
    document.addEventListener('keydown', this.#onModifier, capture)
    document.addEventListener('keyup', this.#onModifier, capture)
    return () => {
      end.abort()
      // Nobody might hear that it is lifted.
      pens.clear()
      this.#forgetPress()
      this.interrupt$.next('taken')
    }
  }

  /** A press on the page. What lies over it, such as a handle, may take the press and begin a gesture of its own. */
  readonly onPointerDown = (event: PointerEvent, begin?: (press: PointerEvent) => void): void => {
    leaveFields(event.target)
    if (!this.#isMeantForTool(event)) return
    const isSecond = event.pointerType === 'touch' && fingers.size > 1
    const { forceAllowTouch } = this.#props.current
    if (isSecond && forceAllowTouch && this.#hasMoved) return
    this.#forgetPress()
    if (isSecond) this.interrupt$.next('secondPointer')
    if (isSecond && !forceAllowTouch) return
    if (this.dragAndDropInProgress === false) this.#begin(event, begin)
  }

  #isMeantForTool(event: PointerEvent): boolean {
    if (isPalm(event) || this.#props.current.isIdle?.()) return false
    if (event.pointerType !== 'touch') return true
    return pens.size === 0 && (this.dragAndDropInProgress === false || this.#isFingerDragging)
  }

  get #isFingerDragging(): boolean {
    return this.dragAndDropInProgress !== false && fingers.has(this.dragAndDropInProgress)
  }

  /** Whether what is pressed has drawn more than a thumb that only rests */
  get #hasMoved(): boolean {
    const press = this.#press?.event
    if (!press || lastMove?.pointerId !== press.pointerId) return false
    return axisDistance(mouseClientPoint(press), mouseClientPoint(lastMove)) > RESTING_DRIFT
  }

  #begin(event: PointerEvent, begin: ((press: PointerEvent) => void) | undefined): void {
    const { forceAllowTouch, onLongPress, onStart } = this.#props.current
    const { usingPen, drawMode } = getUserLocalSettings(storeAccessor.getState())
    const at = this.mapMouse(event)
    this.isClick = true
    const longPress = setTimeout(() => {
      if (!onLongPress) return
      this.isClick = false
      onLongPress(event, at)
    }, LONG_PRESS_DELAY)
    this.#press = { event, longPress }
    if (!forceAllowTouch) {
      if (event.pointerType === 'pen' && !usingPen) storeAccessor.dispatch(setUserLocalSetting('usingPen', true))
      // Handles are no drawing: any finger may pull them.
      if (event.pointerType === 'touch' && drawMode === 'pen' && !begin) return
    }
    this.currentMouse = at
    onStart?.(event)
    if (begin) begin(event)
    else this.start$.next(event)
  }

  #forgetPress() {
    clearTimeout(this.#press?.longPress)
    this.#press = undefined
  }

  readonly #onPressAnywhere = (event: PointerEvent) => {
    const { pointerType, pointerId, isPrimary } = event
    const isHand = pointerType === 'touch' && (pens.size > 0 || isPalm(event))
    if (isHand) return
    this.isClick = false
    if (pointerType === 'mouse') return
    if (pointerType === 'pen') {
      pens.add(pointerId)
    } else {
      if (isPrimary) fingers.clear()
      fingers.add(pointerId)
      if (fingers.size === 1 || this.#props.current.forceAllowTouch) return
    }
    // The hand often lies down before the pen, and on another page.
    if (this.#isFingerDragging) this.interrupt$.next('secondPointer')
  }

  readonly #onMove = (event: PointerEvent) => {
    const press = this.#press?.event
    // A finger or pen is never quite still.
    const jitter = press?.pointerType === 'mouse' ? 0 : JITTER
    if (press && axisDistance(mouseClientPoint(press), mouseClientPoint(event)) > jitter) {
      clearTimeout(this.#press?.longPress)
    }
    lastMove = event
    this.move$.next(event)
  }

  readonly #onStop = (event: PointerEvent) => {
    pens.delete(event.pointerId)
    fingers.delete(event.pointerId)
    if (this.#belongsToOther(event)) return
    const wasPressedHere = this.#press !== undefined
    this.#forgetPress()
    this.lastUpEvent = event
    if (wasPressedHere) tellPageToolStop()
    if (wasPressedHere && !this.isClick) markEvent(event, 'viewportClickPrevented')
    this.stop$.next(event)
  }

  /** The system has taken the pointer away, for a gesture of its own or because the pen came near. */
  readonly #onPointerCancel = (event: PointerEvent) => {
    pens.delete(event.pointerId)
    fingers.delete(event.pointerId)
    if (this.#belongsToOther(event)) return
    this.#forgetPress()
    this.interrupt$.next('taken')
  }

  #belongsToOther({ pointerId }: PointerEvent) {
    return this.dragAndDropInProgress !== false && this.dragAndDropInProgress !== pointerId
  }

  readonly #onModifier = (event: KeyboardEvent) => {
    if (MODIFIER_KEYS.has(event.key)) this.replayMove(event)
  }

  /** The last move as it would be told now: at what lies under the pointer by this time, with the keys that are held. */
  pointerNow(keys: ModifierEvent | undefined = lastMove): PointerEvent | undefined {
    if (!lastMove || !keys) return undefined
    const { altKey, ctrlKey, metaKey, shiftKey } = keys
    const now = new PointerEvent(lastMove.type, lastMove)
    const target = document.elementFromPoint(lastMove.clientX, lastMove.clientY) ?? lastMove.target
    const fields = Object.entries({ target, altKey, ctrlKey, metaKey, shiftKey })
    for (const [name, value] of fields) Object.defineProperty(now, name, { value })
    return now
  }

  /** Lets tools look again at what is under the still pointer. */
  replayMove(keys?: ModifierEvent): void {
    const now = this.pointerNow(keys)
    if (now) this.move$.next(now)
  }

  startDragAndDrop(pointerId: number): void {
    this.dragAndDropInProgress = pointerId
    this.dragAndDropBeyondThreshold = false
    this.isDragging$.next(true)
  }

  stopDragAndDrop(): void {
    this.dragAndDropInProgress = false
    this.isDragging$.next(false)
  }
}
