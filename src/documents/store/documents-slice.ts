import { getUserFullName } from '@/account/profile'
import { memoizeLast } from '@/core/async/calls'
import { useStoreSelector } from '@/core/store/access'
import { defineIdCollection } from '@/core/store/collections'
import type { RootState } from '@/core/store/root-state'
import { defineStore } from '@/core/store/slices'
import { clearUserData, store } from '@/core/store/store'
import { likeStart, soundRecords } from '@/core/store/stored-values'
import { deepEqual } from '@/core/values/deep-equal'
import { bookPageId, type DocumentKey, isBookDocumentKey } from '@/core/values/document-keys'
import { newId } from '@/core/values/ids'
import { EMPTY_ARRAY, uniqueValues } from '@/core/values/lists'
import { mapValues, ownValue } from '@/core/values/records'
import type { DocumentDataRecord } from '../opening/put-away-data'
import {
  type DocumentRecord,
  type DocumentUser,
  isCloudDocument,
  isDocumentDeleted,
  isListable,
  isLocallyDeleted,
  isOfThisDevice,
} from './document-records'
import type { FilePage, PageRecord } from './page-records'
import type { DocumentRole } from './role-permissions'
import { parseDocument } from './stored-documents'

type Entries = Readonly<Record<string, DocumentRecord>>
type FetchStatus = 'inProgress' | 'success' | 'failed' | null

export interface DocumentsState {
  readonly entries: Entries
  /** Of the list of documents. */
  readonly fetchStatus: FetchStatus
  /** Of the list of the trash. */
  readonly deletedFetchStatus: FetchStatus | 'refreshing'
  /** Taken out of the trash here, or for good; the server's next list may still have them in it. */
  readonly staleDeletedIds: readonly string[]
}

declare module '@/core/store/root-state' {
  interface RootState {
    documents?: DocumentsState
  }
}

const NOTHING_FETCHED = { fetchStatus: null, deletedFetchStatus: null, staleDeletedIds: [] }
const INITIAL_STATE: DocumentsState = { entries: {}, ...NOTHING_FETCHED }

export const documentsSlice = defineStore(store, {
  key: 'documents',
  initialState: INITIAL_STATE,
  persist: {
    save: ({ entries }) => ({ entries }),
    load(stored) {
      const { entries } = likeStart(INITIAL_STATE, stored)
      return { entries: soundRecords(entries, parseDocument), ...NOTHING_FETCHED }
    },
  },
  reach: 'windows',
})

const { defineAction, defineSliceAction, defineSetterAction, mapState, getState: getDocuments } = documentsSlice
const collection = defineIdCollection(documentsSlice, 'entries', { assertPresent: false })

// ---- selectors ----

export const getDocumentEntries = (state: RootState): Entries => getDocuments(state).entries

export const getDocumentById =
  (id: string | null | undefined) =>
  (state: RootState): DocumentRecord | null =>
    ownValue(getDocumentEntries(state), id) ?? null

/** The people of a document, by id. The id of a project's document begins with the project's, whose people it has. */
export const getDocumentUsers =
  (documentId = '') =>
  (state: RootState): DocumentRecord['users'] =>
    getDocumentById(documentId)(state)?.users ?? ownValue(state.projectUsers, documentId.split('/', 1)[0])?.users

const getDocumentTitle = (id: string | null | undefined) => (state: RootState) => getDocumentById(id)(state)?.title
export const getDocumentKeyTitle = (key: Pick<DocumentKey, 'documentId'> | null | undefined) =>
  getDocumentTitle(key?.documentId)

export const getDocumentsFetchStatus = (state: RootState) => getDocuments(state).fetchStatus
export const getDeletedFetchStatus = (state: RootState) => getDocuments(state).deletedFetchStatus
export const getStaleDeletedIds = (state: RootState) => getDocuments(state).staleDeletedIds

const isFetchInProgress = (status: DocumentsState['deletedFetchStatus']): boolean =>
  status === 'inProgress' || status === 'refreshing'
