import { type RefCallback, useEffect, useLayoutEffect, useState } from 'react'
import { useStableCallback } from './callbacks'

/** The returned ref callback watches the size of the element that it receives. */
export function useResizeObserverRef<E extends Element>(callback: ResizeObserverCallback): RefCallback<E> {
  const onResize = useStableCallback(callback)
  const [observe] = useState(() => {
    let observer: ResizeObserver | undefined
    return (element: E | null) => {
      observer?.disconnect()
      observer = element ? new ResizeObserver(onResize) : undefined
      if (element) observer?.observe(element)
    }
  })
  return observe
}

export function useResizeObserver(element: Element | null | undefined, callback: ResizeObserverCallback): void {
  const observe = useResizeObserverRef(callback)
  useEffect(() => {
    observe(element ?? null)
    return () => void observe(null)
  }, [element, observe])
}

export interface ScrollOverflow {
  /** Something is scrolled out at the start. */
  before: boolean
  /** Something is left to scroll to. */
  after: boolean
}

type Axis = 'both' | 'horizontal' | 'vertical'

// With a zoomed page, the largest scroll offset falls short of the scrollable size by a fraction of a pixel.
const TOLERANCE = 1

function measureOverflow(element: Element, axis: Axis): ScrollOverflow {
  const { scrollLeft, scrollTop, clientWidth, clientHeight, scrollWidth, scrollHeight } = element
  const isHorizontal = axis !== 'vertical'
  const isVertical = axis !== 'horizontal'
  return {
    before: (isHorizontal && scrollLeft > 0) || (isVertical && scrollTop > 0),
    after:
      (isHorizontal && clientWidth + scrollLeft < scrollWidth - TOLERANCE) ||
      (isVertical && clientHeight + scrollTop < scrollHeight - TOLERANCE),
  }
}

/** For lists that show by a shadow or an arrow that they go on. */
export function useScrollOverflow<E extends Element>(
  axis: Axis = 'both',
): [RefCallback<E>, { state: ScrollOverflow; scrollBy(options: ScrollToOptions): void }] {
  const [element, setElement] = useState<E | null>(null)
  const [state, setState] = useState<ScrollOverflow>({ before: false, after: false })

  useLayoutEffect(() => {
    if (!element) return
    const update = () =>
      setState((last) => {
        const next = measureOverflow(element, axis)
        return next.before === last.before && next.after === last.after ? last : next
      })
    const sizes = new ResizeObserver(update)
    for (const part of [element, ...element.children]) sizes.observe(part)
    const children = new MutationObserver((changes) => {
      for (const { addedNodes, removedNodes } of changes) {
        for (const node of removedNodes) if (node instanceof Element) sizes.unobserve(node)
        for (const node of addedNodes) if (node instanceof Element) sizes.observe(node)
      }
      update()
    })
    children.observe(element, { childList: true })
    element.addEventListener('scroll', update, { passive: true })
    update()
    return () => {
      sizes.disconnect()
      children.disconnect()
      element.removeEventListener('scroll', update)
    }
  }, [element, axis])

  const scrollBy = (options: ScrollToOptions) => element?.scrollBy(options)
  return [setElement, { state, scrollBy }]
}
