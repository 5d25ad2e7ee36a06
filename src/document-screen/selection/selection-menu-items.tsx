import { MarkupMenuItems } from '@/canvas/interaction/context-menu/markup-menu'
import type { MarkupTarget } from '@/canvas/interaction/context-menu/markup-target'
import { DropdownMenu } from '@/ui/kit/menu'
import { ChangeLayerMenu } from '../layers/dialogs/change-layer-menu'
import { SaveToLibraryItem } from './save-to-library'
import { useSelectionData } from './selection-data'
import { EditSubjectItem } from './subject-menu'

/** All that can be done with the selection, for every menu that offers it */
export function SelectionMenuItems({ target }: { readonly target: MarkupTarget }) {
  const { canEditSome } = useSelectionData().data
  return (
    <>
      <MarkupMenuItems target={target} isSelection />
      {canEditSome && (
        <>
          <DropdownMenu.Separator />
          <EditSubjectItem />
          <ChangeLayerMenu pageKey={target.pageKey} ids={target.ids} />
        </>
      )}
      <DropdownMenu.Separator />
      <SaveToLibraryItem />
    </>
  )
}
