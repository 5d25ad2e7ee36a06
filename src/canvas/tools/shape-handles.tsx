import { memo } from 'react'
import type { PageDimensions } from '@/annotations/page-dimensions'
import { transformPoint } from '@/core/geometry/matrices'
import type { PagePoint } from '@/core/geometry/points'
import { boundsOfPoints } from '@/core/geometry/rectangles'
import { ICON_DEFINITIONS } from '@/ui/icons/icon-definitions'
import { SELECTION_COLOR } from '../graphics/colors'
import { Graphics } from '../graphics/graphics'
import type { DisplayPoint } from '../interaction/grippers/frame-layout'
import { Gripper } from '../interaction/grippers/gripper'
import { GripperIcon, SATELLITE_SIZE } from '../interaction/grippers/satellites'
import { useLiveScale } from '../interaction/selection-box'
import { useViewport } from '../viewport/viewport-context'
import { type Ending, refusalsOf, type ShapeType } from './growing-shape'

const POSSIBLE_COLOR = '#00E509'
const REFUSED_COLOR = '#E50005'

interface ShapeHandlesProps {
  readonly points: readonly PagePoint[]
  readonly type: ShapeType
  readonly dimensions: PageDimensions
  /** Something is dragged: the handles are in its way. */
  readonly isBusy: boolean
  readonly onPressVertex: (index: number, press: PointerEvent) => void
  readonly onConfirm: () => void
  readonly onCancel: () => void
}

const MARKER_SIZE = 9
const ENDING_SIZE = 14

/** Screen pixels from the shape, and from the middle of one button to that of the other */
const BUTTON_DISTANCE = 30
const BUTTON_SPACING = 32
/** From the middle between the buttons, sideways */
const LAST_POINT_CLEARANCE = 72

function endingOf(index: number, count: number): Ending | null {
  if (index === 0) return 'close'
  return index === count - 1 ? 'complete' : null
}

/**
 * The middle between the buttons, above or below the shape. The next point is likely to be set near the last one: there,
 * they would catch the click.
 */
function placeButtons(
  places: readonly DisplayPoint[],
  { width, height }: Pick<PageDimensions, 'width' | 'height'>,
  scale: number,
): DisplayPoint {
  const { left, right, top, bottom } = boundsOfPoints(places)
  const middle = { x: (left + right) / 2, y: (top + bottom) / 2 }
  const last = places.at(-1) ?? middle
  const distance = BUTTON_DISTANCE / scale
  const edge = SATELLITE_SIZE / 2 / scale
  const hasRoomBelow = bottom + distance + edge < height
  // Beyond the page's upper edge, they might lie under the application's bar.
  const isAbove = top - distance - edge > 0 && !(last.y < middle.y && hasRoomBelow)
  const clearance = LAST_POINT_CLEARANCE / scale
  const [before, behind] = [last.x - clearance, last.x + clearance]
  const isBefore = before > clearance / 2 && (last.x > middle.x || behind + clearance / 2 > width)
  return {
    x: isBefore ? Math.min(middle.x, before) : Math.max(middle.x, behind),
    y: isAbove ? top - distance : bottom + distance,
  }
}

/**
 * The vertices of a shape that is being drawn, and buttons to keep it or to give it up. They stay as they are while only
 * the pointer moves.
 */
export const ShapeHandles = memo(function ShapeHandles(props: ShapeHandlesProps) {
  const { points, type, dimensions, isBusy, onPressVertex, onConfirm, onCancel } = props
  const scale = useLiveScale(useViewport())
  const refusals = refusalsOf(type, points)
  const places = points.map((point): DisplayPoint => transformPoint(point, dimensions.matrix))
  const beside = placeButtons(places, dimensions, scale)
  const isInvalid = refusals.complete === 'invalid' && refusals.close === 'invalid'
  const canEnd = !refusals.complete || !refusals.close
  return (
    <Graphics.Absolute>
      {places.map((place, index) => {
        const ending = endingOf(index, places.length)
        const refusal = ending && refusals[ending]
        const isPossible = ending !== null && !refusal
        return (
          // biome-ignore lint/suspicious/noArrayIndexKey: a vertex has nothing but its place in the row.
          <g key={index} data-vertex-index={index}>
            <Gripper
              label={isPossible ? `Vertex ${index + 1}, ${ending}` : `Vertex ${index + 1}`}
              point={place}
              scale={scale}
              width={isPossible ? ENDING_SIZE : MARKER_SIZE}
              stroke={isPossible ? POSSIBLE_COLOR : refusal === 'invalid' ? REFUSED_COLOR : SELECTION_COLOR}
              isInactive={isBusy}
              onPress={(press) => onPressVertex(index, press)}
            >
              {isPossible && <GripperIcon icon={ICON_DEFINITIONS.check} size={8} />}
            </Gripper>
          </g>
        )
      })}
      <Gripper
        label="Confirm"
        point={beside}
        offset={{ x: -BUTTON_SPACING / 2, y: 0 }}
        scale={scale}
        width={SATELLITE_SIZE}
        stroke={isInvalid ? REFUSED_COLOR : undefined}
        isInactive={isBusy || !(canEnd || isInvalid)}
        isFading
        onRelease={canEnd ? onConfirm : undefined}
      >
        <title>{isInvalid ? 'Cannot self-intersect' : 'Confirm'}</title>
        <GripperIcon
          icon={isInvalid ? ICON_DEFINITIONS.errorSymbol : ICON_DEFINITIONS.check}
          className={isInvalid ? 'text-negative' : undefined}
        />
      </Gripper>
      <Gripper
        label="Cancel"
        point={beside}
        offset={{ x: BUTTON_SPACING / 2, y: 0 }}
        scale={scale}
        width={SATELLITE_SIZE}
        isInactive={isBusy}
        isFading
        onPress={onCancel}
      >
        <title>Cancel</title>
        <GripperIcon icon={ICON_DEFINITIONS.cancel} size={18} />
      </Gripper>
    </Graphics.Absolute>
  )
})
