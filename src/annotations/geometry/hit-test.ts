import { fixedPolygonsBounds, type Polygons, polygonsOverlap } from '@/core/geometry/polygons'
import { type EdgeRect, rectsOverlap } from '@/core/geometry/rectangles'
import { isMeasurementType } from '../kinds'
import type { AnnotationRecord } from '../records'
import { getTextMeasurement } from '../text-measurement'
import { getAnnotationGeometry } from './geometry-by-type'

type Annotations = readonly AnnotationRecord[]

function boxOf(annotation: AnnotationRecord): EdgeRect | null {
  const geometry = getAnnotationGeometry(annotation)
  return geometry.selectionBoundingBox ? geometry.selectionBoundingBox() : geometry.boundingBox()
}

/** A markup is hit when the region touches its outline or its inside, or its box where it has no outline. */
function isHit(annotation: AnnotationRecord, region: Polygons, regionBox: EdgeRect) {
  const box = boxOf(annotation)
  if (!box || !rectsOverlap(box, regionBox)) return false
  const polygon = getAnnotationGeometry(annotation).polygon()
  return polygon.length === 0 || polygonsOverlap(region, polygon)
}

/** Left, top, right and bottom of each markup in one row of numbers: that rules most of them out within microseconds. */
interface BoxIndex {
  readonly boxes: Float64Array
  readonly measurement: unknown
}

const indexes = new WeakMap<Annotations, BoxIndex>()

/** Captions of measurements also follow the page's scale and rotation, so those markups are always looked at. */
const EVERYWHERE = [-Infinity, -Infinity, Infinity, Infinity]

function getBoxes(annotations: Annotations): Float64Array {
  const measurement = getTextMeasurement()
  const known = indexes.get(annotations)
  if (known?.measurement === measurement) return known.boxes
  const boxes = new Float64Array(annotations.length * 4).fill(Number.NaN)
  annotations.forEach((annotation, index) => {
    const box = boxOf(annotation)
    if (isMeasurementType(annotation.type)) boxes.set(EVERYWHERE, index * 4)
    else if (box) boxes.set([box.left, box.top, box.right, box.bottom], index * 4)
  })
  indexes.set(annotations, { boxes, measurement })
  return boxes
}

/** Hits from the uppermost markup down. */
function* findHits<Annotation extends AnnotationRecord>(region: Polygons, annotations: readonly Annotation[]) {
  const regionBox = fixedPolygonsBounds(region)
  const { left, top, right, bottom } = regionBox
  const boxes = getBoxes(annotations)
  for (let index = annotations.length - 1; index >= 0; index--) {
    const at = index * 4
    const mayHit =
      Number(boxes[at]) < right &&
      Number(boxes[at + 2]) > left &&
      Number(boxes[at + 1]) < bottom &&
      Number(boxes[at + 3]) > top
    const annotation = mayHit ? annotations[index] : undefined
    if (annotation && isHit(annotation, region, regionBox)) yield annotation
  }
}

/** The uppermost markup under the region, of those given in drawing order. Fastest for a list that stays the same. */
export const hitTopAnnotation =
  (region: Polygons) =>
  <Annotation extends AnnotationRecord>(annotations: readonly Annotation[]): Annotation[] => {
    for (const annotation of findHits(region, annotations)) return [annotation]
    return []
  }

/** Everything that a rectangle or lasso touches. */
export const hitAnnotations =
  (region: Polygons) =>
  <Annotation extends AnnotationRecord>(annotations: readonly Annotation[]): Annotation[] =>
    [...findHits(region, annotations)].reverse()
