import type { Point } from '@/core/geometry/points'
import { clamp } from '@/core/values/numbers'
import { FLOATING_GRID_GAP, TOOLBAR_SIZE } from '../../chrome-metrics'

/** Where the toolbar with the favourites stands: over the pages, or beside them in a dock */
const TOOLBAR_PLACEMENTS = ['top', 'left', 'right', 'bottom', 'rightDock'] as const
export type ToolbarPlacement = (typeof TOOLBAR_PLACEMENTS)[number]

export const isToolbarPlacement = (value: unknown): value is ToolbarPlacement =>
  (TOOLBAR_PLACEMENTS as readonly unknown[]).includes(value)

export const isHorizontalPlacement = (placement: ToolbarPlacement): boolean =>
  placement === 'top' || placement === 'bottom'

/** Menus open away from the edge. */
export const MENU_SIDES = {
  top: 'bottom',
  left: 'right',
  right: 'left',
  bottom: 'top',
  rightDock: 'left',
} as const satisfies Record<ToolbarPlacement, string>

export interface Room {
  readonly width: number
  readonly height: number
}

/** Seven tools, and what stands around them */
const NEEDED_LENGTH = 7 * TOOLBAR_SIZE + 60
/** What floats in the corners has this much of a vertical edge. */
const VERTICAL_RESERVE = 200

/** Between what floats in the corners at the upper and the lower edge */
function middleWidth(width: number): number {
  const inner = width - 2 * FLOATING_GRID_GAP
  return inner - 2 * Math.min(480, 0.3 * inner) - 2 * FLOATING_GRID_GAP
}

export function toolbarFits(placement: ToolbarPlacement, { width, height }: Room): boolean {
  if (placement === 'rightDock') return true
  const free = isHorizontalPlacement(placement)
    ? middleWidth(width) - 40
    : height - 2 * FLOATING_GRID_GAP - VERTICAL_RESERVE
  return free >= NEEDED_LENGTH
}

/** Without room for a choice, it stands at the right. */
export function shownPlacement(wanted: ToolbarPlacement, { width, height }: Room, isPhone: boolean): ToolbarPlacement {
  if (isPhone) return height < 400 ? 'top' : 'right'
  return width < 960 && wanted !== 'rightDock' ? 'right' : wanted
}

// ---- dragging ----

export interface Box extends Room {
  readonly left: number
  readonly top: number
}

/** Where the toolbar can be dropped. At the lower edge, it would cover what floats there. */
export const DROP_PLACEMENTS = ['top', 'left', 'right', 'rightDock'] as const satisfies readonly ToolbarPlacement[]

/** Where a toolbar of this length would stand */
export function placeOf(placement: ToolbarPlacement, room: Room, length: number): Box {
  const gap = FLOATING_GRID_GAP
  const size = TOOLBAR_SIZE
  if (placement === 'rightDock') return { left: room.width - size, top: 0, width: size, height: room.height }
  if (isHorizontalPlacement(placement)) {
    const width = Math.min(length, room.width - 2 * gap)
    const top = placement === 'top' ? gap : room.height - gap - size
    return { left: (room.width - width) / 2, top, width, height: size }
  }
  const height = Math.min(length, room.height - VERTICAL_RESERVE)
  // Beside the dock, so that both can be told apart
  const left = placement === 'left' ? gap : room.width - gap - 2 * size
  return { left, top: (room.height - height) / 2, width: size, height }
}

const SNAP_DISTANCE = 160

const distanceTo = ({ left, top, width, height }: Box, { x, y }: Point) =>
  Math.hypot(x - clamp(x, left, left + width), y - clamp(y, top, top + height))

/** The place under the pointer or near it; far from all of them, the toolbar goes back. */
export function nearestPlacement(at: Point, room: Room, length: number): ToolbarPlacement | null {
  const [nearest] = DROP_PLACEMENTS.map((placement) => {
    const box = placeOf(placement, room, length)
    // The upper edge is one long target.
    const target = placement === 'top' ? { ...box, left: 0, width: room.width } : box
    return { placement, distance: distanceTo(target, at) }
  }).toSorted((a, b) => a.distance - b.distance)
  return nearest && nearest.distance <= SNAP_DISTANCE ? nearest.placement : null
}
