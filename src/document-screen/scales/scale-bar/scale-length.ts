import { applyToNumber, type MeasurementScale, revertToNumber } from '@/annotations/measurement/scales'
import { decimalEquivalentUnit, formatScale } from '@/annotations/measurement/units'

interface RoundLength {
  readonly value: number
  /** Decimals that it takes to write it */
  readonly precision: number
}

/** The longest length of 1, 2 or 5 times a power of ten that isn't above this one */
export function niceScaleLength(length: number): RoundLength {
  if (!(length > 0)) return { value: 1, precision: 0 }
  const power = Math.floor(Math.log10(length))
  const step = [5, 2].find((factor) => factor * 10 ** power <= length) ?? 1
  return { value: step * 10 ** power, precision: Math.max(0, -power) }
}

/** Pixels */
const TARGET_WIDTH = 80

interface ScaleBarLength {
  readonly text: string
  /** Pixels */
  readonly width: number
}

/** What the bar on a map shows: a round length, and how long it is on the screen */
export function scaleBarLength(scale: MeasurementScale, zoom: number): ScaleBarLength | undefined {
  if (!(zoom > 0)) return undefined
  const { value, precision } = niceScaleLength(applyToNumber(scale, TARGET_WIDTH / zoom))
  const width = revertToNumber(scale, value) * zoom
  if (!(width > 0)) return undefined
  return { text: formatScale({ unit: decimalEquivalentUnit(scale.unit), precision }, value), width }
}
