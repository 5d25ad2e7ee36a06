import { useRef, useState } from 'react'
import { isPromise, useStableCallback } from '@/core/hooks/callbacks'

interface PressEvent {
  preventDefault(): void
}

interface PressOptions<Event> {
  onPress: ((event: Event) => unknown) | undefined
  disabled?: boolean
  inert?: boolean
}

/**
 * The press of every button: while the promise that a press returned is pending, further presses do nothing. A failure
 * reaches whoever called the handler, so that one that nobody handles is still reported.
 */
export function usePress<Event extends PressEvent>({ onPress, disabled, inert }: PressOptions<Event>) {
  const [isPending, setPending] = useState(false)
  // Two clicks may come before the next render.
  const pending = useRef(false)
  const mark = (value: boolean) => {
    pending.current = value
    setPending(value)
  }
  const press = useStableCallback((event: Event): unknown => {
    if (inert) return
    if (pending.current || disabled) {
      // A link must not be followed either, nor a form sent twice.
      event.preventDefault()
      return
    }
    const result = onPress?.(event)
    if (!isPromise(result)) return result
    mark(true)
    return result.finally(() => mark(false))
  })
  return { press, isPending }
}

/**
 * The click of a button that takes away the row or card it stands on. The next one takes its place, and the second half of a
 * double click would take that away, too.
 */
export const removeOne =
  (remove: () => unknown) =>
  ({ detail }: { readonly detail: number }): unknown =>
    detail === 2 ? undefined : remove()
