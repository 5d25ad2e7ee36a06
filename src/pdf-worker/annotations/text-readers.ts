import { getCalloutLineWidth, textBorderOf } from '@/annotations/appearance'
import { textFrameOfBox } from '@/annotations/geometry/text-boxes'
import type { TextType } from '@/annotations/kinds'
import { DEFAULT_FONT_FAMILY } from '@/annotations/records'
import { IDENTITY_MATRIX } from '@/core/geometry/matrices'
import { pathBounds, pathCommands, quadToPath } from '@/core/geometry/path-commands'
import { dot, type Point, subtractPoints } from '@/core/geometry/points'
import type { Quad } from '@/core/geometry/quads'
import { deflateRect, type EdgeRect, rectHeight, rectWidth } from '@/core/geometry/rectangles'
import { roundTo } from '@/core/values/numbers'
import { readDrawing, THINNEST_LINE } from '@/engine/content-reader'
import type { PdfDictionary } from '@/engine/objects/values'
import { appearancePlacement, normalAppearance } from '@/engine/page'
import { appearancePaths, readBounds, readLineEnds, readRect } from '../pdf-objects'
import { type AnnotationSource, type ReadFields, readAppearanceFrame } from './annotation-source'
import {
  type FillStyle,
  lineEndFromName,
  PRIVATE_KEYS,
  readBorderWidth,
  readColor,
  readDashesOf,
  readFillStyle,
  readGivenBorderWidth,
} from './keys'
import { readDefaultAppearance, readTextStyle, TEXT_ALIGNMENTS } from './text-looks'

// ---- marked text ----

/** Programs list the corners in two orders: line by line, or round the quad from its lower left corner. */
function toQuad(a: Point, b: Point, c: Point, d: Point): Quad {
  const runsRound = dot(subtractPoints(b, a), subtractPoints(d, c)) < 0
  return runsRound
    ? { topLeft: d, topRight: c, bottomRight: b, bottomLeft: a }
    : { topLeft: a, topRight: b, bottomRight: d, bottomLeft: c }
}

/** One for each marked line of text; the annotation's rectangle where there is none. */
export function readQuads({ annotation, bounds }: AnnotationSource): Quad[] {
  const numbers = annotation.numbers('QuadPoints') ?? []
  const point = (at: number): Point => ({ x: numbers[at] ?? 0, y: numbers[at + 1] ?? 0 })
  const quads: Quad[] = []
  for (let i = 0; i + 7 < numbers.length; i += 8) quads.push(toQuad(point(i), point(i + 2), point(i + 4), point(i + 6)))
  if (quads.length) return quads
  const { left, top: lower, right, bottom: upper } = bounds
  const corner = (x: number, y: number): Point => ({ x, y })
  return [toQuad(corner(left, upper), corner(right, upper), corner(left, lower), corner(right, lower))]
}

const marked = (source: AnnotationSource) => ({ geometry: readQuads(source).flatMap((quad) => quadToPath(quad)) })

export function readHighlight(source: AnnotationSource): ReadFields {
  const { annotation } = source
  const style = annotation.has('CA') && annotation.has('C') ? null : appearancePaths(annotation).style
  return {
    ...marked(source),
    blendMode: 'multiply',
    fill: readColor(annotation, 'C') ?? style?.fill ?? '#000000',
    fillOpacity: annotation.number('CA') ?? style?.fillOpacity ?? 1,
  }
}

export const readMarkedLine = (source: AnnotationSource): ReadFields => ({
  ...marked(source),
  stroke: readColor(source.annotation, 'C') ?? '#000000',
  strokeOpacity: source.annotation.number('CA') ?? 1,
  strokeWidth: readBorderWidth(source.annotation) || 1,
})

// ---- text boxes and callouts ----

/** Background and border as the file shows them: many programs write them nowhere else. */
function readDrawnBox(annotation: PdfDictionary, box: EdgeRect) {
  const form = normalAppearance(annotation)
  // Our own keys say all, and our letters are paths, too.
  if (!form || annotation.has(PRIVATE_KEYS.turns)) return null
  const { paths } = readDrawing(form, appearancePlacement(annotation, form) ?? IDENTITY_MATRIX)
  // Smaller ones underline text, or belong to a picture.
  const around = paths.filter(({ path }) => {
    const bounds = pathBounds(path)
    return rectWidth(bounds) > 0.8 * rectWidth(box) && rectHeight(bounds) > 0.8 * rectHeight(box)
  })
  return { background: around.find(({ fill }) => fill), border: around.find(({ stroke }) => stroke) }
}

type DrawnBox = ReturnType<typeof readDrawnBox>

