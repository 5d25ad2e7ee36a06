import { type Degrees, normalizeDegrees, type Radians, radiansToDegrees } from '@/core/geometry/angles'
import { offsetPoint, pointBeyond, scalePoint, subtractPoints } from '@/core/geometry/points'
import { type Quad, quadHeight, quadWidth } from '@/core/geometry/quads'
import { nearlyEqual, roundTo } from '@/core/values/numbers'
import { clockwiseDegrees } from '../selection-geometry'
import type { DisplayPoint, FrameLayout } from './frame-layout'

const AXIS_COLOR = '#CACBCE'
const TURNED_COLOR = '#68CEFF'
/** Something lies just as it should: upright, level or square. */
const EXACT_COLOR = '#FFF2AB'

interface GuideLineProps {
  readonly from: DisplayPoint
  readonly to: DisplayPoint
  readonly scale: number
  readonly color: string
  readonly isDashed?: boolean
}

/** Seen on white paper and on dark drawings alike */
const GuideLine = ({ from, to, scale, color, isDashed = false }: GuideLineProps) => {
  const line = { x1: from.x, y1: from.y, x2: to.x, y2: to.y, strokeDasharray: isDashed ? 6 / scale : undefined }
  return (
    <>
      <line {...line} stroke="#2B313C" strokeOpacity={0.55} strokeWidth={4 / scale} />
      <line {...line} stroke={color} strokeWidth={2 / scale} />
    </>
  )
}

// ---- turning ----

/** Screen pixels beyond the selection */
const ROTATION_GUIDE_MARGIN = 80
const LABEL_INSET = 28

interface RotationGuideProps {
  /** The selection before it was turned, and now */
  readonly before: FrameLayout
  readonly layout: FrameLayout
  readonly scale: number
  /** Of the selection on the page, counter-clockwise */
  readonly rotation: Radians
}

export function RotationGuide({ before, layout, scale, rotation }: RotationGuideProps) {
  const { center, width, height } = before
  const reach = (Math.max(width, height) / 2 + ROTATION_GUIDE_MARGIN) / scale
  const end = pointBeyond(layout.grippers.scaleTC.point, center, ROTATION_GUIDE_MARGIN / scale)
  const degrees = normalizeDegrees(roundTo(radiansToDegrees(rotation)))

  // Out of the way of the axis that is turned: one corner for each quarter.
  const quarter = Math.floor(degrees / 90)
  const inset = reach - LABEL_INSET / scale
  const x = quarter === 0 || quarter === 1 ? inset : -inset
  const y = quarter === 0 || quarter === 3 ? inset : -inset
  return (
    <g pointerEvents="none">
      <GuideLine
        from={offsetPoint(center, -reach, 0)}
        to={offsetPoint(center, reach, 0)}
        scale={scale}
        color={AXIS_COLOR}
        isDashed
      />
      <GuideLine
        from={offsetPoint(center, 0, -reach)}
        to={offsetPoint(center, 0, reach)}
        scale={scale}
        color={AXIS_COLOR}
        isDashed
      />
      <GuideLine
        from={subtractPoints(scalePoint(center, 2), end)}
        to={end}
        scale={scale}
        color={degrees % 90 === 0 ? EXACT_COLOR : TURNED_COLOR}
      />
      <g
        className="transition-transform duration-250"
        style={{ transform: `translate(${center.x + x}px, ${center.y + y}px) scale(${1 / scale})` }}
      >
        <RotationLabel degrees={degrees} />
      </g>
    </g>
  )
}

const CELL = { width: 42, height: 22 }

/** Clockwise from upright, and from the horizon */
function RotationLabel({ degrees }: { readonly degrees: Degrees }) {
  const fromHorizon = degrees > 180 ? degrees - 270 : 90 - degrees
  const cell = (value: Degrees, x: number, fill: string) => (
    <>
      <rect x={x} y={-CELL.height / 2} {...CELL} fill={fill} />
      <text
        x={x + CELL.width / 2 + 2}
        dy="0.36em"
        fill="white"
        fontSize={13}
        fontWeight={800}
        textAnchor="middle"
        className="tabular-nums"
      >
        {roundTo(value)}°
      </text>
    </>
  )
  return (
    <g style={{ clipPath: `inset(0 round 3px)` }}>
      {cell(clockwiseDegrees(degrees), -CELL.width, '#3E4554')}
      {cell(fromHorizon, 0, 'black')}
      <rect
        x={-CELL.width}
        y={-CELL.height / 2}
        width={2 * CELL.width}
        height={CELL.height}
        rx={3}
        fill="none"
        stroke="#626975"
        strokeWidth={2}
      />
    </g>
  )
}

// ---- scaling ----

const SQUARE_TOLERANCE = 0.001
const DIAGONAL_REACH = 60

export const isSquare = (quad: Quad): boolean => nearlyEqual(quadWidth(quad), quadHeight(quad), SQUARE_TOLERANCE)

interface SquareScaleGuideProps {
  readonly quad: Quad<'display'>
  readonly scale: number
  /** The gripper */
  readonly name: string
}

/** The diagonal along which a selection grows that keeps its proportions */
export function SquareScaleGuide({ quad, scale, name }: SquareScaleGuideProps) {
  const isRising = name === 'scaleTL' || name === 'scaleBR'
  const [from, to] = isRising ? [quad.topRight, quad.bottomLeft] : [quad.topLeft, quad.bottomRight]
  const reach = DIAGONAL_REACH / scale
  return (
    <g pointerEvents="none">
      <GuideLine
        from={pointBeyond(from, to, reach)}
        to={pointBeyond(to, from, reach)}
        scale={scale}
        color={AXIS_COLOR}
        isDashed
      />
      <GuideLine from={from} to={to} scale={scale} color={EXACT_COLOR} />
    </g>
  )
}
