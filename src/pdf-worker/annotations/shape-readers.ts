import { borderReach } from '@/annotations/appearance'
import type { MeasurementType } from '@/annotations/kinds'
import type { LineEndSetting } from '@/annotations/vocabulary'
import { composeMatrices, IDENTITY_MATRIX, type Matrix2D } from '@/core/geometry/matrices'
import {
  ellipsePath,
  type Path,
  pathCommands,
  pointsToPath,
  rectToPath,
  roundPath,
} from '@/core/geometry/path-commands'
import type { Point } from '@/core/geometry/points'
import {
  deflateRect,
  type EdgeRect,
  rectCenter,
  rectFromCentre,
  rectHeight,
  rectWidth,
} from '@/core/geometry/rectangles'
import type { PdfDictionary } from '@/engine/objects/values'
import { type AppearancePaths, appearancePaths, readLineEnds, readLinePoints } from '../pdf-objects'
import {
  type AnnotationSource,
  type ReadFields,
  readAppearanceFrame,
  readShapeStyle,
  withMeasureType,
} from './annotation-source'
import { hasCloudEffect, lineEndFromName, PRIVATE_KEYS, readBorderWidth, readColor } from './keys'
import { readMeasurementAnnotation } from './measurements'
import { readImage, readSnapshot } from './picture-readers'

/** Pairs of numbers; a last one without partner is dropped. */
function readPoints(annotation: PdfDictionary, key: string): Point[] {
  const numbers = annotation.numbers(key) ?? []
  return Array.from({ length: numbers.length >> 1 }, (_, i) => ({ x: numbers[2 * i] ?? 0, y: numbers[2 * i + 1] ?? 0 }))
}

// ---- ink ----

/** The strokes themselves, for ink that brings no drawing along. */
function readInkList(annotation: PdfDictionary): AppearancePaths {
  const strokes = (annotation.list('InkList') ?? []).map((stroke) => {
    const numbers = Array.isArray(stroke) ? stroke.filter((entry) => typeof entry === 'number') : []
    const points = Array.from({ length: numbers.length >> 1 }, (_, i) => ({ x: numbers[2 * i], y: numbers[2 * i + 1] }))
    return pointsToPath(points as Point[])
  })
  const { stroke, strokeWidth, strokeOpacity } = readShapeStyle(annotation)
  const look = { fill: null, fillOpacity: 0, blendMode: 'normal', dash: [] } as const
  return { paths: strokes.flat(), style: { ...look, stroke: stroke ?? '#000000', strokeWidth, strokeOpacity } }
}

export function readInk({ annotation }: AnnotationSource): ReadFields<'ink' | 'tape'> {
  const drawn = appearancePaths(annotation)
  const { paths, style } = drawn.paths.length ? drawn : readInkList(annotation)
  if (!paths.length) throw new Error('Ink without strokes')
  const isTape = annotation.has(PRIVATE_KEYS.tape)
  const opacity = annotation.number('CA') ?? (style?.stroke ? style.strokeOpacity : style?.fillOpacity) ?? 1
  const multiplies = annotation.name('IT') === 'InkHighlight' || style?.blendMode === 'multiply'
  const common = { geometry: roundPath(paths), ...(multiplies && { blendMode: 'multiply' as const }) }
  if (!isTape && style?.stroke) {
    return {
      ...common,
      type: 'ink',
      fill: null,
      fillOpacity: 0,
      stroke: style.stroke,
      strokeWidth: style.strokeWidth || readBorderWidth(annotation) / 2,
      strokeOpacity: opacity,
      strokeLinecap: 'round',
      strokeLinejoin: 'round',
    }
  }
  return {
    ...common,
    type: isTape ? 'tape' : 'ink',
    fill: style?.stroke ?? style?.fill ?? readColor(annotation, 'C') ?? null,
    fillOpacity: opacity,
    stroke: null,
    strokeWidth: 0,
    strokeOpacity: 0,
    ...(isTape && { isPeeled: annotation.boolean(PRIVATE_KEYS.tapePeeled) ?? false }),
  }
}

// ---- lines ----

const measuredEnd = (style: LineEndSetting) => (style === 'none' ? 'butt' : style || undefined)

export function readLine(source: AnnotationSource): ReadFields<'line' | MeasurementType> {
  const { annotation } = source
  const points = readLinePoints(annotation)
  if (!points) throw new Error('Line without points')
  const line = [pathCommands.MVec2(points.start), pathCommands.LVec2(points.end)]
  const ends = readLineEnds(annotation)
  const startStyle = lineEndFromName(ends?.start)
  const endStyle = lineEndFromName(ends?.end)
  const { stroke, strokeOpacity, strokeWidth, strokeStyle } = readShapeStyle(annotation)
  const look = { stroke, strokeOpacity, strokeWidth, strokeStyle, fillOpacity: 0 }
  // The file format counts leader lines to the right of the way from start to end.
  const lengthOffset = -(annotation.number('LL') ?? 0) || 0
  const measurement = readMeasurementAnnotation(source)
  if (measurement) {
    const measuredEnds = { startStyle: measuredEnd(startStyle), endStyle: measuredEnd(endStyle) }
    return { ...measurement, ...look, ...measuredEnds, fill: null, lengthOffset, geometry: line }
  }
  const plain = withMeasureType(source, 'length', 'line', {
    ...look,
    // A line without a colour is black, but for a border it means none.
    ...(!stroke && { stroke: '#000000', strokeOpacity: annotation.number('CA') ?? 1, strokeWidth: strokeWidth || 1 }),
    startStyle,
    endStyle,
    fill: '#000000',
    strokeLinecap: 'butt',
    strokeLinejoin: 'miter',
    geometry: [...line, pathCommands.Z()],
  })
  return plain.type === 'length' ? { ...plain, lengthOffset } : plain
}

