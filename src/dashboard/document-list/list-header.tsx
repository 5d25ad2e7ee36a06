import type { Ref } from 'react'
import { MAX_GRID_SIZE, MIN_GRID_SIZE } from '@/account/settings'
import { useStoreSelector } from '@/core/store/access'
import { getDocumentSort, isTrashView, setDocumentSortAction } from '@/documents/store/document-filters'
import { DOCUMENT_SORT_OPTIONS, type SortedField } from '@/documents/store/document-sorting'
import { ICON_DEFINITIONS } from '@/ui/icons/icon-definitions'
import { QlIcon } from '@/ui/icons/ql-icon'
import { Button } from '@/ui/kit/button/button'
import { Checkbox } from '@/ui/kit/checkbox-switch'
import type { LiveChange } from '@/ui/kit/live-edit'
import { Slider } from '@/ui/kit/slider'
import { type MessageKey, translate } from '@/ui/messages/lookup'
import { cx } from '@/ui/style/class-names'
import { EmptyDeleted } from '../empty-states/empty-deleted'
import { LayoutPicker, Refresh, SortBy } from './list-controls'
import { ListViewRow, type RowSize } from './row-columns'

interface SortIconProps {
  readonly isAscending?: boolean
  readonly isActive: boolean
}

const SortIcon = ({ isAscending = false, isActive }: SortIconProps) => (
  <QlIcon
    icon={ICON_DEFINITIONS.sortBy}
    width={6}
    className={cx(isAscending && 'rotate-180', isActive ? 'text-primary-500' : 'text-fore-300 opacity-50')}
  />
)

interface SortableHeadProps {
  readonly path: MessageKey
  readonly field: SortedField
}

/** The name of a column, which sorts by it: first upwards, then down */
function SortableHeadItem({ path, field }: SortableHeadProps) {
  const { value, sortConfig } = useStoreSelector(getDocumentSort)
  const isActive = value.startsWith(field) && value === `${field}${sortConfig === 'asc' ? 'Asc' : 'Desc'}`
  const isAscending = isActive && sortConfig === 'asc'
  return (
    <Button
      size={null}
      className="max-w-full gap-1.5 rounded-sm text-2xs font-semibold text-fore-200 hover:text-fore-100"
      onClick={() => setDocumentSortAction(DOCUMENT_SORT_OPTIONS[`${field}${isAscending ? 'Desc' : 'Asc'}`])}
    >
      <span className="truncate">{translate(path)}</span>
      <span className="flex shrink-0 flex-col gap-px">
        <SortIcon isAscending isActive={isAscending} />
        <SortIcon isActive={isActive && !isAscending} />
      </span>
    </Button>
  )
}

const HeadLabel = ({ path }: { readonly path: MessageKey }) => (
  <span className="text-2xs font-semibold">{translate(path)}</span>
)

interface SelectAllProps {
  readonly isAllSelected: boolean
  readonly isPartlySelected: boolean
  readonly onSelectAll: (isOn: boolean) => void
}

const SelectAll = ({ isAllSelected, isPartlySelected, onSelectAll }: SelectAllProps) => (
  <Checkbox.Root
    size="sm"
    {...((isAllSelected || isPartlySelected) && { variant: 'plain', color: 'primary' })}
    aria-label="Select all"
    isChecked={isPartlySelected ? 'indeterminate' : isAllSelected}
    onCheckedChange={() => onSelectAll(!isAllSelected)}
  />
)

interface ListHeadProps extends SelectAllProps {
  /** The room for the tags of each line */
  readonly measureTags: Ref<HTMLDivElement>
  readonly size: RowSize
}

/** Above the lines of the list */
export function ListDocumentViewHead({ size, measureTags, ...selectAll }: ListHeadProps) {
  const isTrash = useStoreSelector(isTrashView)
  return (
    <ListViewRow
      size={size}
      className="h-8"
      cells={{
        checkbox: <SelectAll {...selectAll} />,
        thumbnail: <Refresh />,
        label: (
          <span className="flex items-center gap-2.5">
            <SortableHeadItem path="dashboard.document.name" field="name" />
            <span className="hidden h-3.5 w-px bg-shade-200 @min-[600px]:block" />
            <SortBy className="hidden @min-[600px]:flex" />
            <SortBy isIconOnly className="size-5 @min-[600px]:hidden" />
          </span>
        ),
        location: <SortableHeadItem path="dashboard.document.type" field="location" />,
        author: <SortableHeadItem path="dashboard.document.author" field="author" />,
        lastOpened: isTrash ? (
          <SortableHeadItem path="dashboard.document.deletedDate" field="deleted" />
        ) : (
          <SortableHeadItem path="dashboard.document.lastOpenedDate" field="lastOpened" />
        ),
        created: <SortableHeadItem path="dashboard.document.createdDate" field="created" />,
        pages: <SortableHeadItem path="dashboard.document.pages" field="pages" />,
        shared: !isTrash && <HeadLabel path="dashboard.cloudShare" />,
        tags: <div ref={measureTags}>{!isTrash && <HeadLabel path="dashboard.document.tags" />}</div>,
        options: (
          <>
            {/* It reaches over the columns before it, which are empty in the trash. */}
            <EmptyDeleted isNamed className="h-6 text-2xs" />
            <LayoutPicker />
          </>
        ),
      }}
    />
  )
}

interface GridHeadProps extends SelectAllProps {
  readonly columnWidth: number
  readonly setColumnWidth: LiveChange<number>
}

/** Above the tiles */
export const GridDocumentViewHead = ({ columnWidth, setColumnWidth, ...selectAll }: GridHeadProps) => (
  <div className="flex h-8 items-center gap-2 px-2 text-2xs font-semibold text-fore-200">
    {/* biome-ignore lint/a11y/noLabelWithoutControl: the box inside is a button with a role of its own. */}
    <label className="flex cursor-pointer items-center gap-2">
      <SelectAll {...selectAll} />
      Select all
    </label>
    <Refresh />
    <SortBy />
    <Slider
      label="Size of tiles"
      className="ml-auto w-28"
      min={MIN_GRID_SIZE}
      max={MAX_GRID_SIZE}
      step={10}
      value={columnWidth}
      onChange={setColumnWidth}
    />
    <span className="h-3.5 w-px bg-shade-200" />
    <EmptyDeleted isNamed className="h-6 text-2xs" />
    <LayoutPicker />
  </div>
)
