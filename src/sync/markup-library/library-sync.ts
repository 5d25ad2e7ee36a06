import { isAnonymousUser } from '@/account/profile'
import { isConnectionFailure, isPassingFailure } from '@/core/errors'
import { getState } from '@/core/store/access'
import { getCurrentUser } from '@/core/user/current-user'
import { pick } from '@/core/values/records'
import { userMarkupLibraryElementsPath, userMarkupLibraryIdsPath } from '@/services/endpoints'
import { httpDeleteWithBody, httpGet, httpPostBodyOnly } from '@/services/http-client'
import { serverErrorsOf } from '@/services/refusals'
import { messageCritical, messageError } from '@/ui/toasts/toasts-slice'
import { uploadMarkupResources } from './markup-files'
import {
  getLibrary,
  getMarkupsFetch,
  getUnsent,
  type LibraryMarkup,
  markSent,
  setFetch,
  setFromFetch,
} from './saved-markups'
import { type ApiMarkup, markupsFromApi, markupToApi } from './server-markups'

const isWithoutAccount = () => isAnonymousUser(getCurrentUser(getState()))

const listIds = httpGet<readonly { readonly id: string; readonly revision: string }[]>(userMarkupLibraryIdsPath)
const listElements = httpGet<readonly ApiMarkup[]>(userMarkupLibraryElementsPath)
const postElements = httpPostBodyOnly<unknown, readonly { readonly id: string }[]>(userMarkupLibraryElementsPath)
const deleteElements = httpDeleteWithBody<unknown, readonly string[]>(userMarkupLibraryElementsPath)

function markupApiErrorReason(error: unknown): string | undefined {
  const [first] = serverErrorsOf(error)
  const isScopeMissing = first?.propertyName === 'claims' && first.errorCode === 'NotAllowed'
  return isScopeMissing ? 'missing_scope' : first?.errorMessage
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

/** Another device may have changed the other fields. */
function toUnsentForm(markup: LibraryMarkup): Partial<ApiMarkup> & Pick<ApiMarkup, 'id'> {
  const api = markupToApi(markup)
  const changed = getLibrary(getState()).unsent[markup.id]
  return changed === true || !changed ? api : { id: api.id, ...pick(api, ['revision', 'lastModified', ...changed]) }
}

/** One that is refused doesn't keep the others back. */
async function post(markups: readonly LibraryMarkup[]): Promise<void> {
  const [first] = markups
  if (!first) return
  try {
    await postElements(markups.map(toUnsentForm))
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
  getUnsent(getLibrary(getState()))
    .filter(({ id, revision }) => refused.get(id) !== revision)
    .slice(0, MOST_POSTS)
const nextDeletes = () => Object.keys(getLibrary(getState()).deletedUnsent).slice(0, MOST_DELETES)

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
  const { collection, unsent, deletedUnsent } = getLibrary(getState())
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
      isConnectionFailure(failure)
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
