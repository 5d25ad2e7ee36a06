import { useCallback, useLayoutEffect, useState, useSyncExternalStore } from 'react'
import type { AnnotationRecord } from '@/annotations/records'
import { IDENTITY_MATRIX, type Matrix2D } from '@/core/geometry/matrices'
import { ORIGIN, type Point } from '@/core/geometry/points'
import { uniqueValues } from '@/core/values/lists'
import type { AnnotationMap } from '@/documents/annotations/collection'
import { commonOffset, createListSheet, createMovingSheet, type MovingSheet, markupOffset } from './moving-sheet'

/** How the selection looks in the middle of a move; null when none is in progress. */
export interface AnnotationsTransformation {
  /** Lies above all pages: what is moved is drawn there. */
  readonly layerNode: SVGGElement | null
  readonly annotations: readonly AnnotationRecord[]
  /** Where each markup stands in that list. */
  readonly annotationsIndexRecord: Readonly<Record<string, number>>
  readonly polygonInvalidPoint?: Point | null
}

declare global {
  interface WindowEventMap {
    annotationsTransformation: CustomEvent<AnnotationsTransformation | null>
  }
}

interface TransformPreview {
  readonly annotation: AnnotationRecord
  readonly invalidPoint: Point | null
}

/** Stands for a markup that is only moved: it keeps its drawing. */
const AS_DRAWN = null

/** A markup on the screen. */
interface Drawing {
  /** As it is stored. */
  record: AnnotationRecord | undefined
  /** As it was stored when it was drawn: since then it has only moved. */
  drawn: AnnotationRecord | undefined
  node: SVGGElement | null
  redraw: () => void
}

const drawings = new Map<string, Set<Drawing>>()
let previews: ReadonlyMap<string, TransformPreview | typeof AS_DRAWN> = new Map()
let sheet: MovingSheet | undefined
let current: AnnotationsTransformation | null = null

/** Whether a drawing of the one shows the other, too, if it is put elsewhere */
export function hasOnlyMoved(before: AnnotationRecord | undefined, after: AnnotationRecord | undefined): boolean {
  // Whether a markup of the file is drawn at all depends on its place.
  if (!before || !after || after.type === 'documentReference') return false
  return markupOffset(before, after) !== null
}

function putInPlace(id: string, { node, drawn, record }: Drawing) {
  const isDrawnAnew = Boolean(previews.get(id))
  const offset = drawn && record && !isDrawnAnew ? markupOffset(drawn, record) : null
  if (offset && (offset.x || offset.y)) node?.setAttribute('transform', `translate(${offset.x} ${offset.y})`)
  else node?.removeAttribute('transform')
}

/** Puts the drawings where their markups are now. */
export function followRecords(records: AnnotationMap): void {
  for (const id in records) {
    for (const drawing of drawings.get(id) ?? []) {
      if (drawing.record === records[id]) continue
      drawing.record = records[id]
      putInPlace(id, drawing)
      if (previews.has(id)) followStore()
    }
  }
}

function offsetFromDrawing(id: string, annotation: AnnotationRecord): Point | null {
  const [drawing] = drawings.get(id) ?? []
  const drawn = previews.get(id)?.annotation ?? drawing?.record
  return drawn ? markupOffset(drawn, annotation) : null
}

function setPreviews(next: typeof previews) {
  const before = previews
  previews = next
  for (const id of new Set([...before.keys(), ...next.keys()])) {
    // There may be thousands of markups: only those that look otherwise now are drawn again.
    const hasChanged = (before.get(id) ?? AS_DRAWN) !== (next.get(id) ?? AS_DRAWN)
    for (const { node, redraw } of drawings.get(id) ?? []) {
      if (hasChanged) redraw()
      if (node && next.has(id)) sheet?.take(node)
      else if (node) sheet?.giveBack(node)
    }
  }
}

/** Fewer are taken out of their page at once. */
const MANY_DRAWINGS = 300

/** What each level holds beside its markups */
const GROUNDS = 1

