import { isAnonymousUser } from '@/account/profile'
import { parseAnnotation } from '@/annotations/parse-record'
import type { AnnotationRecord, ResourceReference } from '@/annotations/records'
import { createBreather } from '@/core/async/breather'
import { HttpError, isPassingFailure, UnexpectedError } from '@/core/errors'
import { PDF_MIME_TYPE } from '@/core/files/file-types'
import { getState } from '@/core/store/access'
import type { RootState } from '@/core/store/root-state'
import { defineStore } from '@/core/store/slices'
import { store } from '@/core/store/store'
import { likeStart, recordParser, soundRecords } from '@/core/store/stored-values'
import { getCurrentUser } from '@/core/user/current-user'
import { isFlag, isListOf, isNumber, isText } from '@/core/values/checks'
import { newId, newUpperUuid } from '@/core/values/ids'
import { ownValue } from '@/core/values/records'
import {
  findAnnotationFile,
  getAnnotationResourceBlob,
  getResourceDownloadUri,
  LOCAL_DOCUMENT_URI,
  saveAnnotationResource,
  uploadResource,
} from '@/documents/annotations/resources'
import { putDocumentFile } from '@/documents/storage/browser-storage'
import { userMarkupLibraryElementsPath, userMarkupLibraryIdsPath } from '@/services/endpoints'
import { httpDeleteWithBody, httpGet, httpPostBodyOnly } from '@/services/http-client'
import { messageCritical, messageError, messageInfo } from '@/ui/toasts/toasts-slice'
import { fromApiAnnotation, toApiAnnotation } from './server-annotations/annotation-records'
import { filesOf } from './server-annotations/outgoing-commands'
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
  /** Why the server refuses, in its own word */
  readonly reason?: string | undefined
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

/** What the server takes */
export const MOST_IN_NAME = 255
export const MOST_IN_TAG = 100
export const normalizeTag = (text: string): string => text.replace(/\s+/g, ' ').trim()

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
/** Each window refreshes by itself: one that is closed meanwhile would leave the others waiting for its answer. */
const setFetch = slice.defineSliceAction('setFetchUser', (state, fetch: LibraryFetch) => ({ ...state, fetch }), {
  noBroadcast: true,
})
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
const getUnsent = ({ collection, unsent }: MarkupsState) => Object.keys(unsent).flatMap((id) => collection[id] ?? [])
/** Whether signing out would lose something */
export const hasUnsentMarkups = (state: RootState): boolean => getUnsent(slice.getState(state)).length > 0

const isWithoutAccount = () => isAnonymousUser(getCurrentUser(getState()))

// ---- the server's form ----

const PAGE_FIELDS = [
  ...['page', 'hash', 'userId', 'zOrder', 'pageId', 'groupId', 'created', 'layerId', 'revision', 'annotationId'],
  ...['turns', 'isLocked', 'isHidden'],
]

/** Without what ties a markup to its page. They lie over each other in the order of their list. */
const withoutPage = (annotation: AnnotationRecord, zOrder: number): AnnotationRecord => {
  const fields = Object.entries(annotation).filter(([name]) => !PAGE_FIELDS.includes(name))
  return { ...(Object.fromEntries(fields) as unknown as AnnotationRecord), zOrder }
}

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
function markupFromApi({ lastModified, ...markup }: ApiMarkup, resources: Resources): LibraryMarkup | undefined {
  const annotations = markup.annotations.flatMap((api, index) => {
    try {
      const placed = { ...api, annotationId: `${markup.id}-${index}` }
      return [withoutPage(fromApiAnnotation(placed, { userId: '', pageId: '', resources }), index)]
    } catch (failure) {
      console.warn('A part of a saved markup is unreadable', failure)
      return []
    }
  })
  if (annotations.length === 0) return undefined
  const lastModifiedAt = Date.parse(lastModified ?? '') || Date.now()
  return { ...markup, tags: markup.tags ?? [], annotations, lastModifiedAt }
}

