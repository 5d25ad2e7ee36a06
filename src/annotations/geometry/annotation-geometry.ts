import type { Path } from '@/core/geometry/path-commands'
import type { Point } from '@/core/geometry/points'
import type { Polygons } from '@/core/geometry/polygons'
import type { EdgeRect } from '@/core/geometry/rectangles'
import type { AnnotationRecord } from '../records'

/** A point that other drawing snaps to. */
export interface SnapPoint extends Point {
  /** "caption" for the middle of a caption, "middle" for that of a line; path commands keep their own. */
  readonly type?: string
  /** The corner of the shape itself, where the point lies on the box around its cloud border. */
  readonly mapToVertex?: Point
}

/**
 * The shapes of one markup on its page. Every markup can be drawn, hit and framed; what else it offers depends on its
 * type, so look before you call. Results are kept: the same markup gives the same objects.
 */
export interface AnnotationGeometry<Drawable = unknown, Captions = unknown> {
  /** What the renderer of the type draws: path commands, or a structure of its own. */
  drawable(): Drawable
  /** The area that can be hit, erased and lassoed. Empty where only the box counts. */
  polygon(): Polygons
  /** Around all that is drawn, with the stroke. */
  boundingBox(): EdgeRect | null
  /** Around the shape without its stroke: what is aligned. */
  flushBoundingBox?(): EdgeRect
  /** What a selection frame surrounds, with the captions of a measurement. */
  selectionBoundingBox?(): EdgeRect
  /** With the caption's stem as well, which has a constant length on screen. */
  extendedBoundingBox?(zoom: number): EdgeRect
  /** The points that can be dragged. */
  vertices?(): readonly Point[]
  snapPoints?(): readonly SnapPoint[]
  captions?(): Captions
}

export interface MeasurementGeometry<Drawable = unknown, Captions = unknown>
  extends AnnotationGeometry<Drawable, Captions> {
  captions(): Captions
}

type ForRecord<Operation> = Operation extends (...args: infer Args) => infer Result
  ? (annotation: AnnotationRecord, ...args: Args) => Result
  : never

/**
 * The same operations before they know their record. Their steps remember the last arguments and result, so that a new
 * version of a record pays only for what changed.
 */
export type UnboundGeometry<Geometry extends AnnotationGeometry = AnnotationGeometry> = {
  [Name in keyof Geometry]: ForRecord<Geometry[Name]>
}

/** `create` makes the geometries of the markups inside a group. */
export type GeometryFactory<Geometry extends AnnotationGeometry = AnnotationGeometry> = (
  annotation: AnnotationRecord,
  create: (annotation: AnnotationRecord) => UnboundGeometry,
) => UnboundGeometry<Geometry>

/** Most markups are drawn as one path. */
export type PathGeometry = AnnotationGeometry<Path>
