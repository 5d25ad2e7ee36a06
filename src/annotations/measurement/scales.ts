import type { EdgeRect } from '@/core/geometry/rectangles'
import { formatDecimals } from '@/core/values/number-format'
import { roundToDigits } from '@/core/values/numbers'
import {
  convertLength,
  formatFractional,
  isFractionalUnit,
  isMeasurementUnit,
  pdfUnitFromApi,
  pspToUnit,
  roundToText,
  toValueToLength,
  type UnitId,
  unitToPsp,
} from './units'

/** So many units on paper are so many units in the world. */
export interface Calibration {
  readonly fromValue: number
  readonly fromUnit: UnitId
  readonly toValue: number
  readonly toUnit: UnitId
}

export interface MeasurementScale extends Partial<Calibration> {
  readonly id: string
  readonly title: string
  /** Points in the world for each point on the page: 100 for 1:100. */
  readonly factor: number
  /** Of the page on which it is used, where those are no points. The factor is that of the drawing all the same. */
  readonly pointsPerUnit?: number
  /** Scaled lengths are shown in it. */
  readonly unit: UnitId
  /** Decimals, or halvings of an inch for the fractional units: 4 means sixteenths. */
  readonly precision: number
  readonly category?: ScaleCategory
  /** One of the two 1:1 scales that hold where nobody chose any. */
  readonly isImplicit?: boolean
  /**
   * In a measurement: of its drawing, one of several on its page, as their file has it. Once a user gives the page a scale,
   * it follows. In a drawing: it isn't that of the page.
   */
  readonly isOfDetail?: boolean
  /** In a measurement: it came from a sheet with several drawings to a page without a scale. */
  readonly isBrought?: boolean
  /** Of one drawing among several: its factor as a part of that of the largest one. It holds whatever unit the page is found to have. */
  readonly share?: number
  /** Of a drawing that a user calibrated before the file was saved: it stays when others are given another one. */
  readonly isCalibrated?: boolean
  /** The layer that a scale of a PDF file belongs to. */
  readonly layer?: string
  readonly displayUnit?: UnitId
}

/** What a page's file says of the drawings on it. */
export interface PageDrawings {
  /** Where they overlap, the last one holds. */
  readonly drawings: readonly {
    readonly box: EdgeRect
    readonly scale: MeasurementScale
    /** The file itself names the unit. */
    readonly hasUnit?: boolean
    /** The sheet around all others, where that isn't at its own size: it tells how far they were made to fit the paper. */
    readonly isSheet?: boolean
  }[]
}

export const hasDetails = ({ drawings }: PageDrawings): boolean => drawings.some(({ scale }) => scale.isOfDetail)

type ScaleCategory = 'standardMetric' | 'standardImperial' | 'custom' | 'recent'

/** The state's root key of the scales that pages were given. */
export const PAGE_SCALE_STORE_KEY = 'documentCalibrations'

export const SCALE_PRECISIONS = [0, 1, 2, 3, 4] as const
export const SCALE_MAX_PRECISION = 4

export const METRIC_IDENTITY: MeasurementScale = Object.freeze({
  id: '032e7baf-ca48-4416-baeb-8669b0395bc0',
  factor: 1,
  unit: 'mm',
  title: '1:1 (Unscaled)',
  precision: 2,
  category: 'standardMetric',
  isImplicit: true,
})

export const IMPERIAL_IDENTITY: MeasurementScale = Object.freeze({
  id: 'b47278ef-975a-4391-b05c-e296079b9192',
  factor: 1,
  unit: 'fractional_in',
  title: '1:1 (Unscaled)',
  precision: 4,
  category: 'standardImperial',
  isImplicit: true,
})

/** A ready-made scale as the server lists it, with the engine's names of units. */
export interface PresetScale {
  readonly id: string
  readonly title: string
  readonly fromValue: number
  readonly fromUnit: string
  readonly toValue: number
  readonly toUnit: string
  readonly displayUnit: string
  readonly precision: number
  readonly category: ScaleCategory
}

type PresetRow = readonly [
  id: string,
  title: string,
  fromValue: number,
  fromUnit: string,
  toValue: number,
  toUnit: string,
  displayUnit: string,
  precision: number,
]