// ---- polygons ----

const readVertices =
  <Plain extends 'polygon' | 'polyLine'>(
    least: number,
    isClosed: boolean,
    measured: 'area' | 'polyLength',
    plain: Plain,
  ) =>
  (source: AnnotationSource): ReadFields<Plain | MeasurementType> => {
    const { annotation } = source
    const points = readPoints(annotation, 'Vertices')
    if (points.length < least) throw new Error(isClosed ? 'Invalid polygon vertices' : 'Invalid polyline vertices')
    const geometry = pointsToPath(points, isClosed)
    const style = readShapeStyle(annotation)
    const measurement = readMeasurementAnnotation(source)
    if (measurement) return { ...measurement, ...style, geometry }
    const borderStyle = style.borderStyle || (isClosed && hasCloudEffect(annotation) ? 1 : 0)
    return withMeasureType(source, measured, plain, { ...style, borderStyle, geometry })
  }

export const readPolygon = readVertices(3, true, 'area', 'polygon')
export const readPolyLine = readVertices(2, false, 'polyLength', 'polyLine')

// ---- boxes ----

/** The path of a shape that is stored by the box around it. */
function readShapeBox({ annotation, bounds }: AnnotationSource, outset: number) {
  const frame = readAppearanceFrame(annotation)
  const [left = 0, top = 0, right = 0, bottom = 0] = annotation.numbers('RD') ?? []
  const outer = frame?.box ?? bounds
  const hasDistances = left > 0 || top > 0 || right > 0 || bottom > 0
  // The distances run like the rectangle: left, lower, right and upper side.
  const box = hasDistances ? deflateRect(outer, top, right, bottom, left) : deflateRect(outer, outset)
  return straighten(annotation, box, frame?.matrix)
}

/** The upright box of a slanted shape, and the slant in its matrix. */
function straighten(annotation: PdfDictionary, box: EdgeRect, matrix?: Matrix2D) {
  const [slant, share] = annotation.numbers(PRIVATE_KEYS.slant) ?? []
  if (!slant || !share) return { box, ...(matrix && { matrix }) }
  const { x, y } = rectCenter(box)
  const perHeight = (slant * rectWidth(box)) / rectHeight(box)
  const slanted: Matrix2D = [1, 0, perHeight, 1, -perHeight * y, 0]
  return {
    box: rectFromCentre({ x, y }, rectWidth(box) * share, rectHeight(box)),
    matrix: composeMatrices(slanted, matrix ?? IDENTITY_MATRIX),
  }
}

const boxPath = (box: EdgeRect): Path => roundPath(rectToPath(box))

export function readCircle(source: AnnotationSource): ReadFields {
  const style = readShapeStyle(source.annotation)
  const { box, ...place } = readShapeBox(source, style.strokeWidth / 2)
  const { left, top, right, bottom } = box
  return { ...style, ...place, geometry: ellipsePath({ x: left, y: top }, { x: right, y: bottom }) }
}

export async function readSquare(
  source: AnnotationSource,
): Promise<ReadFields<'rectangle' | 'cloud' | 'image' | 'snapshot' | MeasurementType>> {
  const { annotation } = source
  if (annotation.has(PRIVATE_KEYS.snapshot)) return readSnapshot(source)
  const style = readShapeStyle(annotation)
  const measurement = readMeasurementAnnotation(source)
  const image = measurement ? null : await readImage(source)
  if (image) return image
  const isCloud = hasCloudEffect(annotation) || style.borderStyle !== 0
  const { box, ...place } = readShapeBox(source, style.strokeWidth * borderReach(isCloud ? 1 : 0))
  const fields = { ...style, ...place, geometry: boxPath(box) }
  if (measurement) return { ...measurement, ...fields }
  return withMeasureType(source, 'rectangleArea', isCloud && !style.borderStyle ? 'cloud' : 'rectangle', fields)
}

export function readNote({ annotation, bounds }: AnnotationSource): ReadFields {
  const { x, y } = rectCenter(bounds)
  const look = { fill: '#568080', fillOpacity: 1, stroke: null, strokeOpacity: 0, strokeWidth: 0 }
  const fill = readColor(annotation, 'C')
  const fillOpacity = annotation.number('FillOpacity') ?? annotation.number('CA') ?? 1
  return { ...look, ...(fill && { noteLook: { fill, fillOpacity } }), geometry: [pathCommands.M(x, y)] }
}
