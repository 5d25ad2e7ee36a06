import { expect, test } from 'vitest'
import { nextStep, positionOf, valueAt } from './slider-scale'

const step = (value: number) => (value > 10 ? 5 : value >= 2 ? 1 : value > 1 ? 0.5 : 0.25)
const widths = { min: 0.25, max: 50, scale: [1, 1.5, 2, 2.5, 3, 4.5, 6, 8, 10, 30], step }

test.each([
  [0.25, 0],
  [1, 1 / 11],
  [30, 10 / 11],
  [40, 10.5 / 11],
  [70, 1],
])('on an uneven track, %s lies at %s', (value, position) => {
  expect(positionOf(value, widths)).toBeCloseTo(position)
  if (value <= 50) expect(valueAt(position, widths)).toBe(value)
})

test('a place between two steps counts as the nearer one, halves as the lower', () => {
  const even = { min: 0, max: 10, step: 1 }
  expect([0.25, 0.275].map((position) => valueAt(position, even))).toEqual([2, 3])
})

test('keys go through all steps, up and down', () => {
  const walk = (start: number, direction: 1 | -1) => {
    const steps = [start]
    for (let count = 0; count < 6; count++) steps.push(nextStep(steps.at(-1) ?? 0, direction, widths))
    return steps
  }
  expect(walk(0.5, 1)).toEqual([0.5, 0.75, 1, 1.5, 2, 3, 4])
  expect(walk(15, -1)).toEqual([15, 10, 9, 8, 7, 6, 5])
  expect(walk(3, -1)).toEqual([3, 2, 1.5, 1, 0.75, 0.5, 0.25])
  expect([nextStep(0.25, -1, widths), nextStep(50, 1, widths)]).toEqual([0.25, 50])
})
