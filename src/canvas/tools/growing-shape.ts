import { isAreaType } from '@/annotations/kinds'
import type { AnnotationType } from '@/annotations/vocabulary'
import { type Path, pointsToPath, roundPath } from '@/core/geometry/path-commands'
import type { PagePoint } from '@/core/geometry/points'
import { ensurePositiveArea, isSelfIntersecting } from '@/core/geometry/polygons'

/** The markups that are set point by point */
export type ShapeType = Extract<AnnotationType, 'polyLine' | 'polyLength' | 'polygon' | 'area' | 'rectangleArea'>

/** How such a shape ends: where it is, or back at its first point */
export type Ending = 'complete' | 'close'

export type Refusal = 'invalid' | 'not-enough-vertices'

type Points = readonly PagePoint[]

const FEWEST_TO_CLOSE = 3

export const isOpenShape = (type: ShapeType): boolean => type === 'polyLine' || type === 'polyLength'

export const fewestVertices = (type: ShapeType): number => (isOpenShape(type) ? 2 : FEWEST_TO_CLOSE)

/** What the first drag draws; open shapes get their first segment by it. */
export function rectangleTypeOf(type: ShapeType): 'rectangle' | 'rectangleArea' | null {
  if (isOpenShape(type)) return null
  return type === 'polygon' ? 'rectangle' : 'rectangleArea'
}

export function shapePath(type: ShapeType, points: Points): Path {
  const ordered = type === 'polygon' ? ensurePositiveArea(points) : points
  return roundPath(pointsToPath(ordered, !isOpenShape(type)))
}

/** A chain that has come back to where it began is judged without its last point. */
function withoutReturn(points: Points): Points {
  const [first] = points
  const last = points.at(-1)
  return points.length > 1 && first?.x === last?.x && first?.y === last?.y ? points.slice(0, -1) : points
}

/** Nobody could say how large an area is that crosses itself. */
const crossesItself = (type: ShapeType, points: Points, isClosed: boolean) =>
  isAreaType(type) && isSelfIntersecting(points, isClosed)

/** The last point has led the line across itself, and no further point can mend that. */
export const isLastPointInvalid = (type: ShapeType, points: Points): boolean =>
  crossesItself(type, withoutReturn(points), false)

/** Why the shape can't end now in one way or the other */
export function refusalsOf(type: ShapeType, points: Points): Readonly<Record<Ending, Refusal | null>> {
  const chain = withoutReturn(points)
  const refusal = (fewest: number, isClosed: boolean): Refusal | null => {
    if (crossesItself(type, chain, isClosed)) return 'invalid'
    return chain.length < fewest ? 'not-enough-vertices' : null
  }
  return { complete: refusal(fewestVertices(type), !isOpenShape(type)), close: refusal(FEWEST_TO_CLOSE, true) }
}
