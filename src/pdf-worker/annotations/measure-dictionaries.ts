// Scales as PDF files hold them: a "Measure" dictionary on a measurement, and one on the page for everything else that
// is measured there.

import {
  formatScaleRatioLabel,
  hasDetails,
  IMPERIAL_IDENTITY,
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
  spreadScale,
} from '@/annotations/measurement/sheet-scales'
import { isMeasurementUnit, isUnitless, pspToUnit, type UnitId } from '@/annotations/measurement/units'
import { type EdgeRect, inflateRect, pageBoxToRect, rectCenter, rectContainsPoint } from '@/core/geometry/rectangles'
import { roundTo } from '@/core/values/numbers'
import type { EngineDocument } from '@/engine/document'
import { name, type PdfDictionary, type PdfFields, type PdfInput } from '@/engine/objects/values'
import type { EnginePage } from '@/engine/page'
import { normalizeRect } from '../pdf-objects'
import { PRIVATE_KEYS } from './keys'
import { readNamedRatios } from './named-ratios'

/** Where nobody chose a scale: lengths on paper, in points. */
export const POINT_SCALE: MeasurementScale = {
  id: '',
  title: '1:1',
  factor: 1,
  unit: 'pt',
  precision: 2,
  isImplicit: true,
}

// ---- writing ----

const numberFormat = (unit: string, factor: number, more: PdfFields): PdfFields => ({
  Type: name('NumberFormat'),
  U: unit,
  C: factor,
  ...more,
})

/** How the page's units become lengths in the world. Feet with inches take two steps, the second one in fractions. */
function lengthFormats({ factor, pointsPerUnit = 1, unit, precision }: MeasurementScale): PdfFields[] {
  const perPageUnit = pspToUnit(factor * pointsPerUnit, unit)
  const fraction = { F: name('F'), D: 2 ** precision }
  if (unit === 'fractional_in') return [numberFormat('in', perPageUnit, fraction)]
  if (unit === 'fractional_ft_in') {
    return [numberFormat('ft', perPageUnit, { F: name('T') }), numberFormat('in', 12, fraction)]
  }
  return [numberFormat(unit, perPageUnit, { F: name('D'), D: 10 ** precision })]
}

const decimalUnit = (unit: UnitId) => (unit === 'fractional_in' ? 'in' : unit === 'fractional_ft_in' ? 'ft' : unit)

export function measureDictionary(scale: MeasurementScale): PdfFields {
  const { id, title, factor, unit, precision, isImplicit, isCalibrated } = scale
  const lengths = lengthFormats(scale)
  const decimals = { F: name('D'), D: 10 ** Math.min(precision, 4) }
  return {
    Type: name('Measure'),
    Subtype: name('RL'),
    R: (isMeasurementUnit(unit) && title) || (formatScaleRatioLabel({ factor, displayUnit: unit, precision }) ?? ''),
    X: lengths,
    // Distances and areas start from the first unit above.
    D: [{ ...lengths[0], C: 1 }, ...lengths.slice(1)],
    A: [numberFormat(`${decimalUnit(unit)}²`, 1, decimals)],
    [PRIVATE_KEYS.scale]: {
      Id: id,
      Title: title,
      Factor: factor,
      Unit: unit,
      Precision: precision,
      Implicit: isImplicit === true,
      ...(isCalibrated && { Calibrated: true }),
    },
  }
}

// ---- reading ----

const ratioTitle = (factor: number) => `1: ${roundTo(factor)}`

function readOwnScale(scale: PdfDictionary | undefined): MeasurementScale | undefined {
  const factor = scale?.number('Factor')
  if (!scale || !factor) return undefined
  const unit = (scale.text('Unit') ?? 'mm') as UnitId
  return {
    id: scale.text('Id') || '1',
    factor,
    title: scale.text('Title') || ratioTitle(factor),
    unit: isMeasurementUnit(unit) || isUnitless(unit) ? unit : 'mm',
    precision: scale.number('Precision') ?? 2,
    category: 'custom',
    isImplicit: scale.boolean('Implicit') === true,
    ...(scale.boolean('Calibrated') && { isCalibrated: true }),
  }
}

const UNIT_SYMBOLS: Readonly<Record<string, UnitId>> = { "'": 'ft', '′': 'ft', '"': 'in', '″': 'in' }

const isFraction = (format: PdfDictionary | undefined) => (format?.name('F') ?? format?.text('F')) === 'F'

