import { borderStyleOf, lineWidthOf } from '@/annotations/appearance'
import { getAnnotationGeometry } from '@/annotations/geometry/geometry-by-type'
import { applyToNumber } from '@/annotations/measurement/scales'
import { formatDecimal } from '@/annotations/measurement/units'
import type { AnnotationRecord } from '@/annotations/records'
import { degreesToQuarterTurns, normalizeQuarterTurns } from '@/core/geometry/angles'
import { curveBounds } from '@/core/geometry/curves'
import { quarterTurnMatrix } from '@/core/geometry/matrices'
import { type Path, pathBounds, transformPath } from '@/core/geometry/path-commands'
import { pointDistance } from '@/core/geometry/points'
import {
  type EdgeRect,
  inflateRect,
  rectCorners,
  rectHeight,
  rectWidth,
  transformRect,
} from '@/core/geometry/rectangles'
import { isVisibleColor, parseHexColor } from '@/core/values/colors'
import { name } from '@/engine/objects/values'
import { quadPointsOf } from '../pdf-objects'
import { cornerReach, drawingStyle, drawPath, drawTogether, turnUpright } from './appearances'
import {
  lineEndName,
  PRIVATE_KEYS,
  putBorderWidth,
  putCloudEffect,
  putFillColor,
  putStrokeColor,
  setAnnotationFlag,
} from './keys'
import {
  boxOf,
  drawnBox,
  type Markup,
  pagePath,
  pointsOf,
  putColors,
  putLook,
  setAppearance,
  sideDistances,
  verticesOf,
} from './markup'

/** The ends of all pieces, stroke by stroke. */
function writeInkList(path: Path): number[][] {
  const strokes: number[][] = []
  for (const command of path) {
    if (command.type === 'M') strokes.push([])
    if (command.type !== 'Z') strokes.at(-1)?.push(command.x, command.y)
  }
  return strokes
}

export async function writeInk(markup: Markup<'ink' | 'tape'>) {
  const { annotation, record } = markup
  const { stroke, strokeOpacity, strokeWidth = 0, fill, fillOpacity } = record
  const path = getAnnotationGeometry(record).drawable()
  annotation.set('InkList', writeInkList(path))
  // `readInk` halves it again, also in files that exist already.
  putBorderWidth(annotation, 2 * strokeWidth)
  const isTape = record.type === 'tape'
  const isStroked = !isTape && isVisibleColor(stroke) && lineWidthOf(record) > 0
  const color = isStroked ? stroke : fill
  if (isVisibleColor(color)) putStrokeColor(annotation, color, isStroked ? strokeOpacity : fillOpacity)
  if (isTape) {
    annotation.assign({ [PRIVATE_KEYS.tape]: true, [PRIVATE_KEYS.tapePeeled]: record.isPeeled === true })
  } else if (record.blendMode === 'multiply') annotation.set('IT', name('InkHighlight'))
  // What lies under a peeled tape is seen: only its edge is left.
  const peeled = { fillOpacity: 0, stroke: fill, strokeOpacity: 0.5, strokeWidth: 2, isSolid: true }
  const style = drawingStyle(record, isTape && record.isPeeled ? peeled : {})
  await setAppearance(markup, drawnBox(record, path), (sheet) => drawPath(sheet, path, style))
}

// ---- lines ----

export async function writeLine(markup: Markup<'line'>) {
  const { annotation, record } = markup
  const { line, ends, full } = getAnnotationGeometry(record).drawable()
  const [start, end = start] = pointsOf(pagePath(record))
  if (!start || !end) throw new RangeError('A line needs two points')
  const { scale, strokeOpacity } = record
  putLook(annotation, record)
  annotation.assign({
    L: [start.x, start.y, end.x, end.y],
    CA: strokeOpacity,
    LE: [record.startStyle, record.endStyle].map((style) => name(lineEndName(style) ?? 'None')),
    IT: name(scale ? 'LineDimension' : 'LineArrow'),
  })
  if (scale) {
    const length = applyToNumber(scale, pointDistance(start, end))
    annotation.assign({ Contents: formatDecimal(scale, length), Cap: true, CP: name('Top') })
  }
  const box = inflateRect(curveBounds(full), cornerReach(lineWidthOf(record)))
  await setAppearance(markup, box, (sheet) =>
    drawTogether(sheet, strokeOpacity, (together) => {
      drawPath(together, line, drawingStyle(record, { strokeOpacity: 1 }))
      drawPath(together, ends, drawingStyle(record, { strokeOpacity: 1, isSolid: true }))
    }),
  )
}

