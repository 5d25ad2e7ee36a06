import { useRef } from 'react'
import { isWebKit } from '../platform/platform'
import { useWindowEvent } from './effects'

/** Hears when what is dragged leaves the window. */
export function useDragLeave(onLeave: () => void): void {
  const under = useRef<EventTarget>(null)
  useWindowEvent('dragenter', ({ target }) => {
    under.current = target
  })
  useWindowEvent('dragleave', ({ target, relatedTarget }) => {
    // WebKit never says where it goes from here, but has told of entering that by now.
    const isInside = relatedTarget !== null || (isWebKit() && target !== under.current)
    if (!isInside) onLeave()
  })
}
