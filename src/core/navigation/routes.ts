import { matchPath } from 'react-router'
import { BadInputError } from '../errors'
import { appPlatform } from '../platform/platform'

type Parameter = string | number | boolean | null | undefined
export type RouteParams = Readonly<Record<string, Parameter>>
export type RouteQuery = string | Readonly<Record<string, Parameter | readonly (string | number | boolean)[]>>

type BuildPath<Path> = (params?: RouteParams, query?: RouteQuery, hash?: RouteQuery) => Path

/** Called, it builds a path; its members describe it to the router. */
export interface AppRoute extends BuildPath<string> {
  readonly parent: AppRoute | undefined
  /** A root's sub-path is the address of a service, used as it stands. */
  readonly isRoot: boolean
  readonly subPath: string
  readonly partialParams: RouteParams
  readonly typed: () => AppRoute
  /** The path with the page's origin in front. */
  readonly url: BuildPath<string>
  readonly partial: (params: RouteParams) => AppRoute
  /** The router's pattern: parameters without a value stay open. */
  readonly route: (params?: RouteParams) => string
}

/** A name behind ":", and optionally the pattern that its values must match. */
const PARAMETER = /:(\w+)([^/]*)/g

// Tokens and ids come from links that anyone can send: no value may lead out of its own segment.
function encodeSegment(name: string, value: Parameter): string {
  const text = String(value || '')
  if (text === '.' || text === '..') {
    throw new BadInputError('BAD_INPUT_PATH_PARAMETER', `"${text}" is no value for "${name}" in an address.`)
  }
  return encodeURIComponent(text)
}

export function toQueryString(query: RouteQuery | null | undefined): string {
  if (!query || typeof query === 'string') return query ?? ''
  const pair = (key: string, value: unknown) => `${key}=${encodeURIComponent(String(value))}`
  return Object.entries(query)
    .map(([key, value]) => {
      if (value === undefined) return ''
      if (value === null) return key
      return Array.isArray(value) ? value.map((item) => pair(key, item)).join('&') : pair(key, value)
    })
    .filter(Boolean)
    .join('&')
}

function createRoute(subPath: string, parent: AppRoute | undefined, isRoot: boolean, preset: RouteParams): AppRoute {
  const chain: Pick<AppRoute, 'subPath' | 'isRoot' | 'partialParams'>[] = [{ subPath, isRoot, partialParams: preset }]
  for (let route = parent; route; route = route.parent) chain.unshift(route)

  const build: BuildPath<string> = (params, query, hash) => {
    const path = chain.map((route) => {
      if (route.isRoot) return route.subPath
      const values: RouteParams = { ...route.partialParams, ...params }
      return `/${route.subPath.replace(PARAMETER, (_, name: string) => encodeSegment(name, values[name]))}`
    })
    const queryText = toQueryString(query)
    const hashText = toQueryString(hash)
    return path.join('') + (queryText && `?${queryText}`) + (hashText && `#${hashText}`)
  }

  const pattern = (params?: RouteParams) => {
    const values: RouteParams = { ...preset, ...params }
    const fill = (part: string, name: string) => String(values[name] || part)
    return chain.map((route) => (route.isRoot ? route.subPath : `/${route.subPath.replace(PARAMETER, fill)}`)).join('')
  }

  const route: AppRoute = Object.assign((...args: Parameters<typeof build>) => build(...args), {
    parent,
    isRoot,
    subPath,
    partialParams: preset,
    typed: () => route,
    url: (...args: Parameters<typeof build>) => window.location.origin + build(...args),
    partial: (params: RouteParams) => createRoute(subPath, parent, isRoot, { ...preset, ...params }),
    route: pattern,
  })
  return route
}

export function defineRoute(subPath: string, parent?: AppRoute, isRoot = false): AppRoute {
  return createRoute(subPath, parent, isRoot, {})
}

const nothing: BuildPath<null> = () => null

/** Stands in endpoint tables for what has no address here. A request for it fails with the code NO_ADDRESS. */
export const NULL_ROUTE = Object.assign(nothing, {
  parent: null,
  isRoot: null,
  subPath: null,
  partialParams: null,
  typed: nothing,
  url: nothing,
  partial: nothing,
  route: nothing,
})

/** The address must be absolute; its own parameters stay in front. */
export function appendQueryParams(address: string, params: Readonly<Record<string, unknown>>): string {
  const url = new URL(address)
  for (const [key, value] of Object.entries(params)) url.searchParams.append(key, String(value))
  return url.href
}

/** @public */
export function urlPathname(address: string): string {
  return new URL(address, globalThis.location?.href).pathname
}

interface PathLocation {
  pathname: string
}

