import { useCallback, useMemo } from 'react'
import { MarkupMenuItems, useMarkupTarget } from '@/canvas/interaction/context-menu/markup-menu'
import { type MenuPlace, PointMenu } from '@/canvas/interaction/context-menu/point-menu'
import { annotationsBoundingBox } from '@/canvas/renderers/annotation-bounds'
import type { PagePoint } from '@/core/geometry/points'
import { rectCenter } from '@/core/geometry/rectangles'
import { getState, useStoreSelector } from '@/core/store/access'
import { getCurrentUserId } from '@/core/user/current-user'
import { type DocumentKey, type PageKey, pageKeyOf } from '@/core/values/document-keys'
import { EMPTY_ARRAY } from '@/core/values/lists'
import { getPageAnnotationMap } from '@/documents/annotations/collection'
import { getBookSelection, getPageSelection } from '@/documents/annotations/selection'
import { getPageById } from '@/documents/store/pages-slice'
import { can, filterEditableAnnotations } from '@/documents/store/role-permissions'
import { getSelectionMenu, setSelectionMenuContextMenuPoint } from '@/documents/store/viewer-state'
import { getDocumentRole } from '@/documents/worker/open-documents'
import { DropdownMenu } from '@/ui/kit/menu'
import { ChangeLayerMenu } from '../layers/dialogs/change-layer-menu'

const close = () => setSelectionMenuContextMenuPoint(null)

interface SelectionMenuProps {
  readonly at: MenuPlace
  readonly pageKey: PageKey
}

function SelectionMenu({ at, pageKey }: SelectionMenuProps) {
  const ids = useStoreSelector((state) => getPageSelection(state, pageKey)) ?? EMPTY_ARRAY
  const role = useStoreSelector(getDocumentRole(pageKey))
  const canMarkup = can('document/markup', role)
  const editableCount = useStoreSelector((state) => {
    const onPage = getPageAnnotationMap(state, pageKey)
    const selected = ids.map((id) => onPage?.[id])
    return filterEditableAnnotations(selected, getCurrentUserId(state), role, canMarkup).length
  })
  const pastePoint = useCallback((): PagePoint | undefined => {
    const onPage = getPageAnnotationMap(getState(), pageKey)
    const box = annotationsBoundingBox(ids.flatMap((id) => onPage?.[id] ?? []))
    return box ? rectCenter(box) : undefined
  }, [ids, pageKey])
  const editableIds = editableCount === ids.length ? ids : EMPTY_ARRAY
  const target = useMarkupTarget({ pageKey, ids, editableIds, canMarkup, pastePoint })
  return (
    <PointMenu at={at} label="Selection context menu" onClose={close}>
      <MarkupMenuItems target={target} isSelection />
      {editableCount > 0 && (
        <>
          <DropdownMenu.Separator />
          <ChangeLayerMenu pageKey={pageKey} ids={ids} />
        </>
      )}
    </PointMenu>
  )
}

/** The menu that a right click, a long press or the menu key opens on what is selected */
export function SelectionContextMenu({ documentKey }: { readonly documentKey: DocumentKey }) {
  const point = useStoreSelector((state) => getSelectionMenu(state).contextMenuPoint)
  const page = useStoreSelector((state) => {
    const [pageId = ''] = Object.entries(getBookSelection(state, documentKey) ?? {}).find(([, ids]) => ids.length) ?? []
    return getPageById(pageId)(state)
  })
  const pageKey = useMemo(() => page && pageKeyOf(documentKey, page), [documentKey, page])
  return point && pageKey ? <SelectionMenu at={point} pageKey={pageKey} /> : null
}
