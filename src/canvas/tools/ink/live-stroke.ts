import { type CanvasBrush, clearBrushCanvas, drawBrushDot, drawBrushStroke } from '@/annotations/geometry/ink-canvas'
import { inkStrokeOutline } from '@/annotations/geometry/ink-outline'
import { reportErrorOnce } from '@/core/diagnostics/crash-reporting'
import { CancelledError, UnexpectedError } from '@/core/errors'
import type { Matrix2D } from '@/core/geometry/matrices'
import type { Point } from '@/core/geometry/points'
import { type Polygons, transformFixedPolygonsMut } from '@/core/geometry/polygons'
import { boundsOfPoints, type EdgeRect, inflateRect, offsetRect } from '@/core/geometry/rectangles'
import { onLeaving } from '@/core/messaging/leaving'
import { clamp } from '@/core/values/numbers'
import {
  createInkStrokeState,
  endInkStroke,
  type InkEvent,
  type InkStrokeState,
  moveInkStroke,
  type StrokePoint,
  startInkStroke,
  strokeTail,
} from './ink-stroke'
import { inkOutlineService, outlineWorkerFactory, replaceOutlineWorker } from './outline-worker-client'
import type { PenShape } from './pen-shape'

/** Where the line is drawn */
export interface StrokeBrushes {
  readonly body: CanvasBrush
  /** The line's end, which is drawn anew with every event */
  readonly tail: CanvasBrush
  readonly border?: CanvasBrush | undefined
}

interface PenSample extends InkEvent, Point {
  readonly timeStamp: number
}

/** Milliseconds after the last event until the line catches up with a pen that rests, and until its tail vanishes */
const REST = 32
/** The line lags behind the pen by that many milliseconds. */
const LAG = 25
/** Pixels along either axis */
const AT_THE_PEN = 0.8
/** Milliseconds; the outline has grown along with the stroke, so little is left to do at its end. */
const WORKER_PATIENCE = 3000

/** Not every browser keeps the samples that it has joined into one event. */
const coalescedEvents = (event: PointerEvent): readonly PointerEvent[] => {
  const events = event.getCoalescedEvents?.() ?? []
  return events.length > 0 ? events : [event]
}

const reachOf = (nib: PenShape) =>
  nib.type === 'ellipse'
    ? Math.max(nib.radiusX, nib.radiusY)
    : Math.max(...nib.shape.flatMap(({ x, y }) => [Math.abs(x), Math.abs(y)]))

const isAt = (a: Point, b: Point) => Math.abs(a.x - b.x) <= AT_THE_PEN && Math.abs(a.y - b.y) <= AT_THE_PEN

function patiently<T>(worker: Worker, answer: Promise<T>): Promise<T> {
  return new Promise((resolve, reject) => {
    const timer = setTimeout(() => {
      replaceOutlineWorker(worker)
      reject(new UnexpectedError('The outline of a stroke did not arrive'))
    }, WORKER_PATIENCE)
    // The stroke shall be in the state that is saved then.
    const stopHearing = onLeaving(() => reject(new CancelledError('CANCELLED_INK_OUTLINE', 'The page may be closed')))
    answer.then(resolve, reject).finally(() => {
      clearTimeout(timer)
      stopHearing()
    })
  })
}

/** One line of ink, from the touch of the pen until its outline is known */
export class LiveStroke {
  /** The id of the outline that grows in the worker */
  readonly outline: string
  readonly #shape: PenShape
  readonly #page: DOMRect
  readonly #brushes: StrokeBrushes
  readonly #state: InkStrokeState
  /** All of them, for the day on which the worker fails */
  readonly #points: StrokePoint[]
  #samples: PenSample[] = []
  #restTimer: ReturnType<typeof setTimeout> | undefined
  #tailTimer: ReturnType<typeof setTimeout> | undefined

  /** The page's place in the window must stay the same until the stroke ends. */
  constructor(press: PointerEvent, page: DOMRect, shape: PenShape, brushes: StrokeBrushes) {
    this.#page = page
    this.#shape = shape
    this.#brushes = brushes
    this.#state = createInkStrokeState(shape)
    const start = startInkStroke(this.#state, this.#toPage(press), press)
    this.#points = [start]
    this.outline = inkOutlineService.init(shape)
    this.#send(inkOutlineService.start(this.outline, start))
    for (const brush of this.#permanentBrushes) drawBrushDot(brush, start)
  }

  get #permanentBrushes(): readonly CanvasBrush[] {
    const { body, border } = this.#brushes
    return border ? [border, body] : [body]
  }

  /** In pixels from the page's upper left corner. Beside the page, the line runs along its edge. */
  #toPage({ clientX, clientY }: PointerEvent): Point {
    const { left, top, width, height } = this.#page
    return { x: clamp(clientX - left, 0, width), y: clamp(clientY - top, 0, height) }
  }

