import { useEffect, useState } from 'react'
import { reportError } from '@/core/diagnostics/crash-reporting'
import { addPoints, type PagePoint, subtractPoints } from '@/core/geometry/points'
import { useDocumentEvent } from '@/core/hooks/effects'
import { useLeaving } from '@/core/hooks/leaving'
import { useLatestRef } from '@/core/hooks/values'
import { defineKeyShortcut, hasModifiers } from '@/core/keyboard/keys'
import { keyboardShortcuts } from '@/core/keyboard/shortcuts'
import { getState, useStoreSelector } from '@/core/store/access'
import type { UnfinishedWork } from '@/documents/annotations/unfinished-work'
import { needsScaleFirst } from '@/sync/annotation-intents/scale-banner'
import { messageWarning } from '@/ui/toasts/toasts-slice'
import { fromCanvasEscape, fromCanvasShortcut } from '../interaction/gestures/canvas-keys'
import type { PointerPoint } from '../interaction/gripper-transforms'
import { abortContentSnapping, computeSnapping, snapAndMap } from '../interaction/snapping/compute-snapping'
import { isSnapResult, snapValueOf } from '../interaction/snapping/snap-result'
import { resumeShape, useUnfinishedWork } from '../interaction/unfinished-work'
import { moveVertex, setupVertex } from '../interaction/vertex-editing'
import { pageIndexAt } from '../viewport/pointer-surface/gesture-events'
import { type DragGesture, followClick, followDrag } from '../viewport/pointer-surface/gestures'
import { useDragAndDrop, useQuickClick, useStream } from '../viewport/pointer-surface/playground'
import { JITTER } from '../viewport/pointer-surface/pointer-surface'
import { Creation, type Drawn, dragToCreate, type MarkupCreation, MIN_DRAG, mapDrawn, useCreation } from './creation'
import {
  type Ending,
  fewestVertices,
  isLastPointInvalid,
  isOpenShape,
  type Refusal,
  rectangleTypeOf,
  refusalsOf,
  type ShapeType,
  shapePath,
} from './growing-shape'
import { snapPolylinePoints } from './lines'
import { drawRectangle } from './rectangle'
import { ShapeHandles } from './shape-handles'
import { type PageTool, type PageToolProps, usePageTool } from './tool-base'
import { selectInterruptedTool, useUnfinishedShape } from './unfinished-shape'

type Points = readonly PagePoint[]

const WARNINGS: Readonly<Record<Refusal, string>> = {
  invalid: 'Cannot self-intersect',
  'not-enough-vertices': 'Not enough vertices',
}

const { alternateSnapKeyModifiers: removeModifiers } = keyboardShortcuts
const escapes$ = fromCanvasEscape()
const confirms$ = fromCanvasShortcut(defineKeyShortcut('enter'))

/** A shape that is set point by point, from its first one until it is kept. */
class GrowingShape {
  points: Points = []
  readonly #used: { readonly current: PageTool }
  readonly #type: ShapeType
  readonly #creation: MarkupCreation
  readonly #onChange: (points: Points) => void

  constructor(
    used: { readonly current: PageTool },
    type: ShapeType,
    creation: MarkupCreation,
    onChange: (points: Points) => void,
  ) {
    this.#used = used
    this.#type = type
    this.#creation = creation
    this.#onChange = onChange
  }

  readonly #toMarkup = (points: Points) => this.#creation.createAnnotation(shapePath(this.#type, points))