/** The scale that another program wrote, from the way in which it shows lengths. */
function readNumberFormats(measure: PdfDictionary, page: EnginePage, sheet = findSheet(page)): MeasurementScale | null {
  const [first, second] = measure.dictionaries('X')
  if (!first) return null
  const named = first.text('U') ?? ''
  const unitOfSheet = isUnitless(named) ? sheet?.unit : undefined
  const label = unitOfSheet ?? named
  const plain = UNIT_SYMBOLS[label] ?? (label as UnitId)
  // Feet that are followed by inches are read as feet and inches.
  const last = plain === 'ft' && isFraction(second) ? second : first
  const unit = !isFraction(last)
    ? plain
    : plain === 'ft'
      ? 'fractional_ft_in'
      : plain === 'in'
        ? 'fractional_in'
        : plain
  const perPoint = (first.number('C') ?? 1) / page.pointsPerUnit
  const exact = perPoint / pspToUnit(1, unit)
  // On sheets, the ratio is that of two boxes in whole points.
  const factor = unitOfSheet ? withoutFileRounding(exact, 3, 5e-4) : withoutFileRounding(exact)
  const steps = last?.number('D')
  // Buildings are drawn in inches, but spoken of in feet. Only they are drawn so small.
  const isBuilding = unitOfSheet === 'in' && factor >= 12
  const decimals = steps ? Math.round(isFraction(last) ? Math.log2(steps) : Math.log10(steps)) : 2
  return {
    id: '1',
    factor,
    title: ratioTitle(factor),
    unit: isBuilding ? 'fractional_ft_in' : unit,
    precision: isBuilding ? IMPERIAL_IDENTITY.precision : decimals,
  }
}

function readScale(owner: PdfDictionary, page: EnginePage, sheet?: Sheet): MeasurementScale | null {
  const measure = owner.dictionary('Measure')
  return measure
    ? (readOwnScale(measure.dictionary(PRIVATE_KEYS.scale)) ?? readNumberFormats(measure, page, sheet))
    : null
}

// ---- pages ----

/** A part of the page that is measured, in the file's words a viewport: a plan, and beside it its details, which are larger. */
interface PagePart {
  readonly viewport: PdfDictionary
  readonly box: EdgeRect
  /** How much a point of the page is in it, where that has no unit */
  readonly unitless: number | undefined
}

/** As a part of its size: what is printed from a model reaches a little beyond. */
const BEYOND_PAGE = 0.1

function readParts(page: EnginePage): PagePart[] {
  const size = pageBoxToRect(page.mediaBox)
  const paper = inflateRect(size, BEYOND_PAGE * Math.max(size.right - size.left, size.bottom - size.top))
  return page.dictionary.dictionaries('VP').flatMap((viewport) => {
    const [format] = viewport.dictionary('Measure')?.dictionaries('X') ?? []
    if (!format) return []
    const [left = 0, top = 0, right = 0, bottom = 0] = viewport.numbers('BBox') ?? []
    const box = normalizeRect({ left, top, right, bottom })
    // A sheet that was made smaller since keeps the areas of the larger one, and scales that no longer hold. One that was cut
    // keeps those that do: it mostly begins elsewhere, or is still as wide or as high.
    const isOfLargerSheet = size.left === 0 && size.top === 0 && box.right > paper.right && box.bottom > paper.bottom
    if (isOfLargerSheet) return []
    const ratio = (format.number('C') ?? 1) / page.pointsPerUnit
    return [{ viewport, box, unitless: isUnitless(format.text('U') ?? '') ? ratio : undefined }]
  })
}

/** The paper on which drawings were laid out. It is a part of the page like them, but nobody wants to measure it. */
interface Sheet {
  readonly viewport: PdfDictionary
  /** Of the drawings as well */
  readonly unit: UnitId | undefined
  /** It isn't at its own size. Plans may have a sketch of their surroundings there, which has its scale. */
  readonly isFitted: boolean
}

const SHEET_UNITS = ['mm', 'in'] as const
const DRAWN_UNITS = [...SHEET_UNITS, 'cm', 'm', 'ft'] as const

/** The unit in which most of the drawings have a ratio that the sheet names; undefined where none has. */
function findNamedUnit(
  drawings: readonly PagePart[],
  ratios: readonly number[],
  tolerance: number,
): UnitId | undefined {
  const counts = DRAWN_UNITS.map((unit) => {
    const isNamed = (factor: number) => ratios.some((ratio) => Math.abs(factor / ratio - 1) < tolerance)
    return drawings.filter(({ unitless = 0 }) => isNamed(unitless / pspToUnit(1, unit))).length
  })
  const most = Math.max(...counts)
  return most > 0 ? DRAWN_UNITS[counts.indexOf(most)] : undefined
}

/** Programs that draw plans name no unit. Mostly the sheet has the same one, and is measured at its own size. */
function findSheet(page: EnginePage, ratiosOf = readNamedRatios): Sheet | undefined {
  const parts = readParts(page)
  const unitOfSize = ({ unitless = 0 }: PagePart, tolerance: number) =>
    SHEET_UNITS.find((known) => Math.abs(unitless / pspToUnit(1, known) - 1) < tolerance)
  const isAroundAll = ({ box }: PagePart) => parts.every((part) => rectContainsPoint(box, rectCenter(part.box)))
  const unscaled = parts.find((part) => unitOfSize(part, 1e-3) && isAroundAll(part))
  // Many are printed as large as fits the paper. They come first, and around all else.
  const fitted = parts.length > 1 ? parts.slice(0, 1).find((part) => part.unitless && isAroundAll(part)) : undefined
  const sheet = unscaled ?? fitted
  if (!sheet) return undefined
  const { viewport, unitless = 0 } = sheet
  const isFitted = sheet !== unscaled
  // The ratios that are written there don't quite hold then, but units lie far apart.
  const tolerance = isFitted ? 0.4 : 0.01
  // What was printed without a layout is drawn on the sheet itself.
  const drawings = parts.length > 1 ? parts.filter((part) => part.unitless && part.viewport !== viewport) : parts
  const ratios = drawings.length > 0 ? ratiosOf(page) : []
  if (ratios.length > 0) return { viewport, unit: findNamedUnit(drawings, ratios, tolerance), isFitted }
  const main = largestOf(drawings)
  // What seems enlarged may as well be a plan in metres.
  const isAlike = main?.unitless !== undefined && main.unitless >= unitless * 0.99
  return { viewport, unit: isAlike ? unitOfSize(sheet, tolerance) : undefined, isFitted }
}