/** Nothing is known of the trash yet. */
export const isDeletedListPending = (state: RootState): boolean =>
  [null, 'inProgress'].includes(getDeletedFetchStatus(state))
export const isDeletedListLoading = (state: RootState): boolean => isFetchInProgress(getDeletedFetchStatus(state))

export const countListedDocuments = memoizeLast((entries: Entries) => {
  const listed = Object.values(entries).filter((document) => isListable(document) && !isDocumentDeleted(document))
  return { all: listed.length, cloud: listed.filter(({ isCloud }) => isCloud).length }
})

const deletedAmong = memoizeLast((entries: Entries) => Object.values(entries).filter(isDocumentDeleted))
export const getDeletedDocuments = (state: RootState): readonly DocumentRecord[] =>
  deletedAmong(getDocumentEntries(state))
export const getDeletedDocumentCount = (state: RootState): number => getDeletedDocuments(state).length

/** The ids of those who have the document. */
export const useDocumentUserIds = (documentKey: DocumentKey | undefined): readonly string[] =>
  useStoreSelector((state) => getDocumentById(documentKey?.documentId)(state)?.userIds ?? EMPTY_ARRAY)

// ---- records that come, change and go ----

type DocumentField = Exclude<keyof DocumentRecord, 'id'>

const without = (document: DocumentRecord, ...fields: readonly DocumentField[]): DocumentRecord => {
  const rest: { -readonly [Field in keyof DocumentRecord]: DocumentRecord[Field] } = { ...document }
  for (const field of fields) delete rest[field]
  return rest
}

/** For reducers of others. A document that isn't there stays absent. */
export const updateDocumentEntry =
  (id: string, update: (document: DocumentRecord) => DocumentRecord) =>
  (state: RootState): RootState => {
    const document = getDocumentById(id)(state)
    return document ? collection.setAt(id, update(document))(state) : state
  }

/** Only for what is new: a document that is here already stays as it is. */
export const addDocument = defineAction('addItem', (root, document: DocumentRecord) =>
  getDocumentById(document.id)(root) ? root : collection.setItem(document)(root),
)
export const addDocuments = defineAction('addDocuments', (root, documents: readonly DocumentRecord[]) =>
  collection.setItems(documents.filter(({ id }) => !getDocumentById(id)(root)))(root),
)

/** The document as it is now */
export const findDocument = (id: string): DocumentRecord | null => getDocumentById(id)(store.getState())

/** A field that is undefined goes. */
type DocumentChange = { readonly [Field in DocumentField]?: DocumentRecord[Field] | undefined }

// On their way to other windows, fields that are undefined would be lost.
const takeChanges = defineSliceAction(
  'change',
  (
    state,
    changes: Readonly<Record<string, DocumentChange>>,
    gone: Readonly<Record<string, readonly DocumentField[]>>,
  ) =>
    changeEntries(state, Object.keys(changes), (document) =>
      without({ ...document, ...changes[document.id] } as DocumentRecord, ...(gone[document.id] ?? [])),
    ),
)

/**
 * Changes the records as they are now. Other windows hear of these fields alone, for each knows by itself which pages are at
 * hand there. A document that is gone stays so.
 */
export function changeDocuments(changes: Readonly<Record<string, DocumentChange>>): void {
  const goneOf = (change: DocumentChange) =>
    (Object.keys(change) as DocumentField[]).filter((field) => change[field] === undefined)
  if (Object.keys(changes).length > 0) takeChanges(changes, mapValues(changes, goneOf))
}
export const changeDocument = (id: string, change: DocumentChange): void => changeDocuments({ [id]: change })

/** Whoever keeps something of a document answers this action, too, and drops it. */
export const removeDocument = defineAction('remove', (root, id: string) => collection.removeItem(id)(root))

