import { isTextEntryTarget } from '@/core/keyboard/streams'

/**
 * A press on the canvas takes the keys away from the fields beside it and over it. The text that is being written on a
 * page keeps them: it ends by itself when something else is pressed.
 */
export function leaveFields(): void {
  const { activeElement } = document
  if (!(activeElement instanceof HTMLElement) || activeElement.closest('[data-page]')) return
  if (isTextEntryTarget({ target: activeElement }) || activeElement.hasAttribute('data-ui-input')) activeElement.blur()
}
