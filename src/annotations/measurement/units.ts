import { enumMapper } from '@/core/values/enum-mapper'
import { formatDecimals } from '@/core/values/number-format'
import { clamp, roundTo, withPlainDigits } from '@/core/values/numbers'

const INCHES_PER_POINT = 1 / 72
const FEET_PER_POINT = INCHES_PER_POINT / 12
const MM_PER_POINT = 25.4 * INCHES_PER_POINT

export type UnitId =
  | 'm'
  | 'km'
  | 'dm'
  | 'cm'
  | 'mm'
  | 'μm'
  | 'nm'
  | 'mi'
  | 'yd'
  | 'ft'
  | 'in'
  | 'pt'
  | 'dp'
  | 'fractional_in'
  | 'fractional_ft_in'

/**
 * How many of each unit make one PDF point. Fractional units hold a plain number of inches or feet; only what people
 * read and type differs.
 */
const unitsMap: Readonly<Record<UnitId, number>> = {
  m: MM_PER_POINT / 1e3,
  km: MM_PER_POINT / 1e6,
  dm: MM_PER_POINT / 100,
  cm: MM_PER_POINT / 10,
  mm: MM_PER_POINT,
  μm: MM_PER_POINT * 1e3,
  nm: MM_PER_POINT * 1e6,
  mi: INCHES_PER_POINT / 63360,
  yd: FEET_PER_POINT / 3,
  ft: FEET_PER_POINT,
  in: INCHES_PER_POINT,
  pt: 1,
  dp: 96 * INCHES_PER_POINT,
  fractional_in: INCHES_PER_POINT,
  fractional_ft_in: FEET_PER_POINT,
}

/**
 * The engine's names, which the server's records of PDF documents use as well, and those of its projects.
 * Where projects have no name, the last row decides what an empty one is read as.
 */
export const UNIT_NAMES: Readonly<Record<UnitId, { readonly pdf: string; readonly projects: string }>> = {
  m: { pdf: 'Meters', projects: 'meter' },
  km: { pdf: 'Kilometers', projects: 'kilometer' },
  dm: { pdf: 'Decimeters', projects: '' },
  cm: { pdf: 'Centimeters', projects: 'centimeter' },
  mm: { pdf: 'Millimeters', projects: 'millimeter' },
  μm: { pdf: 'Micrometers', projects: '' },
  nm: { pdf: 'Nanometers', projects: '' },
  mi: { pdf: 'Miles', projects: 'mile' },
  yd: { pdf: 'Yards', projects: 'yard' },
  ft: { pdf: 'Feet', projects: 'foot' },
  in: { pdf: 'Inches', projects: 'inch' },
  pt: { pdf: 'PostScriptPoints', projects: '' },
  dp: { pdf: 'Dips', projects: '' },
  fractional_in: { pdf: 'FractionalInch', projects: 'fractionalInch' },
  fractional_ft_in: { pdf: 'FeetFractionalInch', projects: 'feetFractionalInch' },
}

const DISPLAY_NAMES: Readonly<Record<UnitId, string | undefined>> = {
  m: 'Meters',
  km: 'Kilometers',
  dm: 'Decimeters',
  cm: 'Centimeters',
  mm: 'Millimeters',
  μm: 'Micrometers',
  nm: 'Nanometers',
  mi: 'Decimal miles',
  yd: 'Decimal yards',
  ft: 'Decimal feet',
  in: 'Decimal inches',
  pt: 'Points',
  dp: undefined,
  fractional_in: 'Fractional inches',
  fractional_ft_in: 'Fractional feet and inches',
}

const unitMapping = enumMapper(UNIT_NAMES)

/** Units for the scales of PDF pages. */
export const pdfUnits: readonly UnitId[] = [
  'nm',
  'μm',
  'mm',
  'cm',
  'dm',
  'm',
  'km',
  'in',
  'fractional_in',
  'ft',
  'fractional_ft_in',
  'yd',
  'mi',
  'pt',
]

/** Units that the server's projects know, which are also those offered for depths. */
const projectsUnits = [
  'fractional_in',
  'fractional_ft_in',
  'in',
  'ft',
  'yd',
  'mi',
  'mm',
  'cm',
  'm',
  'km',
] as const satisfies readonly UnitId[]

export const depthUnits: readonly UnitId[] = projectsUnits

/** Units for the paper side of a calibration. */
export const FROM_UNITS: readonly UnitId[] = ['mm', 'cm', 'in']

/** Step of the fields that take lengths, depths and the values of scales. */
export const NUMERIC_INPUT_STEP = 0.01

type ProjectsUnit = (typeof projectsUnits)[number]

const toUnitOptionsMap: Readonly<Record<ProjectsUnit, string>> = {
  fractional_in: 'in″',
  fractional_ft_in: 'ft′in″',
  in: 'in',
  ft: 'ft',
  yd: 'yd',
  mi: 'mi',
  mm: 'mm',
  cm: 'cm',
  m: 'm',
  km: 'km',
}