const IMPERIAL_PRESETS: readonly PresetRow[] = [
  ['d61c11ea-3976-4a32-95f1-4a716ced8c54', '1/32″ = 1′', 0.03125, 'Inches', 1, 'Feet', 'FeetFractionalInch', 0],
  ['99c6b20f-981c-4a31-8c52-5c12029544dd', '1/16″ = 1′', 0.0625, 'Inches', 1, 'Feet', 'FeetFractionalInch', 0],
  ['fee2ef74-3d14-4291-b3e4-614e3cc45f12', '3/32″ = 1′', 0.09375, 'Inches', 1, 'Feet', 'FeetFractionalInch', 0],
  ['12262b2b-e388-4ae3-bbd9-8157ecf6a71e', '1/8″ = 1′', 0.125, 'Inches', 1, 'Feet', 'FeetFractionalInch', 0],
  ['9b3139c9-a00c-4f31-aeb5-ac57ca63d1b2', '3/16″ = 1′', 0.1875, 'Inches', 1, 'Feet', 'FeetFractionalInch', 0],
  ['cf1028d7-6566-4033-96b5-e05240357d8d', '1/4″ = 1′', 0.25, 'Inches', 1, 'Feet', 'FeetFractionalInch', 0],
  ['a2743aac-c73b-4855-a094-86e4d8c0063c', '3/8″ = 1′', 0.375, 'Inches', 1, 'Feet', 'FeetFractionalInch', 0],
  ['41cfa581-0c1d-4a56-be5e-2b7edf7338b0', '1/2″ = 1′', 0.5, 'Inches', 1, 'Feet', 'FeetFractionalInch', 0],
  ['b2279904-37ef-48ab-81cb-ee9a55ada11f', '3/4″ = 1′', 0.75, 'Inches', 1, 'Feet', 'FeetFractionalInch', 0],
  ['2102dec3-0448-41ff-ad72-f0776aab1bdc', '1″ = 1′', 1, 'Inches', 1, 'Feet', 'FeetFractionalInch', 1],
  ['24c7d04e-6669-4f57-b3f4-173ca7b8f126', '1 1/2″ = 1′', 1.5, 'Inches', 1, 'Feet', 'FractionalInch', 2],
  ['db5b5bb3-78ef-4d4e-89cf-556c56963400', '3″ = 1′', 3, 'Inches', 1, 'Feet', 'FractionalInch', 3],
  ['fe43f9d1-e702-421c-9e7d-215ab7a29bbc', '6″ = 1′ (1/2 size)', 6, 'Inches', 1, 'Feet', 'FractionalInch', 3],
  ['b47278ef-975a-4391-b05c-e296079b9192', '12″ = 1′ (Full size)', 12, 'Inches', 1, 'Feet', 'FractionalInch', 4],
  ['c176ad02-94cb-491f-be25-c8a6db857d01', '24″ = 1′ (2x size)', 24, 'Inches', 1, 'Feet', 'FractionalInch', 4],
  ['fccac71c-cebc-442f-89fc-baa977088d87', '1″ = 20′', 1, 'Inches', 20, 'Feet', 'Feet', 0],
  ['9c43d600-0f69-49f9-8b1f-5478463cd09f', '1″ = 40′', 1, 'Inches', 40, 'Feet', 'Feet', 0],
  ['68d018d2-d6ec-43dd-809e-417be1caf87f', '1″ = 80′', 1, 'Inches', 80, 'Feet', 'Feet', 0],
]

