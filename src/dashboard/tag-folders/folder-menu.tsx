/*
 * Gives a folder's view its menu, its document count and a handler for the context menu event. The
 * handler and the menu's button share one open state, so both open the same menu.
 */
import { type MouseEvent, Suspense, useState } from 'react'
import { useStoreSelector } from '@/core/store/access'
import { selectFolderCount } from '@/documents/store/document-filters'
import type { FolderPath } from '@/documents/store/tag-folders'
import { ICON_DEFINITIONS } from '@/ui/icons/icon-definitions'
import { QlIcon } from '@/ui/icons/ql-icon'
import { DropdownMenu } from '@/ui/kit/menu'
import { cx } from '@/ui/style/class-names'
import { FolderItems } from '../late-parts'
import { folderName } from './folder-drop'
import { useSelectedIds } from './selected-ids'

/** The menu of a folder, and what opens it by the other mouse button */
export function useFolderMenu(path: FolderPath) {
  const [isOpen, setIsOpen] = useState(false)
  const count = useStoreSelector(selectFolderCount(path))
  // A function, not the ids: it is called below while the menu is open, so a closed menu doesn't
  // depend on the selection.
  const getSelected = useSelectedIds()
  // The caller chooses where the menu stands and how it looks. Clicks stop here, since React
  // passes them up to a parent that may show the folder on click.
  const menu = (className?: string) => (
    <DropdownMenu.Root open={isOpen} onOpenChange={setIsOpen}>
      <DropdownMenu.Trigger
        aria-label={`Actions for folder "${folderName(path)}"`}
        className={cx(
          'flex size-6 shrink-0 cursor-pointer items-center justify-center rounded-full text-fore-300 hover:bg-back-next',
          className,
        )}
        onClick={(event) => event.stopPropagation()}
      >
        <QlIcon icon={ICON_DEFINITIONS.moreHoriz} width={14} />
      </DropdownMenu.Trigger>
      <DropdownMenu.Content onClick={(event) => event.stopPropagation()}>
        <Suspense>{isOpen && <FolderItems context={{ path, count, selectedIds: [...getSelected()] }} />}</Suspense>
      </DropdownMenu.Content>
    </DropdownMenu.Root>
  )
  const onContextMenu = (event: MouseEvent) => {
    // Keeps the browser's own menu from opening too.
    event.preventDefault()
    setIsOpen(true)
  }
  return { menu, count, onContextMenu }
}