// A function can't be sent to other tabs.
export const updateDocument = defineAction(
  'updateDocument',
  (root, id: string, update: (document: DocumentRecord) => DocumentRecord) => updateDocumentEntry(id, update)(root),
  { noBroadcast: true },
)
export const setDocumentOpenedAt = defineAction('openedAt', (root, id: string, openedAt: number) =>
  updateDocumentEntry(id, (document) => ({ ...document, openedAt }))(root),
)
/** For a change that leaves the pages as they are. Whoever has fetched the document since it had the version has it already. */
export const incrementDocumentVersion = defineAction('incrementVersion', (root, id: string, version = 0) =>
  updateDocumentEntry(id, (document) =>
    (document.version ?? 0) === version ? { ...document, version: version + 1 } : document,
  )(root),
)

// ---- users ----

interface DocumentUserTarget {
  readonly documentId: string
  readonly userId: string
}

export const setUserRole = defineAction(
  'setUserRole',
  (root, { documentId, userId }: DocumentUserTarget, role: DocumentRole) =>
    updateDocumentEntry(documentId, (document) => {
      const user = document.users?.[userId]
      return user ? { ...document, users: { ...document.users, [userId]: { ...user, role } } } : document
    })(root),
)

const withoutKey = <T>(record: Readonly<Record<string, T>> | undefined, key: string) => {
  const { [key]: _removed, ...rest } = record ?? {}
  return rest
}

export const removeUser = defineAction('removeUser', (root, { documentId, userId }: DocumentUserTarget) =>
  updateDocumentEntry(documentId, (document) => ({
    ...document,
    users: withoutKey(document.users, userId),
    userIds: document.userIds?.filter((id) => id !== userId),
    usersSample: withoutKey(document.usersSample, userId),
    userSampleIds: document.userSampleIds?.filter((id) => id !== userId),
    userCount: Math.max(0, (document.userCount ?? 0) - 1),
  }))(root),
)

const withPerson = (users: DocumentRecord['users'], person: DocumentUser): DocumentRecord['users'] =>
  users?.[person.id] ? { ...users, [person.id]: { ...users[person.id], ...person } } : users

/** Somebody has another name or picture: it shows wherever they have a document. Every window hears it from the server. */
export const changePerson = defineSliceAction(
  'changePerson',
  (state, person: DocumentUser) => {
    const theirs = Object.values(state.entries).filter(
      ({ users, usersSample, ownerId }) => users?.[person.id] || usersSample?.[person.id] || ownerId === person.id,
    )
    if (theirs.length === 0) return state
    return changeEntries(
      state,
      theirs.map(({ id }) => id),
      ({ users, usersSample, ...document }) => ({
        ...document,
        ...(users && { users: withPerson(users, person) }),
        ...(usersSample && { usersSample: withPerson(usersSample, person) }),
        ...(document.ownerId === person.id && { owner: getUserFullName(person) }),
      }),
    )
  },
  { noBroadcast: true },
)

// ---- the server's lists ----

/** Each window waits for its own answer: one that closes meanwhile would leave the others with what it waits for. */
const OWN = { noBroadcast: true }
export const setDocumentsFetchStatus = defineSetterAction('setFetchStatus', 'fetchStatus', OWN)
export const setDeletedFetchStatus = defineSetterAction('setDeletedFetchStatus', 'deletedFetchStatus', OWN)
export const setStaleDeletedIds = defineSetterAction('setStaleDeletedIds', 'staleDeletedIds')

/**
 * The list says more of a document than was known here, but not its pages: those that were fetched are as old as before,
 * so the version that they belong to stays.
 */
function mergeListed(stored: DocumentRecord | undefined, fetched: DocumentRecord): DocumentRecord {
  const merged = { ...stored, ...fetched }
  return stored?.hasRemoteResources ? { ...merged, version: stored.version } : merged
}

/** So long a deletion may take to reach the server. One that hasn't arrived then was cut off, or somebody took it back. */
const DELETION_MS = 300_000

const isBeingDeleted = (document: DocumentRecord | undefined, now: number): boolean =>
  isLocallyDeleted(document) && Math.abs(now - (document?.locallyDeletedAt ?? 0)) < DELETION_MS

