import { getIsCurrentUserAnonymous } from '@/account/profile'
import { useStoreSelector } from '@/core/store/access'
import { getAllTags } from '@/documents/store/document-filters'
import { isDeletedListLoading } from '@/documents/store/documents-slice'
import { type DocumentsFilter, hasFilter, tagFilter } from '@/documents/store/filter-kinds'
import { isTagFolderMode, isTagFoldersFlagOn } from '@/documents/store/tag-folders'
import { ICON_DEFINITIONS } from '@/ui/icons/icon-definitions'
import { QlIcon } from '@/ui/icons/ql-icon'
import { DashboardModeSwitch, TagFoldersSection } from '../tag-folders/tag-folders-section'
import { CollapseSection } from './collapse-section'
import { DeletedSectionTip } from './deleted-section-tip'
import { Filter } from './filter'
import { PLACE_FILTERS, TRASH_FILTER, useSourceFilters } from './filter-presets'

interface DashboardFiltersProps {
  readonly filters: readonly DocumentsFilter[]
  readonly onFilterChange: () => void
}

const TAG_ICON = <QlIcon icon={ICON_DEFINITIONS.tag} width={14} />

/** One that stays the same as long as the tag does */
const tagFilters = new Map<string, DocumentsFilter>()
function filterOfTag(tag: string): DocumentsFilter {
  const filter = tagFilters.get(tag) ?? tagFilter(tag)
  tagFilters.set(tag, filter)
  return filter
}

/** The list of documents by where they are, who has them and what they are about */
export function DashboardFilters({ filters, onFilterChange }: DashboardFiltersProps) {
  const tags = useStoreSelector(getAllTags)
  const isAnonymous = useStoreSelector(getIsCurrentUserAnonymous)
  const isTrashLoading = useStoreSelector(isDeletedListLoading)
  const sourceFilters = useSourceFilters()
  const isFolderMode = useStoreSelector(isTagFolderMode)
  const hasSwitch = isTagFoldersFlagOn() && !isFolderMode
  const common = (filter: DocumentsFilter) => ({ filter, isActive: hasFilter(filter)(filters), onFilterChange })
  return (
    <nav aria-label="Filters" className="h-full overflow-y-auto px-2 pt-3.5 pb-4 [scrollbar-width:thin]">
      <h1 className="px-2.5 pb-2.5 text-sm font-semibold">Quillory PDF</h1>
      {PLACE_FILTERS.map(({ filter, label, icon, type }) => (
        <Filter key={label} {...common(filter)} label={label} icon={icon} {...(type && { type })} />
      ))}
      {!isAnonymous && (
        <DeletedSectionTip>
          <Filter {...TRASH_FILTER} {...common(TRASH_FILTER.filter)} isLoading={isTrashLoading} />
        </DeletedSectionTip>
      )}
      {sourceFilters.length > 0 && (
        <CollapseSection label="Integrations">
          {sourceFilters.map(({ filter, label, icon }) => (
            <Filter key={label} {...common(filter)} label={label} icon={icon} />
          ))}
        </CollapseSection>
      )}
      {isFolderMode && <TagFoldersSection />}
      {(tags.length > 0 || hasSwitch) && (
        <CollapseSection label="Tags" actions={hasSwitch && <DashboardModeSwitch />}>
          {tags.map((tag) => (
            <Filter key={tag} {...common(filterOfTag(tag))} label={tag} icon={TAG_ICON} />
          ))}
        </CollapseSection>
      )}
    </nav>
  )
}
