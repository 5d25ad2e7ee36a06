import type { RootState } from '@/core/store/root-state'
import { defineStore } from '@/core/store/slices'
import { store } from '@/core/store/store'
import { soundRecords } from '@/core/store/stored-values'
import type { DocumentRecord } from './document-records'
import { type DocumentsState, documentsSlice } from './documents-slice'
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

/** Part of signing out. What a guest has made stays for everybody. */
export function putDocumentsAside(state: RootState, ownerId: string | undefined): RootState {
  const documents = documentsSlice.getState(state)
  const [theirs, entries] = split(documents.entries, (document) => document.ownerId === ownerId)
  const waiting = { ...waitingDocuments.getState(state), ...theirs }
  return withoutTabsOf(theirs, { ...state, documents: { ...documents, entries }, waitingDocuments: waiting })
}

/** Somebody is back. There is one combined view at a time: while there is another one, theirs goes on waiting. */
export const takeBackDocuments = waitingDocuments.defineAction('takeBack', (state, ownerId: string) => {
  const documents = documentsSlice.getState(state)
  const hasView = Object.values(documents.entries).some(({ isVirtual }) => isVirtual)
  const [theirs, others] = split(
    waitingDocuments.getState(state),
    (document) => document.ownerId === ownerId && !(document.isVirtual && hasView),
  )
  if (Object.keys(theirs).length === 0) return state
  const entries = { ...documents.entries, ...theirs }
  return { ...state, documents: { ...documents, entries }, waitingDocuments: others }
})
