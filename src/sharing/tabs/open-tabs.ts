import { useMemo } from 'react'
import { getState, useStoreSelector } from '@/core/store/access'
import type { DocumentRecord } from '@/documents/store/document-records'
import { getDocumentEntries } from '@/documents/store/documents-slice'
import { type DocumentTab, getTabs, setTabs } from '@/documents/store/tabs'

export interface OpenTab {
  readonly tab: DocumentTab
  readonly document: DocumentRecord
}

/** The open documents in the order of their tabs. New tabs have none yet, and some documents are gone. */
export function useOpenTabs(): readonly OpenTab[] {
  const tabs = useStoreSelector(getTabs)
  const entries = useStoreSelector(getDocumentEntries)
  return useMemo(
    () =>
      tabs.flatMap((tab) => {
        const document = tab.documentId ? entries[tab.documentId] : undefined
        return document ? [{ tab, document }] : []
      }),
    [tabs, entries],
  )
}

/** Puts the tabs with these ids in this order; all others stay where they are. */
export function orderTabs(ids: readonly string[]): void {
  const tabs = getTabs(getState())
  const listed = ids.flatMap((id) => tabs.find((tab) => tab.id === id) ?? []).values()
  setTabs(tabs.map((tab) => (ids.includes(tab.id) ? (listed.next().value ?? tab) : tab)))
}

/** Which tab is shown once this one is closed; the last one leaves none. */
export function neighbourOf(tabs: readonly OpenTab[], tabId: string): OpenTab | undefined {
  const index = tabs.findIndex(({ tab }) => tab.id === tabId)
  return tabs[index + 1] ?? tabs[index - 1]
}
