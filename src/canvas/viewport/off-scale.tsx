import { type ReactNode, useEffect, useRef } from 'react'
import { clamp } from '@/core/values/numbers'
import { useViewport, useViewportEvent, useViewportEventDone } from './viewport-context'

interface OffScaleProps {
  /** Of the content, in the page's units; together with a limit in the same units */
  readonly size?: number
  readonly minSize?: number
  readonly maxSize?: number
  /** Waits until the view rests, for content that is costly to draw. */
  readonly atRest?: boolean
  readonly children: ReactNode
}

/** Keeps its content at the same size on the screen, however far the page is zoomed. */
export function OffScale({ size, minSize = 0, maxSize = Number.POSITIVE_INFINITY, atRest, children }: OffScaleProps) {
  const viewport = useViewport()
  const group = useRef<SVGGElement>(null)
  function update() {
    const scale = 1 / (viewport?.getScale() || 1)
    const bounded = size ? clamp(scale, minSize / size, maxSize / size) : scale
    if (group.current) group.current.style.transform = `scale(${bounded})`
  }
  useEffect(update)
  useViewportEvent(atRest ? null : viewport, 'onTransform', update)
  useViewportEventDone(atRest ? viewport : null, 'onTransform', update)
  return (
    <g ref={group} style={{ transformBox: 'fill-box', transformOrigin: 'center center' }}>
      {children}
    </g>
  )
}
