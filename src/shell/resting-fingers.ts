import { JITTER, LONG_PRESS_MS } from '@/core/hooks/long-press'
import { isWebKit } from '@/core/platform/platform'

/** The pages hear a resting finger themselves, as some tools must not. */
const PAGES = '.viewport-layer'
/** There, it selects a word. */
const FIELDS = 'input, textarea, [contenteditable]'

/**
 * A finger that rests opens the menu that the right button of a mouse does. On iPads and iPhones, no browser tells of it:
 * with this, it is heard of there as in others.
 */
export function hearRestingFingers(): void {
  if (!isWebKit()) return
  let first: PointerEvent | undefined
  let timer: ReturnType<typeof setTimeout> | undefined
  const end = () => clearTimeout(timer)
  const listen = (
    type: 'pointerdown' | 'pointermove' | 'pointerup' | 'pointercancel',
    hear: (event: PointerEvent) => void,
  ) => window.addEventListener(type, hear, { capture: true, passive: true })

  listen('pointerdown', (event) => {
    end()
    first = event
    const { target, pointerType, isPrimary } = event
    if (pointerType === 'mouse' || !isPrimary || !(target instanceof Element) || target.closest(`${PAGES}, ${FIELDS}`))
      return
    timer = setTimeout(() => askForMenu(target, event), LONG_PRESS_MS)
  })
  listen('pointermove', ({ clientX, clientY }) => {
    if (first && Math.hypot(clientX - first.clientX, clientY - first.clientY) > JITTER) end()
  })
  listen('pointerup', end)
  listen('pointercancel', end)
}

function askForMenu(target: Element, { clientX, clientY, pointerType }: PointerEvent): void {
  const asked = new PointerEvent('contextmenu', { bubbles: true, cancelable: true, clientX, clientY, pointerType })
  if (target.dispatchEvent(asked)) return
  // The finger that is lifted then presses nothing. With one that rests on what can be dragged, the browser may drag it.
  const lifted = new AbortController()
  const end = (event: TouchEvent) => {
    event.preventDefault()
    lifted.abort()
  }
  const options = { capture: true, passive: false, signal: lifted.signal }
  window.addEventListener('touchend', end, options)
  window.addEventListener('touchcancel', end, options)
}
