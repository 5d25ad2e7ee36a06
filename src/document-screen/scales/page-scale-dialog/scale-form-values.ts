import { getMeasurementUnit } from '@/account/settings'
import { getPresetScale, IMPERIAL_IDENTITY, SCALE_MAX_PRECISION } from '@/annotations/measurement/scales'
import { readLength } from '@/annotations/measurement/typed-length'
import {
  convertLength,
  decimalEquivalentUnit,
  FROM_UNITS,
  formatToValueForDisplay,
  isFractionalUnit,
  isImperialUnit,
  isMeasurementUnit,
  toValueToLength,
  type UnitId,
} from '@/annotations/measurement/units'
import type { RootState } from '@/core/store/root-state'
import { parsePageRanges, validatePageRanges } from '@/core/text/page-ranges'
import type { PageKey } from '@/core/values/document-keys'
import { clamp, roundToDigits } from '@/core/values/numbers'
import type { PageRecord } from '@/documents/store/page-records'
import {
  defaultIdentityScale,
  getPageScale,
  getPendingOrDefaultScale,
  normalizeScaleSettings,
  type ScaleChoice,
} from '@/documents/store/page-scales'
import type { ScaleBanner } from '@/sync/annotation-intents/scale-banner'
import { validateScaleLength } from '../scale-form-fields'
import { customChoice, presetChoice } from '../scale-picker/scale-options'

export interface PageScaleFormValues {
  isCustomScale: boolean
  presetScaleId: string
  /** Lengths are text while they are typed, and in fractional units. */
  fromValue: string | number
  fromUnit: UnitId
  toValue: string | number
  toUnit: UnitId
  /** Decimals, or halvings of an inch */
  precision: number
  /** The preset or the unit that it was chosen for: `shownPrecision` tells it for all others. */
  precisionFor: string
  /** Of a traced length as the user has typed it: whoever knows it so exactly wants to read others as well. */
  typedDecimals: number
  applyTo: 'this' | 'all' | 'choose'
  pageRange: string
  saveAsDefault: boolean
}

const TYPED_PRECISION = 4
/** Shown with fewer: who changes only the precision keeps the scale as it was. */
const EXACT_DIGITS = 12
const USUAL_DECIMALS = 2
/** Small units need fewer. */
const FEWEST_DECIMALS: Partial<Record<UnitId, number>> = { nm: 0, μm: 0, mm: 0, cm: 1 }

export const lengthInUnit = (length: number, fromUnit: UnitId, toUnit: UnitId): number =>
  roundToDigits(convertLength(length, { fromUnit, toUnit }))

/** People measure paper in a few units only. */
function onPaper(value: number, unit: UnitId): Pick<PageScaleFormValues, 'fromValue' | 'fromUnit'> {
  const decimal = decimalEquivalentUnit(unit)
  if (FROM_UNITS.includes(decimal)) return { fromValue: value, fromUnit: decimal }
  const fromUnit = isImperialUnit(unit) ? 'in' : 'mm'
  return { fromValue: lengthInUnit(value, unit, fromUnit), fromUnit }
}

/** What the form begins with: the page's scale, or the one that its next measurement would get; and a traced length */
export function pageScaleFormDefaults(
  state: RootState,
  pageKey: PageKey,
  prefill: ScaleBanner['prefill'],
): PageScaleFormValues {
  const userUnit = getMeasurementUnit(state)
  const identity = defaultIdentityScale(state)
  const waiting = prefill ? null : getPendingOrDefaultScale(pageKey)(state)
  const ofPage = getPageScale(state, pageKey.pageId)
  // Where the file names no unit, the typed length would be one in points.
  const scale = ofPage && isMeasurementUnit(ofPage.unit) ? ofPage : waiting
  const start = scale && normalizeScaleSettings(scale)
  const { fromValue = 1, fromUnit = userUnit, displayUnit = userUnit } = start ?? {}
  // The identity's precision counts halvings of an inch, a traced length has decimals.
  const precision = start?.precision ?? (prefill ? USUAL_DECIMALS : identity.precision)
  const toValue = start ? convertLength(start.toValue, { fromUnit: start.toUnit, toUnit: displayUnit }) : 1
  return {
    isCustomScale: prefill !== undefined || (start !== null && !start.presetScaleId),
    presetScaleId: start?.presetScaleId ?? identity.id,
    ...(prefill ? onPaper(prefill.value, prefill.unit) : onPaper(fromValue, fromUnit)),
    toValue: formatToValueForDisplay(toValue, displayUnit, TYPED_PRECISION, EXACT_DIGITS),
    toUnit: displayUnit,
    precision,
    precisionFor: start ? (start.presetScaleId ?? displayUnit) : prefill ? userUnit : identity.id,
    typedDecimals: 0,
    applyTo: 'this',
    pageRange: '',
    saveAsDefault: false,
  }
}

