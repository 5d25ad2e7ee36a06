import { isAnonymousUser } from '@/account/profile'
import { parseAnnotation } from '@/annotations/parse-record'
import type { AnnotationRecord } from '@/annotations/records'
import { HttpError, NetworkRequestError, UnexpectedError } from '@/core/errors'
import { getState } from '@/core/store/access'
import type { RootState } from '@/core/store/root-state'
import { defineStore } from '@/core/store/slices'
import { store } from '@/core/store/store'
import { likeStart, recordParser, soundRecords } from '@/core/store/stored-values'
import { getCurrentUser } from '@/core/user/current-user'
import { isFlag, isListOf, isNumber, isText } from '@/core/values/checks'
import { newUpperUuid } from '@/core/values/ids'
import { ownValue } from '@/core/values/records'
import { getAnnotationResourceBlob, getResourceDownloadUri, uploadResource } from '@/documents/annotations/resources'
import { userMarkupLibraryElementsPath, userMarkupLibraryIdsPath } from '@/services/endpoints'
import { httpDeleteWithBody, httpGet, httpPostBodyOnly } from '@/services/http-client'
import { messageCritical, messageError, messageInfo } from '@/ui/toasts/toasts-slice'
import { fromApiAnnotation, toApiAnnotation } from './server-annotations/annotation-records'
import type { PdfApiAnnotation } from './server-annotations/pdf-annotations'

/** Markups that the user saved under a name, to place them again */
export interface LibraryMarkup {
  readonly id: string
  /** Becomes the subject of whatever is placed. */
  readonly name: string
  readonly tags: readonly string[]
  /** Names the content: a markup that is imported twice is known by it. */
  readonly eTag: string
  /** New with every change; tells whether the server has another one. */
  readonly revision: string
  readonly lastModifiedAt: number
  readonly annotations: readonly AnnotationRecord[]
  readonly [further: string]: unknown
}

interface LibraryFetch {
  readonly status?: 'inProgress' | 'success' | 'offline' | 'error'
  /** In seconds */
  readonly at?: number
  readonly error?: unknown
}

interface MarkupsState {
  readonly fetch: LibraryFetch
  readonly collection: Readonly<Record<string, LibraryMarkup>>
  /** What the server doesn't know yet. Kept with the markups, so that no closed window loses it. */
  readonly unsent: Readonly<Record<string, true>>
  readonly deletedUnsent: Readonly<Record<string, true>>
  /** Placed lately, the last one at the end */
  readonly recent: readonly string[]
}

declare module '@/core/store/root-state' {
  interface RootState {
    markups?: MarkupsState
  }
}

const EMPTY: MarkupsState = { fetch: {}, collection: {}, unsent: {}, deletedUnsent: {}, recent: [] }

const parseMarkup = recordParser<LibraryMarkup>(
  {
    id: isText,
    name: isText,
    tags: isListOf(isText),
    eTag: isText,
    revision: isText,
    lastModifiedAt: isNumber,
    annotations: isListOf((annotation) => parseAnnotation(annotation) !== undefined),
  },
  'id',
  'annotations',
)

const slice = defineStore(store, {
  key: 'markups',
  initialState: EMPTY,
  persist: {
    // A refresh ends with its window.
    save: (state) => ({ ...state, fetch: {} }),
    load(stored) {
      const state = likeStart(EMPTY, stored)
      const marks = (all: object) => soundRecords(all, (mark) => (isFlag(mark) ? (true as const) : undefined))
      return {
        fetch: {},
        collection: soundRecords(state.collection, parseMarkup),
        unsent: marks(state.unsent),
        deletedUnsent: marks(state.deletedUnsent),
        recent: state.recent.filter((id) => isText(id)),
      }
    },
  },
  reach: 'windows',
})

const without = <T>(record: Readonly<Record<string, T>>, ids: readonly string[]): Readonly<Record<string, T>> => {
  const gone = new Set(ids)
  return Object.fromEntries(Object.entries(record).filter(([id]) => !gone.has(id)))
}
const marked = (ids: readonly string[]) => Object.fromEntries(ids.map((id) => [id, true as const]))
const byId = (markups: readonly LibraryMarkup[]) => Object.fromEntries(markups.map((markup) => [markup.id, markup]))

