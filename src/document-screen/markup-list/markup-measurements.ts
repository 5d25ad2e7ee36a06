import { getDepthUnit, getMeasurementUnit } from '@/account/settings'
import { getAnnotationGeometry } from '@/annotations/geometry/geometry-by-type'
import { isAreaType, isLengthType, isMeasurementType } from '@/annotations/kinds'
import {
  DEPTH_SECTIONS,
  depthInScaleUnit,
  formatDepth,
  scaledArea,
  scaledPerimeter,
} from '@/annotations/measurement/captions'
import { decimalEquivalentUnit, formatScale, type UnitId } from '@/annotations/measurement/units'
import type { AnnotationRecord } from '@/annotations/records'
import { getState } from '@/core/store/access'
import { scaleOfMeasurement } from '@/documents/store/page-scales'

const MEASUREMENTS = ['length', 'area', 'depth', 'wallArea', 'volume'] as const
export type Measurement = (typeof MEASUREMENTS)[number]

interface Measured {
  readonly value: number
  /** As it is written: areas in square units, and never in fractions of an inch */
  readonly unit: UnitId | `${UnitId}²` | `${UnitId}³`
  readonly precision: number
}

export type Measurements = Readonly<Partial<Record<Measurement, Measured>>>

/** Every new measurement has a depth of 0, which says nothing unless its caption shows it. */
function hasDepth({ depth, captionSectionVisibility }: AnnotationRecord): boolean {
  return Boolean(depth) || DEPTH_SECTIONS.some((section) => captionSectionVisibility?.[section])
}

/** What is measured, in the units of the page's scale. A damaged markup has no measurements. */
export function measure(annotation: AnnotationRecord, pageId: string): Measurements {
  const { type, strokeWidth, version } = annotation
  if (!isMeasurementType(type)) return {}
  const state = getState()
  const scale = scaleOfMeasurement(state, { ...annotation, pageId })
  let points: ReturnType<NonNullable<ReturnType<typeof getAnnotationGeometry>['vertices']>> = []
  try {
    points = getAnnotationGeometry(annotation).vertices?.() ?? []
  } catch {
    return {}
  }
  const { precision, unit } = scale
  const plain = decimalEquivalentUnit(unit)
  const isArea = isAreaType(type) && points.length >= 3
  const length = isLengthType(type) ? scaledPerimeter(points, scale, false) : undefined
  const area = isArea ? scaledArea(scale, points, type, strokeWidth || 1, version) : undefined
  const depthUnit = getDepthUnit(annotation.depthUnit, state) ?? getMeasurementUnit(state)
  const depth = hasDepth(annotation) ? (annotation.depth ?? 0) : undefined
  const ownDepth = depth === undefined ? 0 : depthInScaleUnit(depth, depthUnit, scale)
  const around = length ?? (isArea ? scaledPerimeter(points, scale, true) : undefined)
  return {
    ...(length !== undefined && { length: { value: length, unit, precision } }),
    ...(area !== undefined && { area: { value: area, unit: `${plain}²`, precision } }),
    ...(depth !== undefined && { depth: { value: depth, unit: depthUnit, precision } }),
    ...(depth !== undefined &&
      around !== undefined && { wallArea: { value: around * ownDepth, unit: `${plain}²`, precision } }),
    ...(depth !== undefined &&
      area !== undefined && { volume: { value: area * ownDepth, unit: `${plain}³`, precision } }),
  }
}

export const formatMeasured = ({ value, unit, precision }: Measured): string =>
  /[²³]/.test(unit)
    ? formatScale({ unit, precision }, value)
    : formatDepth(value, unit as UnitId, { unit: unit as UnitId, precision })

/** What is measured in different units can't be added. */
export function sumsByUnit(measured: readonly (Measured | undefined)[]): readonly Measured[] {
  const sums = new Map<string, Measured>()
  for (const each of measured) {
    if (!each?.value) continue
    const sum = sums.get(each.unit)
    sums.set(each.unit, sum ? { ...sum, value: sum.value + each.value } : each)
  }
  return [...sums.values()]
}

/** "12.00 m², 40.00 ft²" */
export const sumText = (measured: readonly (Measured | undefined)[]): string =>
  sumsByUnit(measured).map(formatMeasured).join(', ')
