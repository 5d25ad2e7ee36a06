import { expect, test } from 'vitest'
import type { MeasurementScale, PageDrawings } from './scales'
import { findMeasured, type SheetScales, scaleOfDrawing, spreadScale } from './sheet-scales'
import type { UnitId } from './units'

const CM = 2.54 / 72

/** A section at 1:5, a front at 1:10 and a detail at 1:1, in centimetres that the file doesn't name */
const drawings = [5, 10, 1].map((ratio, index): PageDrawings['drawings'][number] => ({
  box: { left: index * 100, right: index * 100 + 90 - index, top: 0, bottom: 90 },
  scale: { id: `${index}`, title: '', factor: ratio * CM, share: ratio / 5, unit: ' ' as UnitId, precision: 2 },
}))
const FRONT = { x: 120, y: 50 }
const DETAIL = { x: 220, y: 50 }

function give(factor: number, place?: typeof FRONT, before?: SheetScales) {
  const scale: MeasurementScale = { id: '', title: '', factor, unit: 'mm', precision: 1 }
  const page = { ...scale, sheet: spreadScale(drawings, { scale, place, before }) }
  const factors = drawings.map(({ scale }) => scaleOfDrawing(page, scale)?.factor ?? 0)
  return { factors: factors.map((each) => Math.round(each * 1e6) / 1e6), sheet: page.sheet }
}

test.each([
  ['the drawing that has it', 10, [5, 10, 1]],
  ['another one that has it', 1, [5, 10, 1]],
  ['the largest, where none has it', 50, [50, 100, 10]],
])('a chosen scale goes to %s, and the others follow', (_, factor, expected) => {
  expect(give(factor).factors).toEqual(expected)
})

test('the scale that is written at a detail is that of the detail, also where its sheet was printed at half size', () => {
  const scaled = (id: string, factor: number, isSheet = false): PageDrawings['drawings'][number] => ({
    box: { left: 0, top: 0, right: factor, bottom: factor },
    scale: { id, title: '', factor, share: factor / 200, unit: 'mm', precision: 0 },
    isSheet,
  })
  const sheet = [scaled('sheet', 2, true), scaled('plan', 200), scaled('detail', 20)]
  const choose = (factor: number, parts = sheet) =>
    spreadScale(parts, { scale: { factor, unit: 'mm', precision: 0 } })?.given?.id
  expect([100, 10, 200, 50].map((factor) => choose(factor))).toEqual(['plan', 'detail', 'plan', 'plan'])
  // In a copy that was saved with 1:100
  const given = [scaled('plan', 100), scaled('detail', 20), scaled('smaller detail', 10)]
  const copy = [scaled('sheet', 2, true), ...given.map((drawing) => ({ ...drawing, hasUnit: true }))]
  expect(choose(10, copy)).toBe('smaller detail')
})

test('what is drawn larger is shown as much more exactly', () => {
  const scale: MeasurementScale = { id: '', title: '', factor: 10, unit: 'mm', precision: 0 }
  const page = { ...scale, sheet: spreadScale(drawings, { scale }) }
  expect(drawings.map((drawing) => scaleOfDrawing(page, drawing.scale)?.precision)).toEqual([0, 0, 1])
})

test('a calibration is that of its drawing, and stays when others get a scale', () => {
  const front = give(20, FRONT)
  expect(front.factors).toEqual([10, 20, 2])
  const detail = give(3, DETAIL, front.sheet)
  expect(detail.factors).toEqual([15, 20, 3])
  expect(give(5, undefined, detail.sheet).factors).toEqual([5, 20, 3])
  // Only another calibration or choice for itself replaces it.
  expect(give(10, undefined, detail.sheet).factors).toEqual([5, 10, 3])
})

test('what was measured by a guessed unit is found in its drawing once that has the right one', () => {
  const inUnit = (unit: UnitId, perUnit: number) =>
    drawings.map(({ box, scale }) => ({ box, scale: { ...scale, unit, factor: (scale.factor / CM) * perUnit } }))
  const now = inUnit('cm', 1)
  expect(inUnit('mm', 0.1).map(({ scale }) => findMeasured(now, scale))).toEqual(now)
  // Earlier versions didn't name the drawing.
  expect(inUnit('mm', 0.1).map(({ scale }) => findMeasured(now, { ...scale, id: '?' }))).toEqual(now)
})
