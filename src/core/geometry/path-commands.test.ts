/*
 * Checks that path text is read and written in the expected form, and that command lists are
 * reduced, mapped, rounded and measured as their users rely on. Expected values are built with the
 * same short constructors that the code under test uses, so a change to their argument order shows
 * up here mainly through the text tests.
 */
import { describe, expect, it } from 'vitest'
import { scaleMatrix } from './matrices'
import {
  ellipseCornersFromPath,
  ellipsePath,
  normalizePathCommands,
  parseSvgPath,
  pathBounds,
  pathCommands,
  pathToString,
  roundPathMut,
  transformPath,
  verticesToPath,
} from './path-commands'

const { M, L, Q, C, A, Z } = pathCommands

describe('path text', () => {
  // A minus sign is enough to part two numbers, as in 1e1-2, and surplus numbers are dropped: M1 2
  // 3 4 gives no implied line.
  it.each([
    ['M10 20L30,40 Z', [M(10, 20), L(30, 40), Z()]],
    ['M1e1-2', [M(10, -2)]],
    ['M1 2 3 4', [M(1, 2)]],
    ['M0 0 H5 V7', [M(0, 0), L(5, 0), L(5, 7)]],
    ['M.5.25Q1,2,3,4C1 2 3 4 5 6z', [M(0.5, 0.25), Q(1, 2, 3, 4), C(1, 2, 3, 4, 5, 6), Z()]],
  ])('reads %s', (text, commands) => expect(parseSvgPath(text)).toEqual(commands))

  // H and V need a preceding command with an end point, which neither the start of the text nor a
  // Z offers.
  it.each(['m1 2', 'H5', 'M1', 'M0 0A1 2 3 4 5 6 7', 'M0 0ZV3'])('refuses %s', (text) =>
    expect(() => parseSvgPath(text)).toThrow('Invalid SVG command or not enough arguments: "'),
  )

  it('writes what it reads', () => {
    expect(pathToString([M(1, 2), C(1, 2, 3, 4, 5, 6), Z()])).toBe('M1,2C1,2,3,4,5,6Z')
    expect(pathToString([A(1, 2, 3, 4, 1, 0, 30)])).toBe('A3,4,30,1,0,1,2')
    expect(pathToString('anything')).toBe('anything')
  })
})

describe('paths', () => {
  it('reduces every command to moves, lines and cubic curves', () => {
    // The control points lie two thirds of the way to (3, 3): (0 + 2 · 3) / 3 = 2 from the start,
    // (6 + 2 · 3) / 3 = 4 in x from the end.
    expect(normalizePathCommands([M(0, 0), Q(3, 3, 6, 0), Z()])).toEqual([M(0, 0), C(2, 2, 4, 2, 6, 0), L(0, 0)])
    const shorthands = normalizePathCommands([
      M(1, 1),
      { type: 'H', x: 5 },
      { type: 'V', y: 7 },
      { type: 'z' },
      L(9, 9),
    ])
    expect(shorthands).toEqual([M(1, 1), L(5, 1), L(5, 7), L(1, 1), L(9, 9)])
    expect(() => normalizePathCommands([A(1, 2, 3)])).toThrow('Unknown command "A"')
  })

  it('keeps radii and rotation of an arc when it is mapped, and rounds to a hundredth', () => {
    expect(transformPath([A(1.234, 2, 3, 4, 1, 0, 30)], scaleMatrix(2))).toEqual([A(2.47, 4, 3, 4, 1, 0, 30)])
    expect(roundPathMut([A(1.234, 2, 3.456, 4, 1, 0, 30.123), Z()])).toEqual([A(1.23, 2, 3.46, 4, 1, 0, 30.123), Z()])
  })

  it('bounds end points only', () => {
    expect(pathBounds([M(0, 0), C(100, 100, -50, -50, 10, 10), Z()])).toEqual({
      left: 0,
      top: 0,
      right: 10,
      bottom: 10,
    })
  })

  it('draws an ellipse from which its box can be read', () => {
    // Any two opposite corners will do. The half width of 15 puts the control points 20 from the
    // middle, at 35 and -5.
    const path = ellipsePath({ x: 30, y: 0 }, { x: 0, y: 20 })
    expect(path).toEqual([M(15, 0), C(35, 0, 35, 20, 15, 20), C(-5, 20, -5, 0, 15, 0), Z()])
    expect(ellipseCornersFromPath(path)).toEqual([
      { x: 0, y: 0 },
      { x: 30, y: 20 },
    ])
  })

  it('takes flat lists of coordinates', () => {
    expect(verticesToPath([1, 2, 3, 4])).toEqual([M(1, 2), L(3, 4), Z()])
    expect(() => verticesToPath([1, 2, 3])).toThrow('Vertices must be even')
  })
})
