import type { AnnotationRecord } from '@/annotations/records'
import { getStrokeDasharray } from '@/annotations/vocabulary'
import { insideOfStroke } from '@/core/geometry/curves'
import {
  composeMatrices,
  IDENTITY_MATRIX,
  invertMatrix,
  type Matrix2D,
  matrixRotation,
  rotationMatrix,
  transformPoint,
} from '@/core/geometry/matrices'
import { type Path, pathBounds } from '@/core/geometry/path-commands'
import { roundPoint, subtractPoints } from '@/core/geometry/points'
import { polygonsToPath } from '@/core/geometry/polygons'
import { type EdgeRect, rectCenter } from '@/core/geometry/rectangles'
import { isVisibleColor } from '@/core/values/colors'
import { ContentBuilder, type DrawingStyle } from '@/engine/content-builder'
import type { ObjectStore } from '@/engine/objects/object-store'
import { name } from '@/engine/objects/values'

/** What a markup is drawn on. Its coordinates are those of the page, turned back where the markup is turned. */
export interface Sheet {
  readonly objects: ObjectStore
  readonly content: ContentBuilder
  /** Around all that is drawn; nothing beyond it is seen. */
  readonly box: EdgeRect
}

// ---- turned markups ----

export interface UprightMarkup<Markup extends AnnotationRecord> {
  readonly record: Markup
  /** Turns it on the page as it was. */
  readonly turn: Matrix2D
}

/**
 * A turned rectangle is no rectangle to other programs unless its drawing is: the markup is drawn upright, and the
 * appearance turned as a whole.
 */
export function turnUpright<Markup extends AnnotationRecord>(record: Markup): UprightMarkup<Markup> {
  const angle = matrixRotation(record.matrix)
  if (Math.abs(angle) < 1e-6) return { record, turn: IDENTITY_MATRIX }
  const middle = rectCenter((record.type === 'text' && record.bounds) || pathBounds(record.geometry ?? []))
  const [a, b, c, d] = composeMatrices(record.matrix, rotationMatrix(-angle))
  // The middle stays where it is, but for less than a hundredth of a point: to that, shapes are rounded.
  const moved = subtractPoints(transformPoint(middle, record.matrix), transformPoint(middle, [a, b, c, d, 0, 0]))
  const { x, y } = roundPoint(moved)
  const matrix: Matrix2D = [a, b, c, d, x, y]
  return { record: { ...record, matrix }, turn: composeMatrices(invertMatrix(matrix), record.matrix) }
}

// ---- paths ----

/** What is drawn otherwise than the record says. */
export interface LookChanges {
  readonly fill?: string | null
  readonly fillOpacity?: number
  readonly stroke?: string | null
  readonly strokeOpacity?: number
  readonly strokeWidth?: number
  /** Line ends and leader lines have no dashes. */
  readonly isSolid?: boolean
}

/** Browsers cut corners earlier than PDF viewers do, unless they are told. */
const SCREEN_MITER_LIMIT = 4

/** How far the sharpest corners of a line reach beyond its middle. */
export const cornerReach = (strokeWidth = 0) => (strokeWidth * SCREEN_MITER_LIMIT) / 2

/** The look of a markup on the screen. */
export function drawingStyle(record: AnnotationRecord, changes: LookChanges = {}): DrawingStyle {
  const look = { ...record, ...changes }
  const { opacity, strokeWidth = 0 } = look
  return {
    fill: look.fill,
    fillOpacity: look.fillOpacity * opacity,
    stroke: look.stroke,
    strokeOpacity: look.strokeOpacity * opacity,
    strokeWidth,
    dash: (!changes.isSolid && getStrokeDasharray(look.strokeStyle, strokeWidth)) || [],
    lineCap: look.strokeLinecap ?? 'butt',
    lineJoin: look.strokeLinejoin ?? 'miter',
    miterLimit: look.strokeMiterlimit ?? SCREEN_MITER_LIMIT,
    multiply: look.blendMode === 'multiply',
  }
}

/** Half of a stroke lies over the fill, which must not shine through it. */
export function drawPath({ content }: Pick<Sheet, 'content'>, path: Path, style: DrawingStyle) {
  const { strokeOpacity = 1, strokeWidth = 1, fillOpacity = 1 } = style
  const strokes = isVisibleColor(style.stroke) && strokeOpacity > 0 && strokeWidth > 0
  if (strokes && strokeOpacity < 1 && isVisibleColor(style.fill) && fillOpacity > 0) {
    const inside = polygonsToPath(
      insideOfStroke(path, strokeWidth, style.miterLimit ?? SCREEN_MITER_LIMIT),
      undefined,
      true,
    )
    content.path(inside, { ...style, stroke: null }).path(path, { ...style, fill: null })
  } else content.path(path, style)
}

/**
 * Fades a drawing as a whole: a translucent arrow isn't darker where its head meets its line, and what brings its own
 * opacity along fades, too.
 */
export function drawTogether(sheet: Sheet, opacity: number, draw: (sheet: Sheet) => void) {
  if (opacity >= 1) {
    draw(sheet)
    return
  }
  const inner: Sheet = { ...sheet, content: new ContentBuilder(sheet.objects) }
  draw(inner)
  const form = inner.content.toForm(sheet.box)
  form.set('Group', { Type: name('Group'), S: name('Transparency') })
  sheet.content.picture(form, IDENTITY_MATRIX, opacity)
}
