import { useLayoutEffect, useState } from 'react'
import type { Sides } from '@/core/geometry/rectangles'
import { POPOVER_BOUNDS_MARGIN as MARGIN } from './popover-placement'

interface MenuBounds {
  readonly collisionBoundary: Element
  readonly collisionPadding: Sides
}

const isSame = (a: Sides, b: Sides | undefined) => a.top === b?.top && a.bottom === b.bottom

/** Keeps the menu of a toolbar over the pages, clear of the banners and bars that float above and below them. */
export function useMenuBounds(isOpen: boolean): MenuBounds | undefined {
  const [bounds, setBounds] = useState<MenuBounds>()
  useLayoutEffect(() => {
    const grid = isOpen ? document.querySelector('[data-floating-grid]') : null
    if (!grid) return setBounds(undefined)
    const slots = [...grid.querySelectorAll<HTMLElement>('[data-floating-slot]')]
    function measure() {
      if (!grid) return
      const around = grid.getBoundingClientRect()
      const boxes = (edge: 'top' | 'bottom') =>
        slots
          .filter(({ dataset }) => dataset.floatingSlot?.startsWith(edge))
          .map((slot) => slot.getBoundingClientRect())
          .filter(({ height }) => height > 0)
      const top = Math.max(around.top, ...boxes('top').map((box) => box.bottom)) - around.top + MARGIN
      const bottom = around.bottom - Math.min(around.bottom, ...boxes('bottom').map((box) => box.top)) + MARGIN
      const collisionPadding = { top, bottom, left: MARGIN, right: MARGIN }
      setBounds((last) =>
        isSame(collisionPadding, last?.collisionPadding) ? last : { collisionBoundary: grid, collisionPadding },
      )
    }
    const observer = new ResizeObserver(measure)
    for (const element of [grid, ...slots]) observer.observe(element)
    measure()
    return () => observer.disconnect()
  }, [isOpen])
  return bounds
}
