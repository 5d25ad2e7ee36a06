import { BadInputError } from '../errors'

export const SECOND_MS = 1000
export const MINUTE_MS = 60_000
export const HOUR_MS = 60 * MINUTE_MS
export const DAY_MS = 24 * HOUR_MS
const KB = 1024
export const MB = 1024 * KB
export const GB = 1024 * MB

// biome-ignore lint/suspicious/noApproximativeNumericConstant: what it limits must stay below the true root
export const SQRT2 = 1.41421356237
/** Default tolerance when two lengths or coordinates are compared. */
const EPSILON = 1e-5

export function lerp(a: number, b: number, t: number): number {
  return a + (b - a) * t
}

/**
 * East Asian input methods write digits, and the signs between them, as wide as other letters. In print, a minus is longer
 * than a hyphen.
 */
export const withPlainDigits = (text: string): string =>
  text.replace(/[！-～]/g, (sign) => sign.normalize('NFKC')).replaceAll('−', '-')

/** Who writes decimals with a comma parts the thousands with points, and the other way round; the Swiss write 1’000.5. */
export const withoutThousandsSigns = (text: string): string =>
  text.replace(/\.(?=[\d.]*\d{3},\d)|,(?=[\d,]*\d{3}\.\d)|['’](?=\d{3}(?!\d))/g, '')

/** Begins with the number that is meant, as programs write it. A space only parts thousands, or follows a minus. */
export const withPlainNumber = (text: string): string =>
  withoutThousandsSigns(withPlainDigits(text))
    .replace(',', '.')
    .replace(/^[^\d.-]+|(?<=-)\s+|\s(?=\d{3}(?!\d))/g, '')

/** The first number of what is typed, maybe with a comma and a unit; NaN for any other text */
export const readNumber = (text: string): number => Number.parseFloat(withPlainNumber(text))

/** Whether the browser's language parts decimals with a comma */
export const usesDecimalComma = (): boolean => (0.5).toLocaleString().includes(',')

/** For a field: as the browser's language has it, but without signs between thousands. `readNumber` takes it for the same. */
export const writeNumber = (value: number): string =>
  usesDecimalComma() ? String(value).replace('.', ',') : String(value)

/** With `min` above `max`, `min` wins. */
export function clamp(value: number, min: number, max: number): number {
  return Math.max(min, Math.min(max, value))
}

export function mapRange(value: number, a0: number, a1: number, b0: number, b1: number): number {
  return b0 + ((value - a0) * (b1 - b0)) / (a1 - a0)
}

/** Like `mapRange`, along a logarithmic curve: steep at `b0`, flat at `b1`. */
export function logMapRange(value: number, a0: number, a1: number, b0: number, b1: number): number {
  const ratio = (value - a0) / (a1 - a0)
  return lerp(b0, b1, Math.log(1 + ratio * (Math.E - 1)))
}

/** `b0` is the lower bound of the target range. */
export function clampedMapRange(value: number, a0: number, a1: number, b0: number, b1: number): number {
  return clamp(mapRange(value, a0, a1, b0, b1), b0, b1)
}

export function nearlyEqual(a: number, b: number, tolerance = EPSILON): boolean {
  return Math.abs(a - b) < tolerance
}

/** Rounds to 1/`factor`; halves go up, also below zero. */
export function roundTo(value: number, factor = 100): number {
  return Math.round(value * factor) / factor
}

/** Keeps the first digits that count: what is measured stays as exact in inches and metres as in millimetres. */
export function roundToDigits(value: number, digits = 5): number {
  return Number(value.toPrecision(digits))
}

/** The remainder in [0, n), also for negative `a`. */
export function positiveModulo(a: number, n: number): number {
  return ((a % n) + n) % n
}

export function isEven(n: number): boolean {
  if (!Number.isSafeInteger(n)) {
    throw new BadInputError('BAD_INPUT_NOT_SAFE_INTEGER', `${n} is not a safe integer.`).withData({ value: n })
  }
  return n % 2 === 0
}
