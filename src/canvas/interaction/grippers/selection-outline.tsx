import { type Quad, quadToPoints } from '@/core/geometry/quads'
import { useKeyHeld } from '@/core/keyboard/held-keys'
import { GESTURE_STROKE_COLOR, LOCKED_SELECTION_COLOR } from '../../graphics/colors'
import type { DisplayPoint } from './frame-layout'

export const toPolygonPoints = (points: readonly DisplayPoint[]) => points.map(({ x, y }) => `${x},${y}`).join(' ')

interface SelectionOutlineProps {
  readonly quad: Quad<'display'>
  /** What it is moved by */
  readonly grasp: { readonly points: readonly DisplayPoint[]; readonly strokeWidth: number }
  readonly scale: number
  /** Nothing is done to the selection now. */
  readonly isActive: boolean
  readonly isHidden: boolean
  readonly isLocked: boolean
  readonly isLink: boolean
  readonly canMove: boolean
  readonly onPress: (event: PointerEvent) => boolean
}

/** The frame of the selection. It is seen by its line and moved by all that it surrounds. */
export function SelectionOutline(props: SelectionOutlineProps) {
  const { quad, grasp, scale, isActive, isHidden, isLocked, isLink, canMove, onPress } = props
  // With Shift, the press isn't meant for the selection.
  const [isShiftHeld] = useKeyHeld('Shift')
  const cursor = isLink ? 'pointer' : canMove ? 'move' : 'default'
  const width = (isLocked ? 3 : 2) / scale
  return (
    <>
      <polygon
        data-selection-outline
        points={toPolygonPoints(quadToPoints(quad))}
        fill="none"
        stroke={isLocked ? LOCKED_SELECTION_COLOR : GESTURE_STROKE_COLOR}
        strokeWidth={width}
        strokeDasharray={isLocked ? undefined : `${2 * width} ${3 * width}`}
        strokeLinejoin="round"
        opacity={isActive && !isHidden ? 1 : 0}
        pointerEvents="none"
      />
      <polygon
        points={toPolygonPoints(grasp.points)}
        fill="transparent"
        stroke="transparent"
        strokeWidth={grasp.strokeWidth}
        strokeLinejoin="round"
        pointerEvents={isActive ? 'all' : 'none'}
        style={{ cursor: isShiftHeld ? undefined : cursor }}
        onPointerDown={(event) => {
          if (onPress(event.nativeEvent)) event.stopPropagation()
        }}
      />
    </>
  )
}
