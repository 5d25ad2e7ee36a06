import { hitAnnotations, hitTopAnnotation } from '@/annotations/geometry/hit-test'
import { type AnnotationRecord, unwrapReference } from '@/annotations/records'
import { pointsToFixedPolygons, rectToFixedPolygons, squareToFixedPolygons } from '@/core/geometry/polygons'
import { rectFromPoints } from '@/core/geometry/rectangles'
import { hasModifiers } from '@/core/keyboard/keys'
import { keyboardShortcuts } from '@/core/keyboard/shortcuts'
import type { PageKey } from '@/core/values/document-keys'
import { lastItem } from '@/core/values/lists'
import {
  canvasPageSelectionSet,
  canvasPageSelectionToggleEach,
  canvasPageSelectionUnselect,
} from '@/documents/annotations/selection'
import type { HeldModifiers, PointerPoint } from '../gripper-transforms'

type Annotations = readonly AnnotationRecord[]
type Ids = readonly string[]

/** Screen pixels: the side of the square around a point that counts as touched. */
const CLICK_SIZE = 13

const { selectionLassoModifiers, toggleFromSelectionModifiers, removeFromSelectionModifiers } = keyboardShortcuts

/** The keys at the end of a gesture decide what it means. */
export const selectionTypeIsLasso = (points: readonly HeldModifiers[]): boolean =>
  hasModifiers(lastItem(points) ?? {}, selectionLassoModifiers)

const isLink = (annotation: AnnotationRecord) => unwrapReference(annotation)?.type === 'hyperlink'

/** The uppermost one, though a little beside it. But the links of a table of contents stand close: there, the point counts. */
function findMarkupAt(point: PointerPoint, annotations: Annotations, scale: number): Annotations {
  const hits = hitTopAnnotation(squareToFixedPolygons(point, CLICK_SIZE / scale))(annotations)
  if (!hits.some(isLink)) return hits
  const exact = hitTopAnnotation(squareToFixedPolygons(point, 1 / scale))(annotations)
  return exact.some(isLink) ? exact : hits
}

/** What lies under a point, in a rectangle between two, or in a lasso through many; the lowest first. */
export function findMarkupsAt(
  points: readonly PointerPoint[],
  annotations: Annotations,
  { scale, isLasso }: { readonly scale: number; readonly isLasso: boolean },
): Annotations {
  const [first] = points
  const last = lastItem(points)
  if (!first || !last) return []
  if (points.length === 1) return findMarkupAt(first, annotations, scale)
  const region = isLasso ? pointsToFixedPolygons(points) : rectToFixedPolygons(rectFromPoints<string>(first, last))
  return hitAnnotations(region)(annotations)
}

export type SelectionOperation = (pageKey: PageKey, ids: Ids) => void

/** Shift adds and removes, Alt removes; else the markups become the selection. */
export function operationFor(held: HeldModifiers): SelectionOperation {
  if (hasModifiers(held, toggleFromSelectionModifiers)) return canvasPageSelectionToggleEach
  if (hasModifiers(held, removeFromSelectionModifiers)) return canvasPageSelectionUnselect
  return canvasPageSelectionSet
}
