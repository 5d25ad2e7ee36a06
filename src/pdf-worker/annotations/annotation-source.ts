import type { MeasurementType } from '@/annotations/kinds'
import type { AnnotationType } from '@/annotations/vocabulary'
import type { QuarterTurns } from '@/core/geometry/angles'
import { composeMatrices, type Matrix2D } from '@/core/geometry/matrices'
import type { EdgeRect } from '@/core/geometry/rectangles'
import { readDrawing, THINNEST_LINE } from '@/engine/content-reader'
import type { EngineDocument } from '@/engine/document'
import type { PdfDictionary } from '@/engine/objects/values'
import { appearancePlacement, formMatrix, normalAppearance } from '@/engine/page'
import type { ConvertedAnnotation } from '../contract'
import { normalizeRect } from '../pdf-objects'
import { readMeasuredScale } from './drawing-scales'
import { type FillStyle, readBorderStyle, readColor, readDashesOf, readFillStyle, readGivenBorderWidth } from './keys'

/** An annotation of a file on its way into the application. */
export interface AnnotationSource {
  readonly document: EngineDocument
  readonly pageIndex: number
  readonly annotation: PdfDictionary
  readonly bounds: EdgeRect
  readonly turns: QuarterTurns
}

/** `Kind` names all that the annotation may be instead of what its subtype says. */
export type ReadFields<Kind extends AnnotationType = never> = Partial<Omit<ConvertedAnnotation, 'type'>> & {
  readonly type?: Kind
}

type AnyReadFields = ReadFields<AnnotationType>

/** Null for what has no counterpart in the application. */
export type Reader = (source: AnnotationSource) => AnyReadFields | null | Promise<AnyReadFields | null>

// ---- look ----

export interface ShapeStyle extends FillStyle {
  readonly stroke: string | null
  readonly strokeOpacity: number
  readonly strokeWidth: number
  readonly borderStyle: ReturnType<typeof readBorderStyle>
  readonly strokeStyle: ReturnType<typeof readDashesOf>
}

/** Some programs tell only the drawing how faint a colour is, or that a border isn't seen at all. */
function readDrawnOpacities(annotation: PdfDictionary) {
  // Ours say all, but for what isn't there: a drawing also has captions, and pictures of whole plans.
  const isSaid = ['CA', 'ca', 'FillOpacity'].some((key) => annotation.has(key))
  if (isSaid || !(annotation.has('C') || annotation.has('IC'))) return undefined
  const form = normalAppearance(annotation)
  if (!form?.dictionary('Resources')?.has('ExtGState')) return undefined
  const { paths } = readDrawing(form)
  const isAnyUnseen = paths.some(({ fill, stroke }) => !fill && !stroke)
  return {
    fill: paths.find(({ fill }) => fill)?.fillOpacity,
    stroke: paths.find(({ stroke }) => stroke)?.strokeOpacity ?? (isAnyUnseen ? 0 : undefined),
  }
}

/** Some programs say that a border has no width, and draw it with the thinnest line. */
function isDrawnThinly(annotation: PdfDictionary): boolean {
  const form = annotation.has('FillOpacity') ? undefined : normalAppearance(annotation)
  return form !== undefined && readDrawing(form).paths.some(({ stroke, strokeWidth }) => stroke && !strokeWidth)
}

export function readShapeStyle(annotation: PdfDictionary): ShapeStyle {
  const stroke = readColor(annotation, 'C') ?? null
  const drawn = readDrawnOpacities(annotation)
  const { fill, fillOpacity: saidOpacity } = readFillStyle(annotation)
  const fillOpacity = saidOpacity && (drawn?.fill ?? saidOpacity)
  // The file format's own width, where the file leaves it to the viewer.
  const givenWidth = readGivenBorderWidth(annotation) ?? (stroke ? 1 : 0)
  const strokeWidth = givenWidth || (stroke && isDrawnThinly(annotation) ? THINNEST_LINE : 0)
  return {
    fill: fillOpacity ? fill : null,
    fillOpacity,
    stroke,
    // Full opacity may be left out, but only for a colour that is there.
    strokeOpacity: annotation.number('CA') ?? (stroke ? (drawn?.stroke ?? 1) : 0),
    strokeWidth,
    borderStyle: readBorderStyle(annotation),
    strokeStyle: readDashesOf(annotation, strokeWidth),
  }
}

/** A shape that brings a scale along is a measurement. */
export function withMeasureType<Measured extends MeasurementType, Plain extends AnnotationType>(
  source: AnnotationSource,
  measured: Measured,
  plain: Plain,
  fields: ReadFields,
): ReadFields<Measured | Plain> {
  const scale = readMeasuredScale(source)
  return { ...fields, scale, type: scale ? measured : plain }
}

// ---- place ----

/** The upright box of a drawing that is turned, and how it lies on the page. */
export interface AppearanceFrame {
  readonly box: EdgeRect
  readonly matrix: Matrix2D
}

const isTurned = ([a, b, c, d]: readonly number[]) =>
  Math.abs(b ?? 0) > 1e-6 || Math.abs(c ?? 0) > 1e-6 || ((a ?? 1) < 0 && (d ?? 1) < 0)

/** Null for a drawing that stands upright: then the annotation's rectangle says all. */
export function readAppearanceFrame(annotation: PdfDictionary): AppearanceFrame | null {
  const form = normalAppearance(annotation)
  const placement = form && appearancePlacement(annotation, form)
  if (!form || !placement) return null
  const own = formMatrix(form)
  if (!isTurned(own)) return null
  const [left = 0, top = 0, right = 0, bottom = 0] = form.numbers('BBox') ?? []
  const matrix = composeMatrices(own, placement)
  return { box: normalizeRect({ left, top, right, bottom }), matrix }
}
