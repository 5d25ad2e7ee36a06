import { useEffect, useMemo } from 'react'
import { useLocation } from 'react-router'
import type { Observable } from 'rxjs'
import { useStableCallback } from './callbacks'

/** Subscribes the latest handler for as long as the component is there. */
export function useSubscription<T>(observable: Observable<T>, handler?: (value: T) => void): void {
  const handle = useStableCallback((value: T) => handler?.(value))
  useEffect(() => {
    const subscription = observable.subscribe(handle)
    return () => subscription.unsubscribe()
  }, [observable, handle])
}

/** The parameters of the page's address; the same object while they stay the same. */
export function useSearchParams(): URLSearchParams {
  const { search } = useLocation()
  return useMemo(() => new URLSearchParams(search), [search])
}
