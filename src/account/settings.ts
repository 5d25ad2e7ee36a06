import { isMeasurementUnit, type UnitId } from '@/annotations/measurement/units'
import { getUserSettings } from '@/core/current-user'
import type { RootState } from '@/core/store/root-state'

/** The unit in which the user measures. */
export function getMeasurementUnit(state: RootState): UnitId {
  const unit = getUserSettings(state)?.measurementUnit
  return typeof unit === 'string' && isMeasurementUnit(unit) ? unit : 'mm'
}

export const getDepthUnit = (depthUnit: UnitId | null | undefined, state: RootState): UnitId =>
  depthUnit || getMeasurementUnit(state)
