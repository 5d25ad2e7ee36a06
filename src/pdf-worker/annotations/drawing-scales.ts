// The drawings of a page and their scales, as its file has them, and as it gets them.

import {
  hasDetails,
  type MeasurementScale,
  type PageDrawings,
  withoutFileRounding,
} from '@/annotations/measurement/scales'
import {
  drawingAt,
  hasScale,
  isSameRatio,
  largestOf,
  type ScaleOfPage,
  scaleOfDrawing,
  sheetScalesOf,
} from '@/annotations/measurement/sheet-scales'
import { isMeasurementUnit, isUnitless } from '@/annotations/measurement/units'
import { type EdgeRect, rectCenter } from '@/core/geometry/rectangles'
import type { EngineDocument } from '@/engine/document'
import { name, type PdfDictionary, type PdfInput } from '@/engine/objects/values'
import type { EnginePage } from '@/engine/page'
import { measureDictionary, readScale } from './measure-dictionaries'
import { readNamedRatios } from './named-ratios'
import { findSheet, type PageArea, readAreas } from './sheet-areas'

interface ScaledArea extends PageArea {
  readonly scale: MeasurementScale
  readonly isSheet?: boolean
}

const isSmallerByRoot2 = ({ scale }: ScaledArea, other: ScaledArea) =>
  Math.abs(scale.factor / other.scale.factor / Math.SQRT2 - 1) < 1e-3

/**
 * Some programs take for a view's scale how long the x axis is drawn in it: √2 times shorter in an isometric view, and
 * hardly at all in one from the side, which gives no scale that can be. Such views have that of a straight one beside them.
 */
function straightenViews(areas: readonly PageArea[], scaled: readonly ScaledArea[]): ScaledArea[] {
  const views = scaled.filter(({ unitless, isSheet }) => unitless !== undefined && !isSheet)
  const straight = views.filter((view) => !views.some((other) => isSmallerByRoot2(view, other)))
  return areas.flatMap((area): ScaledArea[] => {
    const own = scaled.find(({ viewport }) => viewport === area.viewport)
    if (own && (!views.includes(own) || straight.includes(own))) return [own]
    const alike = own ? straight.filter((view) => isSmallerByRoot2(own, view)) : straight
    const beside = area.unitless === undefined ? undefined : drawingAt(alike, rectCenter(area.box))
    const scale = beside?.scale ?? own?.scale
    return scale ? [{ ...area, scale }] : []
  })
}

function readScaledAreas(page: EnginePage, ratiosOf?: typeof readNamedRatios): ScaledArea[] {
  const all = readAreas(page)
  const sheet = findSheet(page, ratiosOf)
  const isPaper = ({ viewport }: PageArea) => all.length > 1 && viewport === sheet?.viewport
  const areas = all.filter((area) => !isPaper(area) || sheet?.isFitted)
  const scaled = areas.flatMap((area): ScaledArea[] => {
    const scale = readScale(area.viewport, { pointsPerUnit: page.pointsPerUnit, findUnit: () => sheet?.unit })
    return scale ? [{ ...area, scale, ...(isPaper(area) && { isSheet: true }) }] : []
  })
  return straightenViews(areas, scaled)
}

/** Of several scales on one page, that of the largest area. */
const mainScale = (areas: readonly ScaledArea[]): MeasurementScale | null => largestOf(areas)?.scale ?? null

/** For all pages at once: reading their words would take too long. */
export const withoutWords = (): readonly number[] => []

export const readPageMeasurementScale = (
  document: EngineDocument,
  pageIndex: number,
  ratiosOf?: typeof readNamedRatios,
): MeasurementScale | null => mainScale(readScaledAreas(document.page(pageIndex), ratiosOf))

function drawingsOf(areas: readonly ScaledArea[]): PageDrawings['drawings'] {
  const main = largestOf(areas)
  if (!main) return []
  return areas.map(({ box, scale, unitless, isSheet }, index) => {
    const { scale: found } = [main, ...areas].find((area) => isSameRatio(area.scale, scale)) ?? main
    const { title, factor, unit, precision } = found
    const isComparable = isUnitless(unit) === isUnitless(main.scale.unit)
    return {
      box,
      // Drawings of one scale may get several later: what was measured knows its own by this.
      scale: {
        id: `drawing ${index}`,
        title,
        factor,
        unit,
        precision,
        // Boxes in whole points give ratios that are a little off, and two of them twice as much. What earlier versions
        // measured on the paper stands beside the main drawing, and follows it.
        ...(isComparable && { share: isSheet ? 1 : withoutFileRounding(factor / main.scale.factor, 3, 1e-3) }),
        ...(found !== main.scale && { isOfDetail: true }),
        ...(scale.isCalibrated && { isCalibrated: true }),
      },
      ...(unitless === undefined && { hasUnit: true }),
      ...(isSheet && { isSheet }),
    }
  })
}