const METRIC_PRESETS: readonly PresetRow[] = [
  ['165c25d9-b164-4aad-a8d3-8cc31da74dbc', '2:1', 2, 'Millimeters', 1, 'Millimeters', 'Millimeters', 2],
  ['032e7baf-ca48-4416-baeb-8669b0395bc0', '1:1', 1, 'Millimeters', 1, 'Millimeters', 'Millimeters', 2],
  ['009fcbc7-217b-41f1-91ab-9866ec1fadbc', '1:2', 1, 'Millimeters', 2, 'Millimeters', 'Millimeters', 1],
  ['663b651c-9e8e-4a96-967a-6cd9ebe56adb', '1:5', 1, 'Millimeters', 5, 'Millimeters', 'Millimeters', 1],
  ['6cddaa56-1725-4ce4-95fc-d55315213a46', '1:10', 1, 'Millimeters', 10, 'Millimeters', 'Millimeters', 1],
  ['479d3847-d1d4-4ca5-a349-85e65d26c747', '1:20', 1, 'Millimeters', 20, 'Millimeters', 'Millimeters', 0],
  ['46fc61e1-116e-4fe1-bc32-3ecbdff7a18d', '1:25', 1, 'Millimeters', 25, 'Millimeters', 'Millimeters', 0],
  ['2a59e40b-b9b1-4fb2-940c-27282882e197', '1:50', 1, 'Millimeters', 50, 'Millimeters', 'Millimeters', 0],
  ['3d85ea91-af79-4344-b878-717200ab5cc4', '1:100', 1, 'Millimeters', 100, 'Millimeters', 'Millimeters', 0],
  ['bbe24a2a-a89e-4373-9fc3-1f260bb74932', '1:200', 1, 'Millimeters', 0.2, 'Meters', 'Meters', 1],
  ['0dd37776-25af-415a-be07-598683b3b324', '1:250', 1, 'Millimeters', 0.25, 'Meters', 'Meters', 1],
  ['c6aa6674-a9bb-4aa1-82b2-f6ea818bb6e9', '1:500', 1, 'Millimeters', 0.5, 'Meters', 'Meters', 1],
  ['6e2dc2ae-62a0-4e29-8302-a931c8caaebd', '1:1000', 1, 'Millimeters', 1, 'Meters', 'Meters', 0],
  ['e1f9405a-faa5-461e-b145-880af8f6ee63', '1:2000', 1, 'Millimeters', 2, 'Meters', 'Meters', 0],
  ['2b3110c4-6bff-4cb1-810a-d62d91f8e8c1', '1:5000', 1, 'Millimeters', 5, 'Meters', 'Meters', 0],
  ['d495b242-48c7-4f4d-aeb4-e84d628e4898', '1:10000', 1, 'Millimeters', 10, 'Meters', 'Meters', 0],
]

const toPreset =
  (category: ScaleCategory) =>
  ([id, title, fromValue, fromUnit, toValue, toUnit, displayUnit, precision]: PresetRow): PresetScale => ({
    id,
    title,
    fromValue,
    fromUnit,
    toValue,
    toUnit,
    displayUnit,
    precision,
    category,
  })

/** Stored markups name these by id: ids never change. */
export const PRESET_SCALES_API_LIST: readonly PresetScale[] = [
  ...IMPERIAL_PRESETS.map(toPreset('standardImperial')),
  ...METRIC_PRESETS.map(toPreset('standardMetric')),
]

/** Values and units apart: converted one by one, 1 mm to 100 mm would be a little less than 1:100. */
export const scaleFactor = ({ fromValue, fromUnit, toValue, toUnit }: Calibration): number =>
  (toValue / fromValue) * convertLength(1, { fromUnit: toUnit, toUnit: fromUnit })

export const PRESET_SCALES_BY_ID: ReadonlyMap<string, MeasurementScale> = new Map(
  PRESET_SCALES_API_LIST.map((preset) => {
    const { id, title, precision, category } = preset
    const { displayUnit, ...calibration } = presetCalibration(preset)
    return [id, { id, title, precision, category, unit: displayUnit, factor: scaleFactor(calibration) }]
  }),
)

export const getPresetScale = (id: string | null | undefined): MeasurementScale | undefined =>
  id ? PRESET_SCALES_BY_ID.get(id) : undefined

function presetCalibration(preset: PresetScale): Calibration & { readonly displayUnit: UnitId } {
  return {
    fromValue: preset.fromValue,
    fromUnit: pdfUnitFromApi(preset.fromUnit) ?? 'pt',
    toValue: preset.toValue,
    toUnit: pdfUnitFromApi(preset.toUnit) ?? 'pt',
    displayUnit: pdfUnitFromApi(preset.displayUnit) ?? 'pt',
  }
}

