import { memo } from 'react'
import type { LibraryMarkup } from '@/sync/markup-library/saved-markups'
import { ICON_DEFINITIONS } from '@/ui/icons/icon-definitions'
import { QlIcon } from '@/ui/icons/ql-icon'
import { Checkbox } from '@/ui/kit/checkbox-switch'
import { ACTIVE_ENTRY, type WalkedEntry } from '@/ui/kit/list/use-list-walk'
import { cx } from '@/ui/style/class-names'

import { MarkupPreview } from './markup-preview'

/** Around the picture */
const MARGIN = 6
export const NAME_HEIGHT = 24

interface MarkupTileProps extends WalkedEntry {
  readonly markup: LibraryMarkup
  readonly size: number
  readonly isListMode: boolean
  readonly hasName: boolean
  /** The tool places it. */
  readonly isActive: boolean
  /** Undefined unless markups are being selected */
  readonly isSelected: boolean | undefined
}

const Selected = ({ isSelected, className }: { readonly isSelected: boolean; readonly className?: string }) => (
  <Checkbox.Root
    size="xs"
    isChecked={isSelected}
    tabIndex={-1}
    aria-hidden
    className={cx('pointer-events-none shrink-0 bg-back-100', className)}
  />
)

/** For the mouse: the menu key and a long press open the same menu. */
const MoreButton = ({ className }: { readonly className: string }) => (
  <span
    data-more
    aria-hidden
    className={cx(
      'flex shrink-0 items-center justify-center rounded-full text-fore-200 hover:bg-back-300 hover:text-fore-100',
      className,
    )}
  >
    <QlIcon icon={ICON_DEFINITIONS.moreHoriz} width={12} />
  </span>
)

/** One markup of the library. Clicks are heard by the list. */
export const MarkupTile = memo(function MarkupTile(props: MarkupTileProps) {
  const { markup, size, isListMode, hasName, isActive, isSelected, ...entry } = props
  const { name, tags, annotations } = markup
  const isSelecting = isSelected !== undefined
  const preview = (
    <MarkupPreview
      annotations={annotations}
      size={size - 2 * MARGIN}
      className={cx(
        isActive && !isSelecting ? 'ring-2 ring-ink-400' : 'ring-1 ring-fore-500 group-hover/tile:ring-fore-300',
        isSelected && 'opacity-50',
      )}
    />
  )
  const option = {
    ...entry,
    role: 'option',
    tabIndex: -1,
    title: name,
    'aria-label': name,
    'aria-selected': isSelected ?? isActive,
    'data-markup-id': markup.id,
  }
  if (isListMode)
    return (
      <div
        {...option}
        className={cx(
          'group/tile flex cursor-pointer items-center gap-2.5 rounded-md pr-1 hover:bg-back-200',
          ACTIVE_ENTRY,
        )}
        style={{ height: size, paddingLeft: MARGIN }}
      >
        {isSelecting && <Selected isSelected={isSelected} />}
        {preview}
        <span className="min-w-0 flex-1 truncate text-xs">{name}</span>
        {tags.length > 0 && (
          <span
            data-tags
            title={tags.join(', ')}
            className="flex shrink-0 items-center gap-1 rounded-full bg-back-300 px-1.5 py-0.5 text-2xs text-fore-200"
          >
            <QlIcon icon={ICON_DEFINITIONS.tag} width={9} />
            {tags.length}
          </span>
        )}
        {!isSelecting && <MoreButton className="size-6 pointer-coarse:size-9" />}
      </div>
    )
  return (
    <div
      {...option}
      className={cx('group/tile relative cursor-pointer rounded-md', ACTIVE_ENTRY)}
      style={{ width: size, padding: MARGIN, paddingBottom: 0 }}
    >
      {preview}
      {isSelecting && <Selected isSelected={isSelected} className="absolute top-1 right-1" />}
      {hasName ? (
        <span className="-mx-1 flex items-center text-2xs" style={{ height: NAME_HEIGHT }}>
          <span className="min-w-0 flex-1 truncate px-1">{name}</span>
          {!isSelecting && (
            <MoreButton className="size-5 opacity-0 group-hover/tile:opacity-100 pointer-coarse:opacity-100" />
          )}
        </span>
      ) : (
        !isSelecting && (
          <MoreButton
            className={cx(
              'absolute right-0.5 bottom-0 size-4 bg-back-100 opacity-0 shadow-sm ring-1 ring-fore-500 group-hover/tile:opacity-100',
              isActive && 'pointer-coarse:opacity-100',
            )}
          />
        )
      )}
    </div>
  )
})
