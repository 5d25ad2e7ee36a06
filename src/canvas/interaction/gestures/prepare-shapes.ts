import { getAnnotationGeometry } from '@/annotations/geometry/geometry-by-type'
import type { AnnotationRecord } from '@/annotations/records'
import { annotationSnapPoints } from '../snapping/snap-points'

function prepare(annotation: AnnotationRecord): void {
  try {
    const { selectionBoundingBox, boundingBox } = getAnnotationGeometry(annotation)
    if (selectionBoundingBox) selectionBoundingBox()
    else boundingBox()
    annotationSnapPoints(annotation)
  } catch {
    // Whoever needs the shape hears of it.
  }
}

/**
 * Works out the shapes of markups while the browser has nothing else to do: with thousands of them on a page, the first
 * move of the pointer would have to wait. They are kept with their records. Returns what stops it.
 */
export function prepareShapes(annotations: readonly AnnotationRecord[]): () => void {
  // Not every browser tells when it is idle.
  if (!('requestIdleCallback' in window)) return () => {}
  const waiting = annotations.values()
  let request = requestIdleCallback(function work(deadline) {
    while (deadline.timeRemaining() > 1) {
      const { value, done } = waiting.next()
      if (done) return
      prepare(value)
    }
    request = requestIdleCallback(work)
  })
  return () => cancelIdleCallback(request)
}
