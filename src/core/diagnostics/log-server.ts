import { PreconditionError } from '../errors'
import { appConfig } from '../platform/environment'
import { store } from '../store/store'
import { getCurrentUserId, isGuestUserId } from '../user/current-user'
import { APP_VERSION } from './app-version'
import { safeAddress } from './safe-address'

type Level = 'Error' | 'Warning'

async function post(level: Level, message: string, properties: object): Promise<Response | undefined> {
  const { seqKey, seqDomain } = appConfig
  if (!seqKey || !seqDomain) throw new PreconditionError('PRECONDITION_LOG_SERVER', 'Missing key or domain.')
  // The address of this page is itself the invitation.
  if (globalThis.location?.pathname.includes('acceptLink')) return undefined

  const userId = getCurrentUserId(store.getState())
  return fetch(`${seqDomain}/api/events/raw?clef`, {
    method: 'POST',
    headers: { 'Content-Type': 'application/json', 'X-Seq-ApiKey': seqKey },
    body: JSON.stringify({
      userId: isGuestUserId(userId) ? null : userId,
      version: APP_VERSION,
      location: safeAddress(globalThis.location?.href ?? '') || 'Unknown',
      '@l': level,
      '@mt': message,
      '@t': new Date().toISOString(),
      ...properties,
    }),
  })
}

function log(level: Level, message: string, properties: object): Promise<Response | undefined> {
  const posted = post(level, message, properties)
  // Without a log server every call fails; callers that don't ask for the outcome needn't catch that.
  posted.catch(() => undefined)
  return posted
}

/** Resolves with the server's answer, or with nothing when the event was not sent. */
export function logServerError(message: string, properties: object = {}) {
  return log('Error', message, properties)
}

export function logServerWarning(message: string, properties: object = {}) {
  return log('Warning', message, properties)
}
