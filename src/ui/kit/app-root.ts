import { UnexpectedError } from '@/core/errors'

let appRoot: HTMLElement | null = null

/** The element into which everything that floats is rendered, so that no panel clips it. */
export function getAppRoot(): HTMLElement {
  if (!appRoot?.isConnected) appRoot = document.getElementById('app-root')
  if (!appRoot) throw new UnexpectedError('#app-root is missing')
  return appRoot
}
