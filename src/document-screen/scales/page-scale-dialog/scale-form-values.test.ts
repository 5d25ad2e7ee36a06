import { beforeEach, describe, expect, test } from 'vitest'
import {
  getPresetScale,
  IMPERIAL_IDENTITY,
  METRIC_IDENTITY,
  PRESET_SCALES_API_LIST,
} from '@/annotations/measurement/scales'
import type { UnitId } from '@/annotations/measurement/units'
import { getState } from '@/core/store/access'
import { createLegacyRootState } from '@/core/store/intents'
import { setWholeState } from '@/core/store/store'
import { setSettings } from '@/core/user/current-user'
import { makePageKey } from '@/core/values/document-keys'
import { setDefaultScale, setPageScales } from '@/documents/store/page-scales'
import { getDocumentPages, setDocumentPages } from '@/documents/store/pages-slice'
import { customChoice, presetChoice } from '../scale-picker/scale-options'
import {
  countDecimals,
  type PageScaleFormValues,
  pageScaleFormDefaults,
  scaleFormErrors,
  selectPagesToScale,
  shownPrecision,
  toScaleChoice,
  typedInUnit,
} from './scale-form-values'

const page = makePageKey({ pageId: 'p1', index: 0, documentKey: { documentId: 'd' } })
const defaults = (prefill?: { value: number; unit: 'mm' | 'fractional_in' | 'm' }) =>
  pageScaleFormDefaults(getState(), page, prefill)

beforeEach(() => {
  setWholeState(createLegacyRootState())
  setDocumentPages('d', [
    { id: 'p1', index: 0 },
    { id: 'p2', index: 1 },
    { id: 'p3', index: 2 },
  ])
  setSettings({ measurementUnit: 'mm' })
})

describe('what the form begins with', () => {
  test.each([
    ['mm', METRIC_IDENTITY.id, 'mm', 'mm', 1],
    ['in', IMPERIAL_IDENTITY.id, 'in', 'in', 1],
    ['fractional_in', IMPERIAL_IDENTITY.id, 'in', 'fractional_in', '1″'],
  ])(
    'without any scale, 1:1 for whoever measures in %s',
    (measurementUnit, presetScaleId, fromUnit, toUnit, toValue) => {
      setSettings({ measurementUnit })
      const values = defaults()
      expect(values).toMatchObject({ isCustomScale: false, presetScaleId, fromValue: 1, fromUnit, toValue, toUnit })
      expect(toScaleChoice(values)?.presetScaleId).toBe(presetScaleId)
      expect(scaleFormErrors({ ...values, isCustomScale: true }, 3)).toEqual({})
    },
  )

  test('the user’s default scale, unless the page has its own', () => {
    setDefaultScale(
      customChoice({ fromValue: 2, fromUnit: 'cm', toValue: 5.5, toUnit: 'fractional_ft_in', precision: 1 }),
    )
    expect(defaults()).toMatchObject({
      isCustomScale: true,
      fromValue: 2,
      fromUnit: 'cm',
      toValue: '5′-6″',
      precision: 1,
    })
    setPageScales([{ ...METRIC_IDENTITY, factor: 50, unit: 'm', documentId: 'd', pageId: 'p1' }])
    expect(defaults()).toMatchObject({ fromValue: 1, fromUnit: 'mm', toValue: 0.05, toUnit: 'm' })
  })

  test('the user’s own unit, where the file names none', () => {
    setPageScales([{ ...METRIC_IDENTITY, factor: 0.792, unit: ' ' as 'mm', documentId: 'd', pageId: 'p1' }])
    expect(defaults({ value: 100, unit: 'mm' })).toMatchObject({ isCustomScale: true, fromValue: 100, toUnit: 'mm' })
  })

  test.each([
    ['of a file', { factor: 37.123456, unit: 'm' }],
    ['told of a point', { factor: 20, unit: 'm', fromValue: 1, fromUnit: 'pt', toValue: 0.0070555555556, toUnit: 'm' }],
  ] as const)('the scale %s, which stays as it is while only its precision changes', (_, scale) => {
    setPageScales([{ ...METRIC_IDENTITY, ...scale, documentId: 'd', pageId: 'p1' }])
    expect(defaults()).toMatchObject({ fromValue: 1, fromUnit: 'mm', toUnit: 'm' })
    expect(toScaleChoice({ ...defaults(), precision: 3 })?.factor).toBeCloseTo(scale.factor, 8)
  })

  test('a traced length, in a unit for paper', () => {
    expect(defaults({ value: 89.61, unit: 'mm' })).toMatchObject({
      isCustomScale: true,
      fromValue: 89.61,
      fromUnit: 'mm',
    })
    expect(defaults({ value: 3.5, unit: 'fractional_in' })).toMatchObject({ fromValue: 3.5, fromUnit: 'in' })
    expect(defaults({ value: 0.09, unit: 'm' })).toMatchObject({ fromValue: 90, fromUnit: 'mm' })
  })
})

