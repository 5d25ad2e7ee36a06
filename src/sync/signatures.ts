import { getIsCurrentUserAnonymous } from '@/account/profile'
import { parseAnnotation } from '@/annotations/parse-record'
import type { AnnotationRecord } from '@/annotations/records'
import type { ToolDefinition } from '@/annotations/tool-catalogue'
import { memoizeLast } from '@/core/async/calls'
import { reportError } from '@/core/diagnostics/crash-reporting'
import { HttpError, hasStatus, isPassingFailure } from '@/core/errors'
import { getState } from '@/core/store/access'
import type { RootState } from '@/core/store/root-state'
import { askForRecords, sendChange } from '@/core/store/server-answers'
import { defineStore } from '@/core/store/slices'
import { clearUserData, store } from '@/core/store/store'
import { likeStart, recordParser, soundRecords } from '@/core/store/stored-values'
import { getCurrentUser, isGuestUserId } from '@/core/user/current-user'
import { isFlag, isNumber, isText } from '@/core/values/checks'
import { newId } from '@/core/values/ids'
import { ownValue, recordsById } from '@/core/values/records'
import { signaturePath, signaturesPath } from '@/services/endpoints'
import { httpDelete, httpGet, httpPostBodyOnly } from '@/services/http-client'
import { addDocumentNotificationHandler } from './document-notifications'
import { fromApiAnnotation, toApiAnnotation } from './server-annotations/annotation-records'
import type { PdfApiAnnotation } from './server-annotations/pdf-annotations'

/** Drawn or typed once, placed many times */
export interface Signature {
  readonly id: string
  readonly title: string
  readonly createdAt: number
  readonly annotation: AnnotationRecord
  /** The server hasn't got it yet. */
  readonly isUnsent?: boolean | undefined
  readonly [further: string]: unknown
}

type Fetch = { readonly status?: 'inProgress' | 'success' | 'error'; readonly at?: number; readonly error?: unknown }

interface SignaturesState {
  readonly fetch: Fetch
  readonly collection: Readonly<Record<string, Signature>>
}

declare module '@/core/store/root-state' {
  interface RootState {
    signatures?: SignaturesState
  }
}

const EMPTY: SignaturesState = { fetch: {}, collection: {} }

const parseSignature = recordParser<Signature>(
  {
    id: isText,
    title: isText,
    createdAt: isNumber,
    isUnsent: isFlag,
    annotation: (value: unknown) => parseAnnotation(value) !== undefined,
  } as never,
  'id',
  'annotation',
)

const slice = defineStore(store, {
  key: 'signatures',
  initialState: EMPTY,
  persist: {
    save: (state) => ({ ...state, fetch: state.fetch.status === 'inProgress' ? {} : state.fetch }),
    load(stored) {
      const { fetch, collection } = likeStart(EMPTY, stored)
      return { fetch: fetch.status === 'inProgress' ? {} : fetch, collection: soundRecords(collection, parseSignature) }
    },
  },
  reach: 'windows',
})

const putSignature = slice.defineSliceAction('addSignature', (state, signature: Signature) => ({
  ...state,
  collection: { ...state.collection, [signature.id]: signature },
}))
const removeSignature = slice.defineSliceAction('removeSignature', (state, id: string) => {
  const { [id]: _removed, ...collection } = state.collection
  return { ...state, collection }
})
/** Each window waits for its own answer. */
const setFetch = slice.defineSliceAction('setFetch', (state, fetch: Fetch) => ({ ...state, fetch }), {
  noBroadcast: true,
})
/** What another device has deleted goes; what was never sent stays. */
const setFromFetch = slice.defineSliceAction('setFromFetch', (state, signatures: readonly Signature[], at: number) => {
  const unsent = Object.values(state.collection).filter(({ isUnsent }) => isUnsent)
  const all = [...signatures, ...unsent]
  return { fetch: { status: 'success', at }, collection: Object.fromEntries(all.map((one) => [one.id, one])) }
})
slice.handleExternalAction(
  clearUserData,
  slice.mapState(() => EMPTY),
)

export const getSignatures = (state: RootState) => slice.getState(state).collection
const getSignature =
  (id: string) =>
  (state: RootState): Signature | null =>
    ownValue(getSignatures(state), id) ?? null

const newestFirst = memoizeLast((signatures: ReturnType<typeof getSignatures>): readonly Signature[] =>
  Object.values(signatures).toSorted((a, b) => b.createdAt - a.createdAt),
)
export const selectSignatures = (state: RootState): readonly Signature[] => newestFirst(getSignatures(state))

/** The one that a tool places: the newest where its own was removed, or none was chosen on this device */
export const getChosenSignature =
  ({ signatureId = '' }: Pick<ToolDefinition, 'signatureId'>) =>
  (state: RootState): Signature | null =>
    getSignature(signatureId)(state) ?? selectSignatures(state)[0] ?? null

const getSignaturesFetch = (state: RootState): Fetch => slice.getState(state).fetch

// ---- the server's form ----

interface ApiSignature {
  readonly id: string
  readonly name: string
  readonly createdDate: string
  readonly annotations: readonly Partial<PdfApiAnnotation>[]
  readonly [further: string]: unknown
}

/** The server refuses longer ones. */
const LONGEST_TITLE = 255

const PLACED = ['page', 'hash', 'userId', 'zOrder', 'pageId', 'created', 'revision', 'annotationId']

