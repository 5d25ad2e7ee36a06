type EscapeHandler = (event: KeyboardEvent) => void

/**
 * The primitives hear Escape before anything inside them. An editor that takes it, to end the typing, marks its element
 * with `data-takes-escape`; the window around it then stays open.
 */
export const leaveEscapeToEditors =
  (handler: EscapeHandler | undefined): EscapeHandler =>
  (event) => {
    handler?.(event)
    if (event.target instanceof Element && event.target.closest('[data-takes-escape]')) event.preventDefault()
  }
