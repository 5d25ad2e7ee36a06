import type { Radians } from '@/core/geometry/angles'
import {
  composeMatrices,
  invertMatrix,
  type Matrix2D,
  matrixRotation,
  multiplyMatrices,
  rotationMatrix,
  transformPoint,
  translationMatrix,
} from '@/core/geometry/matrices'
import { type Path, pathCommands, transformPathRaw } from '@/core/geometry/path-commands'
import { midpoint, type Point, pointDistance } from '@/core/geometry/points'
import { quadCenter, transformRectToQuad } from '@/core/geometry/quads'
import {
  deflateRect,
  type EdgeRect,
  inflateRect,
  rectDiagonal,
  rectFromPoints,
  rectHeight,
  rectToArray,
  segmentRectCrossings,
  transformRect,
  ZERO_RECT,
} from '@/core/geometry/rectangles'
import { nearlyEqual, roundTo } from '@/core/values/numbers'
import { fontSizeOf, lineWidthOf } from './appearance'
import { type TextFrame, textFrameOfBox } from './geometry/text-boxes'
import type { PageDimensions } from './page-dimensions'
import { type AnnotationRecord, DEFAULT_FONT_FAMILY } from './records'
import { splitLines, TEXT_FONT_BEHAVIOR, TEXT_LAYOUT_OPTIONS, type TextLayoutOptions, textWrapper } from './text-layout'
import { textMeasurer } from './text-measurement'

type PageEdges = Pick<PageDimensions, 'box' | 'inverseMatrix'>

export interface FitOptions {
  /** Keeps the width: more text only takes more lines. */
  readonly heightOnly?: boolean
  /** Leaves a box that is higher than its text as it is. */
  readonly growOnly?: boolean
}

interface FittedText extends FitOptions {
  readonly matrix: Matrix2D
  readonly fontSize: number
  readonly fontFamily: string
  readonly text: string
}

/** A box that was mirrored by one of its sides has two angles: letters stay upright with the smaller one. */
function readingAngle(matrix: Matrix2D): Radians {
  const [a, b, c, d] = matrix
  const angle = matrixRotation(matrix)
  if (a * d - b * c >= 0) return angle
  const other = Math.atan2(-c, d)
  return Math.abs(other) < Math.abs(angle) ? other : angle
}

/** What a callout's box may lose when its corners are rounded, once on each way to the page and back. */
const ROUNDED_OFF = 0.02

const widestLine = (text: string, { fontSize, fontFamily }: FittedText): number =>
  Math.max(...splitLines(text).map((line) => textMeasurer(fontSize, fontFamily)(line).width))

/** Makes a box as large as its text needs. The edge where the text begins stays, so the box grows downwards. */
function fitTextBox(
  bounds: EdgeRect,
  fitted: FittedText,
  { getLineHeight, getPadding }: TextLayoutOptions,
  { box, inverseMatrix }: PageEdges,
): TextFrame {
  const { matrix, fontSize, fontFamily, text, heightOnly, growOnly } = fitted
  const padding = getPadding(fontSize)
  const centre = quadCenter(transformRectToQuad(bounds, matrix))
  const angle = readingAngle(matrix)
  const toUpright = rotationMatrix(-angle, centre)
  // Page space is y-up: the first line lies at the side with the larger y.
  const upright = transformRect(bounds, multiplyMatrices(matrix, toUpright))
  const { left, bottom: firstLineEdge } = upright

  let { right } = upright
  if (!heightOnly) {
    const wanted = left + widestLine(text, fitted) + 2 * padding + fontSize / 10
    const pageEdge = transformRect(box, composeMatrices(inverseMatrix, toUpright)).right
    right = Math.max(right, Math.min(wanted, pageEdge))
  }

  const wrap = (column: number) => textWrapper(fontSize, fontFamily)(column - ROUNDED_OFF, text)
  let width = Math.abs(right - left - 2 * padding)
  let { lines, fitWidth } = wrap(width)
  // Not even one letter fits: no box is narrower than its widest one.
  if (fitWidth > width) {
    width = fitWidth
    lines = wrap(width).lines
  }

  const textHeight = lines.length * getLineHeight(fontSize) + 2 * padding
  // Rounded here already, or the first line would creep with every letter that is typed.
  const height = roundTo(growOnly ? Math.max(textHeight, rectHeight(upright)) : textHeight)
  return {
    matrix: composeMatrices(translationMatrix(left, firstLineEdge - height), rotationMatrix(angle, centre)),
    bounds: { left: 0, top: 0, right: roundTo(width + 2 * padding), bottom: height },
  }
}

