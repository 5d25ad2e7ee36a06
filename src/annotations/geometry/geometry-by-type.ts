import { UnexpectedError } from '@/core/errors'
import type { Path } from '@/core/geometry/path-commands'
import { getAnnotationScale, getPageTurns } from '../measurement/page-lookup'
import { type AnnotationRecord, isMeasurementAnnotation } from '../records'
import type { TextLayout } from '../text-layout'
import { getTextMeasurement } from '../text-measurement'
import type { AnnotationType } from '../vocabulary'
import type { AnnotationGeometry, GeometryFactory, MeasurementGeometry, UnboundGeometry } from './annotation-geometry'
import { ellipseGeometry } from './ellipses'
import { dereferenceGeometry, referenceGeometry, type StampDrawable, stampGeometry } from './groups'
import { inkGeometry, tapeGeometry } from './ink'
import { type LengthCaptions, type LengthDrawable, lengthGeometry } from './length'
import type { LineDrawable } from './line-ends'
import { lineGeometry } from './lines'
import type { MeasuredShapeCaptions } from './measured-captions'
import { areaGeometry, type MeasuredShapeDrawable, polyLengthGeometry } from './measurements'
import { noteGeometry } from './notes'
import { type ImageDrawable, imageGeometry, type SnapshotDrawable, snapshotGeometry } from './pictures'
import { polyLineGeometry, shapeGeometry, textHighlightGeometry } from './shapes'
import { type CalloutDrawable, calloutGeometry, textGeometry } from './text-boxes'
import { textMarkupGeometry } from './text-markups'

/** Types that are drawn as more than one path. */
interface StructuredDrawables {
  line: LineDrawable
  length: LengthDrawable
  polyLength: MeasuredShapeDrawable
  area: MeasuredShapeDrawable
  rectangleArea: MeasuredShapeDrawable
  text: TextLayout
  callout: CalloutDrawable
  image: ImageDrawable
  snapshot: SnapshotDrawable
  stamp: StampDrawable
  documentDereference: null
}

type DrawableOf<Type extends AnnotationType> = Type extends keyof StructuredDrawables ? StructuredDrawables[Type] : Path

interface CaptionsByType {
  length: LengthCaptions
  polyLength: MeasuredShapeCaptions
  area: MeasuredShapeCaptions
  rectangleArea: MeasuredShapeCaptions
}

export type GeometryOf<Type extends AnnotationType> = Type extends keyof CaptionsByType
  ? MeasurementGeometry<DrawableOf<Type>, CaptionsByType[Type]>
  : AnnotationGeometry<DrawableOf<Type>>

const GEOMETRY_BY_TYPE: { readonly [Type in AnnotationType]: GeometryFactory<GeometryOf<Type>> } = {
  ink: inkGeometry,
  tape: tapeGeometry,
  line: lineGeometry,
  polyLine: polyLineGeometry,
  ellipse: ellipseGeometry,
  rectangle: shapeGeometry,
  polygon: shapeGeometry,
  cloud: shapeGeometry,
  hyperlink: shapeGeometry,
  length: lengthGeometry,
  polyLength: polyLengthGeometry,
  area: areaGeometry,
  rectangleArea: areaGeometry,
  text: textGeometry,
  callout: calloutGeometry,
  note: noteGeometry,
  image: imageGeometry,
  snapshot: snapshotGeometry,
  stamp: stampGeometry,
  textHighlight: textHighlightGeometry,
  textStrike: textMarkupGeometry('textStrike'),
  textSquiggly: textMarkupGeometry('textSquiggly'),
  textUnderline: textMarkupGeometry('textUnderline'),
  documentReference: referenceGeometry,
  documentDereference: dereferenceGeometry,
}

const nothing = () => []

/** Lists may hold stubs whose content has not been fetched yet. */
const EMPTY_GEOMETRY: UnboundGeometry = {
  drawable: nothing,
  polygon: nothing,
  boundingBox: () => null,
  vertices: nothing,
  snapPoints: nothing,
  captions: nothing,
}