type MaybeUnit = string | null | undefined

export const isMeasurementUnit = (id: MaybeUnit): id is UnitId => typeof id === 'string' && Object.hasOwn(unitsMap, id)

/** Some programs measure plans without naming a unit: then only the numbers are known. */
export const isUnitless = (unit: string): boolean => unit.trim() === ''

export type FractionalUnit = 'fractional_in' | 'fractional_ft_in'

export const isFractionalUnit = (id: MaybeUnit): id is FractionalUnit =>
  id === 'fractional_in' || id === 'fractional_ft_in'

const isFractionalFeetAndInches = (id: MaybeUnit): id is 'fractional_ft_in' => id === 'fractional_ft_in'

export const isImperialUnit = (id: MaybeUnit): boolean =>
  isFractionalUnit(id) || id === 'in' || id === 'ft' || id === 'yd' || id === 'mi'

const isProjUnit = (id: MaybeUnit): id is ProjectsUnit => (projectsUnits as readonly unknown[]).includes(id)

/** The unit in which a fractional one holds its value. */
export function decimalEquivalentUnit(id: UnitId): UnitId {
  if (id === 'fractional_ft_in') return 'ft'
  if (id === 'fractional_in') return 'in'
  return id
}

export const getUnitDisplayName = (id: MaybeUnit): string | undefined =>
  isMeasurementUnit(id) ? DISPLAY_NAMES[id] : undefined

export const getUnitShortDisplay = (id: UnitId): string => (isProjUnit(id) ? toUnitOptionsMap[id] : id)

const fractionalUnitExample = (id: MaybeUnit): string => (isFractionalFeetAndInches(id) ? '5′-8 1/2″' : '8 1/2″')

/** Old scales call points "psp". */
export const pdfUnitToApi = (id: MaybeUnit): string | undefined => {
  if (isMeasurementUnit(id)) return UNIT_NAMES[id].pdf
  return id === 'psp' ? UNIT_NAMES.pt.pdf : undefined
}

export const pdfUnitFromApi = (name: string | null | undefined): UnitId | undefined => unitMapping.pdf.fromApi(name)

export const projectsUnitToApi = (id: MaybeUnit): string | undefined =>
  isProjUnit(id) ? UNIT_NAMES[id].projects : undefined

export const projectsUnitFromApi = (name: string | null | undefined): UnitId | undefined =>
  unitMapping.projects.fromApi(name)

/** How many of the unit make one PDF point. What is no unit counts as points. */
const unitsPerPoint = (id: MaybeUnit): number => (isMeasurementUnit(id) ? unitsMap[id] : 1)

export const unitToPsp = (value: number, unit: MaybeUnit): number => value / unitsPerPoint(unit)

export const pspToUnit = (points: number, unit: MaybeUnit): number => points * unitsPerPoint(unit)

export const convertLength = (value: number, units: { fromUnit?: MaybeUnit; toUnit?: MaybeUnit }): number =>
  (value * unitsPerPoint(units.toUnit)) / unitsPerPoint(units.fromUnit)

/** Shows a length: `precision` counts decimals, or halvings of an inch for the fractional units (4 for sixteenths). */
export interface LengthFormat {
  readonly unit: UnitId
  readonly precision: number
}

/** Areas and volumes are shown like lengths, but in a unit that only exists as a label. */
export interface ValueFormat {
  readonly unit: UnitId | `${UnitId}²` | `${UnitId}³`
  readonly precision: number
}

export function formatFractional({ unit, precision }: LengthFormat, value: number): string {
  const perInch = 2 ** precision
  if (!isFractionalFeetAndInches(unit)) return formatFeetInches(0, roundTo(value, perInch))
  // Rounding before the feet are taken carries 11 15/16 inches into a whole foot where the precision asks for it.
  const feet = Math.floor(roundTo(value, 12 * perInch))
  return formatFeetInches(feet, roundTo(Math.max(0, value - feet) * 12, perInch))
}

export const formatDecimal = ({ unit, precision }: ValueFormat, value: number): string =>
  `${formatDecimals(value, { decimals: clamp(precision, 0, 4), extraDecimals: true })} ${unit}`

export const formatScale = ({ unit, precision }: ValueFormat, value: number): string =>
  isFractionalUnit(unit) ? formatFractional({ unit, precision }, value) : formatDecimal({ unit, precision }, value)

function formatFeetInches(feet: number, inches: number): string {
  const whole = Math.floor(inches)
  const parts = [whole || '', reducedFraction(inches - whole)].filter(Boolean).join(' ')
  if (!feet) return `${parts || 0}″`
  return parts ? `${feet}′-${parts}″` : `${feet}′`
}

