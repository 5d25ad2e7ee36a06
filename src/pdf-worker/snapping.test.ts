import { beforeAll, expect, test, vi } from 'vitest'
import type { Point } from '@/core/geometry/points'
import { uniqueValues } from '@/core/values/lists'
import { EngineDocument } from '@/engine/document'
import { loadNodeEngine } from '@/engine/node-engine'
import { samplePdf } from '@/engine/sample-pdf'
import { PointGrid } from './point-grid'
import { findPageCorners, sampleDistances, snapToPagePoints } from './snapping'

beforeAll(loadNodeEngine)

const snap = (document: EngineDocument, x: number, y: number, maxDistance = 5) =>
  snapToPagePoints(document, 0, [{ x, y }], 'page', null, null, maxDistance).map(
    (point) => `${point.x.toFixed(1)} ${point.y.toFixed(1)}`,
  )

test('snaps to the ends and middles of lines, sides and curves, through nested forms', async () => {
  const document = await EngineDocument.open(
    samplePdf(
      [
        {
          content: '10 10 m 50 10 l S 100 100 20 10 re S 2 0 0 2 0 100 cm /F Do 10 50 m 10 60 20 60 20 50 c S',
          entries: '/Resources<</XObject<</F 1000 0 R>>>>',
        },
      ],
      {
        objects: {
          1000: [
            '/Type/XObject/Subtype/Form/BBox[0 0 99 99]/Matrix[1 0 0 1 5 0]/Resources<</XObject<</G 1001 0 R>>>>',
            '0 1 -1 0 20 0 cm /G Do',
          ],
          1001: ['/Type/XObject/Subtype/Form/BBox[0 0 99 99]', '0 0 m 8 0 l S'],
        },
      },
    ),
  )
  expect(snap(document, 11, 12)).toEqual(['10.0 10.0'])
  expect(snap(document, 31, 9)).toEqual(['30.0 10.0'])
  expect(snap(document, 101, 106)).toEqual(['100.0 105.0'])
  // Turned by the inner matrix, moved by the form's own, doubled by the page.
  expect(snap(document, 51, 117)).toEqual(['50.0 116.0'])
  expect(snap(document, 30, 216)).toEqual(['30.0 215.0'])
  expect(snap(document, 150, 250)).toEqual([])
  // Its height is far away, but it stands right above: there is a line to move along.
  expect(snap(document, 101, 80)).toEqual(['100.0 100.0'])
  expect(snap(await EngineDocument.open(samplePdf([{ content: '' }])), 1, 1)).toEqual([])
})

test('looks around a point, and names each place once', async () => {
  const document = await EngineDocument.open(samplePdf([{ content: '100 150 m 100 250 l S 150 100 m 190 100 l S' }]))
  const bounds = { left: 0, top: 0, right: 200, bottom: 300 }
  const around = snapToPagePoints(
    document,
    0,
    [
      { x: 101, y: 101 },
      { x: 101, y: 99 },
    ],
    'page',
    10,
    bounds,
    5,
  )
  expect(around.map(({ x, y }) => `${x} ${y}`).sort()).toEqual([
    '100 150',
    '100 200',
    '100 250',
    '150 100',
    '170 100',
    '190 100',
  ])
  expect(() => snapToPagePoints(document, 0, [{ x: 1, y: 1 }], 'page', 10, null, 5)).toThrow('bounds')
})

test.each<[string, string, string[]]>([
  ['lines that cross', '90 100 m 110 100 l S 100 90 m 100 150 l S', ['100 100 0 middle', '100 100 20']],
  ['a bend', '100 100 m 130 100 l S 100 100 m 100 150 l S', ['100 100 0', '100 100 30 bend']],
  ['a line that ends', '80 100 m 101 100 l S', ['101 100 0']],
  [
    'dashes, each a line: nothing ends, and others cross the gap',
    '80 100 m 98 100 l S 102 100 m 120 100 l S 100 80 m 100 120 l S',
    ['100 100 0 middle', '100 100 18', '102 100 0 gap', '98 100 0 gap'],
  ],
  [
    'nothing is drawn behind a wider gap',
    '80 100 m 97 100 l S 103 100 m 120 100 l S 100 80 m 100 120 l S',
    ['100 100 0 middle', '103 100 0', '97 100 0'],
  ],
  [
    'the ends of a curve, not its chord',
    '100 100 m 100 130 130 160 160 160 c S 120 80 m 80 120 l S',
    ['100 100 0', '100 100 0 middle'],
  ],
  [
    'a line that ends aslant on another one',
    '80 100 m 130 100 l S 90 84 m 102 100 l S',
    ['102 100 0', '102 100 20', '105 100 0 middle'],
  ],
  ['a line that is drawn twice', '80 100 m 122 100 l S 60 100.01 m 128 100 l S', ['101 100 0 middle']],
])('knows corners: %s', async (_name, content, expected) => {
  const document = await EngineDocument.open(samplePdf([{ content }]))
  const { corners } = findPageCorners(document, 0, [{ x: 100, y: 100 }], 'page', 5)
  const named = corners.map(({ x, y, length, kind }) => [x, y, length, ...(kind === 'corner' ? [] : [kind])].join(' '))
  expect(uniqueValues(named).sort()).toEqual(expected)
})

