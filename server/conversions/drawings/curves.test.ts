import { expect, it } from 'vitest'
import { smoothPath } from './curves'

it('a curve through points bends evenly at each of them, and not at its ends', () => {
  const path = smoothPath([
    { x: 0, y: 0 },
    { x: 1, y: 1 },
    { x: 1, y: 1 },
    { x: 2, y: 0 },
  ])
  const near = (value: number) => expect.closeTo(value, 9)
  expect(path).toEqual([
    { type: 'M', x: 0, y: 0 },
    { type: 'C', x1: near(1 / 3), y1: near(0.5), x2: near(2 / 3), y2: near(1), x: 1, y: 1 },
    { type: 'C', x1: near(4 / 3), y1: near(1), x2: near(5 / 3), y2: near(0.5), x: 2, y: 0 },
  ])
})
