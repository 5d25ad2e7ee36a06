import { clamp } from '@/core/values/numbers'

/** In the window */
export type WindowRect = Pick<DOMRect, 'left' | 'top' | 'right' | 'bottom'>

interface BoxSize {
  readonly width: number
  readonly height: number
}

/** From a box to the edges of its room, and to what it keeps clear of */
export const POPOVER_BOUNDS_MARGIN = 10
const TARGET_GAP = 12
/** A box wants this much beyond it, for the menus that open from it. */
const SPARE_ROOM = 140

interface Placement {
  readonly target: WindowRect
  readonly bounds: WindowRect
  readonly size: BoxSize
  readonly avoid?: readonly WindowRect[]
}

/** Puts a box above or below a target, in the middle of it, where it covers nothing that it should keep clear of. */
export function placePopoverNearTarget({ target, bounds, size, avoid = [] }: Placement) {
  const { width, height } = size
  const margin = POPOVER_BOUNDS_MARGIN
  const centered = (target.left + target.right - width) / 2
  const left = Math.max(bounds.left + margin, Math.min(centered, bounds.right - margin - width))
  const [minTop, maxTop] = [bounds.top + margin, bounds.bottom - margin - height]

  const hits = (top: number) =>
    avoid.filter(
      (area) =>
        left - margin < area.right &&
        left + width + margin > area.left &&
        top - margin < area.bottom &&
        top + height + margin > area.top,
    )
  const fits = (top: number) => top >= minTop && top <= maxTop && hits(top).length === 0
  const isRoomy = (top: number) =>
    fits(top) && (top >= target.bottom ? top + height + SPARE_ROOM <= bounds.bottom : top - SPARE_ROOM >= bounds.top)

  const [above, below, inside] = [target.top - TARGET_GAP - height, target.bottom + TARGET_GAP, target.top + TARGET_GAP]
  const inRoom = (top: number) => clamp(top, minTop, Math.max(minTop, maxTop))

  function besideObstacle(): number {
    const start = inRoom(above)
    const candidates = hits(start)
      .flatMap((area) => [inRoom(area.bottom + margin), inRoom(area.top - height - margin)])
      .sort((a, b) => Math.abs(a - above) - Math.abs(b - above))
    return candidates.find((top) => hits(top).length === 0) ?? start
  }
  const top = [above, below].find(isRoomy) ?? [above, below, inside].find(fits) ?? besideObstacle()
  return { left, top, side: top >= target.bottom ? ('bottom' as const) : ('top' as const) }
}
