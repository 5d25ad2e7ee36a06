/*
 * Darkens the area and outlines each place from DROP_PLACEMENTS, with a stronger fill for the
 * current drag.target. The boxes come from placeOf, as in nearestPlacement, which however widens
 * the top one to the whole edge when it measures distances.
 */
import { cx } from '@/ui/style/class-names'
import { DROP_PLACEMENTS, placeOf, type Room } from './placement'
import type { ToolbarDrag } from './use-toolbar-drag'

interface DropPlacesProps {
  readonly room: Room
  readonly drag: ToolbarDrag
}

/** Where a dragged toolbar can be dropped, over the darkened pages */
export const DropPlaces = ({ room, drag }: DropPlacesProps) => (
  <div className="absolute inset-0 animate-in bg-black/80 fade-in-0">
    {DROP_PLACEMENTS.map((placement) => (
      <div
        key={placement}
        data-toolbar-anchor={placement}
        className={cx(
          'absolute border border-dashed border-primary-400',
          placement !== 'rightDock' && 'rounded-lg',
          placement === drag.target ? 'bg-primary-500/60' : 'bg-primary-500/30',
        )}
        style={{ ...placeOf(placement, room, drag.length) }}
      />
    ))}
  </div>
)
