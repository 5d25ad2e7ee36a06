import { useEffect, useLayoutEffect, useState, useSyncExternalStore } from 'react'
import { isMeasurementType } from '@/annotations/kinds'
import { type AnnotationRecord, flattenIfReference, unwrapReference, withoutReference } from '@/annotations/records'
import { type TransformOptions, transformAnnotation, transformsWithProperties } from '@/annotations/transform'
import { memoizeLast } from '@/core/async/calls'
import { reportError } from '@/core/diagnostics/crash-reporting'
import type { Radians } from '@/core/geometry/angles'
import { IDENTITY_MATRIX, type Matrix2D, multiplyMatrices } from '@/core/geometry/matrices'
import type { PagePoint } from '@/core/geometry/points'
import { useLatestRef } from '@/core/hooks/values'
import { hasModifiers } from '@/core/keyboard/keys'
import { keyboardShortcuts } from '@/core/keyboard/shortcuts'
import { Listeners } from '@/core/messaging/listeners'
import type { RecordChange } from '@/documents/annotations/change-intents'
import type { AnnotationMap } from '@/documents/annotations/collection'
import type { DragGesture } from '../viewport/pointer-surface/gestures'
import { tellAnnotationsTransforming } from '../viewport/tool-events'
import { CAPTION_SNAP_DISTANCE, type CaptionMove, dragLeaderLength } from './caption-drags'
import { gripperTransformMatrix, type HeldModifiers, keepsAspectRatio } from './gripper-transforms'
import { type GripperName, rotatedSelectionBounds, type SelectionBounds } from './selection-geometry'
import {
  abortContentSnapping,
  computeSnapping,
  type SnapRequest,
  type SnapSurroundings,
} from './snapping/compute-snapping'
import { annotationSnapPoints, frameSnapPoints, type MovingPoint, transformSnapPoints } from './snapping/snap-points'
import type { SnapResult, SnapValue } from './snapping/snap-result'
import { IDLE_TRANSFORMATION, isIdle, type TransformationState } from './transformation'
import { asFreeShape, moveVertex, setupVertex, type VertexEditState, withoutVertex } from './vertex-editing'

type Annotations = readonly AnnotationRecord[]

/** The selection of a page, and what becomes of it. */
export interface TransformHost extends SnapSurroundings {
  /** All markups of the page */
  readonly annotations: AnnotationMap
  /** Ids. With another selection, whatever was under way ends without a result. */
  readonly selection: readonly string[]
  /** As they are stored. */
  readonly selectedAnnotations: Annotations
  /** As they are shown, with the edition in progress. */
  readonly changedSelectedAnnotations: Annotations
  /** One step of the history. */
  readonly replaceAnnotations: (changes: readonly RecordChange[]) => Promise<unknown>
  /** Adds copies and selects them, as one step of the history. Without it, selections can't be copied by dragging. */
  readonly addCopies?: ((copies: Annotations) => Promise<unknown>) | undefined
}

/** Markups that are drawn in place of the stored ones. */
export interface PreviewLayer {
  readonly annotations: Annotations
  /** Moves the layer as a whole: then none of them is drawn again, even if there are hundreds. */
  readonly matrix: Matrix2D<'page', 'page'>
  /** The stored ones are seen as well. */
  readonly areCopies: boolean
}

/** What a gesture shows, while nothing of it is stored. */
export interface SelectionPreview {
  readonly transformation: TransformationState
  /** The frame of the selection before it was transformed. */
  readonly bounds: SelectionBounds | null
  readonly vertex: VertexEditState | null
  readonly snapping: SnapValue | null
  readonly layer: PreviewLayer | null
}

const IDLE_PREVIEW: SelectionPreview = Object.freeze({
  transformation: IDLE_TRANSFORMATION,
  bounds: null,
  vertex: null,
  snapping: null,
  layer: null,
})

/**
 * While that many are scaled or turned, each is drawn anew at every frame, just as it will be. More of them are scaled and
 * turned as one picture, lines, letters and all.
 */
const MOST_REDRAWN = 20

/** A hand that only wants to click moves a little, too. */
const IGNORED_MOVES = 3

const layerOf = (annotation: AnnotationRecord): PreviewLayer => ({
  annotations: [annotation],
  matrix: IDENTITY_MATRIX,
  areCopies: false,
})