const putMarkups = slice.defineSliceAction('setItemList', (state, markups: readonly LibraryMarkup[]) => ({
  ...state,
  collection: { ...state.collection, ...byId(markups) },
  unsent: { ...state.unsent, ...marked(markups.map(({ id }) => id)) },
  deletedUnsent: without(
    state.deletedUnsent,
    markups.map(({ id }) => id),
  ),
}))
const removeMarkups = slice.defineSliceAction('removeItems', (state, ids: readonly string[]) => ({
  ...state,
  collection: without(state.collection, ids),
  unsent: without(state.unsent, ids),
  deletedUnsent: { ...state.deletedUnsent, ...marked(ids) },
}))
/** Those that were changed while they were sent stay marked. */
const markSent = slice.defineSliceAction(
  'markSent',
  (state, sent: Readonly<Record<string, string>>, deleted: readonly string[]) => ({
    ...state,
    unsent: without(
      state.unsent,
      Object.keys(sent).filter((id) => state.collection[id]?.revision === sent[id]),
    ),
    deletedUnsent: without(state.deletedUnsent, deleted),
  }),
)
const setFetch = slice.defineSliceAction('setFetchUser', (state, fetch: LibraryFetch) => ({ ...state, fetch }))
/** The server's word holds for all that isn't on its way there. */
const setFromFetch = slice.defineSliceAction('setFromFetch', (state, markups: readonly LibraryMarkup[]) => {
  const own = Object.values(state.collection).filter(({ id }) => state.unsent[id])
  return { ...state, collection: { ...without(byId(markups), Object.keys(state.deletedUnsent)), ...byId(own) } }
})
const setRecent = slice.defineSliceAction('setRecent', (state, recent: readonly string[]) => ({ ...state, recent }))
slice.handleExternalActionByKey(
  'clearUserData',
  slice.mapState(() => EMPTY),
)

export const getMarkups = (state: RootState) => slice.getState(state).collection
export const getMarkup =
  (id: string) =>
  (state: RootState): LibraryMarkup | null =>
    ownValue(getMarkups(state), id) ?? null
export const getMarkupsFetch = (state: RootState): LibraryFetch => slice.getState(state).fetch
export const getRecentMarkups = (state: RootState): readonly string[] => slice.getState(state).recent
/** Whether signing out would lose something */
export const hasUnsentMarkups = (state: RootState): boolean => {
  const { unsent, deletedUnsent } = slice.getState(state)
  return Object.keys(unsent).length + Object.keys(deletedUnsent).length > 0
}

const isWithoutAccount = () => isAnonymousUser(getCurrentUser(getState()))

// ---- the server's form ----

const PAGE_FIELDS = [
  ...['page', 'hash', 'userId', 'zOrder', 'pageId', 'groupId', 'created', 'layerId', 'revision', 'annotationId'],
  ...['turns', 'isLocked', 'isHidden'],
]

/** Without what ties a markup to its page */
export const stripPageFields = (annotation: AnnotationRecord): AnnotationRecord =>
  Object.fromEntries(
    Object.entries(annotation).filter(([name]) => !PAGE_FIELDS.includes(name)),
  ) as unknown as AnnotationRecord

export interface ApiMarkup {
  readonly id: string
  readonly name: string
  readonly tags?: readonly string[]
  readonly eTag: string
  readonly revision: string
  readonly lastModified?: string
  readonly annotations: readonly PdfApiAnnotation[]
  readonly resources?: readonly { readonly id: string; readonly uri?: string }[]
  readonly [further: string]: unknown
}

export function markupToApi({
  lastModifiedAt,
  title: _title,
  projectId: _project,
  ...markup
}: LibraryMarkup): ApiMarkup {
  const annotations = markup.annotations.map((annotation) => toApiAnnotation(annotation))
  return { ...markup, annotations, lastModified: new Date(lastModifiedAt).toISOString() }
}

type Resources = Readonly<Record<string, { readonly uri?: string } | undefined>>

/** Whatever can't be read is left out; a markup of which nothing is left is none. */
export function markupFromApi({ lastModified, ...markup }: ApiMarkup, resources: Resources): LibraryMarkup | undefined {
  const annotations = markup.annotations.flatMap((api, index) => {
    try {
      const placed = { zOrder: index, ...api, annotationId: `${markup.id}-${index}` }
      return [stripPageFields(fromApiAnnotation(placed, { userId: '', pageId: '', resources }))]
    } catch (failure) {
      console.warn('A part of a saved markup is unreadable', failure)
      return []
    }
  })
  if (annotations.length === 0) return undefined
  const lastModifiedAt = Date.parse(lastModified ?? '') || Date.now()
  return { ...markup, tags: markup.tags ?? [], annotations, lastModifiedAt }
}

const listIds = httpGet<readonly { readonly id: string; readonly revision: string }[]>(userMarkupLibraryIdsPath)
const listElements = httpGet<readonly ApiMarkup[]>(userMarkupLibraryElementsPath)
const postElements = httpPostBodyOnly<unknown, readonly ApiMarkup[]>(userMarkupLibraryElementsPath)
const deleteElements = httpDeleteWithBody<unknown, readonly string[]>(userMarkupLibraryElementsPath)

