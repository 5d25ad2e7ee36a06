import { useCallback, useSyncExternalStore } from 'react'
import type { AnnotationRecord } from '@/annotations/records'
import type { Point } from '@/core/geometry/points'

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

export interface TransformPreview {
  readonly annotation: AnnotationRecord
  readonly layerNode: SVGGElement | null
  readonly invalidPoint: Point | null
}

let previews: ReadonlyMap<string, TransformPreview> = new Map()
const listeners = new Map<string, Set<() => void>>()

function readPreviews(transformation: AnnotationsTransformation | null) {
  const next = new Map<string, TransformPreview>()
  if (!transformation) return next
  const { annotations, annotationsIndexRecord, layerNode, polygonInvalidPoint } = transformation
  for (const [id, index] of Object.entries(annotationsIndexRecord)) {
    const annotation = annotations[index]
    if (annotation) next.set(id, { annotation, layerNode, invalidPoint: polygonInvalidPoint ?? null })
  }
  return next
}

/** Dragging announces itself at every frame: only the markups that it concerns may hear of it. */
function onTransformation({ detail }: WindowEventMap['annotationsTransformation']) {
  const before = previews
  previews = readPreviews(detail)
  for (const id of new Set([...before.keys(), ...previews.keys()])) {
    for (const listener of listeners.get(id) ?? []) listener()
  }
}

function subscribe(id: string, listener: () => void) {
  if (listeners.size === 0) window.addEventListener('annotationsTransformation', onTransformation)
  const ofId = listeners.get(id) ?? new Set()
  listeners.set(id, ofId.add(listener))
  return () => {
    ofId.delete(listener)
    if (ofId.size === 0) listeners.delete(id)
    if (listeners.size > 0) return
    window.removeEventListener('annotationsTransformation', onTransformation)
    previews = new Map()
  }
}

export function useTransformPreview(id: string): TransformPreview | undefined {
  const subscribeToId = useCallback((listener: () => void) => subscribe(id, listener), [id])
  return useSyncExternalStore(subscribeToId, () => previews.get(id))
}
