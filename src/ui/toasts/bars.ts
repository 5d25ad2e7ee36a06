import { useLayoutEffect } from 'react'

/** Whoever has bars over the screen says how high they are, in pixels: messages lie below them. */
export function useBarsHeight(height: number): void {
  useLayoutEffect(() => {
    const { style } = document.documentElement
    style.setProperty('--bars', `${height}px`)
    return () => {
      style.removeProperty('--bars')
    }
  }, [height])
}