const hatch = Array.from({ length: 20 }, (_, line) => `${line * 5} 60 m ${line * 5 + 80} 140 l S`).join(' ')

test.each<[string, string, string[]]>([
  [
    'neither a hatch that is drawn beyond its wall nor the chord of a curve',
    `80 100 m 130 100 l S q 80 100 50 9 re W n ${hatch} Q 100 100 m 100 130 130 160 160 160 c S`,
    ['80 100 to 130 100'],
  ],
  ['not a hatch that is drawn last', `80 100 m 130 100 l S ${hatch}`, ['80 100 to 130 100']],
  [
    'a wall that ends aslant on another one',
    '100 60 m 100 140 l S 100 98 m 140 200 l S',
    ['100 60 to 100 140', '100 98 to 140 200'],
  ],
  ['not a long slanting line that passes far away', '100 60 m 100 140 l S 0 60 m 200 260 l S', ['100 60 to 100 140']],
])('knows lines to lie on: %s', async (_name, content, expected) => {
  const document = await EngineDocument.open(samplePdf([{ content }]))
  const { lines } = findPageCorners(document, 0, [{ x: 100, y: 100 }], 'page', 5)
  expect(lines.map((line) => line.map(({ x, y }) => `${Math.round(x)} ${Math.round(y)}`).join(' to '))).toEqual(
    expected,
  )
})

test.each([
  [0, []],
  [-5, []],
  // The bound lies too near to the sample before it.
  [30, [10, 24]],
  [15, [10]],
  [100, [10, 24, 43.2, 69.12, 100]],
  [480, [20, 48, 86.4, 138.24, 207.36, 298.5984, 418.03776, 480]],
])('samples %d points of the way', (extent, expected) => {
  const distances = sampleDistances(extent, 10)
  expect(distances.map((distance) => distance.toFixed(3))).toEqual(expected.map((distance) => distance.toFixed(3)))
})

test('reads a page once for all requests of a drag, until it changes', async () => {
  const document = await EngineDocument.open(
    samplePdf([{ content: '10 10 m 50 10 l S' }, { content: '9 9 m 5 9 l S' }]),
  )
  const read = vi.spyOn(document, 'readPage')
  for (let x = 0; x < 50; x++) snap(document, x, 10)
  expect(read).toHaveBeenCalledTimes(1)
  document.page(0).addContent('100 10 m 150 10 l S')
  expect(snap(document, 99, 10)).toEqual(['100.0 10.0'])
  expect(snapToPagePoints(document, 1, [{ x: 9, y: 8 }], 'other page', 0, null, 5)).toEqual([{ x: 9, y: 9 }])
})

test('finds the nearest of many points, wherever it is asked from', () => {
  let seed = 1
  const random = () => {
    seed = (seed * 16807) % 2147483647
    return seed / 2147483647
  }
  for (const [width, height] of [
    [600, 800],
    [600, 0],
    [0, 0],
    [5000, 1],
  ] as const) {
    // Most of them in one corner, as on a real plan.
    const coordinates = Float64Array.from({ length: 2000 }, (_, i) => random() ** 3 * (i % 2 ? height : width))
    const grid = new PointGrid(coordinates)
    for (let i = 0; i < 100; i++) {
      const from = { x: random() * 1200 - 300, y: random() * 1600 - 400 }
      const distance = (point?: Point) => Math.hypot((point?.x ?? Infinity) - from.x, (point?.y ?? Infinity) - from.y)
      let nearest = Infinity
      for (let j = 0; j < 2000; j += 2) {
        nearest = Math.min(nearest, distance({ x: coordinates[j] ?? 0, y: coordinates[j + 1] ?? 0 }))
      }
      expect(distance(grid.nearest(from))).toBeCloseTo(nearest, 9)
    }
  }
})
