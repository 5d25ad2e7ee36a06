import { createContext, type ReactNode, useContext, useRef, useState } from 'react'
import { ScreenPixelContext, screenPixel, widenThinLines } from './thin-lines'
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
  const pixel = useRef(screenPixel(scale))
  useViewportEventDone(viewport, 'onTransform', () => {
    const next = viewport?.getScale() || 1
    const nextPixel = screenPixel(next)
    if (nextPixel !== pixel.current && viewport?.container) widenThinLines(viewport.container, nextPixel)
    pixel.current = nextPixel
    setScale(next)
  })
  return (
    <ScreenPixelContext value={pixel}>
      <ViewportScaleContext value={scale}>{children}</ViewportScaleContext>
    </ScreenPixelContext>
  )
}
