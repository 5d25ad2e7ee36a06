import { useContext, useMemo, useState } from 'react'
import { dispatch, getState, useStoreSelector } from '@/core/store/access'
import { type DocumentKey, isMultiBookDocumentKey, pageKeyOf } from '@/core/values/document-keys'
import { DocumentHandleContext } from '@/documents/opening/document-handle'
import { movePageAction } from '@/documents/operations/page-operations'
import type { PageRecord } from '@/documents/store/page-records'
import { getDocumentPageIds, getPageById } from '@/documents/store/pages-slice'
import { can } from '@/documents/store/role-permissions'
import { getDocumentRole } from '@/documents/worker/open-documents'
import { useReorderedList } from '@/ui/kit/drag/use-reordered-list'
import { messageCritical } from '@/ui/toasts/toasts-slice'

/** The pages as the user drags them. A dropped page stays in its new place while the file is written. */
export function usePageOrder(documentKey: DocumentKey, pages: readonly PageRecord[]) {
  const file = useContext(DocumentHandleContext)
  const role = useStoreSelector(getDocumentRole(documentKey))
  const [heldId, setHeldId] = useState<string>()
  const [dropped, setDropped] = useState<readonly string[] | null>(null)
  const ids = useStoreSelector(getDocumentPageIds(documentKey))

  async function place(order: readonly string[]): Promise<void> {
    const page = getPageById(heldId ?? '')(getState())
    const index = order.indexOf(heldId ?? '')
    if (!page || !file || index === page.index) return
    setDropped(order)
    try {
      await dispatch(movePageAction(pageKeyOf(documentKey, page), order[index - 1] ?? null, file))
    } catch (failure) {
      messageCritical('moving a page', failure)
    }
    setDropped(null)
  }
  const [order, handlers] = useReorderedList(dropped ?? ids, place)
  const ordered = useMemo(() => {
    if (order === ids) return pages
    const byId = new Map(pages.map((page) => [page.id, page]))
    return order.flatMap((id) => byId.get(id) ?? [])
  }, [order, ids, pages])

  const canDrag = dropped === null && !isMultiBookDocumentKey(documentKey) && can('document/pages/edit', role)
  const dragProps = {
    ...handlers,
    onDrag: ({ value }: { readonly value: string }) => setHeldId(value),
    onDropDone: (...drop: Parameters<NonNullable<typeof handlers.onDropDone>>) => {
      handlers.onDropDone?.(...drop)
      setHeldId(undefined)
    },
  }
  return { pages: ordered, heldId, canDrag, dragProps }
}
