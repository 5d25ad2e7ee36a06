// Lines that lead from a remark to what it is about

import {
  composeMatrices,
  type Matrix2D,
  rotationMatrix,
  scaleMatrix,
  translationMatrix,
} from '@/core/geometry/matrices'
import { pointsToPath } from '@/core/geometry/path-commands'
import { type Point, pointDistance } from '@/core/geometry/points'
import { smoothPath } from '../curves'
import type { Block, Shape } from '../records'

interface LeaderLine {
  /** From the arrow's tip on */
  readonly points: readonly Point[]
  readonly isSmooth: boolean
  /** Of the arrow; 0 for none */
  readonly size: number
  /** In place of the usual one: it points to the right, and is one unit long. */
  readonly arrow?: Block | undefined
}

/** The usual one is three times as long as it is wide. */
const HALF_WIDTH = 1 / 6

function arrowShape(tip: Point, from: Point, size: number, block: Block | undefined): Shape {
  const angle = Math.atan2(tip.y - from.y, tip.x - from.x)
  const place: Matrix2D = composeMatrices(scaleMatrix(size), rotationMatrix(angle), translationMatrix(tip.x, tip.y))
  if (block) return { kind: 'insert', block, places: [place], texts: [] }
  const [cos, sin] = [Math.cos(angle) * size, Math.sin(angle) * size]
  const corner = (side: number) => ({ x: tip.x - cos - sin * side, y: tip.y - sin + cos * side })
  return { kind: 'area', path: pointsToPath([tip, corner(HALF_WIDTH), corner(-HALF_WIDTH)], true) }
}

export function leaderShapes({ points, isSmooth, size, arrow }: LeaderLine): Shape[] {
  const [tip, next] = points
  if (!tip || !next) return []
  const line: Shape = { kind: 'stroke', path: isSmooth ? smoothPath(points) : pointsToPath(points) }
  // Where there is no room for it, none is drawn.
  const hasArrow = size > 0 && (isSmooth || pointDistance(tip, next) > size)
  return hasArrow ? [line, arrowShape(tip, next, size, arrow)] : [line]
}
