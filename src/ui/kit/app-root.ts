import { useSyncExternalStore } from 'react'
import { UnexpectedError } from '@/core/errors'

let appRoot: HTMLElement | null = null

function findAppRoot(): HTMLElement | null {
  if (!appRoot?.isConnected) appRoot = document.getElementById('app-root')
  return appRoot
}

/** The element into which everything that floats is rendered, so that no panel clips it. @public */
export function getAppRoot(): HTMLElement {
  const root = findAppRoot()
  if (!root) throw new UnexpectedError('#app-root is missing')
  return root
}

const neverChanges = () => () => {}

/** The same while rendering: what is mounted together with the root gets it right after. Without a root, the body serves. */
export function useAppRoot(): HTMLElement | undefined {
  return useSyncExternalStore(neverChanges, findAppRoot) ?? undefined
}
