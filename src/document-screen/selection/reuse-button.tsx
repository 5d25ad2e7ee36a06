import { trackEvent } from '@/account/usage-events'
import { bringAnnotationsForwardAction } from '@/canvas/interaction/clipboard/bringing-forward'
import { useViewport } from '@/canvas/viewport/viewport-context'
import type { ViewportInstance } from '@/canvas/viewport/viewport-instance'
import { dispatch, getState } from '@/core/store/access'
import { bookPageId, isBookDocumentKey, makePageKey, withBookDocumentId } from '@/core/values/document-keys'
import { getPageAtIndex } from '@/documents/store/pages-slice'
import { getBook } from '@/documents/worker/open-documents'
import type { Command } from '@/ui/commands/command'
import { CommandButton } from '@/ui/commands/command-button'
import { ICON_DEFINITIONS } from '@/ui/icons/icon-definitions'
import { useSelectionMenu } from './menu/menu-context'
import { type SelectionData, useSelectionData } from './selection-data'

interface Reuse {
  readonly data: SelectionData
  readonly viewport: ViewportInstance | null
  readonly onDone: () => void
}

const REUSE: Command<Reuse> = {
  id: 'selection.reuse',
  label: 'selectionMenu.reuse.tooltip',
  icon: ICON_DEFINITIONS.revision,
  run({ data: { documentKey, page, pageKey, annotations }, viewport, onDone }) {
    const rev = isBookDocumentKey(documentKey) && getBook(getState(), documentKey)?.currentRevisionNumber
    if (!rev || !page || !pageKey || !viewport) return
    trackEvent('UX.Canvas.SelectionMenu.Reuse')
    const { projectId, kind, bookId } = documentKey
    const latest = withBookDocumentId({ projectId, kind, bookId, rev })
    const { index } = page
    const pageId = getPageAtIndex(latest.documentId, index)(getState())?.id ?? bookPageId(latest, index)
    const latestRevisionPageKey = makePageKey({ pageId, index, documentKey: latest })
    onDone()
    return dispatch(bringAnnotationsForwardAction({ pageKey, latestRevisionPageKey, viewport, annotations }))
  },
}

/** Copies the selected markups to the latest revision of their drawing. */
export function ReuseButton() {
  const { data } = useSelectionData()
  const { side, onDone } = useSelectionMenu()
  const viewport = useViewport()
  return <CommandButton command={REUSE} context={{ data, viewport, onDone }} side={side} />
}