/** The levels of these markups, if they hold no others. */
function wholeLevels(ids: readonly string[]): readonly SVGGElement[] | null {
  if (ids.length < MANY_DRAWINGS) return null
  const levels = uniqueValues(
    ids.map((id) => {
      const [first] = drawings.get(id) ?? []
      return first?.node?.parentElement?.parentElement
    }),
  ).filter((level) => level instanceof SVGGElement)
  const count = levels.reduce((sum, { childElementCount }) => sum + childElementCount - GROUNDS, 0)
  return count === ids.length ? levels : null
}

/** How the layer with the lifted markups is moved */
let layerMatrix: Matrix2D<'page', 'page'> = IDENTITY_MATRIX

export function moveLayer(matrix: Matrix2D<'page', 'page'>): void {
  layerMatrix = matrix
  sheet?.follow(matrix)
}

function lift(layerNode: SVGGElement, ids: readonly string[]): MovingSheet {
  const levels = wholeLevels(ids)
  const lifted = levels ? createListSheet(layerNode, levels) : createMovingSheet(layerNode)
  lifted.follow(layerMatrix)
  return lifted
}

function showMove({ annotations, annotationsIndexRecord, layerNode, polygonInvalidPoint }: AnnotationsTransformation) {
  if (sheet && sheet.layerNode !== layerNode) endMove()
  const moved = Object.entries(annotationsIndexRecord).flatMap(([id, index]): [string, AnnotationRecord][] => {
    const annotation = annotations[index]
    return annotation && drawings.has(id) ? [[id, annotation]] : []
  })
  if (layerNode) {
    sheet ??= lift(
      layerNode,
      moved.map(([id]) => id),
    )
  }
  const invalidPoint = polygonInvalidPoint ?? null
  // The same move for all is one for the sheet, and costs the same for one markup as for thousands.
  const offset = sheet && !invalidPoint ? commonOffset(moved.map((entry) => offsetFromDrawing(...entry))) : null
  sheet?.moveTo(offset ?? ORIGIN)
  const previewOf = (id: string, annotation: AnnotationRecord) =>
    offset ? (previews.get(id) ?? AS_DRAWN) : { annotation, invalidPoint }
  setPreviews(new Map(moved.map(([id, annotation]) => [id, previewOf(id, annotation)])))
}

function endMove() {
  setPreviews(new Map())
  sheet?.remove()
  sheet = undefined
}

function onTransformation({ detail }: WindowEventMap['annotationsTransformation']) {
  current = detail
  if (detail) showMove(detail)
  else endMove()
}

let isBehind = false

/** The move is written before it ends: until then, what is stored at its new place must not be moved once more. */
function followStore() {
  if (isBehind) return
  isBehind = true
  queueMicrotask(() => {
    isBehind = false
    if (current) showMove(current)
  })
}

function addDrawing(id: string, drawing: Drawing) {
  if (drawings.size === 0) window.addEventListener('annotationsTransformation', onTransformation)
  const ofId = drawings.get(id) ?? new Set()
  drawings.set(id, ofId.add(drawing))
  return () => {
    ofId.delete(drawing)
    if (ofId.size === 0) drawings.delete(id)
    if (drawings.size > 0) return
    window.removeEventListener('annotationsTransformation', onTransformation)
    endMove()
  }
}

/**
 * Lets a markup take part in moves: the group with the given reference is lent to the layer where they show. Answers
 * with what to draw while the markup is scaled, turned or bent.
 */
export function useTransformPreview(id: string, record: AnnotationRecord | undefined) {
  const [drawing] = useState<Drawing>(() => ({ record, drawn: record, node: null, redraw: () => {} }))
  const subscribe = useCallback(
    (redraw: () => void) => {
      drawing.redraw = redraw
      return addDrawing(id, drawing)
    },
    [id, drawing],
  )
  const ref = useCallback(
    (node: SVGGElement) => {
      drawing.node = node
      return () => {
        sheet?.giveBack(node)
        drawing.node = null
      }
    },
    [drawing],
  )
  const preview = useSyncExternalStore(subscribe, () => previews.get(id) ?? undefined)
  useLayoutEffect(() => {
    drawing.record = record
    drawing.drawn = record
    if (previews.has(id)) followStore()
  }, [id, drawing, record])
  // biome-ignore lint/correctness/useExhaustiveDependencies: a preview is drawn where it belongs, and the markup where it was
  useLayoutEffect(() => putInPlace(id, drawing), [id, drawing, record, preview])
  return { preview, ref }
}
