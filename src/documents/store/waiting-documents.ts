import { getUserFullName } from '@/account/profile'
import type { RootState } from '@/core/store/root-state'
import { defineStore } from '@/core/store/slices'
import { store } from '@/core/store/store'
import { soundRecords } from '@/core/store/stored-values'
import { GUEST_USER } from '@/core/user/current-user'
import { mapValues } from '@/core/values/records'
import { type DocumentRecord, isOfThisDevice, isUploadWanted } from './document-records'
import { changeDocuments, type DocumentsState, documentsSlice } from './documents-slice'
import { getDocumentPageIds } from './pages-slice'
import { parseDocument } from './stored-documents'
import { withoutTabsOf } from './tabs'

type Entries = DocumentsState['entries']

declare module '@/core/store/root-state' {
  interface RootState {
    waitingDocuments?: Entries
  }
}

/**
 * Documents that are only on this device, and whose owner has signed out. They wait until that person comes back, and
 * nobody else sees them.
 */
const waitingDocuments = defineStore(store, {
  key: 'waitingDocuments',
  initialState: {} as Entries,
  persist: { load: (stored) => soundRecords(stored, parseDocument) },
  reach: 'windows',
})

export const getWaitingDocuments = (state: RootState): Entries => waitingDocuments.getState(state)

export const isWaitingForOwner = (state: RootState, id: string): boolean =>
  Object.hasOwn(getWaitingDocuments(state), id)

function split(entries: Entries, isFirst: (document: DocumentRecord) => boolean): [first: Entries, others: Entries] {
  const [first, others]: [Record<string, DocumentRecord>, Record<string, DocumentRecord>] = [{}, {}]
  for (const document of Object.values(entries)) (isFirst(document) ? first : others)[document.id] = document
  return [first, others]
}

/**
 * Part of signing out. What somebody has made, or was bringing to their cloud, waits for them. What was made without an
 * account belongs to the device, whoever has worked on it.
 */
export function putDocumentsAside(state: RootState, ownerId: string): RootState {
  const documents = documentsSlice.getState(state)
  const isTheirs = (document: DocumentRecord) => document.ownerId === ownerId || isUploadWanted(document)
  const [theirs, entries] = split(documents.entries, isTheirs)
  const waiting = {
    ...waitingDocuments.getState(state),
    ...mapValues(theirs, (document) => ({ ...document, ownerId })),
  }
  return withoutTabsOf(theirs, { ...state, documents: { ...documents, entries }, waitingDocuments: waiting })
}

/** Nobody will come back for what is only on this device of an account that is deleted: so it is the device's. */
export function leaveDocumentsToDevice(ownerId: string): void {
  const theirs = Object.values(documentsSlice.getState().entries).filter(
    (document) => isOfThisDevice(document) && (document.ownerId === ownerId || isUploadWanted(document)),
  )
  const left = { ownerId: GUEST_USER.id, owner: getUserFullName(GUEST_USER), isUploading: undefined }
  changeDocuments(Object.fromEntries(theirs.map(({ id }) => [id, left])))
}

/**
 * Somebody is back. There is one combined view at a time: theirs goes on waiting while somebody else has pages in one, and
 * takes the place of an empty one.
 */
export const takeBackDocuments = waitingDocuments.defineAction('takeBack', (state, ownerId: string) => {
  const documents = documentsSlice.getState(state)
  const isLeftEmpty = ({ id, isVirtual, ownerId: maker }: DocumentRecord) =>
    isVirtual === true && maker !== ownerId && getDocumentPageIds(id)(state).length === 0
  const [left, present] = split(documents.entries, isLeftEmpty)
  const hasView = Object.values(present).some(({ isVirtual }) => isVirtual)
  const [theirs, others] = split(
    waitingDocuments.getState(state),
    (document) => document.ownerId === ownerId && !(document.isVirtual && hasView),
  )
  if (Object.keys(theirs).length + Object.keys(left).length === 0) return state
  const entries = { ...present, ...theirs }
  return { ...state, documents: { ...documents, entries }, waitingDocuments: others }
})