function reducedFraction(fraction: number): string {
  const denominator = 1e10
  const numerator = Math.round(fraction * denominator)
  if (numerator === 0) return ''
  const divisor = greatestCommonDivisor(numerator, denominator)
  return `${numerator / divisor}/${denominator / divisor}`
}

const greatestCommonDivisor = (a: number, b: number): number => (b === 0 ? a : greatestCommonDivisor(b, a % b))

/** Plain text without trailing zeros: "2.5", "100". */
export const roundToText = (value: number, decimals: number): string =>
  String(roundTo(value, 10 ** Math.max(0, decimals)))

/** What a number field shows: the fractional units are typed as text. */
export const formatToValueForDisplay = (value: number, unit: UnitId, precision: number, digits = 8): string | number =>
  isFractionalUnit(unit) ? formatFractional({ unit, precision }, value) : roundTo(value, 10 ** digits)

/** The label of a precision: "0.001", or "1/16" for a fractional unit. */
export function formatPrecision(isFractional: boolean, precision: number): string {
  if (precision === 0) return '1'
  return isFractional ? `1/${2 ** precision}` : `0.${'0'.repeat(precision - 1)}1`
}

// "5′-8 1/2″", "5-8″", "8 1/2″": digits before a stroke always belong to the fraction, so 11/16″ has no whole inch.
const INCHES_TEXT =
  /^(?:(?<feet>(?:\d*\.?\d+)?)\s*(?:(?<mark>′)(?:\s*-)?|-))?\s*(?:(?<whole>\d*\.?\d+)(?![\d.]*\s*\/)\s*-?\s*)?(?:(?<over>\d+)\s*\/\s*(?<under>\d+)\s*)?″$/
const FEET_TEXT = /^(?<feet>(?:\d*\.?\d+)?)\s*(?<mark>′)$/

/**
 * Keyboards have no primes, phones make quotes curly, and word processors write ½ for 1/2. What follows feet is inches, also
 * without a mark, unless it may be thousands: 1'000.
 */
export const withPlainMarks = (text: string): string =>
  withPlainDigits(text)
    .trim()
    .replace(/[¼-¾⅐-⅞]/g, (fraction) => ` ${fraction.normalize('NFKC').replace('⁄', '/')}`)
    .replace(/\s*(?:inch(?:es)?|in)(?!\p{L})\.?|["“”„]|['’‘′´]{2}/giu, '″')
    .replace(/\s*(?:feet|foot|ft)(?!\p{L})\.?|['’‘´]/giu, '′')
    .replace(/[‐‑–]/g, '-')
    .replace(/,(?=\d{3}[′″])/g, '')
    .replace(',', '.')
    .replace(/(?<=′)[\s-]*(?!\d{3})\d[\d\s./-]*$/, '$&″')

function matchFractionalMeasure(text: string) {
  const plain = withPlainMarks(text)
  return INCHES_TEXT.exec(plain) ?? FEET_TEXT.exec(plain)
}

const isValidFractionalMeasure = (text: string): boolean => matchFractionalMeasure(text) !== null

export const fractionalMeasureError = (value: unknown, unit: MaybeUnit): string | undefined =>
  isValidFractionalMeasure(String(value ?? ''))
    ? undefined
    : `Enter a valid length, e.g. ${fractionalUnitExample(unit)}`

/** The length that a typed text stands for: in feet for feet and inches, else in inches. Any other text gives 0. */
export function fractionalMeasureToLength(text: string, unit: MaybeUnit): number {
  const { feet, mark, whole, over, under } = matchFractionalMeasure(text)?.groups ?? {}
  const fraction = Number(over ?? 0) && Number(under ?? 0) ? Number(over) / Number(under) : 0
  const inches = Number(whole ?? 0) + fraction
  if (isFractionalFeetAndInches(unit)) return Number(feet ?? 0) + inches / 12
  // Whoever measures in inches means eight and a half by 8-1/2″.
  return Number(feet ?? 0) * (mark || whole ? 12 : 1) + inches
}

export const toValueToLength = (value: string | number, unit: MaybeUnit): number =>
  isFractionalUnit(unit) ? fractionalMeasureToLength(String(value), unit) : Number(value)

/**
 * Keeps an entered value when its unit is switched. Between two decimal units the number stays as it was typed;
 * only a change between numbers and fractions needs another notation, and then the length is kept.
 */
export function convertToValueOnUnitChange(
  fromUnit: UnitId,
  toUnit: UnitId,
  value: string | number,
  precision = 4,
): string | number {
  if (isFractionalUnit(fromUnit) === isFractionalUnit(toUnit)) return value
  const length = convertLength(toValueToLength(value, fromUnit), { fromUnit, toUnit })
  return isFractionalUnit(toUnit) ? formatFractional({ unit: toUnit, precision }, length) : roundTo(length, 1e5)
}

export const depthOrZero = (depth: number | null | undefined): number => depth ?? 0