function signatureToApi({ title, createdAt, annotation, isUnsent: _unsent, ...rest }: Signature): ApiSignature {
  const fields = Object.entries(toApiAnnotation(annotation)).filter(([name]) => !PLACED.includes(name))
  return {
    ...rest,
    name: title.slice(0, LONGEST_TITLE),
    createdDate: new Date(createdAt).toISOString(),
    annotations: [Object.fromEntries(fields)],
  }
}

function signatureFromApi({ name, createdDate, annotations, ...rest }: ApiSignature): Signature | undefined {
  try {
    const api = { annotationId: rest.id, zOrder: 0, ...annotations[0] } as PdfApiAnnotation
    const annotation = { ...fromApiAnnotation(api, { userId: '', pageId: '' }), zOrder: 0 }
    return { ...rest, title: name, createdAt: Date.parse(createdDate) || 0, annotation }
  } catch (failure) {
    console.error('A signature is unreadable', failure)
    return undefined
  }
}

const listRequest = httpGet<{ signatures?: readonly ApiSignature[] }>(signaturesPath)
const postRequest = httpPostBodyOnly<unknown, ApiSignature>(signaturesPath)
const deleteRequest = httpDelete(signaturePath)

async function deleteOnServer(signatureId: string): Promise<void> {
  try {
    await deleteRequest({ signatureId })
  } catch (failure) {
    if (!hasStatus(failure, 404)) throw failure
  }
}

// ---- what is done with them ----

const ABOUT = 'signatures'
const nowInSeconds = () => Math.floor(Date.now() / 1000)

/** Earlier versions saved a filled outline with a line around it, which makes the letters fat. */
async function repairOldForm(signature: Signature): Promise<Signature> {
  const { fillOpacity, strokeWidth } = signature.annotation
  if (!fillOpacity || strokeWidth !== 1) return signature
  const repaired = { ...signature, id: newId(), annotation: { ...signature.annotation, strokeWidth: 0 } }
  // First the copy: a failure in between must lose nothing.
  await postRequest(signatureToApi(repaired))
  await deleteOnServer(signature.id)
  return repaired
}

const unsentSignatures = (state: RootState) => Object.values(getSignatures(state)).filter(({ isUnsent }) => isUnsent)

/** One that the server refuses stays here, and keeps no other one from its way. */
async function sendUnsent(): Promise<void> {
  for (const signature of unsentSignatures(getState())) {
    try {
      await postRequest(signatureToApi(signature))
      putSignature({ ...signature, isUnsent: undefined })
    } catch (failure) {
      if (isPassingFailure(failure)) throw failure
      reportError(failure)
    }
  }
}

async function fetchAll(): Promise<Readonly<Record<string, Signature>>> {
  const { signatures = [] } = await listRequest()
  const sound: Signature[] = []
  for (const signature of signatures.flatMap((api) => signatureFromApi(api) ?? [])) {
    sound.push(await repairOldForm(signature))
  }
  return recordsById(sound)
}

export async function fetchSignaturesAction(): Promise<readonly Signature[]> {
  setFetch({ status: 'inProgress' })
  try {
    await sendUnsent()
    const known = () => getSignatures(getState())
    const sound = Object.values(await askForRecords(ABOUT, known, fetchAll))
    setFromFetch(sound, nowInSeconds())
    return sound
  } catch (error) {
    setFetch({ status: 'error', error: String(error) })
    throw error
  }
}

const FRESH_SECONDS = 600

export async function fetchSignaturesIfStaleAction(): Promise<void> {
  const state = getState()
  const { status, at = 0 } = getSignaturesFetch(state)
  const isFresh = status === 'success' && nowInSeconds() - at <= FRESH_SECONDS
  if (getIsCurrentUserAnonymous(state) || status === 'inProgress' || isFresh) return
  await fetchSignaturesAction()
}

/** Without an account, or a connection, it is kept here and sent as soon as that is possible. */
export async function saveSignatureAction({
  title,
  annotation,
}: Pick<Signature, 'title' | 'annotation'>): Promise<Signature> {
  const signature: Signature = { id: newId(), title, annotation: { ...annotation, zOrder: 0 }, createdAt: Date.now() }
  putSignature({ ...signature, isUnsent: true })
  if (getIsCurrentUserAnonymous(getState())) return signature
  try {
    await sendChange(ABOUT, () => postRequest(signatureToApi(signature)))
    putSignature(signature)
  } catch (failure) {
    // Refused for good: it would be refused each time.
    if (HttpError.is(failure) && !isPassingFailure(failure)) {
      removeSignature(signature.id)
      throw failure
    }
  }
  return signature
}

export async function deleteSignatureAction(id: string): Promise<void> {
  const signature = getSignature(id)(getState())
  if (!isGuestUserId(getCurrentUser(getState()).id) && !signature?.isUnsent)
    await sendChange(ABOUT, () => deleteOnServer(id))
  removeSignature(id)
}

export const hasUnsentSignatures = (state: RootState): boolean => unsentSignatures(state).length > 0

/** What a guest has made, or somebody without a connection, goes with the next sign-in or start. */
export async function sendUnsentSignatures(): Promise<void> {
  if (hasUnsentSignatures(getState())) await fetchSignaturesAction()
}

const fetchQuietly = () => {
  fetchSignaturesAction().catch((failure) => console.warn('Fetching signatures failed', failure))
}
addDocumentNotificationHandler('SignatureSaved', ({ id = '' }) => {
  if (!getSignature(id)(getState())) fetchQuietly()
})
addDocumentNotificationHandler('SignatureDeleted', ({ id = '' }) => {
  if (getSignature(id)(getState())) fetchQuietly()
})
