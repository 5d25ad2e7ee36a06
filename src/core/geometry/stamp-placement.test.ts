import { describe, expect, it } from 'vitest'
import { placeArtifact, tilePositions, watermarkAngle } from './stamp-placement'

describe('stamps', () => {
  it.each([
    ['center-center', { x: 250, y: 390 }],
    ['bottom-right', { x: 476, y: 24 }],
    ['top-left', { x: 36, y: 744 }],
    ['middle', { x: 476, y: 24 }],
  ])('places a box %s', (position, corner) => {
    const margins = { marginTopPt: 36, marginLeftPt: 36, marginBottomPt: 24, marginRightPt: 24 }
    const page = { pageLeft: 0, pageBottom: 0, pageWidth: 600, pageHeight: 800 }
    expect(placeArtifact({ position, ...margins, ...page, textWidth: 100, textHeight: 20 })).toEqual(corner)
  })

  it.each([
    [100, 60, 25, { x: 10, y: 10 }],
    [100, 50, 30, { x: 10, y: 0 }],
    [700, 50, 6, { x: -50, y: 0 }],
  ])('centres tiles of %i × %i on the page', (width, height, count, first) => {
    const tiles = tilePositions(0, 0, 600, 400, width, height, 20)
    expect([tiles.length, tiles[0]]).toEqual([count, first])
  })

  it('turns watermarks along the diagonals', () => {
    expect(watermarkAngle('diagonal', 0, 5, 5)).toBeCloseTo(Math.PI / 4)
    expect(watermarkAngle('reverse-diagonal', 0, 5, 5)).toBeCloseTo(-Math.PI / 4)
    expect(watermarkAngle('custom', -30, 5, 9)).toBeCloseTo(-Math.PI / 6)
  })
})
