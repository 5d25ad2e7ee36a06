import type { PagePoint } from '@/core/geometry/points'
import { type EdgeRect, rectContainsPoint } from '@/core/geometry/rectangles'
import { nearlyEqual } from '@/core/values/numbers'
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

function compare(snap: AxisSnap, point: MovingPoint, target: MovingPoint, limit: number): void {
  const { axis } = snap
  const distance = Math.abs(point[axis] - target[axis])
  const isTied = nearlyEqual(distance, snap.distance, TOLERANCE)
  if (!isTied && (distance >= snap.distance || distance > limit)) return
  if (!isTied) {
    snap.distance = distance
    snap.point = point
    snap.from = point[axis]
    snap.to = target[axis]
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
}

/** The nearest target along each axis; of equally near ones, the first. */
export function snapToPoints(
  targetLists: Iterable<readonly MovingPoint[]>,
  { points, axes, view, limit, type }: Search,
): readonly AxisSnap[] {
  const snaps = axes.map(axisSnap)
  for (const targets of targetLists) {
    for (const target of targets) {
      if ((type !== undefined && target.type === type) || !rectContainsPoint<string>(view, target)) continue
      for (const point of points) {
        if (Boolean(point.isCenter) !== Boolean(target.isCenter)) continue
        for (const snap of snaps) compare(snap, point, target, limit)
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
  const values = new Map<number, number[]>()
  for (const point of snapped) values.set(point[axis], [...(values.get(point[axis]) ?? []), point[along]])
  return [...values].map(([value, places]) => {
    const level = [...targets].filter((target) => isOnLine(target, { axis, value }))
    const all = [...places, ...level.map((target) => target[along])]
    return { axis, value, min: Math.min(...all), max: Math.max(...all) }
  })
}

export const targetsOnLines = (snaps: readonly AxisSnap[], lines: readonly SnapLine[]): PagePoint[] => {
  const targets = new Set(snaps.flatMap((snap) => [...snap.targets]))
  return [...targets].filter((target) => lines.some((line) => isOnLine(target, line)))
}
