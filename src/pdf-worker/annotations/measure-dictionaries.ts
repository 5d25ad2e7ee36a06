// Scales as PDF files hold them: a "Measure" dictionary on a measurement, and one on the page for everything else that
// is measured there.

import { formatScaleRatioLabel, type MeasurementScale } from '@/annotations/measurement/scales'
import { isMeasurementUnit, type UnitId, unitsMap } from '@/annotations/measurement/units'
import { rectArea } from '@/core/geometry/rectangles'
import { roundTo } from '@/core/values/numbers'
import type { EngineDocument } from '@/engine/document'
import { name, type PdfDictionary, type PdfFields, type PdfInput } from '@/engine/objects/values'
import { PRIVATE_KEYS } from './keys'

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

/** How points become lengths in the world. Feet with inches take two steps, the second one in fractions. */
function lengthFormats({ factor, unit, precision }: MeasurementScale): PdfFields[] {
  const perPoint = factor * unitsMap[unit]
  const fraction = { F: name('F'), D: 2 ** precision }
  if (unit === 'fractional_in') return [numberFormat('in', perPoint, fraction)]
  if (unit === 'fractional_ft_in') {
    return [numberFormat('ft', perPoint, { F: name('T') }), numberFormat('in', 12, fraction)]
  }
  return [numberFormat(unit, perPoint, { F: name('D'), D: 10 ** precision })]
}

const decimalUnit = (unit: UnitId) => (unit === 'fractional_in' ? 'in' : unit === 'fractional_ft_in' ? 'ft' : unit)

export function measureDictionary(scale: MeasurementScale): PdfFields {
  const { id, title, factor, unit, precision, isImplicit } = scale
  const lengths = lengthFormats(scale)
  const decimals = { F: name('D'), D: 10 ** Math.min(precision, 4) }
  return {
    Type: name('Measure'),
    Subtype: name('RL'),
    R: title || (formatScaleRatioLabel({ factor, displayUnit: unit, precision }) ?? ''),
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
    },
  }
}

// ---- reading ----

const ratioTitle = (factor: number) => `1: ${roundTo(factor)}`

function readOwnScale(scale: PdfDictionary | undefined): MeasurementScale | undefined {
  const factor = scale?.number('Factor')
  const unit = scale?.text('Unit')
  if (!scale || !factor) return undefined
  return {
    id: scale.text('Id') || '1',
    factor,
    title: scale.text('Title') || ratioTitle(factor),
    unit: isMeasurementUnit(unit) ? unit : 'mm',
    precision: scale.number('Precision') ?? 2,
    category: 'custom',
    isImplicit: scale.boolean('Implicit') === true,
  }
}

const UNIT_SYMBOLS: Readonly<Record<string, UnitId>> = { "'": 'ft', '′': 'ft', '"': 'in', '″': 'in' }

const isFraction = (format: PdfDictionary | undefined) => (format?.name('F') ?? format?.text('F')) === 'F'

/** The scale that another program wrote, from the way in which it shows lengths. */
function readNumberFormats(measure: PdfDictionary): MeasurementScale | null {
  const [first, second] = measure.dictionaries('X')
  if (!first) return null
  const label = first.text('U') ?? ''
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
  const factor = (first.number('C') ?? 1) / (isMeasurementUnit(unit) ? unitsMap[unit] : 1)
  const steps = last?.number('D')
  return {
    id: '1',
    factor,
    title: ratioTitle(factor),
    unit,
    precision: steps ? Math.round(isFraction(last) ? Math.log2(steps) : Math.log10(steps)) : 2,
  }
}

/** The scale of an annotation or of a part of a page. */
export function scaleFromMeasureDictionary(owner: PdfDictionary): MeasurementScale | null {
  const measure = owner.dictionary('Measure')
  return measure ? (readOwnScale(measure.dictionary(PRIVATE_KEYS.scale)) ?? readNumberFormats(measure)) : null
}

// ---- pages ----

const viewportArea = (viewport: PdfDictionary) => {
  const [left = 0, top = 0, right = 0, bottom = 0] = viewport.numbers('BBox') ?? []
  return Math.abs(rectArea({ left, top, right, bottom }))
}

/** Of several scales on one page, that of the largest part. */
export function readPageMeasurementScale(document: EngineDocument, pageIndex: number): MeasurementScale | null {
  const viewports = document.page(pageIndex).dictionary.dictionaries('VP')
  const scaled = viewports.flatMap((viewport) => {
    const scale = scaleFromMeasureDictionary(viewport)
    return scale ? [{ scale, area: viewportArea(viewport) }] : []
  })
  return (
    scaled.reduce<(typeof scaled)[0] | null>((best, next) => (best && best.area >= next.area ? best : next), null)
      ?.scale ?? null
  )
}

const SCALE_FIELDS = ['factor', 'unit', 'precision', 'title'] as const

/** Gives the whole page one scale. Other kinds of measure, such as places on a map, stay. */
export function setPageViewport(document: EngineDocument, pageIndex: number, scale: MeasurementScale) {
  if (!scale.factor || !scale.unit) return
  const known = readPageMeasurementScale(document, pageIndex)
  if (known && SCALE_FIELDS.every((field) => known[field] === scale[field])) return
  const page = document.page(pageIndex)
  const { left, bottom, right, top } = page.mediaBox
  const others = page.dictionary.dictionaries('VP').filter((viewport) => !scaleFromMeasureDictionary(viewport))
  const viewport: PdfInput = {
    Type: name('Viewport'),
    BBox: [left, bottom, right, top],
    Name: scale.title,
    Measure: measureDictionary(scale),
  }
  page.dictionary.set('VP', [...others, viewport])
}