  /** Shows the shape as if it had these points. */
  #show(drawn: Drawn<Points>): void {
    this.#creation.setCreation(mapDrawn(drawn, (points) => (points.length > 0 ? this.#toMarkup(points) : null)))
  }

  #set(drawn: Drawn<Points>): void {
    const points = snapValueOf(drawn)
    this.points = points
    this.#onChange(points)
    this.#show(drawn)
    if (!isSnapResult(drawn)) return
    drawn.promise?.then((refined) => {
      if (!refined || this.points !== points) return
      this.points = refined
      this.#onChange(refined)
    })
  }

  readonly reset = (): void => this.#set([])

  // ---- the pointer on the page ----

  /** The shape reaches to the pointer, or to the vertex that a click would hit. */
  readonly follow = (event: PointerEvent): void => {
    const { surface, interaction, page } = this.#used.current
    const { points } = this
    if (points.length === 0 || surface.dragAndDropInProgress !== false || event.pointerType === 'touch') return
    const { target } = event
    const marker = target instanceof Element && target.closest<SVGElement>('[data-vertex-index]')
    if (!marker && pageIndexAt(target) === page.pageIndex) {
      return void this.#show(snapPolylinePoints(interaction, [...points, surface.mapMouse(event)]))
    }
    interaction.transform.setSnapping(null)
    const vertex = marker && points[Number(marker.dataset.vertexIndex)]
    this.#show(vertex ? [...points, vertex] : points)
  }

  readonly click = (at: PointerPoint): void => {
    const { surface, interaction } = this.#used.current
    // The press has moved a corner of the last one.
    if (surface.dragAndDropBeyondThreshold) return
    if (this.points.length === 0) interaction.clearSelection()
    this.#set(snapPolylinePoints(interaction, [...this.points, at]))
    interaction.transform.setSnapping(null)
  }

  /** The first drag draws a rectangle, or the first segment of an open shape; later ones set a point at their end. */
  readonly drag = (start: PointerPoint & Parameters<typeof drawRectangle>[0]): DragGesture => {
    const used = this.#used.current
    const { interaction } = used
    const type = this.points.length === 0 && rectangleTypeOf(this.#type)
    if (type) {
      return dragToCreate(this.#creation, drawRectangle(start, used), (path) =>
        this.#creation.createAnnotation(path, { type }),
      )
    }
    let before = this.points
    if (before.length === 0) {
      const { value } = computeSnapping({ ...interaction.state.snapping, point: start, syncOnly: true })
      const { x, y } = value.point ?? start
      before = [{ x, y }]
    }
    let drawn: Drawn<Points> = before
    return {
      move: (at) => {
        drawn = snapPolylinePoints(interaction, [...before, at])
        this.#show(drawn)
      },
      commit: () => {
        abortContentSnapping()
        this.#set(snapValueOf(drawn))
        interaction.transform.setSnapping(null)
      },
      cancel: () => this.#show(this.points),
    }
  }

  // ---- its vertices ----

  readonly pressVertex = (index: number, press: PointerEvent): void => {
    if (hasModifiers(press, removeModifiers)) return void this.#set(this.points.toSpliced(index, 1))
    const { surface } = this.#used.current
    surface.onPointerDown(press, () => {
      followDrag(surface, press, (start) => this.#dragVertex(index, start), { minDelta: JITTER })
      followClick(surface, press, () => {
        if (index === 0) this.finish('close')
        else if (index === this.points.length - 1) this.finish('complete')
      })
    })
  }

  #dragVertex(index: number, start: PagePoint): DragGesture | undefined {
    const { points } = this
    const vertex = points[index]
    if (!vertex) return undefined
    const { transform, state } = this.#used.current.interaction
    const edit = setupVertex(this.#toMarkup(points), points, index, {})
    return {
      move: (at) => {
        const moved = moveVertex(edit, { ...at, ...addPoints(vertex, subtractPoints(at, start)) })
        const drawn = snapAndMap((snapping) => {
          transform.setSnapping({ value: snapping })
          const { x, y } = snapping.point ?? at
          return points.with(index, { x, y })
        })({ ...state.snapping, vertex: moved })
        this.#set(drawn)
      },
      commit: () => {
        abortContentSnapping()
        transform.setSnapping(null)
      },
      cancel: () => {
        abortContentSnapping()
        transform.setSnapping(null)
        this.#set(points)
      },
    }
  }

  // ---- its end ----

  readonly finish = (ending: Ending): void => {
    const refusal = refusalsOf(this.#type, this.points)[ending]
    if (refusal) return void messageWarning(WARNINGS[refusal])
    const comesBack = ending === 'close' && isOpenShape(this.#type)
    const markup = this.#toMarkup(comesBack ? [...this.points, ...this.points.slice(0, 1)] : this.points)
    this.reset()
    this.#creation.onAnnotationCreate(markup).catch(reportError)
  }

  readonly confirm = (): void => {
    if (this.points.length > 0) this.finish(refusalsOf(this.#type, this.points).complete ? 'close' : 'complete')
  }

  /** Takes back one point after the other. */
  readonly stepBack = (): void => {
    if (this.points.length > 0) this.#set(this.points.slice(0, -1))
  }

  // ---- whatever happens meanwhile ----

  /** What is a markup by now comes back as one. A single point is nothing to keep. */
  readonly toWork = (): UnfinishedWork | null => {
    const { points } = this
    if (points.length < 2) return null
    if (!refusalsOf(this.#type, points).complete) return { changes: [{ after: this.#toMarkup(points) }] }
    return { shape: { type: this.#type, pageId: this.#used.current.page.pageId.pageId, points } }
  }

  /** The page is closed. Whoever has to be asked for a scale first finds the measurement when the document opens again. */
  readonly close = (): void => {
    const { points } = this
    if (refusalsOf(this.#type, points).complete) return
    if (!needsScaleFirst(this.#used.current.page.pageId, [this.#toMarkup(points)])) this.finish('complete')
  }

  /** Goes on with what was left behind. Returns what ends it. */
  readonly stay = (): (() => void) => {
    let isHere = true
    resumeShape(({ type, pageId, points }) => {
      const isMeant = type === this.#type && pageId === this.#used.current.page.pageId.pageId
      if (!isHere || !isMeant || this.points.length > 0) return false
      this.#set(points)
      return true
    }).catch(reportError)
    return () => {
      isHere = false
      this.leave()
    }
  }

  /** Whoever goes on with something else has finished the shape, if it is one yet. */
  readonly leave = (): void => {
    if (this.points.length >= fewestVertices(this.#type)) this.confirm()
    else if (this.points.length > 0) this.reset()
  }
}

/** Draws lines and areas from point to point: with clicks, drags, or both. */
export function PolygonTool({ type, ...page }: PageToolProps & { readonly type: ShapeType }) {
  const [points, setPoints] = useState<Points>([])
  const [isDragging, setIsDragging] = useState(false)
  const used = usePageTool(page, { hasCreationPoints: points.length > 0 })
  const creation = useCreation(used)
  const latest = useLatestRef(used)
  const [shape] = useState(() => new GrowingShape(latest, type, creation, setPoints))
  const { surface } = used

  useDragAndDrop(surface, shape.drag, { minDelta: MIN_DRAG })
  // What is too short for a drag is a click: a finger is never quite still.
  useQuickClick(surface, shape.click, { button: 'left', minDelta: MIN_DRAG })
  useStream(surface.move$, shape.follow)
  useStream(surface.isDragging$, setIsDragging)
  useStream(escapes$, shape.stepBack)
  useStream(confirms$, (event) => {
    // Where the page has no scale yet, a dialog asks for it: the same key would press a button there.
    if (points.length > 0) event.preventDefault()
    shape.confirm()
  })
  useUnfinishedShape(points.length > 0, shape.stepBack)
  useDocumentEvent(
    'pointerdown',
    ({ target }) => {
      const pressedPage = pageIndexAt(target)
      const isElsewhere = pressedPage !== null && pressedPage !== page.pageIndex
      if (isElsewhere && !selectInterruptedTool(getState())) shape.leave()
    },
    { capture: true },
  )
  useEffect(() => shape.stay(), [shape])
  useLeaving((isClosing) => isClosing && shape.close())
  // What could not become a markup when its tool was put away is still there when it is taken again.
  useUnfinishedWork(shape.toWork)

  const isInterrupted = useStoreSelector(selectInterruptedTool) !== null
  const invalidPoint = isLastPointInvalid(type, points) ? points.at(-1) : null
  const handles = points.length > 0 && (
    <ShapeHandles
      points={points}
      type={type}
      dimensions={page.dimensions}
      isBusy={isDragging}
      onPressVertex={shape.pressVertex}
      onConfirm={shape.confirm}
      onCancel={shape.reset}
    />
  )
  return (
    <Creation
      tool={used}
      invalidPoint={invalidPoint}
      endChildren={handles}
      noCustomCursor={isInterrupted ? 'grab' : undefined}
    />
  )
}
