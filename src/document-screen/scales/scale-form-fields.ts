import { SCALE_PRECISIONS } from '@/annotations/measurement/scales'
import {
  formatPrecision,
  fractionalMeasureError,
  isFractionalUnit,
  toValueToLength,
  type UnitId,
} from '@/annotations/measurement/units'
import { validateMinValue } from '@/ui/kit/form/validators'

const validateLength = validateMinValue(0, 'Invalid length', false)

/** What is wrong with a length of a scale as it was typed, or nothing. */
export function validateScaleLength(value: string | number, unit: UnitId): string | undefined {
  const error = isFractionalUnit(unit) ? fractionalMeasureError(value, unit) : undefined
  return error ?? (validateLength(toValueToLength(value, unit)) || undefined)
}

/** How exactly lengths can be shown in the unit */
export const precisionOptions = (unit: UnitId) =>
  SCALE_PRECISIONS.map((precision) => ({
    value: String(precision),
    label: formatPrecision(isFractionalUnit(unit), precision),
  }))