/** Moves, scales and turns the selection of a page, and reshapes single markups of it. */
export class SelectionTransform {
  preview = IDLE_PREVIEW
  readonly #host: { readonly current: TransformHost }
  readonly #listeners = new Listeners()
  readonly boundsOf = memoizeLast(rotatedSelectionBounds)
  readonly #withoutReferences = memoizeLast((annotations: Annotations) => annotations.map(withoutReference))
  readonly #idsOf = memoizeLast((annotations: Annotations) => new Set(annotations.map(({ id }) => id)))
  readonly #turnsAsDrawn = memoizeLast((annotations: Annotations) =>
    annotations.every((annotation) => {
      const type = unwrapReference(annotation)?.type
      return type !== 'text' && !isMeasurementType(type)
    }),
  )
  readonly #restingPoints = memoizeLast((annotations: Annotations, bounds: SelectionBounds) => {
    const [only, ...others] = annotations
    return only && others.length === 0 ? annotationSnapPoints(only) : frameSnapPoints(bounds)
  })

  constructor(host: { readonly current: TransformHost }) {
    this.#host = host
  }

  readonly subscribe = this.#listeners.add

  /** The frame around the selection before anything is done to it. */
  get bounds(): SelectionBounds {
    return this.boundsOf(this.#host.current.changedSelectedAnnotations)
  }

  get isTransforming(): boolean {
    return this.preview.layer !== null
  }

  // ---- the selection as a whole ----

  /**
   * Follows a gripper. With Alt, a moved selection stays and copies of it are moved; also without, where the selection
   * must stay where it is.
   */
  drag(name: GripperName, initialPoint: PagePoint, { onlyCopies = false } = {}): DragGesture {
    let moves = 0
    let areCopies = false
    return {
      move: (pointer) => {
        moves++
        if (moves <= IGNORED_MOVES) return
        const { addCopies, selectedAnnotations } = this.#host.current
        if (moves === IGNORED_MOVES + 1) {
          const areWanted = onlyCopies || (name === 'translate' && hasModifiers(pointer, COPY_MODIFIERS))
          areCopies = areWanted && addCopies !== undefined
        }
        const matrix = gripperTransformMatrix(name, this.bounds, pointer, initialPoint, { selectedAnnotations })
        this.#transformTo({ name, modifiers: pointer, initialPoint, matrix }, areCopies)
      },
      commit: () => this.save(),
      cancel: () => this.cancel(),
    }
  }

  /** Shows a transformation that comes from elsewhere: typed, or from the keyboard. It doesn't snap. */
  setTransformation(transformation: TransformationState | null): void {
    if (!transformation || isIdle(transformation)) return void this.cancel()
    const layer = this.#layerFor(transformation, IDENTITY_MATRIX, false)
    this.#show({ ...IDLE_PREVIEW, transformation, bounds: this.bounds, layer })
  }

  /** Writes what is shown, as one step of the history. */
  save(): void {
    const shown = this.preview
    const { transformation, snapping, layer } = shown
    if (!layer || isIdle(transformation)) return void this.cancel()
    const { selectedAnnotations, replaceAnnotations, addCopies } = this.#host.current
    const matrix = multiplyMatrices(transformation.matrix, snapping?.matrix ?? IDENTITY_MATRIX)
    const changes = selectedAnnotations.flatMap((before) => {
      const after = transformAnnotation(before, matrix, this.#optionsFor(before, transformation))
      return after === before ? [] : [{ before, after }]
    })
    if (changes.length === 0) return void this.cancel()
    const copies = changes.map(({ after }) => after)
    this.#settle(layer.areCopies && addCopies ? addCopies(copies) : replaceAnnotations(changes))
  }

  /** Everything is as it was. */
  cancel(): void {
    abortContentSnapping()
    this.#show(IDLE_PREVIEW)
  }

  #transformTo(transformation: TransformationState, areCopies: boolean): void {
    const movingPoints = this.#movingPoints(transformation)
    const { changedSelectedAnnotations } = this.#host.current
    const { bounds } = this
    const { center, rotation } = bounds
    const show = (snapping: SnapValue) => {
      const layer = this.#layerFor(transformation, snapping.matrix, areCopies)
      this.#show({ ...IDLE_PREVIEW, transformation, bounds, snapping, layer })
    }
    this.#snap(
      {
        movingPoints,
        // Copies may well lie level with their originals.
        movingIds: areCopies ? undefined : this.#idsOf(changedSelectedAnnotations),
        transformation,
        center,
        rotation,
        isRatioKept: transformation.matrix.origin && keepsAspectRatio(changedSelectedAnnotations, transformation),
      },
      show,
    )
  }

  #movingPoints(transformation: TransformationState): readonly MovingPoint[] {
    const { changedSelectedAnnotations: annotations } = this.#host.current
    const [only, ...others] = annotations
    // A scaled text box has found its new height, and a cloud its bumps.
    if (only && others.length === 0 && transformation.name !== 'translate') {
      return annotationSnapPoints(this.#transform(only, transformation, transformation.matrix))
    }
    return transformSnapPoints(this.#restingPoints(annotations, this.bounds), transformation.matrix)
  }

  #layerFor(transformation: TransformationState, snap: Matrix2D, areCopies: boolean): PreviewLayer {
    const matrix: Matrix2D<'page', 'page'> = multiplyMatrices(transformation.matrix, snap)
    const { changedSelectedAnnotations } = this.#host.current
    const keepsDrawing = changedSelectedAnnotations.length > MOST_REDRAWN || this.#isPicture(transformation)
    if (keepsDrawing) {
      return { annotations: this.#withoutReferences(changedSelectedAnnotations), matrix, areCopies }
    }
    const annotations = changedSelectedAnnotations.map((annotation) =>
      this.#transform(withoutReference(annotation), transformation, matrix),
    )
    return { annotations, matrix: IDENTITY_MATRIX, areCopies }
  }

  /** What is only moved looks as before, and so does what is only turned, unless letters stay upright or wrap anew. */
  #isPicture({ name }: TransformationState): boolean {
    return (
      name === 'translate' || (name === 'rotate' && this.#turnsAsDrawn(this.#host.current.changedSelectedAnnotations))
    )
  }

  #transform(
    annotation: AnnotationRecord,
    transformation: TransformationState,
    matrix: Matrix2D,
    options?: TransformOptions,
  ): AnnotationRecord {
    return transformAnnotation(annotation, matrix, { ...this.#optionsFor(annotation, transformation), ...options })
  }

  #optionsFor(annotation: AnnotationRecord, { name }: TransformationState): TransformOptions {
    return {
      withProperties: transformsWithProperties(withoutReference(annotation), name),
      autoResize: name !== 'translate',
      dimensions: this.#host.current.dimensions,
    }
  }

  // ---- one vertex ----

  /** Moves a vertex. With Alt, it stays and a new one beside it is moved. */
  dragVertex(
    annotation: AnnotationRecord,
    points: readonly PagePoint[],
    index: number,
    held: HeldModifiers,
  ): DragGesture {
    const edit = setupVertex(annotation, points, index, held)
    const movingIds = new Set([annotation.id])
    return {
      move: (pointer) => {
        this.#snap({ vertex: moveVertex(edit, pointer), movingIds }, (snapping) => {
          const vertex = moveVertex(edit, { ...pointer, ...snapping.point })
          const layer = layerOf({ ...annotation, geometry: vertex.path })
          this.#show({ ...IDLE_PREVIEW, vertex, snapping, layer })
        })
      },
      commit: () => {
        const { vertex } = this.preview
        if (!vertex?.path || vertex.isInvalid) return void this.cancel()
        this.#replace(annotation, (stored) => asFreeShape({ ...stored, geometry: vertex.path }))
      },
      cancel: () => this.cancel(),
    }
  }

  removeVertex(annotation: AnnotationRecord, points: readonly PagePoint[], index: number): void {
    this.#replace(annotation, (stored) => withoutVertex(stored, points, index))
  }

  // ---- captions ----

  /** Moves or turns a caption, also of a measurement that isn't selected. */
  dragCaption(move: CaptionMove, shown: AnnotationRecord, originPoint: PagePoint, segmentIndex = 0): DragGesture {
    const before = this.#storedOf(shown)
    const annotation = withoutReference(before)
    let changed: AnnotationRecord | null = null
    // A leader line always lies level with what it measures: that is no news.
    const targets = move === dragLeaderLength ? { movingIds: new Set([annotation.id]) } : { type: 'caption' }
    return {
      move: (pointer) => {
        const snapDistance = CAPTION_SNAP_DISTANCE / (this.#host.current.viewport?.getScale() || 1)
        const show = (snap: (point: PagePoint) => PagePoint, snapping: SnapValue | null) => {
          changed = move({ annotation, originPoint, segmentIndex, snapDistance, snap }, pointer)
          if (changed) this.#show({ ...IDLE_PREVIEW, snapping, layer: layerOf(changed) })
        }
        let free: PagePoint | undefined
        show((point) => {
          free = point
          return point
        }, null)
        // Only a caption that has left its own place looks for another one.
        if (free) {
          this.#snap({ point: free, ...targets }, (snapping) => show((point) => snapping.point ?? point, snapping))
        }
      },
      commit: () => {
        if (changed) this.#write(before, changed)
        else this.cancel()
      },
      cancel: () => this.cancel(),
    }
  }

  /** To an angle, clockwise from how the caption lies by itself; null for just that */
  turnCaption(shown: AnnotationRecord, captionAngle: Radians | null): void {
    this.#replace(shown, (stored) => ({ ...stored, captionAngle }))
  }

  // ---- what they share ----

  /** Guides for a point that isn't part of the selection: one that hovers, or that a tool is setting. */
  setSnapping(result: SnapResult | null): void {
    if (this.isTransforming) return
    if (result) this.#follow(result, (snapping) => this.#show({ ...IDLE_PREVIEW, snapping }))
    else if (this.preview.snapping) this.#show(IDLE_PREVIEW)
  }

  #snap(request: Partial<SnapRequest>, show: (snapping: SnapValue) => void): void {
    this.#follow(computeSnapping({ ...this.#host.current, ...request }), show)
  }

  /** Shows the answer, and the better one if it comes while nothing else has happened. */
  #follow({ value, promise }: SnapResult, show: (snapping: SnapValue) => void): void {
    show(value)
    const shown = this.preview
    promise?.then((refined) => {
      if (refined) requestAnimationFrame(() => this.preview === shown && show(refined))
    }, reportError)
  }

  /** What is shown may have other colours and contain an edition in progress: none of it must be stored along. */
  #storedOf(shown: AnnotationRecord): AnnotationRecord {
    return this.#host.current.annotations[shown.id] ?? shown
  }

  /** A markup of the file becomes one of ours: the file can't draw it otherwise. */
  #replace(shown: AnnotationRecord, change: (stored: AnnotationRecord) => AnnotationRecord | null): void {
    const before = this.#storedOf(shown)
    const after = change(flattenIfReference(before))
    if (after) this.#write(before, after)
  }

  /** `before` is what the other one was made of: others may have changed the markup since. */
  #write(before: AnnotationRecord, after: AnnotationRecord): void {
    const { id } = flattenIfReference(before)
    this.#settle(this.#host.current.replaceAnnotations([{ before, after: { ...after, id } }]))
  }

  /** What was done stays in view until it is stored, so that nothing jumps back in between. */
  #settle(saving: Promise<unknown>): void {
    abortContentSnapping()
    // Another object, so that an answer on its way doesn't change it any more.
    const shown = { ...this.preview }
    this.#show(shown)
    saving.catch(reportError).finally(() => {
      if (this.preview === shown) this.cancel()
    })
  }

  #show(preview: SelectionPreview): void {
    if (this.preview === preview) return
    const wasTransforming = this.isTransforming
    this.preview = preview
    if (wasTransforming !== this.isTransforming) tellAnnotationsTransforming(this.isTransforming)
    this.#listeners.trigger()
  }
}

const COPY_MODIFIERS = keyboardShortcuts.alternateSnapKeyModifiers

/** Draws the component again with every step of a gesture. */
export function useSelectionTransform(host: TransformHost): SelectionTransform {
  const latest = useLatestRef(host)
  const [transform] = useState(() => new SelectionTransform(latest))
  useSyncExternalStore(transform.subscribe, () => transform.preview)
  const { selection } = host
  // biome-ignore lint/correctness/useExhaustiveDependencies: the selection is what counts.
  useLayoutEffect(() => {
    if (transform.isTransforming) transform.cancel()
  }, [transform, selection])
  useEffect(() => () => transform.cancel(), [transform])
  return transform
}