export function presetToCalibration(presetId: string, precision: number) {
  const preset = PRESET_SCALES_API_LIST.find(({ id }) => id === presetId)
  return preset && { ...presetCalibration(preset), precision }
}

/** A ratio whose smaller side is 1. */
const factorToFraction = (factor: number): readonly [number, number] => (factor >= 1 ? [factor, 1] : [1, 1 / factor])

type LengthScale = Pick<MeasurementScale, 'factor' | 'pointsPerUnit' | 'unit'>

/** A length on the page, in the page's units, as one in the world, in the scale's unit. */
export const applyToNumber = ({ factor, pointsPerUnit = 1, unit }: LengthScale, length: number): number =>
  pspToUnit(length, unit) * factor * pointsPerUnit

/** The way back: a length in the world as one on the page. */
export const revertToNumber = ({ factor, pointsPerUnit = 1, unit }: LengthScale, value: number): number =>
  unitToPsp(value, unit) / factor / pointsPerUnit

/** Files have seven digits of 1:100, and an area is told with more. */
export function withoutFileRounding(factor: number, digits = 5, tolerance = 1e-6): number {
  const plain = roundToDigits(factor, digits)
  return Math.abs(factor / plain - 1) < tolerance ? plain : factor
}

interface ScaleAuthor {
  readonly firstName?: string | null
  readonly lastName?: string | null
  readonly email?: string | null
}

/** A calibration as it is being typed: fractional lengths are still text. */
export interface TypedCalibration {
  readonly fromValue: number | string
  readonly fromUnit: UnitId
  readonly toValue: number | string
  readonly toUnit: UnitId
}

/** Names a scale that a user calibrated: "1 : 48 (Ada King)". */
export function guessScaleTitle(
  { fromValue, fromUnit, toValue, toUnit }: TypedCalibration,
  author?: ScaleAuthor,
): string {
  const paper = unitToPsp(Number(fromValue), fromUnit)
  const world = unitToPsp(toValueToLength(toValue, toUnit), toUnit)
  const ratio = factorToFraction(paper / world)
    .map((side) => formatDecimals(side, 2))
    .join(' : ')
  const name = author?.firstName && author.lastName ? `${author.firstName} ${author.lastName}` : author?.email
  return name ? `${ratio} (${name})` : ratio
}

interface ScaleRatio {
  readonly factor?: number | null
  readonly displayUnit?: UnitId | '' | null
  readonly precision?: number
}

/** "1:100", or as drawings in feet and inches have it: "1/4″ = 1′". Without a unit in the world, there is no ratio. */
export function formatScaleRatioLabel({ factor, displayUnit, precision = 0 }: ScaleRatio): string | undefined {
  if (!factor || !isMeasurementUnit(displayUnit)) return undefined
  if (!isFractionalUnit(displayUnit)) {
    return (factor < 1 ? [1 / factor, 1] : [1, factor]).map((side) => roundToText(side, precision)).join(':')
  }
  const halvings = Math.min(precision, SCALE_MAX_PRECISION)
  const isSmall = factor < 1 && !isCloseToCount(factor * 2 ** halvings)
  const unit = displayUnit === 'fractional_ft_in' && !isSmall ? 'fractional_ft_in' : 'fractional_in'
  return ratioInInches(factor, halvings, isSmall)
    .map((inches) =>
      formatFractional({ unit, precision: halvings }, unit === 'fractional_ft_in' ? inches / 12 : inches),
    )
    .join(' = ')
}

function ratioInInches(factor: number, halvings: number, isSmall: boolean): readonly [number, number] {
  const rest = (12 * 2 ** halvings) % factor
  const dividesFoot = factor > 1 && Math.min(rest, factor - rest) < 0.01
  if (dividesFoot) return [12 / factor, 12]
  return isSmall ? [1 / factor, 1] : [1, factor]
}

/** Whether a number of the smallest fractions shown is, but for rounding, a whole one. */
const isCloseToCount = (value: number): boolean => Math.round(value) >= 1 && Math.abs(value - Math.round(value)) < 0.01