const takeList = defineSliceAction(
  'setList',
  (state, fetched: readonly DocumentRecord[], now: number) => {
    const entries: Record<string, DocumentRecord> = {}
    // What is as it was stays the same record: nothing is drawn or saved anew for it.
    const keep = (document: DocumentRecord) => {
      const stored = state.entries[document.id]
      entries[document.id] = stored && deepEqual(stored, document) ? stored : document
    }
    for (const document of Object.values(state.entries)) {
      if (isLocallyDeleted(document)) keep(without(document, 'locallyDeletedAt'))
      else if (!isCloudDocument(document) || isDocumentDeleted(document) || document.accessRevoked) keep(document)
    }
    for (const document of fetched) {
      const stored = state.entries[document.id]
      if (isOfThisDevice(stored)) continue
      const merged = without(mergeListed(stored, document), 'accessRevoked')
      // The server may not have heard yet that the document was deleted here.
      keep(isBeingDeleted(stored, now) ? merged : without(merged, 'deletedAt', 'locallyDeletedAt'))
    }
    return { ...state, entries, fetchStatus: 'success' }
  },
  { noBroadcast: true },
)

/** Which of a document's pages are at hand, each window knows for itself. */
function fromOtherWindow(stored: DocumentRecord | undefined, listed: DocumentRecord): DocumentRecord {
  if (!stored) return listed
  const { offloaded, dataOffloaded, hasRemoteResources } = stored
  const own = Object.entries({ offloaded, dataOffloaded, hasRemoteResources }).filter(
    ([, value]) => value !== undefined,
  )
  const shared = without(mergeListed(stored, listed), 'offloaded', 'dataOffloaded', 'hasRemoteResources')
  return { ...shared, ...Object.fromEntries(own) }
}

/** In the window that has fetched the list, nothing is left to do. */
const takeListChanges = defineSliceAction(
  'setListChanges',
  (state, changed: readonly DocumentRecord[], removedIds: readonly string[]) => {
    const isKnown = changed.every((document) => state.entries[document.id] === document)
    if (isKnown && removedIds.every((id) => !state.entries[id]) && state.fetchStatus === 'success') return state
    const entries = { ...state.entries }
    for (const id of removedIds) delete entries[id]
    for (const document of changed) entries[document.id] = fromOtherWindow(entries[document.id], document)
    return { ...state, entries, fetchStatus: 'success' }
  },
)

/** Each list has new addresses of all pictures; other windows get theirs when they need them. */
const isSameElsewhere = (before: DocumentRecord | undefined, after: DocumentRecord): boolean =>
  before === after || (before !== undefined && deepEqual(without(before, 'thumbnail'), without(after, 'thumbnail')))

/**
 * Takes in the whole list of the user's cloud documents outside the trash. Other windows hear what is new in it. Gives
 * the documents that are gone.
 */
export function setDocumentsFromFetch(fetched: readonly DocumentRecord[], now = Date.now()): readonly string[] {
  const before = getDocuments().entries
  takeList(fetched, now)
  const after = getDocuments().entries
  const removedIds = Object.keys(before).filter((id) => !after[id])
  takeListChanges(
    Object.values(after).filter((document) => !isSameElsewhere(before[document.id], document)),
    removedIds,
  )
  return removedIds
}

interface DocumentWithPages {
  readonly document: DocumentRecord
  readonly pages: readonly PageRecord[]
}

/** Takes in one document; the pages' own slice takes the pages. */
export const setDocumentFromFetch = defineAction(
  'setFromFetchWithResources',
  (root, { document }: DocumentWithPages) => {
    const stored = getDocumentById(document.id)(root)
    return isOfThisDevice(stored)
      ? root
      : collection.setItem(without({ ...stored, ...document }, 'accessRevoked'))(root)
  },
)

/** The server has all of a document that was made here: from now on, its word holds. */
export const handDocumentOver = defineAction('handOver', (root, { document }: DocumentWithPages) =>
  updateDocumentEntry(document.id, (stored) =>
    without(
      { ...stored, ...document },
      'status',
      'sentPageIds',
      'sentDetails',
      'sentPartIds',
      'uploadedHash',
      'lostSince',
    ),
  )(root),
)

// ---- the trash ----

