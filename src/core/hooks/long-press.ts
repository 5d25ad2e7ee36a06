import { type MouseEvent, type PointerEvent, useEffect, useRef } from 'react'

export const LONG_PRESS_MS = 500
/** Pixels that a resting finger may move */
export const JITTER = 10

interface Press {
  readonly left: number
  readonly top: number
  /** While the finger rests */
  timer?: ReturnType<typeof setTimeout> | undefined
  isLong: boolean
}

/** Hears of a finger that rests, and of the other mouse button. Not every browser tells of both by a context menu. */
export function useLongPress(onLongPress: (at: Pick<Press, 'left' | 'top'>) => void) {
  const press = useRef<Press>(null)
  function cancel(): void {
    clearTimeout(press.current?.timer)
    if (press.current) press.current.timer = undefined
  }
  useEffect(() => () => clearTimeout(press.current?.timer), [])
  return {
    onPointerDown({ clientX: left, clientY: top, pointerType, isPrimary }: PointerEvent) {
      cancel()
      const started: Press = { left, top, isLong: false }
      press.current = started
      if (pointerType === 'mouse' || !isPrimary) return
      started.timer = setTimeout(() => {
        started.isLong = true
        onLongPress({ left, top })
      }, LONG_PRESS_MS)
    },
    onPointerMove({ clientX, clientY }: PointerEvent) {
      const { left = 0, top = 0 } = press.current ?? {}
      if (Math.hypot(clientX - left, clientY - top) > JITTER) cancel()
    },
    onPointerUp: cancel,
    onPointerCancel: cancel,
    onClickCapture(event: MouseEvent) {
      // The finger that has rested is let go.
      if (!press.current?.isLong) return
      press.current.isLong = false
      event.preventDefault()
      event.stopPropagation()
    },
    onContextMenu(event: MouseEvent) {
      event.preventDefault()
      const isFinger = press.current?.timer !== undefined
      cancel()
      if (press.current?.isLong) return
      if (press.current) press.current.isLong = isFinger
      onLongPress({ left: event.clientX, top: event.clientY })
    },
  }
}
