import { createContext, use, useEffect, useState } from 'react'
import { debounce } from '@/core/async/calls'
import { Listeners } from '@/core/messaging/listeners'

/** Pixels between two frames; nobody reads what moves faster. */
const RUSH = 250
/** Milliseconds without a scroll event */
const REST = 80

/** Whether a list rushes by */
export function createScrollPace() {
  const calm = new Listeners()
  let isRushing = false
  let last = 0
  const rest = () => {
    if (!isRushing) return
    isRushing = false
    calm.trigger()
  }
  const restLater = debounce(rest, REST)
  return {
    isRushing: () => isRushing,
    onCalm: calm.add,
    moveTo(offset: number) {
      const distance = Math.abs(offset - last)
      last = offset
      if (distance > RUSH) isRushing = true
      else rest()
      void restLater()
    },
  }
}

export const ScrollPace = createContext<ReturnType<typeof createScrollPace> | null>(null)

/** For an entry of a list: false as long as it only rushes by, and needn't show more than its name. */
export function useIsReadable(): boolean {
  const pace = use(ScrollPace)
  const [isReadable, setIsReadable] = useState(() => !pace?.isRushing())
  useEffect(() => (isReadable ? undefined : pace?.onCalm(() => setIsReadable(true))), [isReadable, pace])
  return isReadable
}