export function createAnnotationGeometry(annotation: AnnotationRecord): UnboundGeometry {
  const factory: GeometryFactory | undefined = GEOMETRY_BY_TYPE[annotation.type]
  return factory ? factory(annotation, createAnnotationGeometry) : EMPTY_GEOMETRY
}

type Operation = (annotation: AnnotationRecord, argument?: unknown) => unknown

/**
 * Counts up whenever something changed that shapes depend on besides their record: fonts that have arrived, and for
 * measurements the scale and rotation of their page.
 */
function watchSurroundings(annotation: AnnotationRecord) {
  const isMeasured = isMeasurementAnnotation(annotation)
  let version = 0
  let measurement: unknown
  let scale: unknown
  let turns: unknown
  return () => {
    const nextMeasurement = getTextMeasurement()
    const nextScale = isMeasured && getAnnotationScale(annotation)
    const nextTurns = isMeasured && getPageTurns(annotation)
    if (measurement !== nextMeasurement || scale !== nextScale || turns !== nextTurns) {
      measurement = nextMeasurement
      scale = nextScale
      turns = nextTurns
      version++
    }
    return version
  }
}

function callOperation(name: string, operation: Operation, annotation: AnnotationRecord, argument: unknown) {
  try {
    return operation(annotation, argument)
  } catch (error) {
    throw new UnexpectedError(`${annotation.type} annotation geometry error in "${name}"`)
      .withCause(error)
      .withData({ annotation })
  }
}

/** Hit tests ask thousands of markups at every move of the pointer, so each answer is kept beside its record. */
function bindGeometry(geometry: UnboundGeometry, annotation: AnnotationRecord): AnnotationGeometry {
  const currentVersion = watchSurroundings(annotation)
  const bound: Record<string, unknown> = {}
  for (const [name, operation] of Object.entries<Operation>(geometry as unknown as Record<string, Operation>)) {
    let version = 0
    let result: unknown
    bound[name] = (argument?: unknown) => {
      if (argument !== undefined) return callOperation(name, operation, annotation, argument)
      const current = currentVersion()
      if (version !== current) {
        result = callOperation(name, operation, annotation, argument)
        version = current
      }
      return result
    }
  }
  return bound as unknown as AnnotationGeometry
}

interface BoundGeometry {
  /** Held for the versions to come: it remembers what was worked out for this one. */
  readonly geometry: UnboundGeometry
  readonly bound: AnnotationGeometry
}

const geometryOfRecord = new WeakMap<AnnotationRecord, BoundGeometry>()

/** How a new version of a record finds the geometry of the last one. */
const geometryOfId = new Map<string, { readonly type: AnnotationType; readonly geometry: WeakRef<UnboundGeometry> }>()
const forgotten = new FinalizationRegistry<string>((id) => {
  if (!geometryOfId.get(id)?.geometry.deref()) geometryOfId.delete(id)
})

function geometryForNextVersion({ id, type }: AnnotationRecord) {
  const known = geometryOfId.get(id)
  return known?.type === type ? known.geometry.deref() : undefined
}

function createRememberedGeometry(annotation: AnnotationRecord) {
  const { id, type } = annotation
  const geometry = createAnnotationGeometry(annotation)
  geometryOfId.set(id, { type, geometry: new WeakRef(geometry) })
  forgotten.register(geometry, id)
  return geometry
}

/**
 * The shapes of a markup. Cheap to ask again and again: a record keeps its geometry, a new version takes over whatever
 * still holds, and all of it goes when the last version goes.
 */
export function getAnnotationGeometry<Type extends AnnotationType>(
  annotation: AnnotationRecord & { readonly type: Type },
): GeometryOf<Type>
export function getAnnotationGeometry(annotation: AnnotationRecord): AnnotationGeometry {
  const known = geometryOfRecord.get(annotation)
  if (known) return known.bound
  const geometry = geometryForNextVersion(annotation) ?? createRememberedGeometry(annotation)
  const bound = bindGeometry(geometry, annotation)
  geometryOfRecord.set(annotation, { geometry, bound })
  return bound
}
