import { type ReactNode, useEffect, useRef } from 'react'
import { clamp } from '@/core/values/numbers'
import { useViewport, useViewportEvent, useViewportEventDone } from './viewport-context'

interface OffScaleProps {
  /** Of the content, in the page's units; together with a limit in the same units */
  readonly size?: number
  readonly minSize?: number
  readonly maxSize?: number
  readonly children: ReactNode
}

function useOffScale({ size, minSize = 0, maxSize = Number.POSITIVE_INFINITY }: OffScaleProps) {
  const viewport = useViewport()
  const group = useRef<SVGGElement>(null)
  function update() {
    const scale = 1 / (viewport?.getScale() || 1)
    const bounded = size ? clamp(scale, minSize / size, maxSize / size) : scale
    if (group.current) group.current.style.transform = `scale(${bounded})`
  }
  useEffect(update)
  return { viewport, group, update }
}

const STYLE = { transformBox: 'fill-box', transformOrigin: 'center center' } as const

/** Keeps its content at the same size on the screen, however far the page is zoomed. */
export function OffScale(props: OffScaleProps) {
  const { viewport, group, update } = useOffScale(props)
  useViewportEvent(viewport, 'onTransform', update)
  return (
    <g ref={group} style={STYLE}>
      {props.children}
    </g>
  )
}

/** The same once the view rests, for content that is costly to draw. */
export function OffScaleDone(props: OffScaleProps) {
  const { viewport, group, update } = useOffScale(props)
  useViewportEventDone(viewport, 'onTransform', update)
  return (
    <g ref={group} style={STYLE}>
      {props.children}
    </g>
  )
}
