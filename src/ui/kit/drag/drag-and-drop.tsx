import { type ComponentProps, type ElementType, type PointerEvent as ReactPointerEvent, useEffect, useRef } from 'react'
import { mouseClientPoint } from '@/core/geometry/event-points'
import { ORIGIN, type Point, pointsEqual, subtractPoints } from '@/core/geometry/points'
import { useMergedRefs } from '@/core/hooks/refs'
import { useLatestRef } from '@/core/hooks/values'
import { isTextEntryTarget } from '@/core/keyboard/streams'
import { hasEventMark } from '@/core/messaging/event-marks'
import { cx } from '../../style/class-names'

interface DragHandlers {
  /** Without an event when a long press begins the drag. */
  onStart?: (event?: PointerEvent) => void
  /** How far the pointer is from where it was pressed, and from its last place */
  onMove?: (moved: Point, step: Point, event: PointerEvent) => void
  /** Also after a press that became no drag; `moved` is absent when the pointer never moved. */
  onStop?: (event: PointerEvent, moved: Point | undefined) => void
}

export interface DragAndDropProps extends Omit<ComponentProps<'div'>, keyof DragHandlers>, DragHandlers {
  component?: ElementType
  disabled?: boolean
  /** Else only the primary one drags: the others open menus. */
  anyButton?: boolean
  /** The press belongs to this element alone. */
  stopStartPropagation?: boolean
  /**
   * The drag begins once the pointer has moved a little or was held: after a second, or as many milliseconds. A finger
   * must hold; when it moves at once, it scrolls.
   */
  lazyStart?: boolean | number
}

/** Whether a hand that moved so far may only have clicked. Beyond that, a lazy drag begins. */
export const isClickSlip = ({ x, y }: Point): boolean => Math.max(Math.abs(x), Math.abs(y)) <= 6
const LONG_PRESS_MS = 1000

interface Drag extends DragHandlers {
  readonly disabled: boolean
  readonly lazyStart: boolean | number
}

/** Follows the pointer that was pressed until it is let go, wherever it goes. Abort the result to forget it. */
function followPointer(press: PointerEvent, element: HTMLElement, drag: { readonly current: Drag }): AbortController {
  const { lazyStart } = drag.current
  const anchor = mouseClientPoint(press)
  const end = new AbortController()
  let moved: Point | undefined
  let isDragging = false
  function start(event?: PointerEvent) {
    if (isDragging) return
    isDragging = true
    element.dataset.dragging = 'true'
    drag.current.onStart?.(event)
  }
  function move(event: PointerEvent) {
    if (drag.current.disabled) return
    event.preventDefault()
    const last = moved ?? ORIGIN
    moved = subtractPoints(mouseClientPoint(event), anchor)
    if (!isClickSlip(moved) && event.pointerType !== 'touch') start()
    if (!pointsEqual(moved, last)) drag.current.onMove?.(moved, subtractPoints(moved, last), event)
  }
  function stop(event: PointerEvent) {
    end.abort()
    drag.current.onStop?.(event, moved)
  }
  function listen(type: 'pointermove' | 'pointerup' | 'pointercancel', handle: (event: PointerEvent) => void) {
    const ofThisPointer = (event: PointerEvent) => {
      if (event.pointerId === press.pointerId) handle(event)
    }
    document.addEventListener(type, ofThisPointer, { signal: end.signal })
  }
  listen('pointermove', move)
  listen('pointerup', stop)
  listen('pointercancel', stop)
  const timer = lazyStart === false ? undefined : setTimeout(start, lazyStart === true ? LONG_PRESS_MS : lazyStart)
  end.signal.addEventListener('abort', () => {
    clearTimeout(timer)
    delete element.dataset.dragging
  })
  if (lazyStart === false) start(press)
  return end
}

/** An element that can be grabbed. It doesn't move by itself: `onMove` says how far the pointer went. */
export function DragAndDrop({
  component: Component = 'div',
  disabled = false,
  anyButton = false,
  stopStartPropagation = false,
  lazyStart = false,
  onStart,
  onMove,
  onStop,
  onPointerDown,
  className,
  ref,
  ...rest
}: DragAndDropProps) {
  const drag = useLatestRef<Drag>({ disabled, lazyStart, onStart, onMove, onStop })
  const running = useRef<AbortController>(undefined)
  useEffect(() => () => running.current?.abort(), [])
  const element = useRef<HTMLElement>(null)
  const isLazy = lazyStart !== false
  useEffect(() => {
    if (!isLazy) return
    // The browser asks only those who listened before the finger came whether it may scroll. Chromium doesn't even ask an
    // element over which another one lies that lets presses through, but always the document.
    const holdPage = (event: TouchEvent) => element.current?.dataset.dragging && event.preventDefault()
    document.addEventListener('touchmove', holdPage, { passive: false })
    return () => document.removeEventListener('touchmove', holdPage)
  }, [isLazy])

  function press(event: ReactPointerEvent<HTMLDivElement>) {
    onPointerDown?.(event)
    const { nativeEvent, currentTarget } = event
    if (
      disabled ||
      (event.button !== 0 && !anyButton) ||
      isTextEntryTarget(nativeEvent) ||
      hasEventMark(nativeEvent, 'dragAndDropPrevented')
    )
      return
    if (stopStartPropagation) event.stopPropagation()
    // A second finger doesn't take the drag over.
    if (running.current && !running.current.signal.aborted) return
    running.current = followPointer(nativeEvent, currentTarget, drag)
  }

  return (
    <Component
      ref={useMergedRefs(ref, element)}
      className={cx(
        !disabled && 'cursor-grab data-dragging:cursor-grabbing',
        !disabled && !lazyStart && 'touch-none',
        className,
      )}
      onPointerDown={press}
      {...rest}
    />
  )
}
