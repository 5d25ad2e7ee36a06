/*
 * Puts folders into the document list as entries that can be opened, dropped on or acted on
 * through a menu. One function builds the entries from the current path and the names inside it,
 * with a way back first; the component draws one entry as a tile, a narrow line or a table row.
 */
import { pluralize } from '@/core/values/text'
import { showFolder } from '@/documents/store/document-filters'
import type { FolderPath } from '@/documents/store/tag-folders'
import { ICON_DEFINITIONS } from '@/ui/icons/icon-definitions'
import { QlIcon } from '@/ui/icons/ql-icon'
import { Loading } from '@/ui/kit/loading'
import { cx } from '@/ui/style/class-names'
import { ListViewRow, type RowSize } from '../document-list/row-columns'
import { folderName, HOME, useTagFolderDrop } from './folder-drop'
import { useFolderMenu } from './folder-menu'

/** An entry of the list that leads to other documents */
export interface FolderEntry {
  readonly id: string
  /**
   * The full way from home, which clicking, dropping and the menu all act on.
   */
  readonly path: FolderPath
  /** Leads out of the folder that is shown. */
  readonly isBack: boolean
}

/**
 * In Work/Plans with an inner folder Old, this gives Work as the way back, then Work/Plans/Old. At
 * home there is nothing to go back to, so the inner folders stand alone.
 */
export function folderEntries(current: FolderPath, names: readonly string[]): readonly FolderEntry[] {
  const back = { id: 'folder back', path: current.slice(0, -1), isBack: true }
  const inner = names.map((name) => ({ id: `folder ${name}`, path: [...current, name], isBack: false }))
  return current.length > 0 ? [back, ...inner] : inner
}

/**
 * A way back to a deeper folder shows just that folder's name; the arrow icon tells it from an
 * inner one.
 */
export const folderLabel = ({ path, isBack }: FolderEntry): string =>
  isBack && path.length === 0 ? `Back to ${HOME.toLowerCase()}` : folderName(path)

interface TagFolderProps {
  readonly folder: FolderEntry
  /** Without a size, it is a tile. */
  readonly size?: RowSize | undefined
  readonly isMobile: boolean
}

export function TagFolder({ folder, size, isMobile }: TagFolderProps) {
  const { path, isBack } = folder
  const label = folderLabel(folder)
  // For the way back this is the parent's path, so a drop there moves documents out to the parent.
  const [drop, dropHandlers] = useTagFolderDrop(path)
  const { menu, count, onContextMenu } = useFolderMenu(path)
  const icon = (width: number) =>
    drop === 'loading' ? (
      <Loading className="size-4" />
    ) : (
      <QlIcon
        icon={isBack ? ICON_DEFINITIONS.arrowLeft : ICON_DEFINITIONS.folder}
        width={width}
        className="text-fore-200"
      />
    )
  // Has to hold a text for every drop state, because the state is used as the key.
  const state = { idle: label, hovered: `Add to "${label}"`, loading: `Adding document(s) to "${label}"` }[drop]
  const name = (
    <span title={label} className="truncate font-medium text-fore-100 text-sm">
      {state}
    </span>
  )
  const documents = (
    <span className="rounded-full border border-fore-500 px-2 text-2xs leading-5">
      {count} {pluralize('document', count)}
    </span>
  )
  // Shared by all layouts, so a folder reacts alike in each. The handlers for dropping come last
  // and would win over one of the same name.
  const common = { onClick: () => showFolder(path), onContextMenu, ...dropHandlers }
  const look = cx(
    'h-full cursor-pointer hover:bg-back-200',
    drop === 'hovered' && 'bg-back-200 inset-ring inset-ring-primary-500',
  )
  // A tile has no size; a mobile line has one but ignores its columns. The size then decides
  // between a 40 pixel icon with the count below the name, and an 18 pixel icon with the count at
  // the end.
  if (!size || isMobile) {
    return (
      <div
        className={cx('flex items-center gap-3 px-3', size ? 'border-fore-500 border-b' : 'rounded-2xl', look)}
        {...common}
      >
        {icon(size ? 18 : 40)}
        <span className="flex min-w-0 flex-1 flex-col items-start gap-1">
          {name}
          {!size && documents}
        </span>
        {size && documents}
        {menu()}
      </div>
    )
  }
  return (
    <ListViewRow
      size={size}
      className={cx('border-fore-500 border-b', look)}
      cells={{ thumbnail: icon(16), label: name, location: documents, options: menu() }}
      {...common}
    />
  )
}
