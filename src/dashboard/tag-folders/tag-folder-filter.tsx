/*
 * Draws a folder in two forms, a sidebar line and a breadcrumb. Both show their folder when
 * clicked and take dropped documents, with an outline while something hovers over them and a
 * spinner while the move runs. The sidebar line also has the folder's menu.
 */
import type { ReactNode } from 'react'
import { showFolder } from '@/documents/store/document-filters'
import type { FolderPath } from '@/documents/store/tag-folders'
import { ICON_DEFINITIONS } from '@/ui/icons/icon-definitions'
import { QlIcon } from '@/ui/icons/ql-icon'
import { Loading } from '@/ui/kit/loading'
import { cx } from '@/ui/style/class-names'
import { FilterView } from '../filters/filter-view'
import { folderName, useTagFolderDrop } from './folder-drop'
import { useFolderMenu } from './folder-menu'

interface TagFolderFilterProps {
  readonly path: FolderPath
  readonly isActive: boolean
}

/**
 * Pixels for each level: home stands at 0, a folder three levels deep at 30.
 */
const INDENT = 10

const folderIcon = (path: FolderPath) => (
  <QlIcon icon={path.length > 0 ? ICON_DEFINITIONS.folder : ICON_DEFINITIONS.home} width={14} />
)

/** A folder as a line of the sidebar */
export function TagFolderFilter({ path, isActive }: TagFolderFilterProps) {
  const [drop, dropHandlers] = useTagFolderDrop(path)
  // The menu's button is made transparent instead of being left out, so the keyboard can still
  // reach it; focus, hover and an open menu make it visible.
  const { menu, count, onContextMenu } = useFolderMenu(path)
  return (
    <div className="group/folder relative" style={{ paddingLeft: path.length * INDENT }}>
      <FilterView
        label={folderName(path)}
        title={folderName(path)}
        icon={drop === 'loading' ? <Loading className="size-3.5" /> : folderIcon(path)}
        count={count}
        isActive={isActive}
        className={cx('group-hover/folder:pr-8', drop === 'hovered' && 'inset-ring inset-ring-primary-500')}
        onClick={() => showFolder(path)}
        onContextMenu={onContextMenu}
        {...dropHandlers}
      />
      {menu(
        'absolute top-[3px] right-1 opacity-0 focus-visible:opacity-100 group-hover/folder:opacity-100 aria-expanded:opacity-100',
      )}
    </div>
  )
}

interface BreadcrumbProps {
  readonly path: FolderPath
  /**
   * Called once the move has settled, also when it failed.
   */
  readonly onDropped?: () => void
  /**
   * Stands in for the written name, as the house does for home; the label for screen readers still
   * comes from the path.
   */
  readonly children?: ReactNode
}

/** A folder on the way to the one that is shown */
export function BreadcrumbItem({ path, onDropped, children }: BreadcrumbProps) {
  // While the move runs, the spinner takes the place of the children or the name.
  const [drop, dropHandlers] = useTagFolderDrop(path, onDropped)
  return (
    <button
      type="button"
      aria-label={folderName(path)}
      className={cx(
        'flex h-6 max-w-40 shrink-0 cursor-pointer items-center gap-1.5 rounded-full px-2 text-xs hover:bg-back-300',
        drop === 'hovered' && 'inset-ring inset-ring-primary-500',
      )}
      onClick={() => showFolder(path)}
      {...dropHandlers}
    >
      {drop === 'loading' ? (
        <Loading className="size-3.5" />
      ) : (
        (children ?? <span className="truncate">{folderName(path)}</span>)
      )}
    </button>
  )
}
