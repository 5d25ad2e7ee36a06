import type { ReactNode } from 'react'
import { getState } from '@/core/store/access'
import type { DocumentKey } from '@/core/values/document-keys'
import { selectDocumentBookmarks } from '@/documents/store/bookmarks'
import { ICON_DEFINITIONS } from '@/ui/icons/icon-definitions'
import { QlIcon } from '@/ui/icons/ql-icon'
import { Button, type ButtonProps } from '@/ui/kit/button/button'
import { DropdownMenu } from '@/ui/kit/menu'
import { translate } from '@/ui/messages/lookup'
import { requestBookmark, useSelectedBookmark } from './bookmark-choice'
import { type BookmarkAddPosition, placeForBookmark } from './bookmark-tree'

const POSITIONS = [
  { position: 'first', label: 'canvas.bookmark.add.topOfList', icon: ICON_DEFINITIONS.verticalAlignTop },
  { position: 'after', label: 'canvas.bookmark.add.afterSelection', icon: ICON_DEFINITIONS.arrowDown },
  { position: 'child', label: 'canvas.bookmark.add.childOfSelection', icon: ICON_DEFINITIONS.filterArrow },
  { position: 'last', label: 'canvas.bookmark.add.bottomOfList', icon: ICON_DEFINITIONS.verticalAlignBottom },
] as const

export function addBookmarkAt(documentKey: DocumentKey, position: BookmarkAddPosition, selectedId?: string): void {
  const bookmarks = selectDocumentBookmarks(getState(), documentKey.documentId)
  requestBookmark(placeForBookmark(bookmarks, position, selectedId))
}

interface AddBookmarkProps {
  readonly documentKey: DocumentKey
  readonly trigger: ReactNode
}

/** Asks where a new bookmark is to stand. */
export function AddBookmark({ documentKey, trigger }: AddBookmarkProps) {
  const selected = useSelectedBookmark(documentKey)
  return (
    <DropdownMenu.Root>
      <DropdownMenu.Trigger asChild>{trigger}</DropdownMenu.Trigger>
      <DropdownMenu.Content align="start">
        {POSITIONS.map(({ position, label, icon }) => (
          <DropdownMenu.IconItem
            key={position}
            icon={icon}
            disabled={!selected && (position === 'after' || position === 'child')}
            onSelect={() => addBookmarkAt(documentKey, position, selected?.id)}
          >
            {translate(label)}
          </DropdownMenu.IconItem>
        ))}
      </DropdownMenu.Content>
    </DropdownMenu.Root>
  )
}

export const AddBookmarkButton = ({ className = '', ...rest }: ButtonProps) => (
  <Button size={null} className={`min-h-control gap-2 rounded-full px-2 text-xs font-medium ${className}`} {...rest}>
    <span className="grid size-5 place-items-center rounded-full bg-ink-400 text-white">
      <QlIcon icon={ICON_DEFINITIONS.plus} width={10} />
    </span>
    {translate('canvas.bookmark.emptyState.button')}
  </Button>
)
