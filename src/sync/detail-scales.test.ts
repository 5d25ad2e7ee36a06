import { beforeEach, expect, test } from 'vitest'
import type { MeasurementScale } from '@/annotations/measurement/scales'
import { type AnnotationRecord, normalizeAnnotation, unwrapReference } from '@/annotations/records'
import { transformAnnotation } from '@/annotations/transform'
import { translationMatrix } from '@/core/geometry/matrices'
import { parseSvgPath } from '@/core/geometry/path-commands'
import { getState } from '@/core/store/access'
import { createLegacyRootState } from '@/core/store/intents'
import { setWholeState } from '@/core/store/store'
import { makePageKey } from '@/core/values/document-keys'
import { getPageAnnotationMap, setPageAnnotations } from '@/documents/annotations/collection'
import { canvasHistoryBookRedo, canvasHistoryBookUndo } from '@/documents/annotations/history'
import { removePageScales, setPageScales, setPendingScaleFor } from '@/documents/store/page-scales'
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
  scale: { ...plan, factor, ...(factor !== 100 && { isOfDetail: true }) },
})
const drawings = [drawing(0, 100), drawing(100, 10), drawing(200, 20)]
const pageScale = { ...plan, documentId: 'doc', pageId: 'sheet' }

const line = (from: number, to: number, fields: Partial<AnnotationRecord> = {}) =>
  normalizeAnnotation({ type: 'length', geometry: parseSvgPath(`M${from} 50L${to} 50`), pageId: 'sheet', ...fields })
const measured = () =>
  Object.values(getPageAnnotationMap(getState(), sheet) ?? {}).filter(({ type }) => type !== 'documentDereference')
const factors = () => measured().map(({ scale }) => scale?.factor)
const only = () => measured()[0] ?? line(0, 0)
const move = (x: number) =>
  canvasPageAnnotationsReplace(sheet, [{ before: only(), after: transformAnnotation(only(), translationMatrix(x, 0)) }])

beforeEach(() => {
  setWholeState(createLegacyRootState())
  setDocumentPages('doc', [{ id: 'sheet', index: 0, documentKey }])
  setPageScales([pageScale])
  changePageHere('doc', 'sheet', { drawings: { drawings, isScaleChosen: false } })
})

const OWN = { ...plan, factor: 5 }
test.each<[string, AnnotationRecord, number | undefined]>([
  ['in the main drawing', line(10, 60), undefined],
  ['in a detail', line(110, 160), 10],
  ['from the main drawing far into a detail', line(80, 180), 10],
  ['beside all drawings', line(310, 360), undefined],
  ['in its file, at a scale of its own', line(110, 160, { scale: OWN }), 5],
  ['in its file, at the scale of the page', line(110, 160, { scale: plan }), 10],
  ['on another page', line(110, 160, { pageId: 'other', scale: OWN }), 10],
  ['by a preset', line(110, 160, { scaleId: 'preset' }), undefined],
])('what was measured %s', async (_, markup, factor) => {
  await canvasPageAnnotationsPaste(sheet, markup, 'me')
  expect(factors()).toEqual([factor])
})

test('a measurement takes the scale of the drawing that it comes to, also by undo and redo', async () => {
  await canvasPageAnnotationsCreate(sheet, line(110, 160))
  await move(100)
  expect(factors()).toEqual([20])
  await move(-200)
  expect(factors()).toEqual([undefined])
  await canvasHistoryBookUndo(documentKey)
  expect(factors()).toEqual([20])
  await canvasHistoryBookRedo(documentKey)
  expect(factors()).toEqual([undefined])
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

test.each([
  ['on the page', () => setPageScales([{ ...pageScale, isChosen: true }])],
  ['before the file was saved', () => changePageHere('doc', 'sheet', { drawings: { drawings, isScaleChosen: true } })],
  [
    'for the first measurement',
    () => {
      removePageScales(['sheet'])
      setPendingScaleFor(sheet, plan)
    },
  ],
])('a scale that was chosen %s holds for what is new, and details keep what they have', async (_, choose) => {
  await canvasPageAnnotationsCreate(sheet, line(110, 160))
  choose()
  await canvasPageAnnotationsCreate(sheet, line(120, 170))
  expect(factors()).toEqual([10, undefined])
})

test('what stays in its drawing stays as it was measured', async () => {
  setPageScales([{ ...pageScale, isChosen: true }])
  await canvasPageAnnotationsCreate(sheet, line(110, 140))
  setPageScales([pageScale])
  await move(20)
  expect(factors()).toEqual([undefined])
})
