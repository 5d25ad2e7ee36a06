import { vectorAngle } from '@/core/geometry/angles'
import { type ClientPoint, scalePoint } from '@/core/geometry/points'
import { svgCursorCss } from '../../graphics/cursors'
import type { ScaleName } from '../selection-geometry'
import { type DisplayPoint, type FrameLayout, hasRoomFor, roomOf } from './frame-layout'
import { Gripper, targetSize } from './gripper'

const GRIPPER_SIZE = 10
/** Screen pixels, mostly towards the selection: the next markup may begin close beside a corner. */
const MOUSE_REACH = 7
const MOUSE_SHIFT = 2
/** How far the side grippers of a flat text box stand beside it: there is no room on it. */
const SIDE_GRIPPER_PUSH = 14

/** Fingers may miss a gripper to the outside. Inside, most of a small selection is left to be moved by. */
function touchOffset(outward: DisplayPoint, { width, height }: FrameLayout, isSide: boolean): DisplayPoint {
  const size = targetSize() / 2
  const reach = Math.min(size, Math.min(width, height) / 5)
  // A corner is left along its diagonal.
  return scalePoint(outward, (size - reach) * (isSide ? 1 : Math.SQRT2))
}

const LABELS: Readonly<Record<ScaleName, string>> = {
  scaleTC: 'Top Scale Gripper',
  scaleBC: 'Bottom Scale Gripper',
  scaleRC: 'Right Scale Gripper',
  scaleLC: 'Left Scale Gripper',
  scaleBR: 'Bottom Right Scale Gripper',
  scaleBL: 'Bottom Left Scale Gripper',
  scaleTR: 'Top Right Scale Gripper',
  scaleTL: 'Top Left Scale Gripper',
}

const ARROW = 'M3 15h24M8 9l-6 6 6 6M22 9l6 6-6 6'

/** An arrow both ways along the direction in which the gripper can be dragged */
function scaleCursor(direction: DisplayPoint): string {
  const angle = Math.round((vectorAngle(direction) * 180) / Math.PI)
  const line = (color: string, width: number) => `<path d="${ARROW}" stroke="${color}" stroke-width="${width}"/>`
  const arrows = `<g transform="rotate(${angle} 15 15)">${line('white', 6)}${line('black', 3)}</g>`
  const size = 'width="18" height="18" viewBox="0 0 30 30"'
  const lines = 'fill="none" stroke-linecap="round" stroke-linejoin="round"'
  return svgCursorCss(`<svg xmlns="http://www.w3.org/2000/svg" ${size} ${lines}>${arrows}</svg>`, 9, 9, 'ne-resize')
}

interface ScaleGrippersProps {
  readonly layout: FrameLayout
  readonly scale: number
  readonly hasText: boolean
  readonly isInactive: boolean
  readonly onPress: (name: ScaleName, event: PointerEvent, center: ClientPoint) => void
}

export function ScaleGrippers({ layout, scale, hasText, isInactive, onPress }: ScaleGrippersProps) {
  const room = roomOf(layout)
  const isPushed = hasText && room.isNarrowY
  const reach = Math.min(MOUSE_REACH, Math.min(layout.width, layout.height) / 5)
  return (Object.keys(LABELS) as ScaleName[]).map((name) => {
    const { point, outward } = layout.grippers[name]
    const isSide = name.endsWith('C')
    const inside = scalePoint(outward, -MOUSE_SHIFT * (isSide ? 1 : Math.SQRT2))
    const push = isPushed && (name === 'scaleLC' || name === 'scaleRC') ? SIDE_GRIPPER_PUSH : 0
    return (
      <Gripper
        key={name}
        label={LABELS[name]}
        point={point}
        scale={scale}
        offset={{ x: outward.x * push, y: outward.y * push }}
        width={isSide ? 2 * GRIPPER_SIZE : GRIPPER_SIZE}
        height={isSide ? 0.6 * GRIPPER_SIZE : GRIPPER_SIZE}
        along={isSide ? { x: -outward.y, y: outward.x } : undefined}
        touchOffset={touchOffset(outward, layout, isSide)}
        cursor={scaleCursor(outward)}
        isInactive={isInactive || !hasRoomFor(name, room, hasText)}
        onPress={(event, center) => onPress(name, event, center)}
      >
        {/* The pointer that has just finished drawing rests there, at the edge of the mark. */}
        <circle cx={inside.x} cy={inside.y} r={reach} fill="transparent" />
      </Gripper>
    )
  })
}
