/*
 * Pins down the geometry of the toolbar's places at their limits: what fits, what is shown, what a
 * drop hits and how large the box is.
 */
import { expect, it } from 'vitest'
import { nearestPlacement, placeOf, shownPlacement, toolbarFits } from './placement'

const room = { width: 1400, height: 700 }

// The limits are exact: at the left, 546 - 20 - 200 = 326 is just the length needed, and 545 is
// one short.
it.each([
  ['top', 985, 300, true],
  ['top', 980, 900, false],
  ['left', 300, 546, true],
  ['right', 2000, 545, false],
  ['rightDock', 300, 200, true],
] as const)('a toolbar at %s of %i × %i fits: %s', (placement, width, height, fits) => {
  expect(toolbarFits(placement, { width, height })).toBe(fits)
})

it('stands at the right where the pages are narrow, unless it is docked', () => {
  expect(shownPlacement('left', { width: 959, height: 700 }, false)).toBe('right')
  expect(shownPlacement('rightDock', { width: 959, height: 700 }, false)).toBe('rightDock')
  expect(shownPlacement('left', room, false)).toBe('left')
})

it.each([
  ['top', 100, 0],
  ['left', 100, 350],
  ['right', 1330, 350],
  ['rightDock', 1399, 350],
  // Nothing is dropped at the lower edge, nor far from all places.
  [null, 700, 690],
  [null, 700, 350],
])('the nearest place is %s at %i, %i', (placement, x, y) => {
  // At (700, 350), even the top strip, which ends at 48, is 302 away, more than the 160 allowed.
  expect(nearestPlacement({ x, y }, room, 480)).toBe(placement)
})

it('keeps the corners free along the sides', () => {
  expect(placeOf('left', room, 900)).toEqual({ left: 10, top: 100, width: 38, height: 500 })
})
