import { memo } from 'react'
import { useStoreSelector } from '@/core/store/access'
import { DateFromNow } from '@/document-actions/details/dates'
import { getOwnerName, isDocumentDeleted } from '@/documents/store/document-records'
import { ICON_DEFINITIONS } from '@/ui/icons/icon-definitions'
import { QlIcon } from '@/ui/icons/ql-icon'
import { useIsReadable } from '@/ui/kit/list/scroll-pace'
import { LongName } from '@/ui/kit/long-name'
import { cx } from '@/ui/style/class-names'
import { Thumbnail } from '../late-parts'
import { type EntryProps, useEntryActions } from './document-actions'
import { LastOpened, LocationItem, ShareButton } from './entry-cells'
import { stopPress, useMouseGestures, useTouchGestures } from './entry-gestures'
import { DocumentItemActions, DocumentTags, GridTagsButton } from './entry-menus'
import { ListViewRow, ROW_PICTURES, type RowSize } from './row-columns'

const TITLES: Readonly<Record<RowSize, string>> = { lg: 'text-sm', md: 'text-xs', sm: 'text-2xs' }

const ENTRY = 'group/entry h-full border-b border-fore-500 transition-colors duration-150'
export const entryColors = (isSelected: boolean) =>
  isSelected ? 'bg-ink-55 [--entry:rgb(var(--ink-55))]' : 'hover:bg-back-200 [--entry:rgb(var(--back-color))]'

interface DocumentCheckboxProps {
  readonly documentId: string
  readonly isSelected: boolean
}

const BOX = 'flex size-4 cursor-pointer items-center justify-center rounded-xs border'

/** For the pointer: the keys select the entry itself. It is drawn for each row, and so as little as can be. */
function DocumentCheckbox({ documentId, isSelected }: DocumentCheckboxProps) {
  const { batch } = useEntryActions()
  return (
    // biome-ignore lint/a11y: see above
    <span
      aria-hidden
      data-select
      className={
        isSelected
          ? `${BOX} border-transparent bg-ink-400 text-white`
          : `${BOX} border-fore-400 opacity-0 group-hover/entry:opacity-100`
      }
      {...stopPress}
      onClick={(event) => {
        event.stopPropagation()
        batch(documentId, event.shiftKey)
      }}
    >
      {isSelected && <QlIcon icon={ICON_DEFINITIONS.check} width={12} />}
    </span>
  )
}

interface DocumentRowProps extends EntryProps {
  readonly size: RowSize
}

/** A document as a line of the list */
export const DocumentRow = memo(function DocumentRow({
  document,
  size,
  isSelected,
}: Omit<DocumentRowProps, 'isSelecting'>) {
  const gestures = useMouseGestures(document.id)
  const isDeleted = isDocumentDeleted(document)
  const author = useStoreSelector(getOwnerName(document))
  const isReadable = useIsReadable()
  const label = (
    <LongName
      name={document.title ?? ''}
      className={`text-fore-100 ${TITLES[size]} ${isSelected ? 'font-semibold' : 'font-medium'}`}
    />
  )
  if (!isReadable) return <ListViewRow size={size} className={cx(ENTRY, entryColors(isSelected))} cells={{ label }} />
  return (
    <ListViewRow
      size={size}
      data-selected={isSelected || undefined}
      className={cx(ENTRY, entryColors(isSelected))}
      {...gestures}
      cells={{
        checkbox: <DocumentCheckbox documentId={document.id} isSelected={isSelected} />,
        thumbnail: size !== 'sm' && <Thumbnail document={document} size={ROW_PICTURES[size].picture} />,
        label,
        location: <LocationItem document={document} withHint />,
        author,
        lastOpened: <LastOpened document={document} never="-" />,
        created: document.createdAt && <DateFromNow date={document.createdAt} />,
        pages: document.pageCount,
        shared: !isDeleted && <ShareButton document={document} size={size} />,
        tags: !isDeleted && <DocumentTags document={document} />,
        options: <DocumentItemActions document={document} />,
      }}
    />
  )
})

const Tick = () => (
  <span className="flex size-6 items-center justify-center rounded-full bg-ink-400 text-white">
    <QlIcon icon={ICON_DEFINITIONS.check} width={12} />
  </span>
)

/** The same for narrow screens, where a finger opens it */
export const MobileDocumentRow = memo(function MobileDocumentRow({
  document,
  size,
  isSelected,
  isSelecting,
}: DocumentRowProps) {
  const gestures = useTouchGestures({ documentId: document.id, isSelecting })
  const isDeleted = isDocumentDeleted(document)
  return (
    <div
      className={cx('flex items-center gap-2 px-1 text-2xs text-fore-200 select-none', ENTRY, entryColors(isSelected))}
      {...gestures}
    >
      {size !== 'sm' && (
        // Small pages begin where all else does.
        <span className="flex shrink-0 items-center" style={{ width: ROW_PICTURES[size].picture + 4 }}>
          {isSelected ? <Tick /> : <Thumbnail document={document} size={ROW_PICTURES[size].picture} />}
        </span>
      )}
      <span className="min-w-0 flex-1">
        <LongName
          name={document.title ?? ''}
          className={cx('font-medium text-fore-100', size === 'sm' ? 'text-xs' : 'text-sm')}
        />
        <span className="flex items-center gap-1.5">
          <LocationItem document={document} />
          <span aria-hidden>·</span>
          <span className="truncate">
            {isDeleted && <b>Deleted </b>}
            <LastOpened document={document} never="-" />
          </span>
        </span>
      </span>
      {!isDeleted && (
        <span className="flex shrink-0 items-center gap-4">
          <span className="hidden sm:block">
            <ShareButton document={document} size={size} />
          </span>
          <GridTagsButton document={document} />
        </span>
      )}
    </div>
  )
})
