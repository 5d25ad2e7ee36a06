import { isWebKit } from '@/core/platform/platform'

/**
 * Makes each change of an element's transformation cheap, however much is drawn. Chromium goes through all that the page
 * shows whenever one changes, for it could lie over something else then. Where an animation has it in hand, that is
 * settled once, and each step goes straight to the compositor. This one stands still and adds nothing. WebKit would blur
 * the page around it, also when it has ended.
 *
 * Works as a reference, too: returns what ends it.
 */
export function moveInCompositor(element: Element | null): () => void {
  if (isWebKit()) return () => {}
  const still = 'translateX(0)'
  const animation = element?.animate({ transform: [still, still] }, { duration: 1, composite: 'add' })
  animation?.pause()
  return () => animation?.cancel()
}
