import { type FocusEvent, type MouseEvent, useState } from 'react'
import { type FocusKind, useKeyFocus, useMountedRef } from '../kit/event-bus'

type Handler<Event> = ((event: Event) => unknown) | undefined

interface Handlers {
  onMouseEnter?: Handler<MouseEvent>
  onMouseLeave?: Handler<MouseEvent>
  onFocus?: Handler<FocusEvent>
  onBlur?: Handler<FocusEvent>
}

/** What pointer and keyboard do with a control, for looks that are styles rather than classes. */
export function useHoverAndFocus(given: Handlers) {
  const [isHover, setIsHover] = useState(false)
  const [isFocus, setIsFocus] = useState<FocusKind>(false)
  const mounted = useMountedRef()
  const onFocus = useKeyFocus({ mounted, setIsFocus, onFocus: given.onFocus })
  const handlers = {
    onFocus,
    onBlur(event: FocusEvent) {
      // The focus is noted a task late, too.
      setTimeout(() => {
        if (mounted.current) setIsFocus(false)
      })
      given.onBlur?.(event)
    },
    onMouseEnter(event: MouseEvent) {
      setIsHover(true)
      given.onMouseEnter?.(event)
    },
    onMouseLeave(event: MouseEvent) {
      setIsHover(false)
      given.onMouseLeave?.(event)
    },
  }
  return { isHover, isFocus, handlers }
}
