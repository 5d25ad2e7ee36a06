import { expect, test, vi } from 'vitest'
import {
  type BackgroundStroke,
  drawPageBackground,
  PAGE_BACKGROUND_PAINTERS,
  type PageBounds,
  type PageTemplateName,
} from './page-backgrounds'

const A4: PageBounds = { xMin: 0, yMin: 0, xMax: 595, yMax: 842 }

interface Line {
  readonly x1: number
  readonly y1: number
  readonly x2: number
  readonly y2: number
}

/** The straight lines of each stroke. */
function draw(name: PageTemplateName, bounds = A4, scale?: number) {
  const strokes: (BackgroundStroke & { readonly lines: readonly Line[] })[] = []
  const stroke = (given: BackgroundStroke) => {
    const lines = given.path.flatMap((command, index) => {
      const from = given.path[index - 1]
      if (command.type !== 'L' || !from || from.type === 'Z') return []
      return { x1: from.x, y1: from.y, x2: command.x, y2: command.y }
    })
    strokes.push({ ...given, lines })
  }
  drawPageBackground({ stroke }, name, bounds, scale)
  return strokes
}

const isHorizontal = ({ y1, y2 }: Line) => y1 === y2

test('a graph paper has a line a centimetre, none of them on the upper and left edge', () => {
  const [grid] = draw('GraphOneCm')
  const lines = grid?.lines ?? []
  expect([lines.filter(isHorizontal).length, lines.length]).toEqual([29, 29 + 20])
  expect(lines[0]?.y1).toBeCloseTo(28.35, 2)
})

test('ruled paper leaves room for a heading, and its margin follows the scale', () => {
  const [ruled, margin] = draw('Notebook')
  expect(ruled?.lines).toHaveLength(38)
  expect(ruled?.lines[0]?.y1).toBeCloseTo(80.5, 1)
  expect(margin?.lines[0]?.x1).toBeCloseTo(90.71, 2)
  expect(draw('Notebook', A4, 0.5)[1]?.lines[0]?.x1).toBeCloseTo(45.35, 2)
  expect(draw('GreggRuled', A4, 0.5)[1]?.lines[0]?.x1).toBe(297.5)
})

test('the summary line of Cornell notes is drawn once, in black', () => {
  const [ruled, rules] = draw('CornellNote')
  const summary = rules?.lines[2]?.y1 ?? 0
  expect(summary).toBeCloseTo(674.9, 1)
  expect(ruled?.lines.some(({ y1 }) => Math.abs(y1 - summary) < 1)).toBe(false)
  expect(ruled?.lines.some(({ y1 }) => y1 > summary)).toBe(true)
})

test('staves that would run off the page are left out whole', () => {
  const [double] = draw('DoubleStave')
  const horizontal = double?.lines.filter(isHorizontal) ?? []
  expect(horizontal.length % 10).toBe(0)
  expect(horizontal[0]?.y1).toBeCloseTo(113.39, 2)
  expect(Math.max(...horizontal.map(({ y1 }) => y1))).toBeLessThan(842)
  expect(double?.lines.length).toBe((horizontal.length / 10) * 12)
})

test('rows of isometric dots are offset by half', () => {
  const [dots] = draw('IsometricDottedTwoCm')
  const firstOfRows = (dots?.lines ?? []).filter(({ y1 }, index, all) => y1 !== all[index - 1]?.y1)
  expect(firstOfRows.slice(0, 3).map(({ x1 }) => Math.round(x1))).toEqual([28, 57, 28])
  expect(dots).toMatchObject({ lineCap: 'round' })
})

test('every pattern stays finite on a page smaller than its cells', () => {
  for (const name of Object.keys(PAGE_BACKGROUND_PAINTERS) as PageTemplateName[]) {
    for (const { lines } of draw(name, { xMin: 5, yMin: 5, xMax: 7, yMax: 7 })) {
      expect(lines.flatMap(Object.values).every(Number.isFinite), name).toBe(true)
    }
  }
})

test('an unknown pattern leaves the page blank', () => {
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {})
  const stroke = vi.fn()
  for (const name of ['Moon', 'toString', 'Blank', '', null]) drawPageBackground({ stroke }, name, A4)
  expect(stroke).not.toHaveBeenCalled()
  expect(warn.mock.calls).toEqual([
    ['Unknown grid', 'Moon'],
    ['Unknown grid', 'toString'],
  ])
})
