import { pushLocation } from '@/core/navigation/browser-history'
import { signoutRoute } from '@/core/navigation/routes'
import { intentRegistry } from '@/core/store/intents'

declare module '@/core/store/root-state' {
  interface Intents {
    authLogout: () => void
  }
}

/** Signs out, here and in all other tabs. */
export const authLogout = intentRegistry.pair('authLogout', () => pushLocation(signoutRoute()))
