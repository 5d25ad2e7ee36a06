import { formatDecimals } from './number-format'

/** Moves on to larger units while the number fills one. */
export function scaleToUnit(number: number, units: readonly string[], base = 1000): { number: number; unit: string } {
  let index = 0
  let scaled = number
  while (index < units.length - 1 && Math.trunc(scaled / base) > 0) {
    scaled /= base
    index += 1
  }
  return { number: scaled, unit: units[index] ?? '' }
}

/** "2KB" */
export function formatBytes(bytes: number, base = 1000): string {
  const { number, unit } = scaleToUnit(bytes, ['B', 'KB', 'MB', 'GB'], base)
  return formatDecimals(number, 0) + unit
}

/** By how many percent something has shrunk; `before` must not be 0. */
export function percentReduction(before: number, after: number, decimals = 0): number {
  return Number((((before - after) / before) * 100).toFixed(decimals))
}
