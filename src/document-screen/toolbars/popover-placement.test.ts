import { expect, test } from 'vitest'
import { placePopoverNearTarget } from './popover-placement'

const rect = (left: number, top: number, right: number, bottom: number) => ({ left, top, right, bottom })
const bounds = rect(0, 0, 1000, 800)
const size = { width: 200, height: 36 }

test.each([
  ['above, where there is room for its menus', rect(400, 300, 600, 400), [], { left: 400, top: 252, side: 'top' }],
  ['below near the upper edge', rect(400, 100, 600, 200), [], { left: 400, top: 212, side: 'bottom' }],
  ['inside what fills the view', rect(-100, -100, 1100, 900), [], { left: 400, top: 10, side: 'top' }],
  ['not beyond the side', rect(0, 300, 20, 400), [], { left: 10, top: 252, side: 'top' }],
  ['clear of a bar', rect(400, 300, 600, 400), [rect(300, 240, 700, 280)], { left: 400, top: 412, side: 'bottom' }],
])('a box stands %s', (_name, target, avoid, expected) => {
  expect(placePopoverNearTarget({ target, bounds, size, avoid })).toEqual(expected)
})