interface MatchOptions {
  /** The whole path must match, not only its beginning. */
  exact?: boolean
  /** A slash at the end counts. */
  strict?: boolean
}

// The matcher takes decoded segments and turns %2F into "/" itself.
function decodeSegment(segment: string): string {
  try {
    return decodeURIComponent(segment).replaceAll('/', '%2F')
  } catch {
    return segment
  }
}

function matchRoute({ pathname }: PathLocation, pattern: string, { exact = false, strict = false }: MatchOptions) {
  if (strict && pattern.endsWith('/') && !pathname.endsWith('/')) return null
  if (strict && exact && pathname.endsWith('/') && !pattern.endsWith('/')) return null
  // The router knows open parameters only, so what their values must look like is checked here.
  const decoded = pathname.split('/').map(decodeSegment).join('/')
  const match = matchPath({ path: pattern.replace(PARAMETER, ':$1'), end: exact }, decoded)
  for (const [, name = '', valuePattern] of match ? pattern.matchAll(PARAMETER) : []) {
    if (valuePattern && !new RegExp(`^${valuePattern}$`).test(match?.params[name] ?? '')) return null
  }
  return match
}

export function matchesPath(location: PathLocation, pattern: string, options: MatchOptions = {}): boolean {
  return matchRoute(location, pattern, options) !== null
}

export function matchPathParams(location: PathLocation, pattern: string, options: MatchOptions = {}) {
  return matchRoute(location, pattern, options)?.params ?? {}
}

export const rootRoute = defineRoute('')
export const pickerRoute = defineRoute('picker')
export const documentsRoute = defineRoute('documents')
export const documentsOpenRoute = defineRoute('open', documentsRoute)
export const documentUrlOpenRoute = defineRoute('url/open', documentsRoute)
export const newDocumentRoute = defineRoute('new', documentsRoute)
export const documentRoute = defineRoute(':documentId', documentsRoute)
export const documentAccessRoute = defineRoute('access/:status', documentRoute)
const invitesRoute = defineRoute('invites', documentsRoute)
export const inviteAcceptRoute = defineRoute(':token/accept', invitesRoute)
const linksRoute = defineRoute('links', documentsRoute)
const linkRoute = defineRoute(':token', linksRoute)
export const linkConsumeRoute = defineRoute('consume', linkRoute)
export const settingsRoute = defineRoute('settings')
export const externalRedirectRoute = defineRoute('externalRedirect')
export const actionRoute = defineRoute('actions/:action')
const toolsRoute = defineRoute('tools')
export const toolRoute = defineRoute(':name', toolsRoute)
export const pdfToolsRoute = defineRoute('pdf-tools')
export const pdfToolRoute = defineRoute(':name', pdfToolsRoute)
export const signatureRoute = defineRoute('signature')
const accountRoute = defineRoute('account')
export const accountManageRoute = defineRoute('manage', accountRoute)
export const notFoundRoute = defineRoute('notfound')
export const signinRoute = defineRoute('signin')
export const signoutRoute = defineRoute('signin/out')
export const signinStartRoute = defineRoute('start', signinRoute)
export const signinCallbackRoute = defineRoute('callback', signinRoute)
export const silentCallbackRoute = defineRoute('silent', signinCallbackRoute)
const signupRoute = defineRoute('signup')
export const signupStartRoute = defineRoute('start', signupRoute)
const redirectsRoute = defineRoute('redirects')
export const emailVerifiedRoute = defineRoute('email-verification-complete', redirectsRoute)
const integrationsRoute = defineRoute('integrations')
const integrationRoute = defineRoute(':integration', integrationsRoute)
export const integrationOpenRoute = defineRoute('open', integrationRoute)
export const integrationAuthRoute = defineRoute('auth', integrationRoute)
export const integrationReauthRoute = defineRoute('re-auth', integrationRoute)
export const slackRoute = defineRoute('slack')

/** Tells documents from their neighbours such as "new": ids are 32 to 36 letters, digits and hyphens. */
export const DOCUMENT_ROUTE_PATTERN = `${documentRoute.route()}([0-9a-zA-Z-]{32,36})`

const CANVAS_PATTERNS = [
  DOCUMENT_ROUTE_PATTERN,
  documentUrlOpenRoute.route(),
  linkConsumeRoute.route(),
  inviteAcceptRoute.route(),
]

export function isCanvasLocation({ location }: { location: PathLocation }): boolean {
  return CANVAS_PATTERNS.some((pattern) => matchesPath(location, pattern))
}

export const APP_SCHEME = 'com-quillory://pdf'

/** Where another application leads back to: the page, or inside the phone shell the application itself. */
export function deepLink(route: AppRoute): BuildPath<string> {
  return (...args) => (appPlatform() === 'phone' ? APP_SCHEME + route(...args) : route.url(...args))
}
