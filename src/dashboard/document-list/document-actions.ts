import { createContext, use } from 'react'
import type { DocumentRecord } from '@/documents/store/document-records'

/** What the entries of a list do. It stays the same object, so that entries aren't drawn again for it. */
export interface EntryActions {
  readonly open: (documentId: string) => void
  readonly select: (documentId: string) => void
  /** Adds or removes one, or all up to it. */
  readonly batch: (documentId: string, isRange: boolean) => void
}

export const EntryActionsContext = createContext<EntryActions | null>(null)

export function useEntryActions(): EntryActions {
  const actions = use(EntryActionsContext)
  if (!actions) throw new Error('Entries stand in a list of documents')
  return actions
}

export interface EntryProps {
  readonly document: DocumentRecord
  readonly isSelected: boolean
  /** Something is selected: the next click adds to it. */
  readonly isSelecting: boolean
}
