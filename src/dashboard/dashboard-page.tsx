import { useEffect, useMemo, useState } from 'react'
import { useStableCallback } from '@/core/hooks/callbacks'
import { useLatestRef } from '@/core/hooks/values'
import { useBreakpoint } from '@/core/platform/screen-breakpoints'
import { useStoreSelector } from '@/core/store/access'
import { selectUiValue, uiSet } from '@/core/store/ui-state'
import { cleanUpEvictedDocumentsAction } from '@/documents/operations/evicted-documents'
import { isTrashView } from '@/documents/store/document-filters'
import { isDocumentDeleted } from '@/documents/store/document-records'
import { getDocumentEntries } from '@/documents/store/documents-slice'
import { DesktopDashboard } from './desktop-dashboard'
import { type DocumentListModel, useDocumentList } from './document-list/list-model'
import { keepSelected, NO_SELECTION, type SelectionProps, selectDocuments } from './document-list/selection'
import { loadLateParts } from './late-parts'
import { MobileDashboard } from './mobile-dashboard'
import { SelectedIds } from './tag-folders/selected-ids'

/** What the page keeps for as long as it is shown, whichever way it is laid out */
export interface DashboardProps extends DocumentListModel, SelectionProps {
  readonly text: string
  readonly setText: (text: string) => void
}

/** Whatever was deleted or moved out of this view, here or elsewhere, is no longer selected. */
function useSelection() {
  const [chosen, setSelection] = useState(NO_SELECTION)
  const entries = useStoreSelector(getDocumentEntries)
  const isTrash = useStoreSelector(isTrashView)
  const selection = useMemo(
    () =>
      keepSelected(chosen, (id) => {
        const document = entries[id]
        return document !== undefined && !document.accessRevoked && isDocumentDeleted(document) === isTrash
      }),
    [chosen, entries, isTrash],
  )
  // What comes back later comes unselected.
  useEffect(() => setSelection(selection), [selection])
  const pending = useStoreSelector(selectUiValue('pendingSelectionIds'))
  useEffect(() => {
    if (!pending) return
    setSelection(selectDocuments(pending))
    uiSet('pendingSelectionIds', undefined)
  }, [pending])
  return { selection, setSelection }
}

/** All documents of a person, in the cloud and on this device */
export function DashboardPage() {
  const [text, setText] = useState('')
  const list = useDocumentList(text)
  const { documentIds } = list
  useEffect(() => {
    uiSet('listedIds', documentIds)
    return () => uiSet('listedIds', undefined)
  }, [documentIds])
  useEffect(loadLateParts, [])
  useEffect(() => {
    cleanUpEvictedDocumentsAction().catch((failure) => console.warn('Looking for lost files failed', failure))
  }, [])
  const props: DashboardProps = { ...list, text, setText, ...useSelection() }
  const selected = useLatestRef(props.selection.ids)
  const getSelected = useStableCallback(() => selected.current)
  const isWide = useBreakpoint('lg')
  return (
    <SelectedIds value={getSelected}>
      {isWide ? <DesktopDashboard {...props} /> : <MobileDashboard {...props} />}
    </SelectedIds>
  )
}
