import { type Calibration, formatScaleRatioLabel, type MeasurementScale, scaleFactor } from './scales'
import { pdfUnitFromApi, projectsUnitFromApi, projectsUnitToApi } from './units'

/** The scale of a drawing that is kept on the server; its unit has the engine's name. */
export interface DrawingScaleRecord {
  readonly title: string
  readonly scaleId: string
  readonly layerId?: string
  readonly unit: string
  readonly factor: number
  readonly precision: number
}

export const pdfScaleFromApi = (record: DrawingScaleRecord): MeasurementScale => ({
  id: record.scaleId,
  title: record.title,
  factor: record.factor,
  precision: record.precision,
  unit: pdfUnitFromApi(record.unit) ?? 'pt',
  layer: record.layerId,
})

/** A calibration of the server's projects. Lengths in a unit that projects don't know travel without it. */
export interface ProjectsCalibration {
  readonly id?: string
  readonly title?: string
  readonly category?: MeasurementScale['category']
  readonly precision: number
  readonly fromValue: number
  readonly fromUnit?: string
  readonly toValue: number
  readonly toUnit?: string
  readonly displayUnit?: string
}

export function pageScalePropertiesToMeasurementScale(record: ProjectsCalibration): MeasurementScale {
  const unitOf = (name: string | undefined) => projectsUnitFromApi(name) ?? 'pt'
  const calibration: Calibration = {
    fromValue: record.fromValue,
    fromUnit: unitOf(record.fromUnit),
    toValue: record.toValue,
    toUnit: unitOf(record.toUnit),
  }
  const factor = scaleFactor(calibration)
  const unit = unitOf(record.displayUnit)
  return {
    id: '',
    title: formatScaleRatioLabel({ factor, displayUnit: unit, precision: record.precision }) ?? '',
    category: 'custom',
    ...record,
    ...calibration,
    displayUnit: unit,
    factor,
    unit,
  }
}

export const measurementScaleToApi = (scale: MeasurementScale & Calibration): ProjectsCalibration => ({
  id: scale.id,
  title: scale.title,
  toValue: scale.toValue,
  fromValue: scale.fromValue,
  precision: scale.precision,
  toUnit: projectsUnitToApi(scale.toUnit),
  fromUnit: projectsUnitToApi(scale.fromUnit),
  displayUnit: projectsUnitToApi(scale.unit),
})
