import { debounce, delayResolve } from '@/core/async/calls'
import { ANALYTICS_TAXONOMY, type EventCounter, type EventTree } from '@/core/diagnostics/analytics-taxonomy'
import { addBreadcrumb } from '@/core/diagnostics/crash-reporting'
import { dispatch, getState } from '@/core/store/access'
import { getAtPath } from '@/core/store/state-paths'
import { isSignedIn } from '@/core/user/current-user'
import { SECOND_MS } from '@/core/values/numbers'
import { isPlainObject } from '@/core/values/records'
import { getAuthToken } from '@/services/http-client'
import { decodeJwtPayload } from '@/services/session/stored-session'
import { getDeviceId } from './profile'
import { getUserSetting } from './settings'
import { sendUnsentSettings, setUserSettingPathAction, whenSettingsLoaded } from './settings-changes'

type EventData = Record<string, unknown>

/** Where events go. Each client is missing until a setting names its service. */
export interface AnalyticsClients {
  product?: {
    logEvent(name: string, data: EventData): void
    identify?(properties: EventData): void
    /** Nobody is null. */
    setUser?(ids: { readonly userId: string | null; readonly deviceId: string }): void
  }
  /** The advertising pixel. */
  pixel?: (command: 'track', name: string, data: EventData) => void
  mail?: { push(entry: ['track', string, EventData] | ['user', EventData]): void; reset?(): void }
}

const clients: AnalyticsClients = {}

export function setAnalyticsClients(present: AnalyticsClients): void {
  Object.assign(clients, present)
}

export const ANALYTICS_SAVE_DELAY = 10 * SECOND_MS
export const DEFAULT_TRACK_OPTIONS = { sendToAnalytics: true, sendToSentry: true }

const { QuilloryPDF, ...conversionEvents } = ANALYTICS_TAXONOMY
const COUNTED_ONCE = ['QuilloryPDF.webHasCustomizedTool', 'QuilloryPDF.webHasAddedToolToToolbar']

function findCounter(events: EventTree, name: string): EventCounter | undefined {
  const node = getAtPath<unknown>(events, name)
  return isPlainObject(node) && ('count' in node || 'onceOnly' in node) ? (node as EventCounter) : undefined
}

const getAnalyticsEvents = (): EventTree => getUserSetting('analyticsEvents')(getState())
export const getAnalyticsCounter = (name: string): EventCounter | undefined => findCounter(getAnalyticsEvents(), name)

const saveCounts = debounce(sendUnsentSettings, ANALYTICS_SAVE_DELAY)

function countUse(name: string, counter: EventCounter): void {
  const counted = { ...counter, count: (counter.count ?? 0) + 1 }
  dispatch(setUserSettingPathAction(['analyticsEvents', ...name.split('.')], counted))
  // What can't be sent now goes along the next time.
  saveCounts().catch(() => undefined)
}

/** Counts one use of a feature; tells whether the feature is counted at all. */
export function incrementAnalyticsCounter(name: string): boolean {
  if (!getAnalyticsCounter(name)) return false
  whenSettingsLoaded(() => {
    const counter = getAnalyticsCounter(name)
    if (counter && !(counter.count && COUNTED_ONCE.includes(name))) countUse(name, counter)
  })
  return true
}

function send(name: string, counter: EventCounter, data: EventData): void {
  if (findCounter(conversionEvents, name)) {
    clients.pixel?.('track', counter.taxonomy?.fb ?? name, data)
    return
  }
  clients.product?.logEvent(name, data)
  if (isSignedIn(getState())) clients.mail?.push(['track', name, data])
}

/** Notes that the user did something; tells whether the event is known. */
export function trackEvent(
  name: string,
  data: EventData = {},
  options: boolean | Partial<typeof DEFAULT_TRACK_OPTIONS> = {},
): boolean {
  // Users' own counts lack the events that came with a later version.
  const find = () => getAnalyticsCounter(name) ?? findCounter({ QuilloryPDF }, name)
  if (!find()) return false
  const { sendToAnalytics, sendToSentry } = { ...DEFAULT_TRACK_OPTIONS, ...(typeof options === 'object' && options) }
  if (sendToSentry) addBreadcrumb({ category: 'track', message: name, data })

  // Whether an event has been sent before, only the user's own counts know.
  whenSettingsLoaded(() => {
    const counter = find()
    if (!counter) return
    const { onceOnly, count = 0, threshold = 0 } = counter
    if (onceOnly && count < threshold) countUse(name, counter)
    if (sendToAnalytics && (!onceOnly || count + 1 === threshold)) send(name, counter, data)
  })
  return true
}

/** The name under which analytics know an account: no other service can tell whose it is. */
async function analyticsUserId(): Promise<string> {
  const claims = decodeJwtPayload(await getAuthToken().catch(() => null))
  return typeof claims?.aid === 'string' ? claims.aid : 'Anonymous'
}

/** So long, the clients may take to hear whom the next words are about. */
const IDENTIFIED_MS = 1500

/** Tells who uses the application from now on. */
export async function identifyAnalyticsUser({ isLoggedIn }: { readonly isLoggedIn: boolean }): Promise<void> {
  if (!clients.product && !clients.mail) return
  const deviceId = await getDeviceId()
  const userId = isLoggedIn ? await analyticsUserId() : null
  clients.product?.setUser?.({ userId, deviceId })
  await delayResolve(undefined, IDENTIFIED_MS)
  sendToolUsage({ id: userId ?? deviceId, deviceId })
}

export const resetAnalytics = (): void => clients.mail?.reset?.()

/** Says of the user, not of an event, how much tools are used and made one's own. */
export function sendToolUsage(ids: { readonly id: string; readonly deviceId: string }): void {
  const count = (name: string) => getAnalyticsCounter(`QuilloryPDF.${name}`)?.count
  const counts = { webDefaultPenCount: count('webDefaultPenCount') ?? 0, webEraserCount: count('webEraserCount') }
  const webHasCustomizedTool = Boolean(count('webHasCustomizedTool'))
  const webHasAddedToolToToolbar = Boolean(count('webHasAddedToolToToolbar'))
  clients.product?.identify?.({ ...counts, webHasCustomizedTool, webHasAddedToolToToolbar })
  if (!isSignedIn(getState())) return
  // This service takes no truth values.
  const asText = {
    webHasCustomizedTool: String(webHasCustomizedTool),
    webHasAddedToolToToolbar: String(webHasAddedToolToToolbar),
  }
  clients.mail?.push(['user', { ...ids, ...counts, ...asText }])
}
