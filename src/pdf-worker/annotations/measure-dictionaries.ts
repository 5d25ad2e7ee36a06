// Scales as PDF files hold them: a "Measure" dictionary on a measurement, and one on each area of a page for everything
// else that is measured there.

import {
  formatScaleRatioLabel,
  IMPERIAL_IDENTITY,
  type MeasurementScale,
  PRESET_SCALES_BY_ID,
  withoutFileRounding,
} from '@/annotations/measurement/scales'
import { isSameRatio } from '@/annotations/measurement/sheet-scales'
import {
  isMeasurementUnit,
  isUnitless,
  type LengthFormat,
  pspToUnit,
  type UnitId,
} from '@/annotations/measurement/units'
import { clamp, roundTo } from '@/core/values/numbers'
import { name, type PdfDictionary, type PdfFields } from '@/engine/objects/values'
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

/** What other programs read, too */
export function rulerDictionary(scale: MeasurementScale): PdfFields {
  const { title, factor, unit, precision } = scale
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
  }
}

export function measureDictionary(scale: MeasurementScale): PdfFields {
  const { id, title, factor, unit, precision, isImplicit, isCalibrated } = scale
  return {
    ...rulerDictionary(scale),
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

/** From atoms to planets. By what some files say instead, lengths would be negative, endless or nothing at all. */
const isPossible = (factor: number) => factor > 1e-9 && factor < 1e9

const USUAL_PRECISION = 2
const MOST_PRECISE = 10

function readOwnScale(scale: PdfDictionary | undefined): MeasurementScale | undefined {
  const factor = scale?.number('Factor') ?? 0
  if (!scale || !isPossible(factor)) return undefined
  const unit = (scale.text('Unit') ?? 'mm') as UnitId
  return {
    id: scale.text('Id') || '1',
    factor,
    title: scale.text('Title') || ratioTitle(factor),
    unit: isMeasurementUnit(unit) || isUnitless(unit) ? unit : 'mm',
    precision: clamp(scale.number('Precision') ?? USUAL_PRECISION, 0, MOST_PRECISE),
    category: 'custom',
    isImplicit: scale.boolean('Implicit') === true,
    ...(scale.boolean('Calibrated') && { isCalibrated: true }),
  }
}

const UNIT_SYMBOLS: Readonly<Record<string, UnitId>> = { "'": 'ft', '′': 'ft', '"': 'in', '″': 'in' }

const isFraction = (format: PdfDictionary | undefined) => (format?.name('F') ?? format?.text('F')) === 'F'

function readLengthFormat([first, second]: readonly PdfDictionary[], label: string): LengthFormat {
  const unit = UNIT_SYMBOLS[label] ?? (label as UnitId)
  // Feet that are followed by inches are read as feet and inches.
  const last = unit === 'ft' && isFraction(second) ? second : first
  const steps = last?.number('D') ?? 0
  const digits = isFraction(last) ? Math.log2(steps) : Math.log10(steps)
  const precision = steps >= 1 ? clamp(Math.round(digits), 0, MOST_PRECISE) : USUAL_PRECISION
  if (isFraction(last) && unit === 'ft') return { unit: 'fractional_ft_in', precision }
  return { unit: isFraction(last) && unit === 'in' ? 'fractional_in' : unit, precision }
}

/** Those from 1/32″ to 1″ = 1′: what is drawn so is a building, and people speak of it in feet. */
const BUILDING_SCALES = [...PRESET_SCALES_BY_ID.values()].filter(({ unit }) => unit === 'fractional_ft_in')

/** How much a point of the page is, in the unit that the file names or leaves out */
export const readAmount = (format: PdfDictionary, pointsPerUnit: number): number =>
  (format.number('C') ?? 1) / pointsPerUnit

/** Of a point, where no unit is named: even in millimetres, nobody draws countries so. */
const LARGEST_AMOUNT = 1e6

interface MeasuredPage {
  readonly pointsPerUnit: number
  /** For lengths without a unit */
  readonly findUnit: () => UnitId | undefined
}

/** The scale that another program wrote, from the way in which it shows lengths. */
function readNumberFormats(measure: PdfDictionary, { pointsPerUnit, findUnit }: MeasuredPage): MeasurementScale | null {
  const formats = measure.dictionaries('X')
  const [first] = formats
  if (!first) return null
  const label = first.text('U') ?? ''
  const amount = readAmount(first, pointsPerUnit)
  if (isUnitless(label) && amount > LARGEST_AMOUNT) return null
  const foundUnit = isUnitless(label) ? findUnit() : undefined
  const format = readLengthFormat(formats, foundUnit ?? label)
  const exact = amount / pspToUnit(1, format.unit)
  if (!isPossible(exact)) return null
  // On sheets, the ratio is that of two boxes in whole points.
  const factor = foundUnit ? withoutFileRounding(exact, 3, 5e-4) : withoutFileRounding(exact)
  const isBuilding = foundUnit === 'in' && BUILDING_SCALES.some((scale) => isSameRatio(scale, { factor }))
  const shown = isBuilding ? { unit: 'fractional_ft_in' as const, precision: IMPERIAL_IDENTITY.precision } : format
  return { id: '1', factor, title: ratioTitle(factor), ...shown }
}

/** The scale of a measurement, or of an area of the page; null where the file says none that can be. */
export function readScale(owner: PdfDictionary, page: MeasuredPage): MeasurementScale | null {
  const measure = owner.dictionary('Measure')
  return measure ? (readOwnScale(measure.dictionary(PRIVATE_KEYS.scale)) ?? readNumberFormats(measure, page)) : null
}
