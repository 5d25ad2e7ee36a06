import { type RefCallback, useState } from 'react'
import { useResizeObserverRef } from '@/core/hooks/elements'

const { style } = globalThis.document?.documentElement ?? {}

/** For the lowest of the bars over a screen: messages lie below it. */
export function useMessagesBelow<E extends Element>(): RefCallback<E> {
  const observe = useResizeObserverRef<E>(([entry]) => {
    if (entry) style?.setProperty('--bars', `${entry.target.getBoundingClientRect().bottom}px`)
  })
  const [ref] = useState(() => (element: E | null) => {
    observe(element)
    if (!element) style?.removeProperty('--bars')
  })
  return ref
}
