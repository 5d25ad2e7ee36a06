import { type RefObject, useEffect } from 'react'
import { useViewport } from '@/canvas/viewport/viewport-context'

/** Tells the viewer what floats over the pages inside of an element: the menu of the selection keeps clear of it. */
export function useFloatingControls(around: RefObject<HTMLElement | null>): void {
  const viewer = useViewport()?.viewer
  useEffect(() => {
    const element = around.current
    if (!element || !viewer) return
    let forget: (() => void)[] = []
    function forgetAll() {
      for (const forgetOne of forget) forgetOne()
    }
    function register() {
      forgetAll()
      forget = [...(element?.children ?? [])].flatMap((control) => viewer?.registerFloatingControl(control) ?? [])
    }
    const observer = new MutationObserver(register)
    observer.observe(element, { childList: true })
    register()
    return () => {
      observer.disconnect()
      forgetAll()
    }
  }, [around, viewer])
}
