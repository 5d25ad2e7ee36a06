import { type RefObject, useEffect } from 'react'
import { isTextEntryTarget } from '@/core/keyboard/streams'

export type AutoFocus = boolean | 'select'

// A menu that closes gives the focus back to its button just after the field that it opened has taken it.
const SECOND_TRY_MS = 100

export function useAutoFocus(
  ref: RefObject<HTMLInputElement | HTMLTextAreaElement | null>,
  autoFocus: AutoFocus | undefined,
): void {
  useEffect(() => {
    if (!autoFocus) return
    const take = () => {
      if (document.activeElement !== ref.current) ref.current?.focus()
    }
    take()
    if (autoFocus === 'select') ref.current?.select()
    const timer = setTimeout(() => {
      // Whoever types in another field already would go on in this one.
      if (!isTextEntryTarget({ target: document.activeElement })) take()
    }, SECOND_TRY_MS)
    return () => clearTimeout(timer)
  }, [ref, autoFocus])
}