const withStale = (state: DocumentsState, ids: readonly string[]): DocumentsState => ({
  ...state,
  staleDeletedIds: uniqueValues([...state.staleDeletedIds, ...ids]),
})

/** In one go, for hundreds go at once. */
function changeEntries(
  state: DocumentsState,
  ids: readonly string[],
  change: (document: DocumentRecord) => DocumentRecord | undefined,
): DocumentsState {
  const entries = { ...state.entries }
  for (const id of ids) {
    const changed = entries[id] && change(entries[id])
    if (changed) entries[id] = changed
    else delete entries[id]
  }
  return { ...state, entries }
}

export const markDocumentsDeleted = defineSliceAction(
  'markDocumentsDeleted',
  (state, ids: readonly string[], time: number) =>
    changeEntries(state, ids, (document) => ({ ...document, deletedAt: time, locallyDeletedAt: time })),
)

export const restoreDeletedDocuments = defineSliceAction('restoreDeletedDocuments', (state, ids: readonly string[]) =>
  changeEntries(withStale(state, ids), ids, (document) => without(document, 'deletedAt', 'locallyDeletedAt')),
)

export const permanentlyDeleteDocuments = defineSliceAction(
  'permanentlyDeleteDocuments',
  (state, ids: readonly string[]) => changeEntries(withStale(state, ids), ids, () => undefined),
)

/** Takes in the whole list of the trash. */
export const setDeletedFromFetch = defineSliceAction('setDeletedList', (state, fetched: readonly DocumentRecord[]) => {
  const entries = { ...state.entries }
  for (const document of fetched) {
    const stored = entries[document.id]
    if (isOfThisDevice(stored)) continue
    const deletedAt = stored?.deletedAt ?? document.deletedAt
    entries[document.id] = without({ ...stored, ...document, ...(deletedAt && { deletedAt }) }, 'accessRevoked')
  }
  return { ...state, entries }
})

documentsSlice.handleExternalAction(
  clearUserData,
  mapState((state) => ({ ...state, ...NOTHING_FETCHED })),
)

// ---- what a document's pages hold ----

export const takeDataFromDocument = defineAction(
  'setDataFromDocument',
  (
    root,
    { documentId }: DocumentKey,
    { pages }: { readonly pages: readonly (FilePage & { readonly newId: string })[] },
  ) =>
    updateDocumentEntry(documentId, (document) =>
      document.hasRetrievedDataFromDocument
        ? document
        : { ...document, pageCount: pages.length, hasRetrievedDataFromDocument: true },
    )(root),
)

/**
 * Takes in what a document's file says of its pages. The ids of new pages are made here, for every tab that hears of the
 * action must give them the same ones.
 */
export function setDataFromDocument(key: DocumentKey, data: { readonly pages: readonly FilePage[] }): void {
  const idAt = (index: number) => (isBookDocumentKey(key) ? bookPageId(key, index) : newId())
  takeDataFromDocument(key, { ...data, pages: data.pages.map((page, index) => ({ ...page, newId: idAt(index) })) })
}

/** The state of the document's pages was written elsewhere: whoever keeps a part of it drops it now. */
export const offloadData = defineAction('offloadData', (root, { documentId }: DocumentKey) =>
  updateDocumentEntry(documentId, (document) => ({ ...document, offloaded: true, dataOffloaded: true }))(root),
)

const clearOffloadMarks = ({ documentId }: DocumentKey) =>
  updateDocumentEntry(documentId, (document) => without(document, 'offloaded', 'dataOffloaded'))

/** Whoever keeps a part of the state takes it out of the data. */
export const restoreData = defineAction('restoreData', (root, key: DocumentKey, _data: Partial<DocumentDataRecord>) =>
  clearOffloadMarks(key)(root),
)
/** There was nothing to bring back. */
export const restoreWithoutData = defineAction('restore', (root, key: DocumentKey) => clearOffloadMarks(key)(root))

/** Whoever keeps a part of the document's state drops it for good; the record itself stays. */
export const dropDocumentState = defineAction('clear', (root, _documentId: string) => root)