export const getPageDrawings = (
  document: EngineDocument,
  pageIndex: number,
  ratiosOf?: typeof readNamedRatios,
): PageDrawings => ({ drawings: drawingsOf(readScaledAreas(document.page(pageIndex), ratiosOf)) })

interface AnnotationPlace {
  readonly document: EngineDocument
  readonly pageIndex: number
  readonly annotation: PdfDictionary
  readonly bounds: EdgeRect
}

/** The scale that a measurement has in its file. */
export function readMeasuredScale({
  document,
  pageIndex,
  annotation,
  bounds,
}: AnnotationPlace): MeasurementScale | null {
  const page = document.page(pageIndex)
  const { pointsPerUnit } = page
  const own = readScale(annotation, { pointsPerUnit, findUnit: () => findSheet(page)?.unit })
  // Earlier versions kept pages without their units.
  const scale = own && pointsPerUnit !== 1 ? { ...own, pointsPerUnit } : own
  if (!scale || !page.dictionary.has('VP')) return scale
  const drawings = drawingsOf(readScaledAreas(page))
  if (!hasDetails({ drawings })) return scale
  const alike = drawings.filter((drawing) => hasScale(drawing, scale))
  // Here, measurements name their drawing, for they may lie beside it. Others lie where they were measured.
  const named = alike.find((drawing) => drawing.scale.id === scale.id)
  const drawing = named ?? alike.find((each) => each === drawingAt(drawings, rectCenter(bounds)))
  return drawing ? { ...drawing.scale, ...(pointsPerUnit !== 1 && { pointsPerUnit }), isOfDetail: true } : scale
}

const SCALE_FIELDS = ['factor', 'unit', 'precision', 'title'] as const

/** The drawings of a page, each with the scale that follows from that of the page. What isn't one stays. */
function drawingsAtScale(page: EnginePage, areas: readonly ScaledArea[], scale: ScaleOfPage): PdfInput[] {
  const drawings = drawingsOf(areas)
  const given = { ...scale, sheet: sheetScalesOf(scale, drawings) }
  return page.dictionary.dictionaries('VP').map((viewport): PdfInput => {
    const drawing = drawings[areas.findIndex((area) => area.viewport === viewport)]
    const found = drawing && !drawing.isSheet && scaleOfDrawing(given, drawing.scale)
    if (!found) return viewport
    const { left, bottom, right, top } = drawing.box
    const { id } = drawing.scale
    const isCalibrated = id in (given.sheet?.calibrated ?? {})
    const measure = measureDictionary({ ...found, id, isCalibrated, pointsPerUnit: page.pointsPerUnit })
    const title = viewport.text('Name')
    return { Type: name('Viewport'), BBox: [left, bottom, right, top], ...(title && { Name: title }), Measure: measure }
  })
}

/** Gives the page a scale. Other kinds of measure, such as places on a map, stay. */
export function setPageViewport(document: EngineDocument, pageIndex: number, scale: ScaleOfPage) {
  // One without a unit is the file's own.
  if (!scale.factor || !isMeasurementUnit(scale.unit)) return
  const isKnown = [withoutWords, readNamedRatios].some((ratiosOf) => {
    const known = readPageMeasurementScale(document, pageIndex, ratiosOf)
    return known && SCALE_FIELDS.every((field) => known[field] === scale[field])
  })
  if (isKnown && !scale.sheet) return
  const page = document.page(pageIndex)
  const areas = readScaledAreas(page)
  if (hasDetails({ drawings: drawingsOf(areas) })) {
    page.dictionary.set('VP', drawingsAtScale(page, areas, scale))
    return
  }
  const { left, bottom, right, top } = page.mediaBox
  const drawings = areas.map(({ viewport }) => viewport)
  const others = page.dictionary.dictionaries('VP').filter((viewport) => !drawings.includes(viewport))
  const viewport: PdfInput = {
    Type: name('Viewport'),
    BBox: [left, bottom, right, top],
    Name: scale.title,
    Measure: measureDictionary({ ...scale, pointsPerUnit: page.pointsPerUnit }),
  }
  // Where they overlap, the last one holds.
  page.dictionary.set('VP', [...others, viewport])
}
