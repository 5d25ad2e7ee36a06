import { type RefObject, useEffect, useRef } from 'react'
import { useViewport, useViewportEvent } from '@/canvas/viewport/viewport-context'

/** Marks the page in view. Written into the elements: the grid isn't drawn anew while the pages scroll. */
export function CurrentPageMark({ grid }: { readonly grid: RefObject<HTMLElement | null> }) {
  const viewport = useViewport()
  const marked = useRef<Element>(null)
  const update = () => {
    const index = viewport?.isReady ? viewport.viewer.getCurrentPage() : -1
    if (marked.current?.isConnected && marked.current.getAttribute('data-page-index') === `${index}`) return
    marked.current?.removeAttribute('aria-current')
    marked.current = grid.current?.querySelector(`[data-page-index="${index}"]`) ?? null
    marked.current?.setAttribute('aria-current', 'page')
  }
  useViewportEvent(viewport, 'onTransform', update)
  useViewportEvent(viewport, 'onSceneChangeEvent', update)
  // Thumbnails come and go with every render.
  useEffect(update)
  return null
}
