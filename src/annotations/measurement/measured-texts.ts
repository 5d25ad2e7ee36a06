import { transformPathRaw } from '@/core/geometry/path-commands'
import { pathToPoints } from '@/core/geometry/polygons'
import { isAreaType, isLengthType } from '../kinds'
import type { AnnotationRecord } from '../records'
import { scaledArea, scaledPerimeter } from './captions'
import { fractionalMeasureToLength, isMeasurementUnit, type UnitId } from './units'

interface Reading {
  readonly value: number
  readonly unit: UnitId
  /** 2 for an area */
  readonly power: number
  /** How exactly it is said */
  readonly step: number
}

/** "3.53 m", "1.250,5 mm", "52.27 sq m", "52.27 m²" */
const DECIMAL_TEXT = /^([\d.,'’\s]*\d)\s*(?:(sq)\b\.?\s*)?(\p{L}+|['"′″])\s*(?:\^?([2²]))?$/iu
const SYMBOLS: Readonly<Record<string, UnitId>> = { "'": 'ft', '′': 'ft', '"': 'in', '″': 'in' }
const SQUARE_SYMBOLS: Readonly<Record<string, UnitId>> = { sf: 'ft', sy: 'yd' }

/** What the text may say: "1.250 m" is more than a kilometre in one country, and little more than a metre in another. */
function readDecimal(text: string): Reading[] {
  const [, written = '', squareWord, label = '', square] = DECIMAL_TEXT.exec(text) ?? []
  const squared = SQUARE_SYMBOLS[label.toLowerCase()]
  const unit = squared ?? SYMBOLS[label] ?? label.toLowerCase()
  if (!isMeasurementUnit(unit)) return []
  const digits = written.replace(/['’\s]/g, '')
  const decimals = /[.,](\d*)$/.exec(digits)?.[1]?.length ?? 0
  const whole = Number(digits.replace(/[.,]/g, ''))
  return [0, decimals].map((places) => {
    const step = 10 ** -places
    return { value: whole * step, unit, power: squared || squareWord || square ? 2 : 1, step }
  })
}

/** "12′-6 1/2″", "12 ft 6 in" */
function readFeetAndInches(text: string): Reading[] {
  const plain = text.replace(/\s*\bft\b\.?/i, '′').replace(/\s*\bin\b\.?/i, '″')
  const value = fractionalMeasureToLength(plain, 'fractional_ft_in')
  const parts = Number(/\/\s*(\d+)/.exec(plain)?.[1] ?? 1)
  return value ? [{ value, unit: 'ft', power: 1, step: 1 / 12 / parts }] : []
}

/** Points in a file are rounded, too. */
const FILE_ACCURACY = 1e-3

/** Whether a measurement's text is nothing but its value, by the scale that it brings along. */
function saysItsValue(measurement: AnnotationRecord, pointsPerUnit: number | undefined) {
  const { content, type, scale, geometry = [], matrix, strokeWidth, version } = measurement
  const text = content?.trim()
  const power = isAreaType(type) ? 2 : 1
  if (!text || !scale || (power === 1 && !isLengthType(type))) return false
  const points = pathToPoints(transformPathRaw(geometry, matrix))
  return [...readDecimal(text), ...readFeetAndInches(text)].some((said) => {
    const own = { ...scale, unit: said.unit, ...(pointsPerUnit && { pointsPerUnit }) }
    const value =
      power === 2 ? scaledArea(own, points, type, strokeWidth, version) : scaledPerimeter(points, own, false)
    return said.power === power && Math.abs(said.value - value) <= said.step / 2 + value * FILE_ACCURACY
  })
}

/**
 * Other programs write what they have measured as the markup's text. It would stay when the scale changes, or the shape;
 * captions, lists and files have the value by themselves.
 */
export const withoutMeasuredText = (annotation: AnnotationRecord, pointsPerUnit?: number): AnnotationRecord =>
  saysItsValue(annotation, pointsPerUnit) ? { ...annotation, content: '' } : annotation
