import { type ReactNode, useEffect, useRef } from 'react'
import { useViewport, useViewportEvent } from './viewport-context'

interface OffScaleProps {
  /** Of the content, in the page's units; together with a limit in the same units */
  readonly size?: number
  readonly maxSize?: number
  readonly children: ReactNode
}

/** Keeps its content at the same size on the screen, however far the page is zoomed. */
export function OffScale({ size, maxSize = Number.POSITIVE_INFINITY, children }: OffScaleProps) {
  const viewport = useViewport()
  const group = useRef<SVGGElement>(null)
  function update() {
    const scale = 1 / (viewport?.getScale() || 1)
    const bounded = size ? Math.min(scale, maxSize / size) : scale
    if (group.current) group.current.style.transform = `scale(${bounded})`
  }
  useEffect(update)
  useViewportEvent(viewport, 'onTransform', update)
  return (
    <g ref={group} style={{ transformBox: 'fill-box', transformOrigin: 'center center' }}>
      {children}
    </g>
  )
}
