import { UnexpectedError } from '@/core/errors'

interface DecimalOptions {
  readonly decimals?: number
  /** Keeps trailing zeros: 2 decimals of 1.5 give "1.50". */
  readonly extraDecimals?: boolean
}

/** The number in the user's locale, without trailing zeros unless they are asked for. */
export function formatDecimals(value: number, options: number | DecimalOptions = {}): string {
  const { decimals = 0, extraDecimals = false } = typeof options === 'number' ? { decimals: options } : options
  return format(value, decimals, extraDecimals ? decimals : 0)
}

/** The number in the user's locale with exactly so many decimals. */
export const applyDecimals = (value: number, decimals = 0): string => format(value, decimals, decimals)

// Making a formatter takes far longer than using it, and a drawing shows hundreds of measurements.
const formatters = new Map<string, Intl.NumberFormat>()

function format(value: number, maximum: number, minimum: number): string {
  const key = `${minimum}-${maximum}`
  let formatter = formatters.get(key)
  if (!formatter) {
    try {
      formatter = new Intl.NumberFormat(undefined, {
        minimumFractionDigits: Math.max(0, minimum),
        maximumFractionDigits: Math.max(0, maximum),
      })
    } catch (error) {
      throw new UnexpectedError('applyDecimals failed').withCause(error).withData({ number: value, decimals: maximum })
    }
    formatters.set(key, formatter)
  }
  return formatter.format(value)
}
