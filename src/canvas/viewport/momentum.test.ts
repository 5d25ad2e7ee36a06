import { expect, test } from 'vitest'
import { AxisLock, DRAG_SNAP_OPTIONS } from './axis-lock'
import { throwSpeed } from './momentum'

test.each([
  ['a slow hand throws nothing', [290, 300, 290], 0],
  ['a fast one throws a little faster than it moved', [1000, 1000, 1000], 1200 * Math.exp(1000 / 4500)],
  ['backwards too', [-1000], -1.666 * 1200 * Math.exp(1666 / 4500)],
])('%s', (_name, speeds, expected) => {
  expect(throwSpeed(speeds)).toBeCloseTo(expected)
})

test.each<[string, (readonly [x: number, y: number])[], string]>([
  [
    'a slip of the hand to the side',
    [
      [1, 10],
      [2, 9],
    ],
    'vertical',
  ],
  ['a slanted move', [[6, 10]], 'free'],
  [
    'a move to the side',
    [
      [6, 10],
      [30, 2],
      [30, 0],
    ],
    'horizontal',
  ],
  ['too little to tell', [[1.5, 0]], 'vertical'],
])('%s', (_name, steps, axis) => {
  const lock = new AxisLock()
  for (const [index, [x, y]] of steps.entries()) lock.update(x, y, DRAG_SNAP_OPTIONS, index * 16)
  expect(lock.axis).toBe(axis)
  // After a pause it is another movement.
  lock.update(0, 0, DRAG_SNAP_OPTIONS, 1000)
  expect(lock.axis).toBe('vertical')
})
