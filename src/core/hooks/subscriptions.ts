import { useEffect, useMemo, useRef } from 'react'
import { useLocation } from 'react-router'
import type { Observable } from 'rxjs'

/** Subscribes the latest handler for as long as the component is there. */
export function useSubscription<T>(observable: Observable<T>, handler?: (value: T) => void): void {
  const latest = useRef(handler)
  latest.current = handler
  useEffect(() => {
    const subscription = observable.subscribe((value) => latest.current?.(value))
    return () => subscription.unsubscribe()
  }, [observable])
}

/** The parameters of the page's address; the same object while they stay the same. */
export function useSearchParams(): URLSearchParams {
  const { search } = useLocation()
  return useMemo(() => new URLSearchParams(search), [search])
}
