import { type RefObject, useRef, useState } from 'react'

/** For menus without a button: what had the focus before */
const menuOpeners = new WeakMap<Element, HTMLElement>()

/** Where the focus was, or what is behind the menu that is about to close. */
function openerOf(element: Element | null): HTMLElement | null {
  const menu = element?.closest('[role="menu"]')
  if (menu) {
    return menuOpeners.get(menu) ?? openerOf(document.getElementById(menu.getAttribute('aria-labelledby') ?? ''))
  }
  return element instanceof HTMLElement && element !== document.body ? element : null
}

/** Brings the focus back from a menu that no button has opened. */
export function useMenuFocusReturn(isOpen = true) {
  const [{ wasOpen, opener }, note] = useState<{ wasOpen: boolean; opener: HTMLElement | null }>({
    wasOpen: false,
    opener: null,
  })
  if (wasOpen !== isOpen) note({ wasOpen: isOpen, opener: isOpen ? openerOf(document.activeElement) : opener })
  return {
    ref: (menu: HTMLElement | null) => void (menu && opener && menuOpeners.set(menu, opener)),
    onCloseAutoFocus(event: Event) {
      event.preventDefault()
      // What was pressed or opened meanwhile may have it already.
      if (document.activeElement === document.body) opener?.focus({ preventScroll: true })
    },
  }
}

interface Opener {
  readonly element: HTMLElement | null
  readonly isByKeys: boolean
}

function OpenerNote({ opener }: { readonly opener: RefObject<Opener | undefined> }) {
  useState(() => {
    const { activeElement } = document
    opener.current = { element: openerOf(activeElement), isByKeys: activeElement?.matches(':focus-visible') ?? false }
  })
  return null
}

/**
 * Brings the focus back to where it was when a dialog opened. The primitives know only their own trigger, and most
 * dialogs are opened by a state. The note belongs into the dialog: a field of it may take the focus before anybody is
 * told that it opened.
 */
export function useFocusReturn(onCloseAutoFocus: ((event: Event) => void) | undefined) {
  const opener = useRef<Opener>(undefined)
  return {
    note: <OpenerNote opener={opener} />,
    onCloseAutoFocus(event: Event) {
      onCloseAutoFocus?.(event)
      const { element, isByKeys = false } = opener.current ?? {}
      if (event.defaultPrevented || !element?.isConnected) return
      event.preventDefault()
      // Whoever opened it by the pointer goes on with the page, also after Escape: Space would press the button again.
      element.focus({ focusVisible: isByKeys })
    },
  }
}
