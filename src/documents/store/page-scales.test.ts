import { beforeEach, expect, test } from 'vitest'
import { getAnnotationScale, getPageTurns } from '@/annotations/measurement/page-lookup'
import { applyToNumber, IMPERIAL_IDENTITY, METRIC_IDENTITY, revertToNumber } from '@/annotations/measurement/scales'
import { computePageDimensions } from '@/annotations/page-dimensions'
import { store } from '@/core/store/store'
import { setSettings } from '@/core/user/current-user'
import type { BookDocumentKey } from '@/core/values/document-keys'
import { pageFromApi, pageToApi } from './page-records'
import {
  addRecentScale,
  clearPendingScaleFor,
  documentCalibrations,
  fromApiCalibration,
  getBookScale,
  getPendingScale,
  getRecentScales,
  normalizeScaleSettings,
  type PageScale,
  resolveScale,
  type ScaleChoice,
  setPageScales,
  setPendingScaleFor,
  toApiCalibration,
} from './page-scales'
import { changePageHere, setDocumentPages } from './pages-slice'

const scale: PageScale = {
  id: 'own',
  title: '1 : 50',
  factor: 50,
  unit: 'm',
  precision: 2,
  documentId: 'd',
  pageId: 'p',
}
const PRESET = 'cf1028d7-6566-4033-96b5-e05240357d8d'

beforeEach(() => {
  documentCalibrations.resetToInitialState()
  setSettings(null)
})

test('a measurement uses its preset, else its page’s scale, else 1:1 in the user’s units', () => {
  const resolve = (pageId?: string, scaleId?: string) => resolveScale(store.getState(), { pageId }, scaleId)
  expect(resolve('p')).toBe(METRIC_IDENTITY)
  setSettings({ measurementUnit: 'ft' })
  expect(resolve('p')).toBe(IMPERIAL_IDENTITY)
  setPageScales([scale])
  expect(resolve('p', 'no preset')).toBe(scale)
  expect(resolve('p', PRESET).factor).toBeCloseTo(48, 9)
  expect(resolve('q')).toBe(IMPERIAL_IDENTITY)
  expect(getAnnotationScale({ pageId: 'p' })).toBe(scale)
  store.dispatch({ type: 'documents/remove', payload: ['d'] })
  expect(resolve('p')).toBe(IMPERIAL_IDENTITY)
})

test('a long sheet, whose units are larger than points, is measured in those', () => {
  const dimensions = computePageDimensions({ cropBounds: [0, 100, 100, 0], rotation: 90, pointsPerUnit: 2 })
  const sent = pageToApi({ id: 'long', index: 0, dimensions }, 'd')
  setDocumentPages('d', [pageFromApi({ documentId: 'd' })(sent, 0)])
  setPageScales([{ ...scale, pageId: 'long', unit: 'pt' }])
  const onPage = getAnnotationScale({ pageId: 'long' })
  expect([applyToNumber(onPage, 3), revertToNumber(onPage, 300)]).toEqual([300, 3])
  expect(onPage).toMatchObject({ title: '1 : 50', factor: 50 })
  expect(getAnnotationScale({ pageId: 'long' })).toBe(onPage)
  expect(applyToNumber(getAnnotationScale({ pageId: 'long', scale: METRIC_IDENTITY }), 72)).toBeCloseTo(50.8)
})

test('what a file has measured keeps its own scale until a user chooses one for the page', () => {
  const measured = { pageId: 'p', scale: { ...scale, factor: 100 } }
  setPageScales([scale])
  expect(getAnnotationScale(measured).factor).toBe(100)
  setPageScales([{ ...scale, isChosen: true }])
  expect(getAnnotationScale(measured).factor).toBe(50)
  expect(getAnnotationScale({ ...measured, scale: { ...measured.scale, isOfDetail: true } }).factor).toBe(100)
})

test('what an earlier version took for a detail follows its page once that is found to have none', () => {
  const measured = { pageId: 'plan', scale: { ...scale, id: 'drawing 1', factor: 7, isOfDetail: true } }
  const factor = () => getAnnotationScale(measured).factor
  setDocumentPages('d', [{ id: 'plan', index: 0 }])
  setPageScales([{ ...scale, pageId: 'plan' }])
  expect(factor()).toBe(7)
  changePageHere('d', 'plan', { scaledDrawings: { drawings: [] } })
  expect(factor()).toBe(50)
  setPageScales([{ ...scale, pageId: 'plan', factor: 100, isChosen: true }])
  expect(factor()).toBe(100)
})

