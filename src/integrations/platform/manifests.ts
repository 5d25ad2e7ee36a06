import { getPdfConfig } from '@/core/platform/environment'
import { isPlainObject } from '@/core/values/records'
import type { DocumentRecord } from '@/documents/store/document-records'
import { authFetch, authorizationHeader } from '@/services/http-client'
import { decodeJwtPayload } from '@/services/session/stored-session'

/** What a service is told of the thing that it works on: names with texts */
export type Payload = Readonly<Record<string, string>>

interface Change {
  readonly key: string
  readonly value: string
}

type Behaviour =
  | { readonly type: 'form'; readonly path: string }
  | {
      readonly type: 'command'
      readonly path: string
      readonly body?: Readonly<Record<string, unknown>>
      readonly transition?: Readonly<Partial<Record<'onStart' | 'onError' | 'onSuccess', readonly Change[]>>>
    }

export interface IntegrationAction {
  readonly type: string
  readonly scope: string
  readonly behaviour: Behaviour
}

interface Condition {
  readonly key: string
  readonly operator: string
  readonly values?: readonly string[]
  /** Shown where the condition doesn't hold; without one, the whole entry goes. */
  readonly displayReason?: string
}

export interface StaticComponent {
  readonly type: 'static'
  readonly label: string
  readonly icon?: string
  /** Of the action that it runs */
  readonly actionType?: string
}

interface PlacedComponent {
  readonly scope: string
  /** The place in the application */
  readonly slot: string
  readonly component: StaticComponent | { readonly type: 'server'; readonly path: string }
  readonly when?: readonly Condition[]
}

/** What the integration platform says of one service */
export interface IntegrationManifest {
  readonly type: string
  readonly name?: string
  readonly connected?: boolean
  readonly enabled?: boolean
  readonly state?: Readonly<Record<string, unknown>>
  /** Addresses of the service's logo, below the platform's own */
  readonly logoPath?: string
  readonly logoDarkPath?: string
  readonly actions?: readonly IntegrationAction[]
  readonly components?: readonly PlacedComponent[]
}

// ---- the platform ----

/** Empty where none is set up */
export const integrationOrigin = (): string => getPdfConfig().integrationService

/** In the user's name. Whoever asks looks at the status. */
export const fetchIntegrationPlatform = (path: string, init: RequestInit = {}): Promise<Response> =>
  authFetch({
    ...init,
    url: `${integrationOrigin()}${path}`,
    headers: async () => ({ ...(init.headers as Record<string, string>), ...(await authorizationHeader()) }),
    handler: (response) => response,
    isOtherServer: true,
  }) as Promise<Response>

/** What the user's token allows, in the words of the manifests' conditions */
export function capabilityClaims(token: string): Payload {
  const claims = Object.entries(decodeJwtPayload(token) ?? {}).filter(([name]) => name.startsWith('can_'))
  return Object.fromEntries(claims.map(([name, value]) => [`claims.${name}`, String(value)]))
}

// ---- what is shown where ----

export const manifestPayload = ({ type, connected, enabled, state = {} }: IntegrationManifest): Payload => ({
  'manifest.type': type,
  'manifest.connected': String(connected ?? false),
  'manifest.enabled': String(enabled ?? false),
  ...Object.fromEntries(Object.entries(state).map(([key, value]) => [`manifest.state.${key}`, String(value)])),
})

const normalize = (text: string) => text.trim().toLowerCase()

export function matchesCondition(payload: Payload, { key, operator, values = [] }: Condition): boolean {
  const value = Object.hasOwn(payload, key) ? payload[key] : undefined
  const isListed = value !== undefined && values.map(normalize).includes(normalize(value))
  switch (operator) {
    case 'Exists':
      return value !== undefined
    case 'DoesNotExist':
      return value === undefined
    case 'In':
      return isListed
    case 'NotIn':
      return !isListed
    default:
      return false
  }
}

export interface IntegrationEntry {
  readonly component: StaticComponent
  readonly integrationType: string
  /** Why it can't be used now */
  readonly whyNot?: string
  readonly action?: IntegrationAction | undefined
  readonly payload: Payload
}

interface Unresolved {
  readonly component: StaticComponent
  readonly when?: readonly Condition[] | undefined
  readonly payload: Payload
  readonly manifest: IntegrationManifest
}

/** Nothing for what isn't to be shown. Of several conditions, the first that fails decides. */
export function resolveEntry({ component, when = [], payload, manifest }: Unresolved): IntegrationEntry | null {
  const failed = when.find((condition) => !matchesCondition(payload, condition))
  if (failed && !failed.displayReason) return null
  const action = manifest.actions?.find(({ type }) => type === component.actionType)
  const whyNot = failed?.displayReason
  return { component, integrationType: manifest.type, action, payload, ...(whyNot && { whyNot }) }
}

/** "/books/{bookId}" with the values in their places */
export const fillPathTemplate = (template: string, values: Payload): string =>
  template.replace(/\{([^}]*)\}/g, (_, name) =>
    encodeURIComponent(Object.hasOwn(values, name) ? (values[name] ?? '') : ''),
  )

const META = 'meta.'

/** What an action on a document is told */
export const documentPayload = ({ id, title, metadata }: DocumentRecord, userId: string): Payload => ({
  scope: 'book',
  bookId: id,
  bookName: title ?? '',
  projectId: userId,
  kind: 'document',
  ...Object.fromEntries(
    Object.entries(isPlainObject(metadata) ? metadata : {}).map(([key, value]) => [META + key, String(value)]),
  ),
})
