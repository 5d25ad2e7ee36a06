import { useEffect, useState } from 'react'
import { useLatestRef } from '@/core/hooks/values'

export interface FrameThrottled<T> {
  (value: T): void
  cancel: () => void
}

/** Passes on at most one value a frame: the latest. */
export function useFrameThrottledCallback<T>(callback: (value: T) => void): FrameThrottled<T> {
  const latest = useLatestRef(callback)
  const [schedule] = useState((): FrameThrottled<T> => {
    let waiting: { value: T } | undefined
    let frame = 0
    function passOn() {
      const next = waiting
      waiting = undefined
      if (next) latest.current(next.value)
    }
    const call = (value: T) => {
      if (!waiting) frame = requestAnimationFrame(passOn)
      waiting = { value }
    }
    const cancel = () => {
      cancelAnimationFrame(frame)
      waiting = undefined
    }
    return Object.assign(call, { cancel })
  })
  useEffect(() => schedule.cancel, [schedule])
  return schedule
}