test.each<[Partial<PageScaleFormValues>, object]>([
  [{ toValue: 0 }, { toValue: 'Invalid length' }],
  [{ fromValue: '' }, { fromValue: 'Invalid length' }],
  [{ toUnit: 'fractional_ft_in', toValue: '5x' }, { toValue: 'Enter a valid length, e.g. 5′-8 1/2″' }],
  [{ toUnit: 'fractional_in', toValue: '0″' }, { toValue: 'Invalid length' }],
  [{ toUnit: 'fractional_ft_in', toValue: '5′-8 1/2″' }, {}],
  // What doesn't count can't be wrong.
  [{ isCustomScale: false, toValue: 0 }, {}],
  [{ applyTo: 'choose', pageRange: '2-4' }, { pageRange: 'Max page is 3' }],
])('%o is told as %o', (changes, messages) => {
  expect(scaleFormErrors({ ...defaults(), isCustomScale: true, ...changes }, 3)).toEqual(messages)
})

test.each([
  ['30', 'm', 30],
  ['30', 'fractional_ft_in', '30′'],
  // In metres, it was twelve and a half.
  ['12,500', 'mm', 12_500],
  ['5′-6″', 'm', 1.6764],
  ['', 'm', undefined],
] as const)('%s, typed before %s was chosen, is %s', (typed, unit, length) => {
  expect(typedInUnit(typed, unit)).toBe(length)
})

test('a typed scale', () => {
  const values = { isCustomScale: true, fromValue: 1, fromUnit: 'in', toUnit: 'fractional_ft_in' } as const
  expect(toScaleChoice({ ...defaults(), ...values, toValue: '5′-6″' })).toMatchObject({
    factor: expect.closeTo(66, 9),
    toValue: 5.5,
    title: '1 : 66',
  })
})

describe('the precision', () => {
  const preset = (title: string) => {
    const found = PRESET_SCALES_API_LIST.find((scale) => scale.title === title)
    return { isCustomScale: false, presetScaleId: found?.id ?? '' }
  }
  const inUnit = (toUnit: UnitId) => ({ isCustomScale: true, toUnit })
  test.each<[string, ...[Partial<PageScaleFormValues>, number][]]>([
    [
      '1:50',
      [inUnit('mm'), 0],
      [inUnit('m'), 2],
      [inUnit('cm'), 1],
      [inUnit('fractional_ft_in'), 4],
      [preset('1:50'), 0],
    ],
    ['1:1000', [inUnit('m'), 2], [preset('1:200'), 1], [preset('1:1000'), 0]],
    ['1″ = 20′', [inUnit('ft'), 2], [inUnit('m'), 2], [inUnit('in'), 2]],
    ['1/4″ = 1′', [inUnit('fractional_ft_in'), 0], [inUnit('ft'), 2]],
  ])('after the preset %s fits what is chosen then', (title, ...steps) => {
    const { presetScaleId } = preset(title)
    const scale = presetChoice(getPresetScale(presetScaleId) ?? METRIC_IDENTITY)
    setPageScales([{ ...scale, documentId: 'd', pageId: 'p1' }])
    for (const [changes, precision] of steps) expect(shownPrecision({ ...defaults(), ...changes })).toBe(precision)
  })

  test('is that of the length by which the user calibrates, or the usual one', () => {
    const traced = { ...defaults({ value: 4, unit: 'mm' }), ...inUnit('mm') }
    const precisionOf = (changes: Partial<PageScaleFormValues>) =>
      shownPrecision({ ...traced, precision: 0, ...changes })
    expect(precisionOf({ typedDecimals: 2 })).toBe(2)
    expect(precisionOf({ typedDecimals: 6 })).toBe(4)
    expect(precisionOf({ typedDecimals: 2, toUnit: 'fractional_in' })).toBe(4)
    expect(precisionOf({ typedDecimals: 3, precision: 2 })).toBe(2)
  })

  test.each<[string, number, number]>([
    ['2.00', 2, 2],
    ['160,00', 160, 2],
    ['4.61 m', 4.61, 2],
    ['11,000', 11_000, 0],
    ['1,200.50', 1200.5, 1],
  ])('counts the decimals of %s', (text, length, decimals) => {
    expect(countDecimals(length, text)).toBe(decimals)
  })

  test('that was chosen by hand comes back with its unit', () => {
    const chosen = { ...defaults(), ...inUnit('m'), precision: 0, precisionFor: 'm' }
    const shown = [inUnit('m'), inUnit('km'), preset('1:50'), inUnit('m')].map((changes) =>
      shownPrecision({ ...chosen, ...changes }),
    )
    expect(shown).toEqual([0, 2, 0, 0])
  })
})

test.each([
  ['this', '', ['p2']],
  ['all', '', ['p1', 'p2', 'p3']],
  ['choose', '3, 3, 1-1', ['p1', 'p3']],
] as const)('pages: %s %s', (applyTo, pageRange, ids) => {
  const pages = selectPagesToScale(getDocumentPages('d')(getState()), 'p2', { applyTo, pageRange })
  expect(pages.map(({ id }) => id)).toEqual(ids)
})
