import { logServerError, logServerWarning } from '@/core/diagnostics/log-server'
import { matchesPath } from '@/core/navigation/routes'
import { appConfig } from '@/core/platform/environment'
import * as endpoints from '@/services/endpoints'
import { CORRELATION_HEADER } from '@/services/http-client'

/** The route's own words stand for the ids and tokens of the address, which nobody else may learn. */
function routeOf({ pathname }: URL): string {
  const patterns = Object.values(endpoints).flatMap((route) => {
    const pattern = route.route() ?? ''
    return URL.canParse(pattern) ? new URL(pattern).pathname : []
  })
  return patterns.find((pattern) => matchesPath({ pathname }, pattern, { exact: true })) ?? 'unknown'
}

const isOwn = ({ origin }: URL): boolean =>
  [appConfig.apiUrl, appConfig.accountsApiUrl, appConfig.identityApiUrl].some(
    (address) => URL.canParse(address) && new URL(address).origin === origin,
  )

function logFailedCall(input: RequestInfo | URL, init: RequestInit | undefined, { status, headers }: Response): void {
  const request = input instanceof Request ? input : undefined
  const url = new URL(request?.url ?? String(input), window.location.href)
  // What isn't there is no fault, and other sites are nobody's business.
  if (status < 400 || status === 404 || !isOwn(url)) return
  const route = routeOf(url)
  const sent = new Headers(init?.headers ?? request?.headers)
  void logServerError(`Request to ${route} failed. ${status}`, {
    method: init?.method ?? request?.method ?? 'GET',
    host: url.host,
    route,
    status,
    correlationId: sent.get(CORRELATION_HEADER) ?? headers.get(CORRELATION_HEADER),
  })
}

function toText(values: readonly unknown[]): string {
  try {
    return JSON.stringify(values.map((value) => (value instanceof Error ? String(value) : value)))
  } catch {
    return 'Unable to stringify console arguments'
  }
}

/** Only where a log server is set: it hears of warnings, errors and failed calls. */
export function startErrorLogging(): void {
  const { warn, error } = console
  console.warn = (...values) => {
    void logServerWarning(`Console warning: ${toText(values)}`)
    warn.apply(console, values)
  }
  console.error = (...values) => {
    void logServerError(`Console error: ${toText(values)}`)
    error.apply(console, values)
  }
  const { fetch } = window
  window.fetch = async (input, init) => {
    const response = await fetch(input, init)
    if (!response.ok) logFailedCall(input, init, response)
    return response
  }
}
