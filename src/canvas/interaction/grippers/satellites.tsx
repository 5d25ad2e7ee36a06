import { useRef } from 'react'
import type { ClientPoint } from '@/core/geometry/points'
import type { IconDefinition } from '@/ui/icons/icon-definitions'
import { QlIcon } from '@/ui/icons/ql-icon'
import { type FrameLayout, SATELLITE_DISTANCE, satelliteOffsets } from './frame-layout'
import { Gripper } from './gripper'

export const SATELLITE_SIZE = 21
const ICON_SIZE = 15

interface GripperIconProps {
  readonly icon: IconDefinition
  readonly size?: number
  readonly className?: string
}

export const GripperIcon = ({ icon, size = ICON_SIZE, className = 'text-grey-600' }: GripperIconProps) => (
  <QlIcon icon={icon} x={-size / 2} y={-size / 2} width={size} height={size} className={className} />
)

/** A button beside the selection */
export interface SatelliteButton {
  readonly name: string
  readonly label: string
  readonly icon: IconDefinition
  readonly iconScale?: number
  readonly isActive: boolean
  /** Something else stands in its place in the row. */
  readonly isCovered?: boolean
  readonly onPress?: (event: PointerEvent, center: ClientPoint) => void
  readonly onRelease?: (event: PointerEvent) => void
}

interface SatellitesProps {
  readonly buttons: readonly SatelliteButton[]
  readonly layout: FrameLayout
  readonly scale: number
  /** They are out of the way. */
  readonly isAside?: boolean
}

/** In a row beyond the lowest side of the frame, upright however it is turned */
export function Satellites({ buttons, layout, scale, isAside = false }: SatellitesProps) {
  const { point, outward, along } = layout.row
  const active = buttons.filter(({ isActive }) => isActive)
  const offsets = satelliteOffsets(active.length)
  // A button that goes stays where it was while it fades.
  const places = useRef(new Map<string, number>()).current
  for (const [index, { name }] of active.entries()) places.set(name, offsets[index] ?? 0)
  return buttons.map(({ name, label, icon, iconScale = 1, isActive, isCovered, onPress, onRelease }) => {
    const place = places.get(name) ?? 0
    return (
      <Gripper
        key={name}
        label={label}
        point={point}
        scale={scale}
        offset={{
          x: outward.x * SATELLITE_DISTANCE + along.x * place,
          y: outward.y * SATELLITE_DISTANCE + along.y * place,
        }}
        width={SATELLITE_SIZE}
        touchSize={1.5 * SATELLITE_SIZE}
        isInactive={!isActive || isCovered || isAside}
        isFading
        onPress={onPress}
        onRelease={onRelease}
      >
        <GripperIcon icon={icon} size={ICON_SIZE * iconScale} />
      </Gripper>
    )
  })
}