const textOf = (annotation: AnnotationRecord) => ({
  fontSize: fontSizeOf(annotation),
  fontFamily: annotation.fontFamily ?? DEFAULT_FONT_FAMILY,
  text: annotation.content ?? '',
})

function layoutTextAnnotation(
  annotation: AnnotationRecord,
  dimensions: PageEdges,
  options?: FitOptions,
): AnnotationRecord {
  const text = { matrix: annotation.matrix, ...textOf(annotation), ...options }
  return { ...annotation, ...fitTextBox(annotation.bounds ?? ZERO_RECT, text, TEXT_LAYOUT_OPTIONS, dimensions) }
}

/** A knee inside the box moves out, halfway to where the leader starts. */
function kneeOutside(start: Point, knee: Point, box: EdgeRect): Point {
  const [first, ...others] = segmentRectCrossings([start, knee], box)
  if (!first) return knee
  const nearest = others.reduce((a, b) => (pointDistance(start, b) < pointDistance(start, a) ? b : a), first)
  return midpoint(start, nearest)
}

const sameRects = (a: EdgeRect, b: EdgeRect): boolean => {
  const sides = rectToArray(b)
  return rectToArray(a).every((side, index) => nearlyEqual(side, sides[index] ?? 0, 0.01))
}

/** The geometry of a callout: where its leader starts, the knee, and two opposite corners of the box. */
function calloutPoints(geometry: Path): readonly [Point, Point, Point, Point] | null {
  const [start, knee, corner, opposite] = geometry.flatMap((command) => (command.type === 'Z' ? [] : command))
  return start && knee && corner && opposite ? [start, knee, corner, opposite] : null
}

function layoutCalloutAnnotation(
  annotation: AnnotationRecord,
  dimensions: PageEdges,
  options?: FitOptions,
): AnnotationRecord {
  const { geometry = [], matrix, turns } = annotation
  const points = calloutPoints(geometry)
  const onPage = calloutPoints(transformPathRaw(geometry, matrix))
  if (!points || !onPage) return annotation

  const border = lineWidthOf(annotation) / 2
  const frame = textFrameOfBox(deflateRect(rectFromPoints(onPage[2], onPage[3]), border), turns)
  const text = { matrix: frame.matrix, ...textOf(annotation), heightOnly: true, ...options }
  const fitted = fitTextBox(frame.bounds, text, TEXT_FONT_BEHAVIOR, dimensions)

  const toOwnSpace = multiplyMatrices(fitted.matrix, invertMatrix(matrix))
  const [corner, opposite] = rectDiagonal(inflateRect(fitted.bounds, border)).map((p) => transformPoint(p, toOwnSpace))
  if (!corner || !opposite) return annotation
  const [start, knee] = points
  const box = rectFromPoints(corner, opposite)
  if (sameRects(box, rectFromPoints(points[2], points[3]))) return annotation
  const { MVec2, LVec2 } = pathCommands
  return { ...annotation, geometry: [MVec2(start), ...[kneeOutside(start, knee, box), corner, opposite].map(LVec2)] }
}

/** Fits the box of a text or callout to its content. Other markups stay as they are. */
export function autosizeTextAnnotation(
  annotation: AnnotationRecord,
  dimensions: PageEdges,
  options?: FitOptions,
): AnnotationRecord {
  if (annotation.type === 'text') return layoutTextAnnotation(annotation, dimensions, options)
  if (annotation.type === 'callout') return layoutCalloutAnnotation(annotation, dimensions, options)
  return annotation
}