interface ErrorBody {
  readonly message?: string
  readonly errors?: readonly { errorMessage?: string; propertyName?: string; errorCode?: string }[]
}

export function markupApiErrorReason(error: unknown): string | undefined {
  const { message, errors = [] } = (HttpError.is(error) ? (error.body as ErrorBody | null) : null) ?? {}
  const [first] = errors
  const isScopeMissing = first?.propertyName === 'claims' && first.errorCode === 'NotAllowed'
  return message === 'ValidationError' && isScopeMissing ? 'missing_scope' : first?.errorMessage
}

// ---- sending ----

const MOST_POSTS = 100
const MOST_DELETES = 200
const FIRST_PAUSE = 2000
const LONGEST_PAUSE = 60_000

/** The server has every picture before the markup that shows it. */
export async function uploadMarkupResources({ annotations }: Pick<LibraryMarkup, 'annotations'>): Promise<void> {
  for (const { key, uri } of annotations.flatMap(({ resourceReferences }) => resourceReferences ?? [])) {
    const isThere = await getResourceDownloadUri(key).then(
      () => true,
      (failure) => {
        if (HttpError.is(failure) && failure.status === 404) return false
        throw failure
      },
    )
    if (isThere) continue
    const blob = await getAnnotationResourceBlob(key, uri)
    if (!blob) throw new UnexpectedError('Local resource not found').withData({ key, uri })
    await uploadResource(key, blob).catch((failure) => {
      if (!HttpError.is(failure) || failure.status !== 409) throw failure
    })
  }
}

/** Returns what was refused, and why. */
async function sendBatch(): Promise<unknown> {
  const { collection, unsent, deletedUnsent } = slice.getState(getState())
  const deleted = Object.keys(deletedUnsent).slice(0, MOST_DELETES)
  const candidates = Object.keys(unsent).slice(0, MOST_POSTS)
  const ready: LibraryMarkup[] = []
  let refusal: unknown
  for (const id of candidates) {
    const markup = collection[id]
    if (!markup) continue
    try {
      await uploadMarkupResources(markup)
      ready.push(markup)
    } catch (failure) {
      if (NetworkRequestError.is(failure)) throw failure
      // Its picture is gone: nothing will ever bring it there.
      refusal = failure
      messageError(`Failed processing markup ${markup.name || id}`, { timeout: 12_000 })
      markSent({ [id]: markup.revision }, [])
    }
  }
  if (deleted.length > 0) await deleteElements(null, deleted)
  if (ready.length > 0) await postElements(ready.map(markupToApi))
  markSent(Object.fromEntries(ready.map(({ id, revision }) => [id, revision])), deleted)
  return refusal
}

const isPassing = (failure: unknown) =>
  NetworkRequestError.is(failure) ||
  (HttpError.is(failure) && (failure.status >= 500 || [401, 408, 429].includes(failure.status)))

async function sendAll(): Promise<void> {
  let [pause, refusal]: [number, unknown] = [FIRST_PAUSE, undefined]
  while (hasUnsentMarkups(getState()) && !isWithoutAccount()) {
    try {
      refusal = (await sendBatch()) ?? refusal
      pause = FIRST_PAUSE
    } catch (failure) {
      if (!isPassing(failure)) throw failure
      if (!navigator.onLine || pause > LONGEST_PAUSE) return
      await new Promise((resolve) => setTimeout(resolve, pause))
      pause *= 2
    }
  }
  if (refusal) throw refusal
}

let sending: Promise<void> | undefined

/** Sends what is unsent, from one window at a time. What fails for a moment goes another time. */
export function syncMarkupLibraryQueue(): Promise<void> {
  sending ??= navigator.locks
    .request('markup library', sendAll)
    .then(() => undefined)
    .finally(() => {
      sending = undefined
    })
  return sending
}

globalThis.addEventListener?.('online', () => {
  if (hasUnsentMarkups(getState())) syncMarkupLibraryQueue().catch(() => undefined)
})

// ---- refreshing ----

const REFRESH_EVERY = 180

const nowInSeconds = () => Math.floor(Date.now() / 1000)

