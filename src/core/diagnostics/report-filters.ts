import type { Breadcrumb, Event, EventHint } from '@sentry/browser'
import { errorCauseChain, errorDataContexts, NetworkRequestError, QuilloryError, UnexpectedError } from '../errors'
import { safeAddress, safeText } from './safe-address'

/** Failures of the user's network: nothing of ours can mend them. */
export const IGNORED_MESSAGES = [
  /Network Error/i,
  /Fetch Error/i,
  /XHR Error/i,
  'TypeError: Failed to fetch',
  /^Failed to fetch$/,
  'Server timeout elapsed without receiving a message from the server.',
  'WebSocket closed with status code: 1006',
  'NetworkError when attempting to fetch resource',
  'TypeError: Load failed',
  'TypeError: Fetch failed',
  'TypeError: The network connection was lost',
  'Invocation canceled due to the underlying connection being closed',
]

/** These tell the whole story already. */
const COMPLETE_SOURCES: unknown[] = ['ErrorBoundary', 'pushCriticalIntent']

export function filterEvent<E extends Event>(event: E, hint: EventHint, isUnloading: boolean): E | null {
  const error = hint.originalException
  // A page that closes breaks off its requests; their failures mean nothing.
  if (isUnloading && [...errorCauseChain(error)].some((link) => NetworkRequestError.tryFrom(link))) return null

  if (error instanceof QuilloryError && !COMPLETE_SOURCES.includes(event.tags?.from)) {
    if (UnexpectedError.is(error)) event.level = 'fatal'
    event.contexts = { ...event.contexts, ...(errorDataContexts(error) as Event['contexts']) }
  }
  return withoutSecrets(event)
}

export function withoutSecrets<E extends Event>(event: E): E {
  const { request } = event
  if (request) {
    const { Referer, ...headers } = request.headers ?? {}
    event.request = {
      ...request,
      headers: Referer ? { ...headers, Referer: safeAddress(Referer) } : headers,
      url: request.url && safeAddress(request.url),
      query_string: undefined,
    }
  }
  if (event.transaction) event.transaction = safeAddress(event.transaction)
  return event
}

const ADDRESS_FIELDS = ['url', 'from', 'to', 'fullPath']

/** `quietAddresses`: where analytics are posted to, many times a minute. */
export function filterBreadcrumb(breadcrumb: Breadcrumb, quietAddresses: readonly string[]): Breadcrumb | null {
  const { category = '', message = '', data } = breadcrumb
  const request = message || `${data?.method}: ${data?.url}`
  const isQuiet = quietAddresses.some((address) => request.startsWith(`POST: ${address}`))
  if (category.toLowerCase().includes('fetch') && isQuiet) return null

  const safeData = data && { ...data }
  for (const field of ADDRESS_FIELDS) {
    if (typeof safeData?.[field] === 'string') safeData[field] = safeAddress(safeData[field])
  }
  return { ...breadcrumb, message: message && safeText(message), data: safeData }
}
