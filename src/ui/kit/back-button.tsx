import { useEffect } from 'react'
import { useLatestRef } from '@/core/hooks/values'

type BackHandler = () => void

// Newest last: the innermost screen answers first.
const handlers: BackHandler[] = []

/** What the phone's back button does from now on. Returns the function that takes it back. */
export function pushBackButtonHandler(handler: BackHandler): () => void {
  handlers.push(handler)
  return () => {
    const index = handlers.lastIndexOf(handler)
    if (index >= 0) handlers.splice(index, 1)
  }
}

/** Tells whether anybody answered. */
export function runTopBackButtonHandler(): boolean {
  const handler = handlers.at(-1)
  handler?.()
  return handler !== undefined
}

/** Answers the phone's back button while the component is shown and gives a handler. */
export function useBackButtonHandler(handler: BackHandler | undefined): void {
  const latest = useLatestRef(handler)
  const isActive = handler !== undefined
  useEffect(() => (isActive ? pushBackButtonHandler(() => latest.current?.()) : undefined), [isActive, latest])
}
