import {
  readNumber,
  roundToDigits,
  usesDecimalComma,
  withoutThousandsSigns,
  withPlainNumber,
} from '@/core/values/numbers'
import {
  convertLength,
  depthUnits,
  fractionalMeasureError,
  fractionalMeasureToLength,
  isMeasurementUnit,
  type UnitId,
  withPlainMarks,
} from './units'

/** What only repeats its own unit. Inches have no feet. */
const PLAIN: Partial<Record<UnitId, RegExp>> = {
  ft: /^[\d.]+′$/,
  in: /^[\d.]+″$/,
  fractional_in: /^[^′]+$/,
  fractional_ft_in: /^/,
}
const EXACT_DIGITS = 12

/**
 * In metres, 3,625 may be typed as drawings have it. In these, nobody measures thousandths: 12,500 are thousands, and so
 * are 12.500 where decimals have a comma. But 3.625 inches are the same everywhere.
 */
const UNITS_OF_THOUSANDS = {
  ',': { units: ['mm', 'cm', 'in', 'ft', 'yd'], pattern: /^[1-9]\d{0,2}(?:,\d{3})+$/ },
  '.': { units: ['mm', 'cm'], pattern: /^[1-9]\d{0,2}(?:\.\d{3})+$/ },
}

function areThousands(number: string, unit: string): boolean {
  const { units, pattern } = UNITS_OF_THOUSANDS[usesDecimalComma() ? '.' : ',']
  return units.includes(unit) && pattern.test(number)
}

/** In Switzerland, 1'000 is a thousand, and no foot. */
const withPlainSigns = (text: string) => withPlainMarks(withoutThousandsSigns(text))

/** "3 metres", "20 millimeters", "5 yards" */
const withShortName = (text: string) =>
  text.replace(/(?:([mcdk])(?:illi|enti|eci|ilo))?met(?:er|re)s?$/, '$1m').replace(/yards?$/, 'yd')

/** A number, and the name of its unit where it has one */
const parseNamed = (text: string): readonly string[] =>
  /^(\P{L}*\d[.,]?)\s*(\p{L}*)$/u.exec(withShortName(text.trim().normalize('NFKC').toLowerCase()))?.slice(1) ?? []

/**
 * Who types feet for a length in metres or inches goes on with feet and inches. A mark that only repeats the unit changes
 * nothing: 6.5″ in inches. A unit that is named is chosen, too: whoever then picks it from the list still has the same number.
 */
export function unitAsTyped(text: string, unit: UnitId): UnitId {
  const plain = withPlainSigns(text)
  if (!/[′″]/.test(plain)) return depthUnits.find((id) => id === parseNamed(text)[1]) ?? unit
  if (PLAIN[unit]?.test(plain)) return unit
  // 8-1/2″ are eight inches and a half, which whoever measures in feet would read as eight feet.
  return /^[^′]+-/.test(plain) ? 'fractional_in' : 'fractional_ft_in'
}

/** How long a typed length is in the unit of its field, whichever unit it names; NaN for any other text */
export function readLength(text: string, unit: UnitId): number {
  // Many drawings have 1/8 inch to the foot.
  const plain = withPlainSigns(unit === 'in' && /\d\s*\/\s*\d+$/.test(text) ? `${text}″` : text)
  if (/[′″]/.test(plain)) {
    if (fractionalMeasureError(plain, 'fractional_in')) return Number.NaN
    return lengthIn(unit, fractionalMeasureToLength(plain, 'fractional_in'), 'in')
  }
  const [number = '', name] = parseNamed(text)
  const plainNumber = areThousands(number, name || unit) ? number.replace(/[.,]/g, '') : withPlainNumber(number)
  const length = number === '' ? Number.NaN : Number(plainNumber)
  if (!name) return length
  return isMeasurementUnit(name) ? lengthIn(unit, length, name) : Number.NaN
}

/** For a field in points of the page. Some write px or pts behind them, which changes nothing. */
export function readPoints(text: string): number {
  const length = readLength(text, 'pt')
  return Number.isNaN(length) ? readNumber(text) : length
}

const lengthIn = (toUnit: UnitId, length: number, fromUnit: UnitId) =>
  roundToDigits(convertLength(length, { fromUnit, toUnit }), EXACT_DIGITS)
