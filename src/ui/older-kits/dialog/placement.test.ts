import { expect, test } from 'vitest'
import { nextOf, previousOf, wrapIndex } from './focusables'
import { placementPosition, placementTransform } from './placement'

const rect = { left: 100, top: 50, width: 40, height: 20, right: 140, bottom: 70 }
const anchor = { getBoundingClientRect: () => rect as DOMRect }

test.each<[placement: string, offsets: { x?: number; y?: number }, left: number, top: number, shift: string]>([
  ['right', {}, 156, 60, 'translate(0, -50%)'],
  ['top', {}, 120, 34, 'translate(-50%, -100%)'],
  ['bottom', { x: 0, y: 0 }, 120, 70, 'translate(-50%, 0)'],
  ['bottomCenterTopCenter', {}, 120, 86, 'translate(-50%, 0)'],
  ['leftTopRightTop', { x: 8, y: 8 }, 92, 58, 'translate(-100%, 0)'],
  ['rightBottomLeftBottom', {}, 156, 70, 'translate(0, -100%)'],
  ['topRightBottomLeft', {}, 140, 34, 'translate(0, -100%)'],
  ['free', {}, 120, 50 + 20 / 3, ''],
  ['unknown', {}, 120, 50 + 20 / 3, 'translate(-50%, -50%)'],
])('places "%s"', (placement, offsets, left, top, shift) => {
  expect(placementPosition(anchor, placement, offsets)).toEqual({ left, top: expect.closeTo(top) })
  expect(placementTransform(placement)).toBe(shift)
})

test('lists wrap around at both ends', () => {
  const list = ['a', 'b', 'c']
  expect([-1, 3, 9].map((i) => wrapIndex(list, i))).toEqual(['c', 'a', 'a'])
  expect([nextOf(list, 'c'), nextOf(list, 'x'), previousOf(list, 'a'), previousOf(list, 'x')]).toEqual([
    'a',
    'a',
    'c',
    'b',
  ])
  expect(wrapIndex([], 0)).toBeUndefined()
})
