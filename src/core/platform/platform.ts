import { once } from '../async/calls'
import { isWebViewHost } from './desktop-host'

type ClientHints = { userAgentData?: { platform?: string } }

/** What the browser says it runs on: its client hints, else older and vaguer texts. */
function platformString(): string | undefined {
  const { navigator } = globalThis
  if (!navigator) return undefined
  return (navigator as ClientHints).userAgentData?.platform || navigator.userAgent || navigator.platform || undefined
}

function platformTest(pattern: RegExp) {
  return once(() => {
    try {
      return pattern.test(platformString() ?? '')
    } catch {
      return false
    }
  }) as () => boolean
}

export const isApplePlatform = platformTest(/mac|iphone|ipad/i)
export const isWindowsPlatform = platformTest(/win|pocket/i)

/** The engine of Safari, and of every browser on iPads and iPhones */
export const isWebKit = once(() => globalThis.navigator?.vendor?.includes('Apple') ?? false) as () => boolean

/** The browser engine of Apple under its own name; others on the same phones say who they are. */
export const isAppleSafari = () => isWebKit() && !/CriOS|FxiOS/.test(navigator.userAgent)

/** Others only say that they are like it. */
export const isFirefox = once(() => /\bGecko\/\d/.test(globalThis.navigator?.userAgent ?? '')) as () => boolean

export type AppPlatform = 'browser' | 'desktop' | 'phone'

type ShellGlobals = { Capacitor?: { isNativePlatform?(): boolean } }

/** Decides what differs between the three: where sign-in returns to, how a file is saved. */
export function appPlatform(): AppPlatform {
  // The phone shell puts this object into the page before any script of ours runs.
  if ((globalThis as ShellGlobals).Capacitor?.isNativePlatform?.()) return 'phone'
  return isWebViewHost() ? 'desktop' : 'browser'
}
