import { type ComponentProps, type ElementType, type Ref, useEffect, useRef } from 'react'
import { useMergedRefs } from '@/core/hooks/refs'
import { getFocusables, nextOf, previousOf } from './focusables'

export interface FocusTrapProps extends ComponentProps<'div'> {
  noAutoFocus?: boolean
  component?: ElementType
}

/** A dialog may slide in, and its content may take the focus by itself: only then is the first control focused. */
const AUTO_FOCUS_DELAY_MS = 500

/** Keeps the keyboard inside a dialog: Tab goes round its controls. */
export function FocusTrap({ noAutoFocus = false, component: Component = 'div', ref, ...rest }: FocusTrapProps) {
  const element = useRef<HTMLElement>(null)

  useEffect(() => {
    const trap = element.current
    if (!trap) return
    function cycle(event: KeyboardEvent) {
      if (event.key !== 'Tab' || !trap) return
      event.preventDefault()
      const focusables = getFocusables(trap)
      const step = event.shiftKey ? previousOf : nextOf
      let next = document.activeElement as HTMLElement | undefined
      // Disabled and hidden controls refuse the focus: without trying on, Tab would be stuck before them.
      for (const _ of focusables) {
        next = next && step(focusables, next)
        next?.focus()
        if (document.activeElement === next) break
      }
    }
    trap.addEventListener('keydown', cycle)
    return () => trap.removeEventListener('keydown', cycle)
  }, [])

  useEffect(() => {
    if (noAutoFocus) return
    const timer = setTimeout(() => {
      const trap = element.current
      if (trap && !trap.contains(document.activeElement)) getFocusables(trap)[0]?.focus()
    }, AUTO_FOCUS_DELAY_MS)
    return () => clearTimeout(timer)
  }, [noAutoFocus])

  return <Component ref={useMergedRefs(element, ref as Ref<HTMLElement>)} {...rest} />
}
FocusTrap.displayName = 'FocusTrap'