/** The unit in which the page will be measured */
export const shownUnit = ({ isCustomScale, presetScaleId, toUnit }: PageScaleFormValues): UnitId =>
  (isCustomScale ? undefined : getPresetScale(presetScaleId)?.unit) ?? toUnit

/** What a chosen precision is for */
export const measuredBy = ({ isCustomScale, presetScaleId, toUnit }: PageScaleFormValues): string =>
  isCustomScale ? toUnit : presetScaleId

/**
 * What was chosen holds where it was chosen. A preset brings its own precision, and other units get a usual one: whoever
 * measures in whole millimetres doesn't want whole metres.
 */
function fittingPrecision(values: PageScaleFormValues): number {
  const { isCustomScale, presetScaleId, toUnit, precision, precisionFor } = values
  if (measuredBy(values) === precisionFor) return precision
  const preset = isCustomScale ? undefined : getPresetScale(presetScaleId)
  if (preset) return preset.precision
  const isSameKind = isFractionalUnit(toUnit) === isFractionalUnit(getPresetScale(precisionFor)?.unit ?? precisionFor)
  if (isFractionalUnit(toUnit)) return isSameKind ? precision : IMPERIAL_IDENTITY.precision
  return Math.max(isSameKind ? precision : 0, FEWEST_DECIMALS[toUnit] ?? USUAL_DECIMALS)
}

export function shownPrecision(values: PageScaleFormValues): number {
  const { isCustomScale, toUnit, typedDecimals } = values
  const precision = fittingPrecision(values)
  const isCoarse = isCustomScale && !isFractionalUnit(toUnit) && precision < USUAL_DECIMALS
  return isCoarse ? clamp(typedDecimals, precision, SCALE_MAX_PRECISION) : precision
}

/** A length that was just typed is meant in the unit that is chosen after it, unless it names another. */
export function typedInUnit(text: string, unit: UnitId): string | number | undefined {
  const length = readLength(text, unit)
  if (!length) return undefined
  return formatToValueForDisplay(length, unit, TYPED_PRECISION)
}

/** Whoever types 2.00 wants to read 4.61 beside it. But the zeros of 11,000 are no decimals. */
export function countDecimals(length: string | number, text = ''): number {
  const [, whole = '', decimals = ''] = /^\s*(\d*)[.,](\d+)/.exec(text) ?? []
  const isSame = decimals !== '' && Number(`${whole}.${decimals}`) === Number(length)
  return isSame ? decimals.length : (/\.(\d+)$/.exec(String(length))?.[1]?.length ?? 0)
}

type Messages = Partial<Record<keyof PageScaleFormValues, string>>

/** What is wrong with the values that count */
export function scaleFormErrors(values: PageScaleFormValues, pageCount: number): Messages {
  const { isCustomScale, fromValue, fromUnit, toValue, toUnit, applyTo, pageRange } = values
  const messages = {
    fromValue: isCustomScale ? validateScaleLength(fromValue, fromUnit) : undefined,
    toValue: isCustomScale ? validateScaleLength(toValue, toUnit) : undefined,
    pageRange: applyTo === 'choose' ? validatePageRanges(pageRange, 1, pageCount) : undefined,
  }
  return Object.fromEntries(Object.entries(messages).filter(([, message]) => message))
}

/** The scale that the values describe; undefined for a preset that doesn't exist */
export function toScaleChoice(values: PageScaleFormValues): ScaleChoice | undefined {
  const { isCustomScale, presetScaleId, fromValue, fromUnit, toValue, toUnit } = values
  const precision = shownPrecision(values)
  if (!isCustomScale) {
    const preset = getPresetScale(presetScaleId)
    return preset && presetChoice(preset, precision)
  }
  const lengths = { fromValue: Number(fromValue), toValue: toValueToLength(toValue, toUnit) }
  return customChoice({ ...lengths, fromUnit, toUnit, precision })
}

const SCALE_FIELDS = ['isCustomScale', 'presetScaleId', 'fromValue', 'fromUnit', 'toValue', 'toUnit'] as const

/** The user has looked at the scale, and at most changed how exactly lengths are shown. */
export const isSameLength = (a: PageScaleFormValues, b: PageScaleFormValues): boolean =>
  SCALE_FIELDS.every((name) => a[name] === b[name])

export function selectPagesToScale(
  pages: readonly PageRecord[],
  targetId: string,
  { applyTo, pageRange }: Pick<PageScaleFormValues, 'applyTo' | 'pageRange'>,
): readonly PageRecord[] {
  if (applyTo === 'all') return pages
  if (applyTo === 'this') return pages.filter(({ id }) => id === targetId)
  const wanted = new Set(parsePageRanges(pageRange, pages.length))
  return pages.filter(({ index }) => wanted.has(index + 1))
}
