import { UnexpectedError } from '@/core/errors'
import type { QuarterTurns, Radians } from './angles'
import { type MutablePoint, makePoint, ORIGIN, type Point } from './points'

declare const spaces: unique symbol

/**
 * [a, b, c, d, e, f] maps (x, y) to (a·x + c·y + e, b·x + d·y + f), from one space into another. A matrix without
 * named spaces fits everywhere.
 */
export type Matrix2D<From extends string = string, To extends string = string> = readonly [
  number,
  number,
  number,
  number,
  number,
  number,
] & { [spaces]?(from: From, to: To): void }

export const IDENTITY_MATRIX: Matrix2D = Object.freeze([1, 0, 0, 1, 0, 0] as const)

/** The first matrix is applied first. */
export const multiplyMatrices = <A extends string, B extends string, C extends string>(
  [a1, b1, c1, d1, e1, f1]: Matrix2D<A, B>,
  [a2, b2, c2, d2, e2, f2]: Matrix2D<NoInfer<B>, C>,
): Matrix2D<A, C> => [
  a2 * a1 + c2 * b1,
  b2 * a1 + d2 * b1,
  a2 * c1 + c2 * d1,
  b2 * c1 + d2 * d1,
  a2 * e1 + c2 * f1 + e2,
  b2 * e1 + d2 * f1 + f2,
]

/** The first matrix is applied first. Where the result leads from one named space to another, say so: `<'page', 'view'>`. */
export const composeMatrices = <From extends string = string, To extends string = string>(
  ...matrices: readonly Matrix2D[]
): Matrix2D<From, To> =>
  matrices.length === 0 ? IDENTITY_MATRIX : matrices.reduce((product, m) => multiplyMatrices(product, m))

/** A singular matrix has no inverse and gives the identity. */
export function invertMatrix<From extends string, To extends string>([a, b, c, d, e, f]: Matrix2D<From, To>): Matrix2D<
  To,
  From
> {
  const det = a * d - b * c
  if (det === 0) return IDENTITY_MATRIX
  return [d / det, -b / det, -c / det, a / det, (c * f - d * e) / det, (b * e - a * f) / det]
}

export const transformXY = <To extends string>(
  x: number,
  y: number,
  [a, b, c, d, e, f]: Matrix2D<string, To>,
): Point<To> => ({ x: a * x + c * y + e, y: b * x + d * y + f })

export const transformPoint = <From extends string, To extends string>(
  p: Point<NoInfer<From>>,
  m: Matrix2D<From, To>,
): Point<To> => transformXY(p.x, p.y, m)

/** The point keeps its type: use it within one space. */
function transformPointMut<P extends MutablePoint>(p: P, [a, b, c, d, e, f]: Matrix2D): P {
  const { x, y } = p
  p.x = a * x + c * y + e
  p.y = b * x + d * y + f
  return p
}

export function transformPointsMut<L extends readonly MutablePoint[]>(points: L, m: Matrix2D): L {
  for (const p of points) transformPointMut(p, m)
  return points
}

export const translationMatrix = (dx: number, dy: number): Matrix2D => [1, 0, 0, 1, dx, dy]
export const translationFromPoint = (p: Point) => translationMatrix(p.x, p.y)

export function rotationMatrix(radians: Radians = 0, { x, y }: Point = ORIGIN): Matrix2D {
  const cos = Math.cos(radians)
  const sin = Math.sin(radians)
  return [cos, sin, -sin, cos, x * (1 - cos) + y * sin, y * (1 - cos) - x * sin]
}

/** Exact, where a rotation by π/2 is off by a tiny amount. */
export function quarterTurnMatrix(turns: QuarterTurns = 0, { x, y }: Point = ORIGIN): Matrix2D {
  if (turns === 0) return IDENTITY_MATRIX
  if (turns === 1) return [0, 1, -1, 0, x + y, y - x]
  if (turns === 2) return [-1, 0, 0, -1, 2 * x, 2 * y]
  return [0, -1, 1, 0, x - y, y + x]
}

