import { lineWidthOf } from '@/annotations/appearance'
import type { QuarterTurns } from '@/core/geometry/angles'
import {
  composeMatrices,
  flipVerticalMatrix,
  quarterTurnMatrix,
  rotateVectorQuarterTurns,
  toCssMatrix,
  translationMatrix,
  uniformScaleMatrix,
} from '@/core/geometry/matrices'
import type { Path as PathCommands } from '@/core/geometry/path-commands'
import { addPoints, type Point } from '@/core/geometry/points'
import { useViewportScale } from '../viewport/viewport-scale'
import type { DrawingProps } from './annotation-outline'
import { drawablePath, Path } from './shapes'

const BADGE_SIZE = 42
const BADGE_DISTANCE = 16
const ICON_SIZE = 24
const WARNING_COLOR = '#E6563D'
const WARNING_TRIANGLE =
  'M335 435H335.333M335 335V235M101.069 568.333H568.93C620.383 568.333 652.443 512.52 626.516 468.077L392.586 67.0511C366.86 22.9507 303.14 22.9507 277.413 67.0511L43.4837 468.077C17.558 512.52 49.616 568.333 101.069 568.333Z'

export interface InvalidPolygonMarkerProps extends DrawingProps {
  /** True for the last point. */
  readonly invalidPoint?: Point | true | null
  readonly turns?: QuarterTurns
}

const lastPoint = (path: PathCommands) => path.findLast((command) => command.type !== 'Z')

/** A badge over the point that makes a shape cross itself, upright and of one size at every zoom. */
export function InvalidPolygonMarker({ invalidPoint, turns = 0, ...drawing }: InvalidPolygonMarkerProps) {
  const scale = useViewportScale()
  const path = drawing.path ?? drawablePath(drawing.annotation)
  const point = invalidPoint === true ? lastPoint(path) : invalidPoint
  const distance = (8 + lineWidthOf(drawing.annotation) / 3) / scale
  return (
    <>
      <Path {...drawing} path={path} />
      {point && (
        <WarningBadge
          at={addPoints<string>(point, rotateVectorQuarterTurns(turns, 0, distance))}
          {...{ scale, turns }}
        />
      )}
    </>
  )
}

function WarningBadge({ at, scale, turns }: { at: Point; scale: number; turns: QuarterTurns }) {
  const transform = composeMatrices(
    translationMatrix(at.x - BADGE_SIZE / 2, at.y - BADGE_SIZE - BADGE_DISTANCE),
    uniformScaleMatrix(1 / scale, at),
    flipVerticalMatrix(at),
    quarterTurnMatrix(turns, at),
  )
  const iconStart = (BADGE_SIZE - ICON_SIZE) / 2
  return (
    <g transform={toCssMatrix(transform)} style={{ filter: 'drop-shadow(0 1px 5px rgba(0,0,0,0.33))' }}>
      <rect width={BADGE_SIZE} height={BADGE_SIZE} rx={100} fill="white" stroke={WARNING_COLOR} strokeWidth={3} />
      <svg
        x={iconStart}
        y={iconStart - 2}
        width={ICON_SIZE}
        height={ICON_SIZE}
        viewBox="0 0 670 602"
        aria-hidden="true"
      >
        <path
          d={WARNING_TRIANGLE}
          fill="none"
          stroke={WARNING_COLOR}
          strokeWidth={80}
          strokeLinecap="round"
          strokeLinejoin="round"
        />
      </svg>
    </g>
  )
}
