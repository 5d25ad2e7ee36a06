import { afterEach, expect, test, vi } from 'vitest'
import type { RasterLook } from '../rasters/page-rasters'
import { findTier, type PageView, type SharpPicture, showsAllOf } from './page-view'

afterEach(() => vi.unstubAllGlobals())

const LOOK = { rotation: 0, annotationsHash: '_' } as RasterLook

/** At this scale, a point of the page is two pixels. */
const picture = (left: number, top: number, right: number, bottom: number, more: Partial<SharpPicture> = {}) => ({
  look: LOOK,
  scale: 0.72,
  part: { left, top, right, bottom },
  ...more,
})

test.each<[string, boolean, SharpPicture]>([
  ['the same part', true, picture(0, 0, 200, 100)],
  ['a smaller part', true, picture(10.5, 7, 200, 90)],
  ['a part that lies between its pixels', false, picture(10.25, 7, 200, 90)],
  ['a part that reaches beyond it', false, picture(10, 7, 200, 101)],
  ['the page a little larger', false, picture(0, 0, 200, 100, { scale: 0.722 })],
  ['the page with another markup', false, picture(0, 0, 200, 100, { look: { ...LOOK, annotationsHash: 'a' } })],
])('a picture of a part of the page serves for %s: %s', (_name, isGood, wanted) => {
  vi.stubGlobal('devicePixelRatio', 1)
  expect(showsAllOf(picture(0, 0, 200, 100), wanted)).toBe(isGood)
})

test('a page that has no small picture gets its large one also when it is shown small', () => {
  vi.stubGlobal('devicePixelRatio', 1)
  const view = { viewport: null, scaler: 0.3, isThumbnail: false } as PageView
  const scales = { low: 0.4, high: 3 }
  expect(findTier({ ...view, highResOnly: false }, scales)).toBe('low')
  expect(findTier({ ...view, highResOnly: true }, scales)).not.toBe('low')
})

test('a thumbnail is drawn exactly where it is larger than its small picture', () => {
  vi.stubGlobal('devicePixelRatio', 1)
  const view = { viewport: null, isThumbnail: true } as PageView
  const tierAt = (scaler: number) => findTier({ ...view, scaler }, { low: 0.4, high: 3 })
  expect([tierAt(0), tierAt(0.3), tierAt(0.7)]).toEqual(['low', 'low', 'sharp'])
})
