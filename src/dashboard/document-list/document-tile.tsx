import { memo } from 'react'
import { getDocumentSource } from '@/document-actions/details/source'
import { isDocumentDeleted } from '@/documents/store/document-records'
import { ICON_DEFINITIONS } from '@/ui/icons/icon-definitions'
import { QlIcon } from '@/ui/icons/ql-icon'
import { useIsReadable } from '@/ui/kit/list/scroll-pace'
import { cx } from '@/ui/style/class-names'
import { Thumbnail } from '../late-parts'
import { type EntryProps, useEntryActions } from './document-actions'
import { entryColors } from './document-row'
import { LastOpened, ShareButton } from './entry-cells'
import { stopPress, useMouseGestures, useTouchGestures } from './entry-gestures'
import { GridTagsButton } from './entry-menus'

interface DocumentTileProps extends EntryProps {
  readonly columnWidth: number
  readonly isTouch: boolean
}

const ROUND = 'absolute flex items-center justify-center rounded-full'

/** A document with a picture that can be recognised */
export const DocumentTile = memo(function DocumentTile({
  document,
  columnWidth,
  isTouch,
  isSelected,
  isSelecting,
}: DocumentTileProps) {
  const { batch } = useEntryActions()
  const byMouse = useMouseGestures(document.id)
  const byTouch = useTouchGestures({ documentId: document.id, isSelecting })
  const isDeleted = isDocumentDeleted(document)
  const { icon: SourceIcon } = getDocumentSource(document)
  const size = Math.round(columnWidth / 3)
  if (!useIsReadable()) {
    return (
      <div className="flex h-full items-center gap-3 p-2">
        <span className="shrink-0 rounded-[4px] bg-back-300" style={{ width: size, height: size }} />
        <span translate="no" className="line-clamp-2 font-semibold text-fore-100 text-sm">
          {document.title}
        </span>
      </div>
    )
  }
  return (
    <div
      className={cx(
        'group/entry grid h-full grid-cols-[minmax(60px,1fr)_2fr] items-center gap-3 rounded-2xl p-2 select-none',
        'transition-colors duration-150',
        entryColors(isSelected),
      )}
      {...(isTouch ? byTouch : byMouse)}
    >
      <span className="flex items-center justify-center" style={{ height: size }}>
        <span className={cx('relative flex items-center justify-center', isSelected && '[&>img]:opacity-50')}>
          <Thumbnail document={document} size={size} className="rounded-[4px]" />
          {SourceIcon && (
            <span className={cx(ROUND, 'light -top-1.5 -left-1.5 size-[22px] bg-white text-shade-700 shadow-sm')}>
              <SourceIcon width={14} />
            </span>
          )}
          {!isTouch && (
            <button
              type="button"
              tabIndex={-1}
              aria-label={`Select "${document.title}"`}
              aria-pressed={isSelected}
              className={cx(
                ROUND,
                'size-6 border-2 border-white text-white',
                isSelected ? 'bg-primary-500' : 'bg-black/55',
                !isSelected && !isSelecting && 'opacity-0 group-hover/entry:opacity-100',
              )}
              {...stopPress}
              onClick={(event) => {
                event.stopPropagation()
                batch(document.id, event.shiftKey)
              }}
            >
              <QlIcon icon={ICON_DEFINITIONS.check} width={12} />
            </button>
          )}
        </span>
      </span>
      <span className="min-w-0 text-xs text-fore-200">
        <span
          title={document.title}
          translate="no"
          className="line-clamp-2 text-sm leading-[18px] font-semibold text-balance text-fore-100"
        >
          {document.title}
        </span>
        <span className="mt-0.5 block truncate">
          {isDeleted && 'Deleted '}
          <LastOpened document={document} never="Never opened" />
        </span>
        {!isDeleted && (
          // They keep their room, or all titles would move as soon as one document is chosen.
          <span className={cx('mt-1.5 flex items-center gap-1.5', (isSelected || isSelecting) && 'invisible')}>
            <ShareButton document={document} size="lg" isOutlined />
            <GridTagsButton document={document} />
          </span>
        )}
      </span>
    </div>
  )
})
