import { MarkupMenuItems } from '@/canvas/interaction/context-menu/markup-menu'
import type { MarkupTarget } from '@/canvas/interaction/context-menu/markup-target'
import { useFeatureFlag } from '@/core/user/feature-flags'
import { CommandItems } from '@/ui/commands/command-menu'
import { DropdownMenu } from '@/ui/kit/menu'
import { ChangeLayerMenu } from '../layers/dialogs/change-layer-menu'
import { DEBUG } from './debug-commands'
import { SaveToLibraryItem } from './save-to-library'
import { useSelectionData } from './selection-data'
import { EditSubjectItem } from './subject-menu'

/** All that can be done with the selection, for every menu that offers it */
export function SelectionMenuItems({ target }: { readonly target: MarkupTarget }) {
  const { canEditSome } = useSelectionData().data
  const isDebugging = useFeatureFlag('debugAnnotationIds')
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
      {isDebugging && target.editableIds.length > 0 && (
        <>
          <DropdownMenu.Separator />
          <CommandItems groups={[[DEBUG]]} context={target} />
        </>
      )}
    </>
  )
}
