/*
 * Pins down the size of each line end and the place where the line stops for it, on horizontal
 * lines where the numbers can be checked by hand. drawLineEnd is tested alone first, then
 * lineWithEnds, which shifts the ends, draws both caps and joins them to the line.
 */
import { describe, expect, it } from 'vitest'
import { type PathCommand, pathBounds, pathCommands, roundPath } from '@/core/geometry/path-commands'
import { drawLineEnd, type LineEndStyle, lineWithEnds } from './line-ends'

const { M, L } = pathCommands
const from = { x: 0, y: 0 }
const at = { x: 100, y: 0 }

/** With a width of 2 the head of a long line is 16 long. */
const capOf = (style: LineEndStyle) => {
  // The head is the smaller of 8 × 2 = 16 and 0.4 × 100 = 40.
  const [commands, stop] = drawLineEnd(from, at, 2, style)
  const { left, top, right, bottom } = pathBounds(commands)
  return { box: [left, top, right, bottom].map((side) => Math.round(side * 100) / 100), stop: stop.x }
}

describe('drawLineEnd', () => {
  // Each box is left, top, right, bottom. An open arrow reaches back 16 × cos 30° = 13.86, to
  // 86.14, and 16 × sin 30° = 8 to each side. A circle has the radius 16 / 4 × 1.1 = 4.4, so the
  // line stops at 100 - 8.8 = 91.2.
  it.each<[LineEndStyle, number[], number]>([
    ['butt', [100, -8, 100, 8], 100],
    ['openArrow', [86.14, -8, 100, 8], 100],
    ['closedArrow', [87.53, -7.2, 100, 7.2], 87.53],
    ['reversedOpenArrow', [100, -8, 113.86, 8], 100],
    ['reversedClosedArrow', [100, -8, 113.86, 8], 100],
    ['circle', [91.2, -4.4, 100, 4.4], 91.2],
    ['diamond', [89.34, -5.33, 100, 5.33], 89.34],
    ['square', [92, -4, 100, 4], 92],
    ['slash', [92.95, -8.85, 107.05, 8.85], 100],
    ['measurement', [86.14, -8, 100, 8], 100],
    ['measurementButt', [100, -12, 100, 12], 100],
    ['measurementSlash', [92, -12, 108, 12], 100],
  ])('%s', (style, box, stop) => {
    const cap = capOf(style)
    expect(cap.box).toEqual(box)
    expect(cap.stop).toBeCloseTo(stop, 2)
  })

  // 'toString' exists on every plain object by inheritance, so it shows that only the table's own
  // names count as shapes.
  it.each<LineEndStyle>(['none', 0, null, undefined, 'toString'])('draws nothing for %s', (style) => {
    expect(drawLineEnd(from, at, 2, style)).toEqual([[], at])
  })

  it('keeps the head in proportion on a short line, unless it marks a measured point', () => {
    // On a line of 20 the head shrinks to 0.4 × 20 = 8; with preventShrinking it stays at 16.
    const near = { x: 20, y: 0 }
    const tail = ([commands]: [PathCommand[], unknown]) => 20 - pathBounds(commands).left
    expect(tail(drawLineEnd(from, near, 2, 'openArrow'))).toBeCloseTo(8 * Math.cos(Math.PI / 6))
    expect(tail(drawLineEnd(from, near, 2, 'openArrow', { preventShrinking: true }))).toBeCloseTo(
      16 * Math.cos(Math.PI / 6),
    )
  })
})

describe('lineWithEnds', () => {
  it('lets the line stop where its caps begin', () => {
    const { line, startCap, ends, full } = lineWithEnds([M(0, 0), L(100, 0)], 2, {
      startStyle: 'square',
      endStyle: 'diamond',
    })
    // The square is 16 / 2 = 8 deep, the diamond 2 × 4 × 1.333 = 10.66, which leaves the line from
    // 8 to 89.34.
    expect(roundPath(line)).toEqual([M(8, 0), L(89.34, 0)])
    expect(pathBounds(startCap).left).toBeCloseTo(0)
    // The two extra commands are the move and the line between the caps.
    expect(full).toHaveLength(ends.length + 2)
  })

  it('pushes flipped arrows out and leads to them from outside', () => {
    const { line, stubs } = lineWithEnds([M(0, 0), L(100, 0)], 2, {
      startStyle: 'reversedOpenArrow',
      endStyle: 'reversedOpenArrow',
      startMode: 'flipped',
      endMode: 'flipped',
      preventShrinking: true,
    })
    // Flipping pushes each end out by the stroke width of 2.
    expect(roundPath(line)).toEqual([M(-2, 0), L(102, 0)])
    // Two head heights less one stroke width, about 25.71, measured from the shifted ends.
    const reach = 2 * 16 * Math.cos(Math.PI / 6) - 2
    expect(pathBounds(stubs)).toMatchObject({
      left: expect.closeTo(-2 - reach, 5),
      right: expect.closeTo(102 + reach, 5),
    })
  })

  it('refuses a path that ends in a curve', () => {
    const curve = [M(0, 0), pathCommands.C(0, 10, 10, 10, 10, 0)]
    // The curve is refused while the end is being looked up, before the check for missing points
    // that an empty path fails.
    expect(() => lineWithEnds(curve, 1, {})).toThrow('Got end with type C')
    expect(() => lineWithEnds([], 1, {})).toThrow('path points are undefined')
  })
})
