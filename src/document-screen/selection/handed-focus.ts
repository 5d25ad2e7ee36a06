import { useEffect, useRef } from 'react'

let heir: string | null = null

/**
 * For a button that is drawn anew elsewhere when it was pressed: by a key, the focus goes on with the one that takes its
 * place.
 */
export function useHandedFocus<E extends HTMLElement>(name: string) {
  const element = useRef<E>(null)
  useEffect(() => {
    if (heir !== name) return
    heir = null
    element.current?.focus({ preventScroll: true })
  }, [name])
  return {
    ref: element,
    /** To call right before it is drawn anew, with what was pressed */
    handOver: (pressed: EventTarget | null) => {
      heir = pressed instanceof Element && pressed.matches(':focus-visible') ? name : null
    },
  }
}
