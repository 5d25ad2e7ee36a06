/*
 * Pins down the matrix helpers with results worked out by hand, by undoing a mapping and by round
 * trips through text and server form. Exact equality is asked where the arithmetic is exact,
 * closeness to ten digits where sines and cosines come in. The last test is about types, so its
 * findings come from the type checker and not from a run.
 */
import { describe, expect, expectTypeOf, it } from 'vitest'
import {
  composeMatrices,
  IDENTITY_MATRIX,
  invertMatrix,
  type Matrix2D,
  matrixFromServer,
  matrixToServer,
  multiplyMatrices,
  pageRotationMatrix,
  parseCssMatrix,
  quarterTurnMatrix,
  rotationMatrix,
  scaleMatrix,
  toCssMatrix,
  transformPoint,
  translationMatrix,
} from './matrices'
import type { PagePoint, ViewPoint } from './points'

describe('matrices', () => {
  it('applies the first matrix first', () => {
    // The order shows in x: (1 + 10) · 2 = 22 when the move comes first, 1 · 2 + 10 = 12 when the
    // scaling does.
    const moveThenGrow = composeMatrices(translationMatrix(10, 0), scaleMatrix(2))
    const growThenMove = composeMatrices(scaleMatrix(2), translationMatrix(10, 0))
    expect(transformPoint({ x: 1, y: 1 }, moveThenGrow)).toEqual({ x: 22, y: 2 })
    expect(transformPoint({ x: 1, y: 1 }, growThenMove)).toEqual({ x: 12, y: 2 })
  })

  it('undoes what a matrix did, and gives the identity for a singular one', () => {
    const matrix = composeMatrices(rotationMatrix(0.3, { x: 5, y: 7 }), scaleMatrix(2, 3), translationMatrix(4, -1))
    const back = transformPoint(transformPoint({ x: 8, y: 9 }, matrix), invertMatrix(matrix))
    expect(back.x).toBeCloseTo(8, 10)
    expect(back.y).toBeCloseTo(9, 10)
    // The determinant is 2 · 0 - 0 · 0 = 0, so there is nothing to divide by.
    expect(invertMatrix([2, 0, 0, 0, 5, 5])).toEqual(IDENTITY_MATRIX)
  })

  it('turns by quarters without rounding errors', () => {
    expect(transformPoint({ x: 20, y: 0 }, quarterTurnMatrix(1, { x: 10, y: 0 }))).toEqual({ x: 10, y: 10 })
    for (const turns of [0, 1, 2, 3]) {
      const centre = { x: 3, y: 8 }
      const exact = quarterTurnMatrix(turns, centre)
      // Only close, since the cosine of π/2 comes out as a tiny number instead of 0.
      for (const [i, value] of rotationMatrix((turns * Math.PI) / 2, centre).entries()) {
        expect(exact[i]).toBeCloseTo(value, 10)
      }
    }
  })

  it.each([
    [0, { x: 10, y: 180 }],
    [1, { x: 20, y: 10 }],
    [2, { x: 90, y: 20 }],
    [3, { x: 80, y: 190 }],
  ])('displays a page turned by %i quarters', (turns, displayed) => {
    // The page is 100 wide and 200 high. Unturned, only y flips: 200 - 20 = 180. Three quarters
    // give 100 - 20 = 80 and 200 - 10 = 190.
    expect(transformPoint({ x: 10, y: 20 }, pageRotationMatrix(turns, 100, 200))).toEqual(displayed)
  })

  it('reads and writes the forms of style sheets and servers', () => {
    expect(parseCssMatrix('matrix(1, 0, 0, 1, 20.5, -3)')).toEqual([1, 0, 0, 1, 20.5, -3])
    const matrix: Matrix2D = [1, 2, 3, 4, 5.25, -6]
    expect(parseCssMatrix(toCssMatrix(matrix))).toEqual(matrix)
    expect(matrixFromServer(matrixToServer(matrix))).toEqual(matrix)
  })

  it('keeps the spaces of points apart', () => {
    const toView: Matrix2D<'page', 'view'> = [2, 0, 0, 2, 0, 0]
    const onPage: PagePoint = { x: 1, y: 2 }
    expectTypeOf(transformPoint(onPage, toView)).toExtend<ViewPoint>()
    expectTypeOf(transformPoint(onPage, toView)).not.toExtend<PagePoint>()
    // @ts-expect-error a point of the view isn't one of the page
    transformPoint(transformPoint(onPage, toView), toView)
    // @ts-expect-error the first matrix leads to the view, the second starts on the page
    multiplyMatrices(toView, toView)
  })
})