export async function refreshPersonalLibrary(isForced = false): Promise<void> {
  const { status, at = 0 } = getMarkupsFetch(getState())
  const isFresh = status === 'success' && !isForced && nowInSeconds() - at < REFRESH_EVERY
  if (isWithoutAccount() || status === 'inProgress' || isFresh) return
  setFetch({ status: 'inProgress', at: nowInSeconds() })
  try {
    if (hasUnsentMarkups(getState())) await syncMarkupLibraryQueue()
    const known = getMarkups(getState())
    const ids = await listIds()
    const isSame =
      ids.length === Object.keys(known).length && ids.every(({ id, revision }) => known[id]?.revision === revision)
    if (!isSame) {
      const all = await listElements()
      const resources = Object.fromEntries(all.flatMap((markup) => markup.resources ?? []).map((one) => [one.id, one]))
      setFromFetch(all.map((markup) => markupFromApi(markup, resources)).filter((markup) => markup !== undefined))
    }
    setFetch({ status: 'success', at: nowInSeconds() })
  } catch (failure) {
    const isOffline = NetworkRequestError.is(failure)
    setFetch({
      status: isOffline ? 'offline' : 'error',
      at: nowInSeconds(),
      ...(!isOffline && { error: String(failure) }),
    })
    throw failure
  }
}

function refreshAndTell(isForced: boolean): void {
  refreshPersonalLibrary(isForced).catch((failure) => {
    if (NetworkRequestError.is(failure)) return
    if (markupApiErrorReason(failure) === 'missing_scope')
      messageError('Action needed: Sign out and sign in again to access the Markup Library', { timeout: 12_000 })
    else messageCritical('requiring user markups', failure)
  })
}

let wishes = 0
let timer: ReturnType<typeof setInterval> | undefined

/** As long as somebody shows the library, it is refreshed now and then; returns what ends that. */
export function requireMarkups({ forceUpdate = false } = {}): () => void {
  refreshAndTell(forceUpdate)
  wishes++
  timer ??= setInterval(() => refreshAndTell(false), REFRESH_EVERY * 1000)
  let isEnded = false
  return () => {
    if (isEnded) return
    isEnded = true
    if (--wishes > 0) return
    clearInterval(timer)
    timer = undefined
  }
}

// ---- what the user does ----

interface Callbacks {
  onSuccess?(): void
  onError?(failure: unknown): void
}

/** They are there at once; the server gets them as soon as it can be reached. */
export function saveMarkups(markups: readonly LibraryMarkup[], { onSuccess, onError }: Callbacks = {}): void {
  putMarkups(markups)
  if (isWithoutAccount()) onSuccess?.()
  else syncMarkupLibraryQueue().then(onSuccess, onError ?? ((failure) => messageCritical('saving markups', failure)))
}

const newRevision = (markup: LibraryMarkup, changes: Partial<LibraryMarkup>): LibraryMarkup => ({
  ...markup,
  ...changes,
  revision: newUpperUuid(),
  lastModifiedAt: Date.now(),
})

export const newLibraryMarkup = (markup: Omit<LibraryMarkup, 'id' | 'revision' | 'lastModifiedAt'>): LibraryMarkup => ({
  ...(markup as LibraryMarkup),
  id: newUpperUuid(),
  revision: newUpperUuid(),
  lastModifiedAt: Date.now(),
})

/** The annotations as on an unturned page, in the order in which they are painted */
export function createMarkupFromAnnotations({
  name,
  tags = [],
  annotations,
}: Pick<LibraryMarkup, 'name' | 'annotations'> & { readonly tags?: readonly string[] }): LibraryMarkup {
  const markup = newLibraryMarkup({ name, tags, eTag: newUpperUuid(), annotations: annotations.map(stripPageFields) })
  saveMarkups([markup], {
    onSuccess: () => void messageInfo('Successfully added to your markup library'),
    onError: (failure) => void messageCritical('creating markups', failure),
  })
  return markup
}

type Changes = { readonly id: string } & Partial<LibraryMarkup>

export function updateMarkups(changes: readonly Changes[]): void {
  const state = getState()
  const changed = changes.flatMap((fields) => {
    const markup = getMarkup(fields.id)(state)
    return markup ? [newRevision(markup, fields)] : []
  })
  if (changed.length > 0) saveMarkups(changed)
}
export const editMarkup = (changes: Changes): void => updateMarkups([changes])

export function duplicateMarkups(
  ids: readonly string[],
  fields: Partial<LibraryMarkup> = {},
): readonly LibraryMarkup[] {
  const state = getState()
  const copies = ids.flatMap((id) => {
    const markup = getMarkup(id)(state)
    return markup ? [newLibraryMarkup({ ...markup, ...fields })] : []
  })
  if (copies.length > 0) saveMarkups(copies)
  return copies
}

export function deleteMarkups(ids: readonly string[]): void {
  removeMarkups(ids)
  if (!isWithoutAccount()) syncMarkupLibraryQueue().catch((failure) => messageCritical('deleting markups', failure))
}

const MOST_RECENT = 6

export function addRecentMarkup(id: string): void {
  const state = getState()
  if (!getMarkup(id)(state)) return
  const others = getRecentMarkups(state).filter((other) => other !== id && getMarkup(other)(state))
  setRecent([...others.slice(1 - MOST_RECENT), id])
}
