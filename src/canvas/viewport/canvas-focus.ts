import { isTextEntryTarget } from '@/core/keyboard/streams'

const pageOf = (element: Element) => element.closest('[data-page]')?.getAttribute('data-page')

/**
 * A press on the canvas takes the keys away from the fields beside it and over it. The text that is being written on a
 * page keeps them: it ends by itself when something else on this page is pressed. Under a finger, the browser would take
 * the keys away only after the press has begun something new on another page.
 */
export function leaveFields(pressed?: EventTarget | null): void {
  const { activeElement } = document
  if (!(activeElement instanceof HTMLElement)) return
  const page = pageOf(activeElement)
  if (page && (!(pressed instanceof Element) || pageOf(pressed) === page)) return
  if (isTextEntryTarget({ target: activeElement }) || activeElement.hasAttribute('data-ui-input')) activeElement.blur()
}