export function rotateVectorQuarterTurns(turns: QuarterTurns, x: number, y: number): MutablePoint {
  if (turns === 0) return makePoint(x, y)
  if (turns === 1) return makePoint(-y, x)
  if (turns === 2) return makePoint(-x, -y)
  if (turns === 3) return makePoint(y, -x)
  throw new UnexpectedError('Unreachable').withData(turns)
}

export const scaleMatrix = (sx: number, sy = sx, { x, y }: Point = ORIGIN): Matrix2D => [
  sx,
  0,
  0,
  sy,
  x * (1 - sx),
  y * (1 - sy),
]
export const uniformScaleMatrix = (s: number, centre: Point = ORIGIN) => scaleMatrix(s, s, centre)
export const flipHorizontalMatrix = (centre: Point = ORIGIN) => scaleMatrix(-1, 1, centre)
export const flipVerticalMatrix = (centre: Point = ORIGIN) => scaleMatrix(1, -1, centre)

/** From the page's own space, y up, to the page as it is displayed, y down. */
export function pageRotationMatrix(turns: QuarterTurns, width: number, height: number): Matrix2D {
  if (turns === 0) return [1, 0, 0, -1, 0, height]
  if (turns === 1) return [0, 1, 1, 0, 0, 0]
  if (turns === 2) return [-1, 0, 0, 1, width, 0]
  return [0, -1, -1, 0, width, height]
}

export const matrixRotation = ([a, b]: Matrix2D = IDENTITY_MATRIX): Radians => Math.atan2(b, a)
export const matrixScaleX = ([a, b]: Matrix2D) => Math.sqrt(a * a + b * b)
export const matrixScaleY = ([, , c, d]: Matrix2D) => Math.sqrt(c * c + d * d)
export const matrixScale = (m: Matrix2D) => Math.sqrt(matrixScaleX(m) * matrixScaleY(m))
export const matrixTranslation = ([, , , , e, f]: Matrix2D) => makePoint(e, f)

/** For views that are neither turned nor skewed: b, c and d don't count. */
export const sameZoomAndOffset = (m1: Matrix2D, m2: Matrix2D) => m1[0] === m2[0] && m1[4] === m2[4] && m1[5] === m2[5]

export const toCssMatrix = (m: Matrix2D) => `matrix(${m.join(',')})`

export function parseCssMatrix(text: string): Matrix2D {
  const [a, b, c, d, e, f] = text.slice('matrix('.length, -1).split(',').map(Number.parseFloat)
  return [a ?? Number.NaN, b ?? Number.NaN, c ?? Number.NaN, d ?? Number.NaN, e ?? Number.NaN, f ?? Number.NaN]
}

export interface EngineMatrix {
  m11: number
  m12: number
  m21: number
  m22: number
  m31: number
  m32: number
}

/** The last three members are constants that stored documents carry; they don't follow the matrix. */
export const matrixToEngine = ([m11, m12, m21, m22, m31, m32]: Matrix2D) => ({
  m11,
  m12,
  m21,
  m22,
  m31,
  m32,
  rotation: 0,
  scaleX: 1,
  determinant: 1,
})
export const matrixFromEngine = (m: EngineMatrix): Matrix2D => [m.m11, m.m12, m.m21, m.m22, m.m31, m.m32]

export interface ServerMatrix {
  M11: number
  M12: number
  M21: number
  M22: number
  M31: number
  M32: number
}

export const matrixToServer = ([M11, M12, M21, M22, M31, M32]: Matrix2D): ServerMatrix => ({
  M11,
  M12,
  M21,
  M22,
  M31,
  M32,
})
export const matrixFromServer = (m: ServerMatrix): Matrix2D => [m.M11, m.M12, m.M21, m.M22, m.M31, m.M32]
