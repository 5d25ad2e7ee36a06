import { type RefCallback, useState } from 'react'
import { useResizeObserverRef } from '@/core/hooks/elements'

const { style } = globalThis.document?.documentElement ?? {}

const bars = new Set<Element>()

function placeMessages(): void {
  const lowest = Math.max(0, ...[...bars].map((bar) => bar.getBoundingClientRect().bottom))
  if (lowest > 0) style?.setProperty('--bars', `${lowest}px`)
  else style?.removeProperty('--bars')
}

/** For the bars over a screen: messages lie below the lowest of them. */
export function useMessagesBelow<E extends Element>(): RefCallback<E> {
  const observe = useResizeObserverRef<E>(placeMessages)
  const [ref] = useState(() => (element: E | null) => {
    observe(element)
    if (!element) return
    bars.add(element)
    return () => {
      observe(null)
      bars.delete(element)
      placeMessages()
    }
  })
  return ref
}