interface ScaledPart extends PagePart {
  readonly scale: MeasurementScale
  readonly isSheet?: boolean
}

/**
 * Some programs take for a view's scale how long the x axis is drawn in it: √2 times shorter in an isometric view, and
 * hardly at all in one from the side. Such views have the scale of the others.
 */
const isSeenAslant = ({ scale, unitless }: ScaledPart, all: readonly ScaledPart[]): boolean =>
  unitless !== undefined &&
  (!(scale.factor > 0 && scale.factor < 1e9) ||
    all.some((other) => Math.abs(scale.factor / other.scale.factor / Math.SQRT2 - 1) < 1e-3))

function readScaledParts(page: EnginePage, ratiosOf?: typeof readNamedRatios): ScaledPart[] {
  const parts = readParts(page)
  const sheet = findSheet(page, ratiosOf)
  const scaled = parts.flatMap((part): ScaledPart[] => {
    const isSheet = parts.length > 1 && part.viewport === sheet?.viewport
    const scale = isSheet && !sheet.isFitted ? null : readScale(part.viewport, page, sheet)
    return scale ? [{ ...part, scale, ...(isSheet && { isSheet }) }] : []
  })
  const straight = scaled.filter((part) => !isSeenAslant(part, scaled))
  const main = largestOf(straight)
  return scaled.map((part) =>
    main && !straight.includes(part) ? { ...part, scale: main.scale, unitless: main.unitless } : part,
  )
}

/** Of several scales on one page, that of the largest part. */
const mainScale = (parts: readonly ScaledPart[]): MeasurementScale | null => largestOf(parts)?.scale ?? null

/** For all pages at once: reading their words would take too long. */
export const withoutWords = (): readonly number[] => []

export const readPageMeasurementScale = (
  document: EngineDocument,
  pageIndex: number,
  ratiosOf?: typeof readNamedRatios,
): MeasurementScale | null => mainScale(readScaledParts(document.page(pageIndex), ratiosOf))

function drawingsOf(parts: readonly ScaledPart[]): PageDrawings['drawings'] {
  const main = largestOf(parts)
  if (!main) return []
  return parts.map(({ box, scale, unitless, isSheet }, index) => {
    const { scale: found } = [main, ...parts].find((part) => isSameRatio(part.scale, scale)) ?? main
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
        // Boxes in whole points give ratios that are a little off.
        ...(isComparable && { share: withoutFileRounding(factor / main.scale.factor, 3, 5e-4) }),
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
): PageDrawings => ({ drawings: drawingsOf(readScaledParts(document.page(pageIndex), ratiosOf)) })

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
  const own = readScale(annotation, page)
  // Earlier versions kept pages without their units.
  const scale = own && pointsPerUnit !== 1 ? { ...own, pointsPerUnit } : own
  if (!scale || !page.dictionary.has('VP')) return scale
  const drawings = drawingsOf(readScaledParts(page))
  if (!hasDetails({ drawings })) return scale
  const alike = drawings.filter((drawing) => hasScale(drawing, scale))
  // Here, measurements name their drawing, for they may lie beside it. Others lie where they were measured.
  const named = alike.find((drawing) => drawing.scale.id === scale.id)
  const drawing = named ?? alike.find((each) => each === drawingAt(drawings, rectCenter(bounds)))
  return drawing ? { ...drawing.scale, ...(pointsPerUnit !== 1 && { pointsPerUnit }), isOfDetail: true } : scale
}

const SCALE_FIELDS = ['factor', 'unit', 'precision', 'title'] as const

/** The drawings of a page, each with the scale that follows from that of the page. What isn't one stays. */
function drawingsAtScale(page: EnginePage, parts: readonly ScaledPart[], scale: ScaleOfPage): PdfInput[] {
  const drawings = drawingsOf(parts)
  const sheet = scale.sheet?.given ? scale.sheet : spreadScale(drawings, { scale, before: scale.sheet })
  const given = { ...scale, sheet }
  return page.dictionary.dictionaries('VP').map((viewport): PdfInput => {
    const drawing = drawings[parts.findIndex((part) => part.viewport === viewport)]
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
  const parts = readScaledParts(page)
  if (hasDetails({ drawings: drawingsOf(parts) })) {
    page.dictionary.set('VP', drawingsAtScale(page, parts, scale))
    return
  }
  const { left, bottom, right, top } = page.mediaBox
  const drawings = parts.map(({ viewport }) => viewport)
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