export async function markupsFromApi(all: readonly ApiMarkup[], resources: Resources): Promise<LibraryMarkup[]> {
  const breathe = createBreather()
  const markups: LibraryMarkup[] = []
  for (const api of all) {
    const markup = markupFromApi(api, resources)
    if (markup) markups.push(markup)
    await breathe()
  }
  return markups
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

// ---- files ----

/** Whose files they are. Those of a document go with it, and those of nobody are cleared away some day. */
const LIBRARY_ID = 'markup-library'

/** Keeps a file as long as the library may show it. */
export async function keepLibraryFile(key: string, file: Blob): Promise<ResourceReference> {
  if (file.type === PDF_MIME_TYPE) {
    await putDocumentFile(key, file.type, file, LIBRARY_ID)
    return { key, uri: LOCAL_DOCUMENT_URI + key, mimeType: file.type }
  }
  await saveAnnotationResource(key, { file }, { documentId: LIBRARY_ID })
  return { key }
}

async function copyFile(reference: ResourceReference): Promise<ResourceReference> {
  const file = await findAnnotationFile(reference.key, reference.uri).catch(() => null)
  return file ? keepLibraryFile(newId(), file) : reference
}

/** The markup with copies of its own, whatever becomes of the document that it comes from. */
async function withOwnFiles(annotation: AnnotationRecord): Promise<AnnotationRecord> {
  const { resourceReferences, childAnnotations } = annotation
  return {
    ...annotation,
    ...(resourceReferences && { resourceReferences: await Promise.all(resourceReferences.map(copyFile)) }),
    ...(childAnnotations && { childAnnotations: await Promise.all(childAnnotations.map(withOwnFiles)) }),
  }
}

/** The server has every file before the markup that shows it. */
async function uploadMarkupResources({ annotations }: LibraryMarkup): Promise<void> {
  for (const { key, uri, isRemote } of annotations.flatMap(filesOf)) {
    if (isRemote) continue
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

// ---- sending ----

const MOST_POSTS = 100
const MOST_DELETES = 200
const FIRST_PAUSE = 2000
const LONGEST_PAUSE = 120_000

const isAboutAll = (failure: unknown) => isPassingFailure(failure) || markupApiErrorReason(failure) === 'missing_scope'

/** Revisions that the server doesn't take. They stay marked as unsent, so that no refresh removes them. */
const refused = new Map<string, string>()

function refuse({ id, name, revision }: LibraryMarkup, failure: unknown): void {
  refused.set(id, revision)
  console.error('A saved markup was refused', failure)
  messageError(`"${name}" could not be saved to your account. It is kept on this device.`, {
    messageId: `markup ${id}`,
    timeout: 12_000,
  })
}

/** One that is refused doesn't keep the others back. */
async function post(markups: readonly LibraryMarkup[]): Promise<void> {
  const [first] = markups
  if (!first) return
  try {
    await postElements(markups.map(markupToApi))
    markSent(Object.fromEntries(markups.map(({ id, revision }) => [id, revision])), [])
  } catch (failure) {
    if (isAboutAll(failure)) throw failure
    if (markups.length === 1) return refuse(first, failure)
    const half = Math.ceil(markups.length / 2)
    await post(markups.slice(0, half))
    await post(markups.slice(half))
  }
}

async function isReady(markup: LibraryMarkup): Promise<boolean> {
  try {
    await uploadMarkupResources(markup)
    return true
  } catch (failure) {
    if (isAboutAll(failure)) throw failure
    refuse(markup, failure)
    return false
  }
}

const nextPosts = () =>
  getUnsent(slice.getState(getState()))
    .filter(({ id, revision }) => refused.get(id) !== revision)
    .slice(0, MOST_POSTS)
const nextDeletes = () => Object.keys(slice.getState(getState()).deletedUnsent).slice(0, MOST_DELETES)

async function sendAll(): Promise<void> {
  if (isWithoutAccount()) return
  for (let ids = nextDeletes(); ids.length > 0; ids = nextDeletes()) {
    await deleteElements(null, ids)
    markSent({}, ids)
  }
  for (let markups = nextPosts(); markups.length > 0; markups = nextPosts()) {
    const ready: LibraryMarkup[] = []
    for (const markup of markups) if (await isReady(markup)) ready.push(markup)
    await post(ready)
  }
}

/** One window at a time talks to the server: an answer from before a change would take it back. */
const alone = (work: () => Promise<void>): Promise<void> => navigator.locks.request('markup library', {}, work)

let pause = FIRST_PAUSE
let retry: ReturnType<typeof setTimeout> | undefined

/** Sends what is unsent. What fails for a moment goes another time. */
export async function syncMarkupLibraryQueue(): Promise<void> {
  clearTimeout(retry)
  try {
    await alone(sendAll)
    pause = FIRST_PAUSE
  } catch (failure) {
    if (!isPassingFailure(failure)) return tellFailure(failure)
    retry = setTimeout(syncMarkupLibraryQueue, pause)
    pause = Math.min(2 * pause, LONGEST_PAUSE)
  }
}

// ---- refreshing ----

const REFRESH_EVERY = 180

const nowInSeconds = () => Math.floor(Date.now() / 1000)

/** What is on its way has no part in the comparison. */
async function isUpToDate(): Promise<boolean> {
  const listed = await listIds()
  const { collection, unsent, deletedUnsent } = slice.getState(getState())
  const isSettled = ({ id }: { readonly id: string }) => !unsent[id] && !deletedUnsent[id]
  const theirs = listed.filter(isSettled)
  const ours = Object.values(collection).filter(isSettled)
  return theirs.length === ours.length && theirs.every(({ id, revision }) => collection[id]?.revision === revision)
}

async function fetchAll(): Promise<void> {
  const all = await listElements()
  const resources = Object.fromEntries(all.flatMap((markup) => markup.resources ?? []).map((one) => [one.id, one]))
  setFromFetch(await markupsFromApi(all, resources))
}

export async function refreshPersonalLibrary(isForced = false): Promise<void> {
  const { status, at = 0 } = getMarkupsFetch(getState())
  const isFresh = status === 'success' && !isForced && nowInSeconds() - at < REFRESH_EVERY
  if (isWithoutAccount() || status === 'inProgress' || isFresh) return
  setFetch({ status: 'inProgress', at: nowInSeconds() })
  try {
    await alone(async () => {
      await sendAll()
      if (!(await isUpToDate())) await fetchAll()
    })
    setFetch({ status: 'success', at: nowInSeconds() })
  } catch (failure) {
    const at = nowInSeconds()
    setFetch(
      isPassingFailure(failure)
        ? { status: 'offline', at }
        : { status: 'error', at, reason: markupApiErrorReason(failure) },
    )
    throw failure
  }
}

function tellFailure(failure: unknown): void {
  if (isPassingFailure(failure)) return
  if (markupApiErrorReason(failure) === 'missing_scope')
    messageError('Action needed: Sign out and sign in again to access the Markup Library', { timeout: 12_000 })
  else messageCritical('requiring user markups', failure)
}

export const refreshAndTell = (isForced: boolean) => void refreshPersonalLibrary(isForced).catch(tellFailure)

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

globalThis.addEventListener?.('online', () => {
  if (wishes > 0) refreshAndTell(true)
  else void syncMarkupLibraryQueue()
})

// ---- what the user does ----

/** They are there at once; the server gets them as soon as it can be reached. */
export function saveMarkups(markups: readonly LibraryMarkup[]): void {
  putMarkups(markups)
  void syncMarkupLibraryQueue()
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
export async function createMarkupFromAnnotations({
  name,
  tags = [],
  annotations,
}: Pick<LibraryMarkup, 'name' | 'annotations'> & { readonly tags?: readonly string[] }): Promise<LibraryMarkup> {
  const own = await Promise.all(annotations.map(withoutPage).map(withOwnFiles))
  const markup = newLibraryMarkup({ name, tags, eTag: newUpperUuid(), annotations: own })
  saveMarkups([markup])
  messageInfo('Successfully added to your markup library')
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
  void syncMarkupLibraryQueue()
}

const MOST_RECENT = 6

export function addRecentMarkup(id: string): void {
  const state = getState()
  if (!getMarkup(id)(state)) return
  const others = getRecentMarkups(state).filter((other) => other !== id && getMarkup(other)(state))
  setRecent([...others.slice(1 - MOST_RECENT), id])
}
