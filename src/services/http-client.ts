import { once } from '@/core/async/calls'
import { HttpError, NetworkRequestError, PreconditionError, UnexpectedError } from '@/core/errors'
import type { AppRoute, NULL_ROUTE, RouteParams, RouteQuery } from '@/core/navigation/routes'
import { SERVER_START, SERVER_WORD } from '@/core/platform/server-word'
import { newUuid } from '@/core/values/ids'
import { patientFetch, requireServerWord } from './patience'

export const CORRELATION_HEADER = 'X-CorrelationId'

/** Names one request, so that a failure can be found again in the server's logs. */
export function correlationHeader(): Record<string, string> {
  return { [CORRELATION_HEADER]: newUuid() }
}

/** JSON when the answer says so, else text. */
export async function readResponseBody(response: Response): Promise<unknown> {
  // Each browser has its own words for an answer that breaks off.
  const text = await response.text().catch((failure: unknown) => {
    throw new NetworkRequestError('BROKEN_OFF').withCause(failure)
  })
  if (!/application\/json/i.test(response.headers.get('Content-Type') ?? '')) return text
  try {
    return JSON.parse(text)
  } catch (failure) {
    throw new UnexpectedError("Couldn't read response.").withCause(failure).withData({ response })
  }
}

async function handleResponse(response: Response, callerData?: Record<string, unknown>): Promise<unknown> {
  const body = await readResponseBody(response)
  if (response.ok) return body
  throw new HttpError(response.status, response.statusText, body, {
    ...callerData,
    [CORRELATION_HEADER]: response.headers.get(CORRELATION_HEADER),
  })
}

function responseHead({ status, headers }: Response) {
  return { status, headers: Object.fromEntries(headers) }
}

interface AuthHooks {
  /** Resolves to the access token to send. */
  getAuthToken(): Promise<string | null>
  /** Resolves to the user when there is a valid session afterwards. One that was renewed since `refusedToken` is. */
  refreshTokenAndGetUser(refusedToken?: string): Promise<unknown>
  /** Told about a 401 whose refresh gave no user. */
  onAccessDenied(response: Response): Promise<unknown>
  /** Called with each request; what it gives hears when the server began, before the answer counts. */
  watchServer(): (startedAt: number) => Promise<void>
}

const nothing = async () => null
const hooks: AuthHooks = {
  getAuthToken: nothing,
  refreshTokenAndGetUser: nothing,
  onAccessDenied: nothing,
  watchServer: () => async () => {},
}

/** Signing in is above this module, so it installs itself here at start-up. */
export function setAuthHooks(installed: Partial<AuthHooks>): void {
  Object.assign(hooks, installed)
}

export const getAuthToken: AuthHooks['getAuthToken'] = () => hooks.getAuthToken()
export const refreshTokenAndGetUser: AuthHooks['refreshTokenAndGetUser'] = (refusedToken) =>
  hooks.refreshTokenAndGetUser(refusedToken)

type Headers = Record<string, string>

export async function authorizationHeader(): Promise<Headers> {
  return { Authorization: `Bearer ${await getAuthToken()}` }
}

export function jsonHeaders(): Headers {
  return { Accept: 'application/json', 'Content-Type': 'application/json', 'Cache-Control': 'no-cache' }
}

async function authJsonHeaders(): Promise<Headers> {
  return { ...(await authorizationHeader()), ...jsonHeaders() }
}

export function acceptPngHeader(): Headers {
  return { Accept: 'image/png' }
}

export async function authPngHeaders(): Promise<Headers> {
  return { ...(await authorizationHeader()), ...acceptPngHeader() }
}

export interface RequestOptions extends Omit<RequestInit, 'headers'> {
  headers?: Headers | (() => Headers | Promise<Headers>)
  /** Makes the answer out of the final response. */
  handler?(response: Response): unknown
  /** Asks somebody else than the server of this application. */
  isOtherServer?: boolean
}

const FETCH_DEFAULTS: RequestInit = { cache: 'no-store', credentials: 'same-origin' }

// A server on the same machine has no log in which one would look for a request.
const isLocalPage = once(() => /localhost|127\.0\.0\.1/.test(globalThis.location?.origin ?? ''))

