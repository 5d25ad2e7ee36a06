import { type KeyboardEvent, type PointerEvent, useEffect, useState } from 'react'
import { useLatestRef } from '@/core/hooks/values'

interface FrameThrottled<T> {
  (value: T): void
  cancel: () => void
}

/** Passes on at most one value a frame: the latest. */
function useFrameThrottledCallback<T>(callback: (value: T) => void): FrameThrottled<T> {
  const latest = useLatestRef(callback)
  const [schedule] = useState((): FrameThrottled<T> => {
    let waiting: { value: T } | undefined
    let frame = 0
    function passOn() {
      const next = waiting
      waiting = undefined
      if (next) latest.current(next.value)
    }
    const call = (value: T) => {
      if (!waiting) frame = requestAnimationFrame(passOn)
      waiting = { value }
    }
    const cancel = () => {
      cancelAnimationFrame(frame)
      waiting = undefined
    }
    return Object.assign(call, { cancel })
  })
  useEffect(() => schedule.cancel, [schedule])
  return schedule
}

/** Without `isFinal`, the hand is still on its way. */
export type LiveChange<T> = (value: T, isFinal: boolean) => void

interface LiveEditOptions<T> {
  readonly value: T
  readonly onChange: LiveChange<T>
  /** Else the value from before is set again. */
  readonly onCancel?: (() => void) | undefined
}

interface LiveEdit<T> {
  /** Where the hand is, without waiting for the owner */
  readonly shown: T
  /** For a press, or a key that may be held: the edit lasts until it is let go. */
  readonly begin: (event: PointerEvent | KeyboardEvent) => void
  readonly move: (value: T) => void
}

const END_EVENTS = { pointer: ['pointerup', 'pointercancel'], key: ['keyup', 'focusout'] } as const

/**
 * One edit by a drag or a held key. The owner hears of it at most once a frame, and for good at its end, which nothing
 * follows. Escape takes it back. A press that moves nothing changes nothing.
 */
export function useLiveEdit<T>(options: LiveEditOptions<T>): LiveEdit<T> {
  const latest = useLatestRef(options)
  const [edited, setEdited] = useState<{ readonly value: T } | null>(null)
  const preview = useFrameThrottledCallback((value: T) => latest.current.onChange(value, false))
  const [edit] = useState(() => {
    let running: AbortController | null = null
    let start: T = options.value
    let last: { readonly value: T } | null = null

    function end(isKept: boolean) {
      if (!running) return
      running.abort()
      running = null
      preview.cancel()
      const moved = last
      last = null
      if (!moved) return
      setEdited(null)
      const { onChange, onCancel } = latest.current
      if (isKept) onChange(moved.value, true)
      else if (onCancel) onCancel()
      else onChange(start, true)
    }
    return {
      finish: () => end(true),
      begin({ nativeEvent }: PointerEvent | KeyboardEvent) {
        const isKey = nativeEvent instanceof KeyboardEvent
        if (isKey && running) return
        end(true)
        running = new AbortController()
        start = latest.current.value
        const { signal } = running
        const isOther = (event: Event) =>
          event instanceof PointerEvent && !isKey && event.pointerId !== nativeEvent.pointerId
        for (const type of END_EVENTS[isKey ? 'key' : 'pointer']) {
          window.addEventListener(type, (event) => isOther(event) || end(true), { signal })
        }
        // The window around the control would close, too.
        const cancel = (event: globalThis.KeyboardEvent) => {
          if (event.key !== 'Escape') return
          event.preventDefault()
          event.stopImmediatePropagation()
          end(false)
        }
        window.addEventListener('keydown', cancel, { signal, capture: true })
      },
      move(value: T) {
        if (!running) return
        last = { value }
        setEdited(last)
        preview(value)
      },
    }
  })
  useEffect(() => edit.finish, [edit])
  return { shown: edited ? edited.value : options.value, begin: edit.begin, move: edit.move }
}
