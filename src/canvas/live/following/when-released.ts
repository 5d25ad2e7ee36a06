import { hasWorkInHand, onWorkDone } from '@/documents/annotations/unfinished-work'

/** Whoever looks at another program has left the work where it is. */
const isAtWork = () => hasWorkInHand() && document.hasFocus()

/**
 * The page mustn't move away under what the user draws, writes or sets point by point: whatever is taken meanwhile waits, and
 * only the last of it counts.
 */
export function whenReleased<Item>(show: (item: Item) => void) {
  const pointers = new Set<number>()
  const end = new AbortController()
  let waiting: Item | undefined
  const showWaiting = () => {
    if (waiting === undefined || pointers.size > 0 || isAtWork() || end.signal.aborted) return
    const item = waiting
    waiting = undefined
    show(item)
  }
  // First, the tool ends its work.
  const showSoon = () => void setTimeout(showWaiting)
  const onRelease = ({ pointerId }: PointerEvent) => {
    pointers.delete(pointerId)
    showSoon()
  }
  end.signal.addEventListener('abort', onWorkDone(showSoon))
  // Tools keep their events to themselves.
  const options = { capture: true, signal: end.signal }
  window.addEventListener('pointerdown', ({ pointerId }) => pointers.add(pointerId), options)
  window.addEventListener('pointerup', onRelease, options)
  window.addEventListener('pointercancel', onRelease, options)
  window.addEventListener('blur', showSoon, options)
  return {
    take(item: Item): void {
      waiting = item
      showWaiting()
    },
    stop: () => end.abort(),
  }
}
