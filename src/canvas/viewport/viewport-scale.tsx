import { createContext, type ReactNode, useContext, useRef, useState } from 'react'
import { ScreenPixelContext, widenThinLines } from './thin-lines'
import { useViewportEventDone } from './viewport-context'
import type { ViewportInstance } from './viewport-instance'

const ViewportScaleContext = createContext(1)

/** The scale of the viewport around the component; 1 outside of one. For what keeps its size on the screen. */
export const useViewportScale = () => useContext(ViewportScaleContext)

interface ViewportScaleProviderProps {
  readonly viewport: ViewportInstance | null
  readonly children: ReactNode
}

/** Tells of a new scale once the view rests, so that nothing is drawn again while it zooms. */
export function ViewportScaleProvider({ viewport, children }: ViewportScaleProviderProps) {
  const [scale, setScale] = useState(() => viewport?.getScale() || 1)
  const pixel = useRef(1 / scale)
  useViewportEventDone(viewport, 'onTransform', () => {
    const next = viewport?.getScale() || 1
    if (next === scale) return
    pixel.current = 1 / next
    if (viewport?.container) widenThinLines(viewport.container, pixel.current)
    setScale(next)
  })
  return (
    <ScreenPixelContext value={pixel}>
      <ViewportScaleContext value={scale}>{children}</ViewportScaleContext>
    </ScreenPixelContext>
  )
}