  /** Draws what the event brings at once. */
  continueLiveStroke(event: PointerEvent): void {
    this.#add(coalescedEvents(event).map((one) => this.#toSample(one)))
    this.#restTimer = setTimeout(() => this.#rest(), REST)
  }

  #toSample(event: PointerEvent): PenSample {
    const { timeStamp, pressure, pointerType } = event
    return { ...this.#toPage(event), timeStamp, pressure, pointerType }
  }

  /** The line runs on to where the pen stays. */
  #rest(): void {
    const last = this.#samples.at(-1)
    if (last) this.#add([{ ...last, timeStamp: last.timeStamp + REST }])
  }

  #add(samples: readonly PenSample[]): void {
    this.#stopTimers()
    for (const sample of samples) this.#draw(moveInkStroke(this.#state, sample, sample))
    const latest = samples.at(-1)?.timeStamp ?? 0
    this.#samples = [...this.#samples, ...samples].filter(({ timeStamp }) => timeStamp > latest - LAG)
    clearBrushCanvas(this.#brushes.tail)
    this.#drawTail()
  }

  #stopTimers(): void {
    clearTimeout(this.#restTimer)
    clearTimeout(this.#tailTimer)
  }

  #draw(points: readonly StrokePoint[]): void {
    const last = this.#points.at(-1)
    if (!last || points.length === 0) return
    this.#points.push(...points)
    this.#send(inkOutlineService.segments(this.outline, points))
    for (const brush of this.#permanentBrushes) drawBrushStroke(brush, last, points)
  }

  #drawTail(): void {
    const { body, tail } = this.#brushes
    const end = this.#points.at(-1)
    if (!end) return
    if (body.type === 'ellipse' && tail.type === 'ellipse') {
      const { lastSlopeRadius, lastSlopePoint, lastDirection, pastInitialThreshold } = body
      const forceSlopeRadius = lastSlopeRadius
      Object.assign(tail, { forceSlopeRadius, lastSlopeRadius, lastSlopePoint, lastDirection, pastInitialThreshold })
    }
    drawBrushStroke(tail, end, strokeTail(this.#state, this.#samples))
    this.#tailTimer = setTimeout(() => clearBrushCanvas(tail), REST)
  }

  /** The worker's failures show when the stroke ends. */
  #send(call: Promise<unknown>): void {
    call.catch(() => undefined)
  }

  /** Draws the end of the line, where the pen was lifted. */
  lift(release: PointerEvent | undefined): void {
    this.#stopTimers()
    clearBrushCanvas(this.#brushes.tail)
    const last = this.#samples.at(-1)
    const end = release ? this.#toSample(release) : last
    if (!end) return
    // A pen that has left the paper has no pressure: the line must not get thin for it.
    const points = endInkStroke(this.#state, end, { ...end, pressure: last?.pressure ?? end.pressure })
    const [first] = points
    if (first && !isAt(first, end)) this.#draw(points)
  }

  /** In the window: all that the pen has touched */
  get box(): EdgeRect<'client'> {
    const line = offsetRect<string>(boundsOfPoints(this.#points), this.#page.left, this.#page.top)
    return inflateRect(line, reachOf(this.#shape) + (this.#brushes.border?.inflate ?? 0))
  }

  /** The outline in the space that the matrix leads to from the page's pixels */
  async finish(matrix: Matrix2D): Promise<Polygons> {
    try {
      return await patiently(outlineWorkerFactory(), inkOutlineService.end(this.outline, matrix))
    } catch (failure) {
      if (!CancelledError.is(failure)) reportErrorOnce('ink.outline.worker', failure)
      return transformFixedPolygonsMut(inkStrokeOutline(this.#points, this.#shape), matrix)
    }
  }

  /** Nothing is left of it. */
  cancel(): void {
    this.#stopTimers()
    this.#send(inkOutlineService.cancel(this.outline))
  }
}
