import type { Matrix2D } from '@/core/geometry/matrices'
import type { PagePoint } from '@/core/geometry/points'
import { deepEqual } from '@/core/values/deep-equal'
import type { PointerPoint } from '../gripper-transforms'

export type Axis = 'x' | 'y'

/** A line through points that lie level: `x` stands upright at that x, from `min` to `max` of the other axis. */
export interface SnapLine {
  readonly axis: Axis
  readonly value: number
  readonly min: number
  readonly max: number
}

export interface SnapGuides {
  readonly lines?: readonly SnapLine[]
  /** What was moved, where it snapped to. */
  readonly points?: readonly PagePoint[]
  /** What it snapped to. */
  readonly alignPoints?: readonly PagePoint[]
  /** What the page's own drawing offers around it. */
  readonly snapPoints?: readonly PagePoint[]
}

export interface SnapValue extends SnapGuides {
  /** One point has found its place along both axes. */
  readonly snapsToPoint?: boolean
  /** From where things were moved to where they snap. */
  readonly matrix: Matrix2D<'page', 'page'>
  /** The snapped point, where a single one or a vertex is moved. */
  readonly point?: PointerPoint
}

/** The answer from what is known, and a better one once the page's own drawing was searched. */
export interface SnapResult<Value = SnapValue> {
  value: Value
  /** Nothing when the search was given up, or changed nothing. */
  readonly promise?: Promise<Value | null> | undefined
  readonly abort?: AbortController | undefined
}

export const isSnapResult = <Value>(snapped: SnapResult<Value> | Value): snapped is SnapResult<Value> =>
  typeof snapped === 'object' && snapped !== null && 'value' in snapped

export const snapValueOf = <Value>(snapped: SnapResult<Value> | Value): Value =>
  isSnapResult(snapped) ? snapped.value : snapped

const isSameSnap = (a: SnapValue, b: SnapValue) => deepEqual(a.matrix, b.matrix) && deepEqual(a.point, b.point)

/** What comes of a snapped value, now and once more if the search finds a better place. */
export function mapSnapped<Value extends SnapValue, Mapped>(fn: (value: Value, isRefined: boolean) => Mapped) {
  return (snapped: SnapResult<Value>): SnapResult<Mapped> => {
    const mapped: SnapResult<Mapped> = {
      value: fn(snapped.value, false),
      abort: snapped.abort,
      promise: snapped.promise?.then((refined) => {
        if (!refined || isSameSnap(refined, snapped.value)) return null
        mapped.value = fn(refined, true)
        return mapped.value
      }),
    }
    return mapped
  }
}

const join = <T>(a: readonly T[] = [], b: readonly T[] = []) => [...a, ...b]

/** Where both points lie level with the same things, one line leads through all of them. */
function joinLines(lines: readonly SnapLine[]): readonly SnapLine[] {
  const joined = new Map<string, SnapLine>()
  for (const line of lines) {
    const key = `${line.axis}${line.value}`
    const { min, max } = joined.get(key) ?? line
    joined.set(key, { ...line, min: Math.min(min, line.min), max: Math.max(max, line.max) })
  }
  return [...joined.values()]
}

/** Shows the guides of two points that snap each for itself. */
export const mergeSnapValues = (a: SnapValue, b: SnapValue): SnapValue => ({
  ...a,
  lines: joinLines(join(a.lines, b.lines)),
  points: join(a.points, b.points),
  alignPoints: join(a.alignPoints, b.alignPoints),
})
