/**
 * The page mustn't move away under what the user draws: whatever is taken while a pointer is down waits for its release, and
 * only the last of it counts.
 */
export function whenReleased<Item>(show: (item: Item) => void) {
  const pointers = new Set<number>()
  const end = new AbortController()
  let waiting: Item | undefined
  const showWaiting = () => {
    if (waiting === undefined || pointers.size > 0 || end.signal.aborted) return
    const item = waiting
    waiting = undefined
    show(item)
  }
  const onRelease = ({ pointerId }: PointerEvent) => {
    pointers.delete(pointerId)
    // First, the tool ends its work.
    setTimeout(showWaiting)
  }
  // Tools keep their events to themselves.
  const options = { capture: true, signal: end.signal }
  window.addEventListener('pointerdown', ({ pointerId }) => pointers.add(pointerId), options)
  window.addEventListener('pointerup', onRelease, options)
  window.addEventListener('pointercancel', onRelease, options)
  return {
    take(item: Item): void {
      waiting = item
      showWaiting()
    },
    stop: () => end.abort(),
  }
}