test('a calibration goes on where an earlier version took the paper for a drawing, and for the measure of the others', () => {
  const drawing = (index: number, size: number, factor: number, share: number) => ({
    box: { left: 0, top: 0, right: size, bottom: size },
    scale: { ...scale, id: `drawing ${index}`, factor, share },
  })
  const [paper, plan, detail] = [drawing(0, 10, 1.2, 1), drawing(1, 8, 100, 1), drawing(2, 2, 20, 0.2)]
  const factors = () =>
    [undefined, plan, detail].map(
      (of) => getAnnotationScale({ pageId: 'sheet', ...(of && { scale: { ...of.scale, isOfDetail: true } }) }).factor,
    )
  setDocumentPages('d', [{ id: 'sheet', index: 0 }])
  const sheet = { given: { id: 'drawing 1', share: 83 }, largest: { id: 'drawing 0', share: 1 } }
  setPageScales([{ ...scale, pageId: 'sheet', factor: 90, isChosen: true, sheet }])
  changePageHere('d', 'sheet', { scaledDrawings: { drawings: [{ ...paper, isSheet: true }, plan, detail] } })
  expect(factors()).toEqual([90, 90, 18])
  const calibrated = { ...sheet, given: sheet.largest, calibrated: { 'drawing 1': [90, 'm', 2] as const } }
  setPageScales([{ ...scale, pageId: 'sheet', factor: 100, isChosen: true, sheet: calibrated }])
  expect(factors()).toEqual([90, 90, 20])
  changePageHere('d', 'sheet', { scaledDrawings: { drawings: [] } })
  expect(factors()).toEqual([100, 90, 100])
})

test.each<[string, Partial<ScaleChoice>, object]>([
  ['a factor alone', { factor: 100 }, { fromValue: 1, fromUnit: 'mm', toValue: 0.1, toUnit: 'm', displayUnit: 'm' }],
  ['a factor for feet', { factor: 48, unit: 'ft' }, { fromValue: 1, fromUnit: 'in', toValue: 4, toUnit: 'ft' }],
  [
    'a calibration',
    { fromValue: 2, fromUnit: 'cm', toValue: 3, toUnit: 'm', displayUnit: 'km' },
    { fromValue: 2, fromUnit: 'cm', toValue: 3, toUnit: 'm', displayUnit: 'km' },
  ],
])('a form shows %s as lengths on paper and in the world', (_, stored, settings) => {
  expect(normalizeScaleSettings({ ...scale, ...stored })).toMatchObject({ ...settings, precision: 2 })
})

test('the caption of a measurement stands as it was made where its page is not known', () => {
  expect([getPageTurns({ turns: 2 }), getPageTurns({ turns: 2, pageId: 'p' }), getPageTurns({})]).toEqual([2, 2, 0])
})

test('remembers the five newest scales, each once', () => {
  const custom = (toValue: number): ScaleChoice => ({
    ...scale,
    kind: 'custom',
    fromValue: 1,
    fromUnit: 'mm',
    toValue,
    toUnit: 'm',
  })
  for (const toValue of [1, 2, 3, 1.00001, 4, 5, 6]) addRecentScale(custom(toValue))
  expect(getRecentScales(store.getState()).map(({ toValue }) => toValue)).toEqual([6, 5, 4, 3, 2])
  const preset: ScaleChoice = { ...custom(6), kind: 'preset', presetScaleId: PRESET }
  addRecentScale(preset)
  addRecentScale({ ...preset, toValue: 99 })
  expect(getRecentScales(store.getState())).toHaveLength(5)
  expect(getRecentScales(store.getState())[0]).toBe(preset)
})

test('the documents of a combined view share their pending scale', () => {
  const book = (bookId: string): BookDocumentKey => ({
    projectId: 'p',
    kind: 'drawing',
    bookId,
    rev: 1,
    documentId: `p/drawing/${bookId}/1`,
    fromMultiBook: true,
  })
  setPendingScaleFor(book('a'), scale)
  expect(getPendingScale(book('b'))(store.getState())).toBe(scale)
  clearPendingScaleFor(book('b'))
  expect(getPendingScale(book('a'))(store.getState())).toBeNull()
  expect(getBookScale(store.getState(), book('a'), 'x')).toBeUndefined()
})

test('a saved default scale that can’t be shown is dropped, and pending scales with it', () => {
  const load = documentCalibrations.persist?.load
  const saved = {
    defaultScale: { factor: 2 },
    recentScales: [{ ...scale, presetScaleId: PRESET }],
    pendingScales: { d: scale },
  }
  expect(load?.(saved)).toMatchObject({
    defaultScale: null,
    recentScales: [{ kind: 'preset' }],
    pendingScales: {},
    entries: {},
  })
})

test('a calibration survives the way to the server', () => {
  const sent = toApiCalibration({
    precision: 4,
    fromValue: 1,
    fromUnit: 'in',
    toValue: 4,
    toUnit: 'fractional_ft_in',
  })
  expect(sent).toMatchObject({ fromUnit: 'Inches', toUnit: 'Feet', displayUnit: 'FeetFractionalInch' })
  const read = fromApiCalibration(sent)
  expect(read).toMatchObject({ toUnit: 'ft', unit: 'fractional_ft_in', precision: 4 })
  expect(read.factor).toBeCloseTo(48, 9)
})
