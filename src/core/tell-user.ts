import { intents } from './store/intents'

/** Shows an error message; for modules that stand below the toasts. */
export function tellUser(message: string): void {
  const { messagesPushError } = intents as { messagesPushError?: (message: string) => unknown }
  if (messagesPushError) messagesPushError(message)
  else console.error(message)
}
