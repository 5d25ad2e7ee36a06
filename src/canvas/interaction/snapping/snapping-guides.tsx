import type { PagePoint } from '@/core/geometry/points'
import { roundTo } from '@/core/values/numbers'
import { GROUND } from '../../graphics/ground'
import { useViewportScale } from '../../viewport/viewport-scale'
import type { SnapGuides } from './snap-result'

/** The same as the cursor's when it snaps */
const SNAPPED_COLOR = '#FD64D2'
const TARGET_COLOR = '#23A868'
const CONTENT_COLOR = '#626975'

const NONE: readonly PagePoint[] = []

/** Half the side of a cross whose arms are four pixels long */
const ARM = 4 * Math.SQRT1_2

function crosses(points: readonly PagePoint[], scale: number): string {
  const arm = ARM / scale
  const at = (x: number, y: number) => `${roundTo(x)} ${roundTo(y)}`
  return points
    .map(
      ({ x, y }) => `M${at(x - arm, y - arm)}L${at(x + arm, y + arm)}M${at(x - arm, y + arm)}L${at(x + arm, y - arm)}`,
    )
    .join('')
}

/**
 * Lines through what lies level, and crosses on what snapped and what it snapped to. The ground keeps their room the same:
 * else the browser would sort all drawings of the page again whenever a guide comes or moves.
 */
export function Snapping({ snapping }: { readonly snapping: SnapGuides }) {
  const scale = useViewportScale()
  const { lines = [], points = NONE, alignPoints = NONE, snapPoints = NONE } = snapping
  return (
    <g id="selection-snap-lines" pointerEvents="none" fill="none">
      <rect {...GROUND} />
      {lines.map(({ axis, value, min, max }) => {
        const [from, to] = [min - 24 / scale, max + 24 / scale]
        const ends =
          axis === 'x' ? { x1: value, x2: value, y1: from, y2: to } : { x1: from, x2: to, y1: value, y2: value }
        return (
          <line
            key={`${axis}${value}`}
            {...ends}
            stroke={SNAPPED_COLOR}
            strokeWidth={1.9 / scale}
            strokeDasharray={5 / scale}
          />
        )
      })}
      <path d={crosses([...snapPoints, ...points, ...alignPoints], scale)} stroke="white" strokeWidth={2.6 / scale} />
      <path d={crosses(snapPoints, scale)} stroke={CONTENT_COLOR} strokeWidth={1.3 / scale} />
      <path d={crosses(points, scale)} stroke={SNAPPED_COLOR} strokeWidth={1.3 / scale} />
      <path d={crosses(alignPoints, scale)} stroke={TARGET_COLOR} strokeWidth={1.3 / scale} />
    </g>
  )
}
