import { beforeEach, expect, test } from 'vitest'
import type { MeasurementScale } from '@/annotations/measurement/scales'
import { type AnnotationRecord, normalizeAnnotation, unwrapReference } from '@/annotations/records'
import { transformAnnotation } from '@/annotations/transform'
import { translationMatrix } from '@/core/geometry/matrices'
import { parseSvgPath } from '@/core/geometry/path-commands'
import { getState } from '@/core/store/access'
import { createLegacyRootState } from '@/core/store/intents'
import { setWholeState } from '@/core/store/store'
import { makePageKey, type PageKey } from '@/core/values/document-keys'
import { getPageAnnotationMap, setPageAnnotations } from '@/documents/annotations/collection'
import { canvasHistoryBookRedo, canvasHistoryBookUndo } from '@/documents/annotations/history'
import { scaleOfMeasurement, setPageScales } from '@/documents/store/page-scales'
import { changePageHere, setDocumentPages } from '@/documents/store/pages-slice'
import {
  canvasPageAnnotationsCreate,
  canvasPageAnnotationsPaste,
  canvasPageAnnotationsReplace,
} from './annotation-intents/page-intents'

const documentKey = { documentId: 'doc' }
const sheet = makePageKey({ pageId: 'sheet', index: 0, documentKey })
const plan: MeasurementScale = { id: '1', title: '1:100', factor: 100, unit: 'mm', precision: 0 }
const drawing = (left: number, factor: number) => ({
  box: { left, right: left + 100, top: 0, bottom: 100 },
  scale: {
    ...plan,
    id: `drawing at ${left}`,
    factor,
    share: factor / 100,
    ...(factor !== 100 && { isOfDetail: true }),
  },
})
const drawings = [drawing(0, 100), drawing(100, 10), drawing(200, 20)]
const pageScale = { ...plan, documentId: 'doc', pageId: 'sheet' }

const line = (from: number, to: number, fields: Partial<AnnotationRecord> = {}) =>
  normalizeAnnotation({ type: 'length', geometry: parseSvgPath(`M${from} 50L${to} 50`), pageId: 'sheet', ...fields })
const measured = () =>
  Object.values(getPageAnnotationMap(getState(), sheet) ?? {}).filter(({ type }) => type !== 'documentDereference')
/** By which the user reads them */
const factors = () => measured().map((record) => scaleOfMeasurement(getState(), record).factor)
const only = () => measured()[0] ?? line(0, 0)
const move = (x: number) =>
  canvasPageAnnotationsReplace(sheet, [{ before: only(), after: transformAnnotation(only(), translationMatrix(x, 0)) }])

beforeEach(() => {
  setWholeState(createLegacyRootState())
  setDocumentPages('doc', [{ id: 'sheet', index: 0, documentKey }])
  setPageScales([pageScale])
  changePageHere('doc', 'sheet', { scaledDrawings: { drawings } })
})

const OWN = { ...plan, factor: 5 }
const PRESET = '2a59e40b-b9b1-4fb2-940c-27282882e197'
test.each<[string, AnnotationRecord, number]>([
  ['in the main drawing', line(10, 60), 100],
  ['in a detail', line(110, 160), 10],
  ['from the main drawing far into a detail', line(80, 180), 10],
  ['beside all drawings', line(310, 360), 20],
  ['in its file, at a scale of its own', line(110, 160, { scale: OWN }), 5],
  ['in its file, at the scale of the page', line(110, 160, { scale: plan }), 10],
  ['on another page', line(110, 160, { pageId: 'other', scale: OWN }), 10],
  ['by a preset', line(110, 160, { scaleId: PRESET }), 50],
])('what was measured %s', async (_, markup, factor) => {
  await canvasPageAnnotationsPaste(sheet, markup, 'me')
  expect(factors()).toEqual([factor])
})

test('a measurement takes the scale of the drawing that it comes to, and keeps it beside all, also by undo and redo', async () => {
  await canvasPageAnnotationsCreate(sheet, line(110, 160))
  await move(100)
  expect(factors()).toEqual([20])
  await move(-200)
  expect(factors()).toEqual([100])
  await canvasHistoryBookUndo(documentKey)
  expect(factors()).toEqual([20])
  await canvasHistoryBookRedo(documentKey)
  await move(500)
  expect(factors()).toEqual([100])
  await canvasPageAnnotationsPaste(sheet, only(), 'me')
  expect(factors()).toEqual([100, 100])
})

test('a copy on a page without drawings keeps its number until that has a scale, and so does a copy of that', async () => {
  const pages = ['blank', 'next'].map((pageId, index) => makePageKey({ pageId, index: index + 1, documentKey }))
  const [blank, next] = pages as [PageKey, PageKey]
  setDocumentPages(
    'doc',
    pages.map(({ pageId: id }, index) => ({ id, index: index + 1, documentKey })),
  )
  const on = (page: PageKey) => Object.values(getPageAnnotationMap(getState(), page) ?? {})
  const copied = (page: PageKey) => on(page).map((record) => scaleOfMeasurement(getState(), record).factor)
  const paste = () =>
    canvasPageAnnotationsPaste(blank, line(110, 160, { scale: { ...plan, factor: 10, isOfDetail: true } }), 'me')
  await paste()
  await canvasPageAnnotationsPaste(next, on(blank), 'me')
  expect(pages.map(copied)).toEqual([[10], [10]])
  setPageScales([{ ...pageScale, pageId: 'blank', factor: 7, isChosen: true }])
  await paste()
  expect(pages.map(copied)).toEqual([[7, 7], [10]])
})

test('so does one of the file, which comes back by undo', async () => {
  const annotation = line(110, 160, { scale: { ...plan, factor: 10, isOfDetail: true } })
  const reference = normalizeAnnotation({
    type: 'documentReference',
    referenceId: 'ref',
    pageId: 'sheet',
    annotation,
  } as const)
  setWholeState(setPageAnnotations(getState(), sheet, { [reference.id]: reference }))
  const shown = () => measured().flatMap((record) => unwrapReference(record)?.scale?.factor ?? [])
  await move(20)
  expect(shown()).toEqual([10])
  await move(100)
  expect(shown()).toEqual([20])
  await canvasHistoryBookUndo(documentKey)
  expect(shown()).toEqual([10])
})

test('a scale that is chosen for the page holds for all drawings in their proportions, also for what was measured', async () => {
  await canvasPageAnnotationsCreate(sheet, [line(10, 60), line(110, 160)])
  setPageScales([{ ...pageScale, factor: 50, isChosen: true }])
  await canvasPageAnnotationsCreate(sheet, line(210, 260))
  expect(factors()).toEqual([50, 5, 10])
})

test('what earlier versions measured by the page stays as it was', async () => {
  const markup = line(110, 140)
  setWholeState(setPageAnnotations(getState(), sheet, { [markup.id]: markup }))
  setPageScales([{ ...pageScale, factor: 10, isChosen: true }])
  await move(20)
  expect(factors()).toEqual([10])
})