/** Other programs keep the background where shapes have their line's colour. */
function readBackground(annotation: PdfDictionary, drawn: DrawnBox): FillStyle {
  const style = readFillStyle(annotation)
  if (annotation.has('IC')) return style
  if (drawn && !drawn.background) return { fill: null, fillOpacity: 0 }
  if (readColor(annotation, 'C') !== undefined) return { ...style, fillOpacity: annotation.number('CA') ?? 1 }
  return drawn?.background ? { fill: drawn.background.fill, fillOpacity: drawn.background.fillOpacity } : style
}

const DEFAULT_FONT_SIZE = 12

/** `usualBorder` is how wide viewers draw the border that the file says nothing of. */
function readTextLook(annotation: PdfDictionary, box: EdgeRect, usualBorder: number) {
  const style = readTextStyle(annotation)
  const defaults = readDefaultAppearance(annotation)
  const drawn = readDrawnBox(annotation, box)
  const opacity = annotation.number('CA') ?? 1
  const drawnSize = drawn ? roundTo(drawn.border?.strokeWidth ?? 0) : usualBorder
  const thinnest = drawn?.border?.strokeWidth === 0 ? THINNEST_LINE : 0
  const borderSize = (readGivenBorderWidth(annotation) ?? drawnSize) || thinnest
  const stroke = style.color ?? defaults.color ?? '#000000'
  const border = {
    size: borderSize,
    color: drawn?.border?.stroke ?? defaults.lineColor ?? defaults.color ?? (borderSize > 0 ? stroke : null),
    opacity: annotation.number('BorderOpacity') ?? opacity,
  }
  const alignment = annotation.number('Q')
  const look = {
    ...readBackground(annotation, drawn),
    stroke,
    strokeOpacity: opacity,
    strokeWidth: style.size ?? defaults.size ?? DEFAULT_FONT_SIZE,
    strokeStyle: readDashesOf(annotation, borderSize),
    fontFamily: DEFAULT_FONT_FAMILY,
    ...(alignment && { horizontalAlignment: TEXT_ALIGNMENTS[alignment] }),
  }
  return { look, border }
}

/** The sides' distances from the annotation's rectangle, in its own order. */
function readDistances(annotation: PdfDictionary): readonly [number, number, number, number] {
  const [left = 0, lower = 0, right = 0, upper = 0] = annotation.numbers('RD') ?? []
  return [left, lower, right, upper]
}

export function readFreeText(source: AnnotationSource): ReadFields<TextType> {
  const { annotation, bounds, turns } = source
  if (annotation.name('IT') === 'FreeTextCallout') return readCallout(annotation)
  // Without a default look, viewers draw nothing at all.
  const { look, border } = readTextLook(annotation, bounds, annotation.has('DA') ? 1 : 0)
  const hasBorder = border.size > 0
  const tertiary = {
    tertiarySize: border.size,
    tertiaryColor: hasBorder ? border.color : null,
    tertiaryOpacity: hasBorder ? border.opacity : 0,
  }
  const frame = readAppearanceFrame(annotation) ?? textFrameOfBox(bounds, turns)
  const outer: EdgeRect = 'box' in frame ? frame.box : frame.bounds
  const [left, lower, right, upper] = readDistances(annotation)
  const inner =
    left + lower + right + upper > 0
      ? deflateRect(outer, lower, right, upper, left)
      : deflateRect(outer, textBorderOf(tertiary)?.width ?? 0)
  return { ...look, ...tertiary, type: 'text', bounds: inner, matrix: frame.matrix }
}

function readCallout(annotation: PdfDictionary): ReadFields<'callout'> {
  const rect = readRect(annotation)
  const [left, lower, right, upper] = readDistances(annotation)
  const box = deflateRect(readBounds(annotation), lower, right, upper, left)
  const { look, border } = readTextLook(annotation, box, 0)
  const [headX = 0, headY = 0, elbowX = headX, elbowY = headY] = annotation.numbers('CL') ?? []
  const { M, L } = pathCommands
  const startStyle = lineEndFromName(annotation.name('LE') ?? readLineEnds(annotation)?.start)
  return {
    ...look,
    type: 'callout',
    tertiarySize: getCalloutLineWidth(look.strokeWidth, border.size),
    tertiaryColor: border.color ?? look.stroke,
    tertiaryOpacity: border.opacity,
    ...(startStyle && { startStyle }),
    geometry: [
      M(headX, headY),
      L(elbowX, elbowY),
      L(rect.left + left, rect.top + lower),
      L(rect.right - right, rect.bottom - upper),
    ],
  }
}
