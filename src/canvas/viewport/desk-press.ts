import { useEffect } from 'react'
import { mouseClientPoint } from '@/core/geometry/event-points'
import { distanceToRect } from '@/core/geometry/rectangles'
import { useStableCallback } from '@/core/hooks/callbacks'
import type { ViewportInstance } from './viewport-instance'

/** The page in view that lies nearest to the pointer */
function nearestItem(viewport: ViewportInstance, event: PointerEvent): number | undefined {
  const { x, y } = mouseClientPoint(event)
  const { left, top } = viewport.getBoundingClientRect()
  const distanceOf = (index: number) => {
    const box = viewport.getSceneItemAbsoluteLayout(index)
    return box ? distanceToRect(box, { x: x - left, y: y - top }) : Number.POSITIVE_INFINITY
  }
  const [first, ...others] = viewport.getVisibleItemIndices()
  return first === undefined ? first : others.reduce((a, b) => (distanceOf(b) < distanceOf(a) ? b : a), first)
}

/** Hears presses beside the pages, if this page is the nearest. Fingers aren't heard: there, they move the view. */
export function useDeskPress(
  viewport: ViewportInstance | null,
  itemIndex: number,
  onPress: (press: PointerEvent) => void,
): void {
  const call = useStableCallback(onPress)
  useEffect(() => {
    const container = viewport?.container
    if (!container) return
    const hear = (event: PointerEvent) => {
      const isOnDesk = event.target === container && event.pointerType !== 'touch'
      if (isOnDesk && nearestItem(viewport, event) === itemIndex) call(event)
    }
    // The hand of the viewport would promise that a drag moves the pages.
    const showCursor = (event: PointerEvent) => {
      if (event.target === container) container.style.cursor = 'crosshair'
    }
    container.addEventListener('pointerdown', hear)
    container.addEventListener('pointerover', showCursor)
    return () => {
      container.removeEventListener('pointerdown', hear)
      container.removeEventListener('pointerover', showCursor)
      container.style.cursor = ''
    }
  }, [viewport, itemIndex, call])
}