/** Endpoints start with the address of their service: without one, there is no server to ask. */
export function assertServer(url: string | null): asserts url is string {
  if (url === null) throw new PreconditionError('NO_ADDRESS', 'What was asked for has no address in this application.')
  if (!/^https?:/.test(url)) throw new NetworkRequestError('OFFLINE').withData({ url })
}

/** One request in the user's name. After a 401 the session is renewed and the request repeated, once. */
export async function authFetch({
  url,
  handler = handleResponse,
  headers = authJsonHeaders,
  isOtherServer = false,
  ...options
}: RequestOptions & { url: string | null }): Promise<unknown> {
  assertServer(url)
  let sentToken: string | undefined
  const send = async (extraHeaders: Headers) => {
    const ownHeaders = typeof headers === 'function' ? await headers() : headers
    sentToken = ownHeaders.Authorization?.replace('Bearer ', '')
    const request = { ...FETCH_DEFAULTS, ...options, headers: { ...ownHeaders, ...extraHeaders } }
    const hearStart = hooks.watchServer()
    const response = await patientFetch(url, request)
    if (isOtherServer) return response
    requireServerWord(response.status, response.headers.get(SERVER_WORD.name))
    await hearStart(Number(response.headers.get(SERVER_START)))
    return response
  }
  let response = await send(isLocalPage() ? {} : correlationHeader())
  if (response.status === 401) {
    const denied = response
    const isRefreshed = await refreshTokenAndGetUser(sentToken).then(Boolean, () => true)
    if (!isRefreshed) hooks.onAccessDenied(denied).catch(() => undefined)
    response = await send({})
  }
  return handler(response)
}

type Route = AppRoute | typeof NULL_ROUTE
type Verb = 'GET' | 'HEAD' | 'POST' | 'PUT' | 'PATCH' | 'DELETE'
type Params = RouteParams | null
type Query = RouteQuery | null
interface RequestExtras {
  /** Aborts the request. */
  signal?: AbortSignal
  /** The tag of what a whole was made from: if something else is stored by now, the server answers 412. */
  ifMatch?: string | undefined
}

function request<Answer>(verb: Verb, fixed: RequestOptions, url: string | null, body: unknown, holder?: RequestExtras) {
  const { signal, ifMatch } = holder ?? {}
  const options = { ...fixed, url, method: verb, signal, body: body ? JSON.stringify(body) : undefined }
  const tagged = ifMatch ? { headers: async () => ({ ...(await authJsonHeaders()), 'If-Match': ifMatch }) } : {}
  return authFetch({ ...options, ...tagged }) as Promise<Answer>
}

const requestWithoutBody =
  (verb: Verb, fixed: RequestOptions = {}) =>
  <Answer = unknown>(route: Route) =>
  (params?: Params, query?: Query, hash?: Query, holder?: RequestExtras): Promise<Answer> =>
    request(verb, fixed, route(params ?? {}, query ?? '', hash ?? ''), undefined, holder)

const requestWithBody =
  (verb: Verb, fixed: RequestOptions = {}) =>
  <Answer = unknown, Body = unknown>(route: Route) =>
  (params?: Params, body?: Body, query?: Query, hash?: Query, holder?: RequestExtras): Promise<Answer> =>
    request(verb, fixed, route(params ?? {}, query ?? '', hash ?? ''), body, holder)

export const requestBodyOnly =
  (verb: Verb, fixed: RequestOptions = {}) =>
  <Answer = unknown, Body = unknown>(route: Route) =>
  (body?: Body, query?: Query, hash?: Query, holder?: RequestExtras): Promise<Answer> =>
    request(verb, fixed, route({}, query ?? '', hash ?? ''), body, holder)

export const httpGet = requestWithoutBody('GET')
/** Answers with status and headers, whatever the status. */
export const httpHead = requestWithoutBody('HEAD', { handler: responseHead })
export const httpPost = requestWithBody('POST')
export const httpPostNoBody = requestWithoutBody('POST')
export const httpPostBodyOnly = requestBodyOnly('POST')
export const httpDelete = requestWithoutBody('DELETE')
export const httpDeleteWithBody = requestWithBody('DELETE')
export const httpPut = requestWithBody('PUT')
export const httpPutNoBody = requestWithoutBody('PUT')
export const httpPatch = requestWithBody('PATCH')
export const httpGetWith = (fixed: RequestOptions) => requestWithoutBody('GET', fixed)
export const httpPostWith = (fixed: RequestOptions) => requestWithBody('POST', fixed)
