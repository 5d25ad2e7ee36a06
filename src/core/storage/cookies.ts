import { DAY_MS } from '../values/numbers'

/** Without days, it ends with the browser's session. */
export function setCookie(name: string, value = '', days?: number): void {
  const end = days ? `; Expires=${new Date(Date.now() + days * DAY_MS).toUTCString()}` : ''
  // biome-ignore lint/suspicious/noDocumentCookie: the other interface isn't in all browsers.
  document.cookie = `${name}=${value}${end}; Path=/;`
}

/** Empty counts as absent. */
export function readCookie(name: string): string | undefined {
  const pair = document.cookie.split('; ').find((text) => text.startsWith(`${name}=`))
  return pair?.slice(name.length + 1) || undefined
}

/** For notices that are shown once: a hundred years */
export const FOR_GOOD = 36_500
