import { type ReactNode, useEffect, useRef } from 'react'
import { getIsCurrentUserAnonymous } from '@/account/profile'
import { useStoreSelector } from '@/core/store/access'
import { getAllTags, selectDocumentFilterAction, selectMatchingCount } from '@/documents/store/document-filters'
import { type DocumentsFilter, hasFilter, tagFilter } from '@/documents/store/filter-kinds'
import { ICON_DEFINITIONS } from '@/ui/icons/icon-definitions'
import { QlIcon } from '@/ui/icons/ql-icon'
import { ResponsiveList } from '@/ui/kit/list/responsive-list'
import { Popover } from '@/ui/kit/popover'
import { cx } from '@/ui/style/class-names'
import { PLACE_FILTERS, TRASH_FILTER, useSourceFilters } from './filter-presets'

/** Pixels for the chip of the tags that don't fit */
const REMAINDER = 80

const chipLook = (isActive: boolean) =>
  cx(
    'flex h-8 shrink-0 cursor-pointer items-center gap-1.5 rounded-full px-3 font-medium text-xs whitespace-nowrap',
    isActive ? 'bg-ink-100/65 text-tertiary-500 dark:bg-ink-55 dark:text-white' : 'bg-back-300 text-fore-200',
  )

interface ChipProps {
  readonly filter: DocumentsFilter
  readonly label: string
  readonly icon?: ReactNode
  readonly isActive: boolean
  readonly onFilterChange: () => void
}

function FilterChip({ filter, label, icon, isActive, onFilterChange }: ChipProps) {
  const count = useStoreSelector(selectMatchingCount(filter))
  const chip = useRef<HTMLButtonElement>(null)
  useEffect(() => {
    // A tag that didn't fit is drawn all the same.
    if (isActive && chip.current?.checkVisibility({ visibilityProperty: true }))
      chip.current.scrollIntoView({ block: 'nearest', inline: 'nearest' })
  }, [isActive])
  return (
    <button
      ref={chip}
      type="button"
      aria-pressed={isActive}
      className={chipLook(isActive)}
      onClick={({ detail }) => {
        // As in the sidebar
        if (detail === 2 && isActive) return
        onFilterChange()
        selectDocumentFilterAction(filter)
      }}
    >
      {icon}
      {label} ({count})
    </button>
  )
}

const TAG_ICON = <QlIcon icon={ICON_DEFINITIONS.tag} width={12} />

interface DocumentsFiltersProps {
  readonly filters: readonly DocumentsFilter[]
  readonly onFilterChange: () => void
}

/** What the sidebar has on wide screens, in a row that a finger moves */
export function DocumentsFilters({ filters, onFilterChange }: DocumentsFiltersProps) {
  const tags = useStoreSelector(getAllTags)
  const isAnonymous = useStoreSelector(getIsCurrentUserAnonymous)
  const sourceFilters = useSourceFilters()
  const common = (filter: DocumentsFilter) => ({ filter, isActive: hasFilter(filter)(filters), onFilterChange })
  const presets = [...PLACE_FILTERS, ...(isAnonymous ? [] : [TRASH_FILTER]), ...sourceFilters]
  const tagChip = (tag: string) => <FilterChip key={tag} {...common(tagFilter(tag))} label={tag} icon={TAG_ICON} />
  return (
    <nav aria-label="Filters" className="flex shrink-0 gap-1.5 overflow-x-auto px-3 pb-2 [scrollbar-width:none]">
      {presets.map(({ filter, label, short, icon }) => (
        <FilterChip key={label} {...common(filter)} label={short ?? label} icon={short ? undefined : icon} />
      ))}
      {tags.length > 0 && (
        <ResponsiveList
          items={tags}
          intersectPadding={REMAINDER}
          // No wider than the screen
          className="-mr-20 max-w-full shrink-0 pr-20"
          renderItem={(tag) => <div className="pr-1.5">{tagChip(tag)}</div>}
          renderRemainder={(hidden) => (
            <Popover.Root>
              <Popover.Trigger className={chipLook(hidden.some((tag) => hasFilter(tagFilter(tag))(filters)))}>
                {TAG_ICON}+ {hidden.length}
              </Popover.Trigger>
              <Popover.Content className="max-w-80 p-3" aria-label="Tags">
                <h2 className="mb-2 flex items-center gap-1.5 font-semibold text-sm">
                  {TAG_ICON}
                  {hidden.length} Tags
                </h2>
                <div className="flex flex-wrap gap-1.5">{hidden.map(tagChip)}</div>
              </Popover.Content>
            </Popover.Root>
          )}
        />
      )}
    </nav>
  )
}
