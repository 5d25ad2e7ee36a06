import {
  getPresetScale,
  guessScaleTitle,
  IMPERIAL_IDENTITY,
  METRIC_IDENTITY,
  type MeasurementScale,
  PRESET_SCALES_BY_ID,
  presetToCalibration,
  scaleFactor,
} from '@/annotations/measurement/scales'
import { decimalEquivalentUnit } from '@/annotations/measurement/units'
import { isSameScale, normalizeScaleSettings, type ScaleChoice } from '@/documents/store/page-scales'
import type { ComboboxOption } from '@/ui/kit/select/combobox-options'

export type ScaleOptionCategory = 'default' | 'identity' | 'recent' | 'standardImperial' | 'standardMetric'

export interface ScaleOption extends ComboboxOption {
  readonly category: ScaleOptionCategory
  readonly scale: ScaleChoice
}

// ---- choices ----

/** A ready-made scale, as lists of scales remember it */
export const presetChoice = (scale: MeasurementScale, precision = scale.precision): ScaleChoice => ({
  ...scale,
  ...presetToCalibration(scale.id, precision),
  kind: 'preset',
  presetScaleId: scale.id,
})

/** So much on the paper is so much in the world. */
export function customChoice(
  calibration: Required<Pick<MeasurementScale, 'fromValue' | 'fromUnit' | 'toValue' | 'toUnit' | 'precision'>>,
): ScaleChoice {
  const { fromValue, fromUnit, toUnit } = calibration
  // The number is a plain one, also where the unit is shown in fractions.
  const unit = decimalEquivalentUnit(toUnit)
  return {
    ...calibration,
    kind: 'custom',
    id: '',
    title: guessScaleTitle({ fromValue, fromUnit, toValue: calibration.toValue, toUnit: unit }),
    factor: scaleFactor(calibration),
    unit: toUnit,
  }
}

// ---- options ----

const toPresetOption = (scale: MeasurementScale): ScaleOption => ({
  id: scale.id,
  value: scale.id,
  label: scale.title,
  category: scale.category === 'standardImperial' ? 'standardImperial' : 'standardMetric',
  scale: presetChoice(scale),
})

const PRESET_SCALE_OPTIONS: readonly ScaleOption[] = [...PRESET_SCALES_BY_ID.values()].map(toPresetOption)

function optionId(scale: ScaleChoice, category: ScaleOptionCategory): string {
  if (scale.kind === 'preset') return `${category}:preset:${scale.presetScaleId}`
  const { fromValue, fromUnit, toValue, toUnit, precision } = scale
  return `${category}:${[fromValue, fromUnit, toValue, toUnit, precision].join('|')}`
}

function optionLabel(scale: ScaleChoice): string {
  if (scale.kind === 'preset') return scale.title || getPresetScale(scale.presetScaleId)?.title || 'Recent scale'
  const { toUnit, ...rest } = normalizeScaleSettings(scale)
  return guessScaleTitle({ ...rest, toUnit: decimalEquivalentUnit(toUnit) })
}

function toScaleOption(scale: ScaleChoice, category: ScaleOptionCategory): ScaleOption {
  const id = optionId(scale, category)
  return { id, value: id, label: optionLabel(scale), category, scale }
}

export interface OfferedScales {
  readonly defaultScale?: ScaleChoice | null | undefined
  readonly identityScale?: ScaleChoice | null | undefined
  /** Newest first */
  readonly recentScales?: readonly ScaleChoice[] | undefined
}

export const scaleOptions = ({ defaultScale, identityScale, recentScales = [] }: OfferedScales): ScaleOption[] => [
  ...(defaultScale ? [toScaleOption(defaultScale, 'default')] : []),
  ...(identityScale ? [toScaleOption(identityScale, 'identity')] : []),
  ...recentScales.map((scale) => toScaleOption(scale, 'recent')),
  ...PRESET_SCALE_OPTIONS,
]

/** The option that stands for a scale; without one, the user's default */
export const findScaleOption = (options: readonly ScaleOption[], scale: ScaleChoice | null | undefined) =>
  scale
    ? options.find((option) => isSameScale(option.scale, scale))
    : options.find(({ category }) => category === 'default')

/** The 1:1 scales of both systems of units: whoever changes to the other one means its own. */
export const isIdentityOption = (id: string): boolean =>
  [IMPERIAL_IDENTITY, METRIC_IDENTITY].some((scale) => id === optionId(presetChoice(scale), 'identity'))
