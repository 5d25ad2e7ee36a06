import { Slot } from 'radix-ui'
import { type ComponentProps, type MouseEvent, type PointerEvent as ReactPointerEvent, useRef, useState } from 'react'
import { refCurrent } from '@/core/hooks/refs'
import { useLatestRef } from '@/core/hooks/values'
import { cx } from '../../style/class-names'

export interface Displacement {
  readonly x: number
  readonly y: number
}
export type DragCallback = (moved: Displacement, start: ReactPointerEvent<HTMLElement>, event: PointerEvent) => void

type RootTarget = EventTarget | null | { readonly current: EventTarget | null }

export interface DragCallbacks {
  onDragStart?: DragCallback | undefined
  onDragMove?: DragCallback | undefined
  onDragEnd?: DragCallback | undefined
}

export interface DraggableProps extends Omit<ComponentProps<'div'>, keyof DragCallbacks>, DragCallbacks {
  /** What hears the moves: by default the window. */
  roots?: readonly RootTarget[]
  /** Pixels that the pointer must go beyond before a drag starts */
  threshold?: number
  mouseThreshold?: number
  penThreshold?: number
  touchThreshold?: number
  dragDisabled?: boolean
  /** Draws the only child in place of a "div". */
  asChild?: boolean
}

/** The click that ends a drag comes a moment after the pointer has gone up. */
const CLICK_GRACE_MS = 20

const WINDOW: readonly RootTarget[] = typeof window === 'undefined' ? [] : [window]

/** Tells of drags on one element; a drag's end is no click, neither here nor for what lies around. */
export function Draggable({
  roots = WINDOW,
  threshold = 6,
  mouseThreshold = 3,
  penThreshold = threshold,
  touchThreshold = threshold,
  dragDisabled = false,
  asChild = false,
  onPointerDown,
  onDragStart,
  onDragMove,
  onDragEnd,
  onClick,
  className,
  ...rest
}: DraggableProps) {
  const [isDragging, setIsDragging] = useState(false)
  const thresholds: Record<string, number> = { mouse: mouseThreshold, pen: penThreshold, touch: touchThreshold }
  const latest = useLatestRef({ thresholds, threshold, dragDisabled, onDragStart, onDragMove, onDragEnd })
  const isUnderWay = useRef(false)
  const stopTracking = useRef<() => void>(undefined)

  function track(start: ReactPointerEvent<HTMLElement>) {
    const targets = roots.map((root) => refCurrent(root) as EventTarget | null).filter((target) => target !== null)
    const movedTo = (event: PointerEvent) => ({ x: event.clientX - start.clientX, y: event.clientY - start.clientY })
    const tell = (name: keyof DragCallbacks, event: PointerEvent) => {
      if (!latest.current.dragDisabled) latest.current[name]?.(movedTo(event), start, event)
    }
    const listeners: Record<string, (event: PointerEvent) => void> = {
      pointermove(event) {
        if (event.pointerId !== start.pointerId) return
        if (isUnderWay.current) return tell('onDragMove', event)
        const { x, y } = movedTo(event)
        const limit = latest.current.thresholds[event.pointerType] ?? latest.current.threshold
        if (Math.hypot(x, y) <= limit) return
        isUnderWay.current = true
        setIsDragging(true)
        tell('onDragStart', event)
      },
      pointerup: end,
      // The browser takes the pointer away for scrolling or when the window loses it: the drag ends where it is.
      pointercancel: end,
    }
    function end(event: PointerEvent) {
      if (event.pointerId !== start.pointerId) return
      stopTracking.current?.()
      if (!isUnderWay.current) return
      tell('onDragEnd', event)
      setIsDragging(false)
      setTimeout(() => {
        isUnderWay.current = false
      }, CLICK_GRACE_MS)
    }
    function listen(change: 'addEventListener' | 'removeEventListener') {
      for (const target of targets) {
        for (const [type, listener] of Object.entries(listeners)) target[change](type, listener as EventListener)
      }
    }
    stopTracking.current?.()
    listen('addEventListener')
    stopTracking.current = () => listen('removeEventListener')
  }

  const Component = asChild ? Slot.Root : 'div'
  return (
    <Component
      data-dragging={isDragging}
      className={cx(!dragDisabled && 'cursor-grab touch-pinch-zoom active:cursor-grabbing', className)}
      onPointerDown={(event: ReactPointerEvent<HTMLDivElement>) => {
        onPointerDown?.(event)
        if (!event.defaultPrevented) track(event)
      }}
      onClick={(event: MouseEvent<HTMLDivElement>) => {
        if (isUnderWay.current) event.stopPropagation()
        else onClick?.(event)
      }}
      {...rest}
    />
  )
}