// ---- shapes ----

/** Shapes that were turned and then stretched are slanted, which no box can tell. */
function slantOf({ geometry = [], matrix: [a, , c, d] }: AnnotationRecord, shape: EdgeRect): number[] | undefined {
  const width = rectWidth(shape)
  const slant = (c / d) * (rectHeight(shape) / width)
  const isSlanted = Number.isFinite(slant) && Math.abs(slant) > 1e-4
  return isSlanted ? [slant, (Math.abs(a) * rectWidth(curveBounds(geometry))) / width] : undefined
}

/** Rectangles and ellipses are stored by their box: it must be exact, and upright. */
export async function writeBoxShape(markup: Markup<'rectangle' | 'cloud' | 'ellipse'>) {
  const { annotation } = markup
  const { record, turn } = turnUpright(markup.record)
  const { type } = record
  const strokeWidth = lineWidthOf(record)
  const borderStyle = borderStyleOf(record)
  const isCloud = borderStyle !== 0
  const path = getAnnotationGeometry(record).drawable()
  const shape = type === 'ellipse' ? curveBounds(path) : pathBounds(pagePath(record))
  const slant = slantOf(record, shape)
  const box = isCloud ? boxOf(record) : inflateRect(shape, slant ? cornerReach(strokeWidth) : strokeWidth / 2)
  putLook(annotation, type === 'cloud' ? { ...record, borderStyle: 0 } : record)
  if (isCloud && borderStyle !== 2) putCloudEffect(annotation)
  if (isCloud || slant) annotation.set('RD', sideDistances(box, shape))
  annotation.set(PRIVATE_KEYS.slant, slant)
  await setAppearance(markup, box, (sheet) => drawPath(sheet, path, drawingStyle(record)), turn)
}

export async function writePolygon(markup: Markup<'polygon' | 'polyLine'>) {
  const { annotation, record } = markup
  const path = getAnnotationGeometry(record).drawable()
  putLook(annotation, record)
  annotation.set('Vertices', verticesOf(pagePath(record)))
  if (record.borderStyle === 1) {
    putCloudEffect(annotation)
    if (record.type === 'polygon') annotation.set('IT', name('PolygonCloud'))
  }
  await setAppearance(markup, drawnBox(record, path), (sheet) => drawPath(sheet, path, drawingStyle(record)))
}

export async function writeNote(markup: Markup<'note'>) {
  const { annotation, record, page } = markup
  putLook(annotation, record)
  // Viewers that draw notes in their own way take the colour from here.
  if (isVisibleColor(record.fill)) annotation.set('C', parseHexColor(record.fill))
  annotation.assign({ Name: name('Comment'), [PRIVATE_KEYS.turns]: record.turns })
  // Many viewers keep every note upright on a turned page, by its upper left corner. The flag tells the others, too.
  setAnnotationFlag(annotation, 'noRotate', true)
  const turns = degreesToQuarterTurns(page.rotation)
  const box = boxOf(record)
  const toUpright = quarterTurnMatrix(normalizeQuarterTurns(-turns), rectCorners(box).at(turns - 1))
  const icon = transformPath(getAnnotationGeometry(record).drawable(), toUpright)
  await setAppearance(markup, transformRect(box, toUpright), (sheet) => drawPath(sheet, icon, drawingStyle(record)))
}

// ---- marked text ----

export async function writeTextMarkup(
  markup: Markup<'textHighlight' | 'textStrike' | 'textSquiggly' | 'textUnderline'>,
) {
  const { annotation, record } = markup
  const { type, fill, fillOpacity, stroke, strokeOpacity, strokeWidth = 0 } = record
  annotation.set('QuadPoints', quadPointsOf(pagePath(record)))
  putBorderWidth(annotation, strokeWidth)
  if (type === 'textHighlight') {
    if (isVisibleColor(fill) && fillOpacity !== 0) {
      putFillColor(annotation, fill, fillOpacity)
      putStrokeColor(annotation, fill, fillOpacity)
    }
  } else {
    annotation.set('CA', isVisibleColor(stroke) && strokeOpacity !== 0 ? strokeOpacity : fillOpacity)
    putColors(annotation, record)
  }
  const path = getAnnotationGeometry(record).drawable()
  const box = inflateRect(drawnBox(record, path), strokeWidth / 2)
  await setAppearance(markup, box, (sheet) => drawPath(sheet, path, drawingStyle(record)))
}
