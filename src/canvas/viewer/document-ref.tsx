/*
 * Shares one mutable ref with all components below a provider. Filling it renders nothing, so read
 * current at the moment of use.
 */
import { createContext, type ReactNode, type RefObject, useContext, useState } from 'react'
import type { DocumentHandle } from '@/documents/opening/document-handle'

/** The open document, on which tools keep what they have begun */
interface OpenDocument extends DocumentHandle {}

type DocumentRef = RefObject<OpenDocument | null>

const DocumentRefContext = createContext<DocumentRef>({ current: null })

export function DocumentRefProvider({ children }: { readonly children?: ReactNode }) {
  // Held in state, the object stays the same through every render, and what was put into it is
  // kept.
  const [ref] = useState<DocumentRef>(() => ({ current: null }))
  return <DocumentRefContext value={ref}>{children}</DocumentRefContext>
}

export const useDocumentRef = (): DocumentRef => useContext(DocumentRefContext)
