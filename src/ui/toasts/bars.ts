import { type RefCallback, useState } from 'react'
import { useResizeObserverRef } from '@/core/hooks/elements'

const bars = new Set<Element>()
let messages: HTMLElement | null = null

/** On the messages themselves: a variable of the whole page would style thousands of markups anew while a bar grows. */
function placeMessages(): void {
  if (!messages) return
  const lowest = Math.max(0, ...[...bars].map((bar) => bar.getBoundingClientRect().bottom))
  messages.style.top = `${lowest}px`
}

/** For the element that holds the messages */
export function placeBelowBars(element: HTMLElement | null): void {
  messages = element
  placeMessages()
}

/** For the bars over a screen: messages lie below the lowest of them. */
export function useMessagesBelow<E extends Element>(): RefCallback<E> {
  const observe = useResizeObserverRef<E>(placeMessages)
  const [ref] = useState(() => {
    let bar: E | null = null
    return (element: E | null) => {
      observe(element)
      if (bar) bars.delete(bar)
      if (element) bars.add(element)
      bar = element
      placeMessages()
    }
  })
  return ref
}
