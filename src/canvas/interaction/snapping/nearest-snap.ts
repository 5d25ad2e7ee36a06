import type { PagePoint } from '@/core/geometry/points'
import { type EdgeRect, rectContainsPoint } from '@/core/geometry/rectangles'
import { groupedBy } from '@/core/values/lists'
import { nearlyEqual } from '@/core/values/numbers'
import { type Aim, knownAround, nearestPlace, type Place } from './nearest-place'
import type { MovingPoint } from './snap-points'
import type { Axis, SnapLine } from './snap-result'

/** Equally far away, or on the same line. */
const TOLERANCE = 0.01

/** What was found for one axis: the nearest pair, and all that are as near. */
export interface AxisSnap {
  readonly axis: Axis
  distance: number
  /** Absent while nothing is near enough. */
  point?: MovingPoint
  from: number
  to: number
  readonly points: Set<MovingPoint>
  readonly targets: Set<PagePoint>
}

const axisSnap = (axis: Axis): AxisSnap => ({
  axis,
  distance: Number.POSITIVE_INFINITY,
  from: 0,
  to: 0,
  points: new Set(),
  targets: new Set(),
})

function join(snap: AxisSnap, distance: number, point: MovingPoint, target: MovingPoint): void {
  const isTied = nearlyEqual(distance, snap.distance, TOLERANCE)
  if (!isTied && distance > snap.distance) return
  if (!isTied) {
    snap.distance = distance
    snap.point = point
    snap.from = point[snap.axis]
    snap.to = target[snap.axis]
    snap.points.clear()
    snap.targets.clear()
  }
  snap.points.add(point)
  snap.targets.add(target)
}

interface Search {
  readonly points: readonly MovingPoint[]
  readonly axes: readonly Axis[]
  /** What can't be seen attracts nothing. */
  readonly view: EdgeRect<'page'>
  readonly limit: number
  /** Targets of this type don't count. */
  readonly type?: string | undefined
  /** For a single point: the place that it hits counts before lines through others that pass still nearer. */
  readonly aim?: Aim | undefined
  readonly isPlainBox?: boolean | undefined
}

/** Points with their coordinates in two rows of numbers: that rules out nearly all of them within microseconds. */
export interface SnapTargets {
  readonly points: readonly MovingPoint[]
  readonly x: Float64Array
  readonly y: Float64Array
}

export const toSnapTargets = (points: readonly MovingPoint[]): SnapTargets => ({
  points,
  x: Float64Array.from(points, (point) => point.x),
  y: Float64Array.from(points, (point) => point.y),
})

/** Those that are level with one of the points, or nearly */
function* levelWith({ x, y }: SnapTargets, moving: SnapTargets, limit: number): Generator<number> {
  for (let target = 0; target < x.length; target++) {
    const [targetX, targetY] = [Number(x[target]), Number(y[target])]
    for (let point = 0; point < moving.x.length; point++) {
      const isLevel =
        Math.abs(Number(moving.x[point]) - targetX) <= limit || Math.abs(Number(moving.y[point]) - targetY) <= limit
      if (isLevel) {
        yield target
        break
      }
    }
  }
}

/** Those of each list that count */
function findTargets(targetLists: readonly SnapTargets[], { points, view, limit, type }: Search): MovingPoint[][] {
  const moving = toSnapTargets(points)
  return targetLists.map((targets) =>
    [...levelWith(targets, moving, limit)].flatMap((index) => {
      const target = targets.points[index]
      return target && (type === undefined || target.type !== type) && rectContainsPoint<string>(view, target)
        ? [target]
        : []
    }),
  )
}

const canMeet = (point: MovingPoint, target: MovingPoint) => Boolean(point.isCenter) === Boolean(target.isCenter)

/** Whether a point that hits the place can lie level with the target there */
const isLevelAt = ({ at, axes }: Place, target: PagePoint, axis: Axis) =>
  axes.includes(axis) ? nearlyEqual(target[axis], at[axis], TOLERANCE) : target !== at

/** The nearest target along each axis; of equally near ones, the first. */
export function snapToPoints(markups: readonly SnapTargets[], drawn: SnapTargets, search: Search): readonly AxisSnap[] {
  const { points, axes, view, limit, aim, isPlainBox = false } = search
  const snaps = axes.map(axisSnap)
  const [ofDrawing = [], ...others] = findTargets([drawn, ...markups], search)
  const ofMarkups = others.flat()
  // Boxes are lined up with one another, also where a plan has corners everywhere.
  const isLinedUp = isPlainBox && ofMarkups.length > 0
  const hit = aim && !isLinedUp ? nearestPlace(ofMarkups, aim, view, limit) : undefined
  // Along a line of the drawing, a point lies level with markups and its own start: the drawing has something everywhere.
  // But hands that draw boxes quickly are ahead of the search for its corners, and find them only so.
  const isAlongLine = aim && hit?.axes.length === 1 && (aim.isLine || knownAround(aim) >= limit)
  const starts = aim?.isLine ? aim.starts : []
  const targets = [...(hit ? [hit.at] : []), ...ofMarkups, ...(isAlongLine ? starts : ofDrawing)]
  for (const target of targets) {
    for (const point of points) {
      if (!canMeet(point, target)) continue
      for (const snap of snaps) {
        const distance = Math.abs(point[snap.axis] - target[snap.axis])
        if (distance <= limit && (!hit || isLevelAt(hit, target, snap.axis))) join(snap, distance, point, target)
      }
    }
  }
  return snaps
}

const otherAxis = { x: 'y', y: 'x' } as const

const isOnLine = (target: PagePoint, { axis, value }: Pick<SnapLine, 'axis' | 'value'>) =>
  nearlyEqual(target[axis], value, TOLERANCE)

/** Lines through the snapped points of an axis and what they lie level with now. */
export function linesThrough({ axis, targets }: AxisSnap, snapped: readonly PagePoint[]): SnapLine[] {
  const along = otherAxis[axis]
  return [...groupedBy(snapped, (point) => point[axis])].map(([value, points]) => {
    const level = [...targets].filter((target) => isOnLine(target, { axis, value }))
    const all = [...points, ...level].map((point) => point[along])
    return { axis, value, min: Math.min(...all), max: Math.max(...all) }
  })
}

export const targetsOnLines = (snaps: readonly AxisSnap[], lines: readonly SnapLine[]): PagePoint[] => {
  const targets = new Set(snaps.flatMap((snap) => [...snap.targets]))
  return [...targets].filter((target) => lines.some((line) => isOnLine(target, line)))
}
