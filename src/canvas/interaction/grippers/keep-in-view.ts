import { useCallback, useRef } from 'react'
import { deflateRect, type EdgeRect, offsetInto, offsetRect, rectsOverlap } from '@/core/geometry/rectangles'
import { getViewportClientBox } from '../../viewport/edge-scroll'
import { useViewport, useViewportEvent } from '../../viewport/viewport-context'

/** Screen pixels to the edge of the view */
const MARGIN = 6

/** Out of the way of a control that floats over the page: up or down, whichever is nearer and still in view */
function shiftOff(box: EdgeRect, control: EdgeRect, view: EdgeRect): number {
  if (!rectsOverlap(box, control)) return 0
  const [up, down] = [control.top - MARGIN - box.bottom, control.bottom + MARGIN - box.top]
  const canGoUp = box.top + up >= view.top
  const canGoDown = box.bottom + down <= view.bottom
  if (!canGoUp && !canGoDown) return 0
  return canGoUp && (!canGoDown || -up <= down) ? up : down
}

/**
 * For what belongs to a place on the page but must always be seen whole: moves the element into the free part of the
 * view. Its parent's pixels must be those of the screen.
 */
export function useKeepInView() {
  const viewport = useViewport()
  const element = useRef<HTMLElement>(null)
  const place = useCallback(() => {
    const node = element.current
    const free = viewport && getViewportClientBox(viewport)
    if (!node || !free) return
    node.style.translate = ''
    const view = deflateRect<string>(free, MARGIN)
    const box: EdgeRect = node.getBoundingClientRect()
    let { x, y } = offsetInto(box, view)
    for (const control of viewport.viewer.getFloatingControls()) {
      if (!control.contains(node)) y += shiftOff(offsetRect(box, x, y), control.getBoundingClientRect(), view)
    }
    node.style.translate = `${x}px ${y}px`
  }, [viewport])
  useViewportEvent(viewport, 'onTransform', place)
  useViewportEvent(viewport, 'onResize', place)
  return useCallback(
    (node: HTMLElement | null) => {
      element.current = node
      place()
    },
    [place],
  )
}
