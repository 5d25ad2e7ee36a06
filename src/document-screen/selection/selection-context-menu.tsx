import { useState } from 'react'
import type { MarkupTarget } from '@/canvas/interaction/context-menu/markup-target'
import { PointMenu } from '@/canvas/interaction/context-menu/point-menu'
import { useStoreSelector } from '@/core/store/access'
import { getSelectionMenu, setSelectionMenuContextMenuPoint } from '@/documents/store/viewer-state'
import { SelectionMenuItems } from './selection-menu-items'
import { SubjectEditor } from './subject-menu'

const close = () => setSelectionMenuContextMenuPoint(null)

/** The menu that a right click, a long press or the menu key opens on what is selected */
export function SelectionContextMenu({ target }: { readonly target: MarkupTarget }) {
  const point = useStoreSelector((state) => getSelectionMenu(state).contextMenuPoint)
  const [lastPoint, setLastPoint] = useState(point)
  if (point && point !== lastPoint) setLastPoint(point)
  if (!lastPoint) return null
  return (
    <SubjectEditor at={lastPoint}>
      {point && (
        <PointMenu at={point} label="Selection context menu" onClose={close}>
          <SelectionMenuItems target={target} />
        </PointMenu>
      )}
    </SubjectEditor>
  )
}
