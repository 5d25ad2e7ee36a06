import { getIsCurrentUserAnonymous } from '@/account/profile'
import { useStoreSelector } from '@/core/store/access'
import {
  type DocumentsFilter,
  getAllTags,
  hasFilter,
  selectSourceTypes,
  tagFilter,
} from '@/documents/store/document-filters'
import { getDocumentEntries, isDeletedListLoading } from '@/documents/store/documents-slice'
import { isTagFolderMode, isTagFoldersFlagOn } from '@/documents/store/tag-folders'
import { getFileSourceInfo } from '@/integrations/cloud-drives/file-sources'
import { useIntegrationManifests } from '@/integrations/platform/queries'
import { ICON_DEFINITIONS } from '@/ui/icons/icon-definitions'
import { QlIcon } from '@/ui/icons/ql-icon'
import { DashboardModeSwitch, TagFoldersSection } from '../tag-folders/tag-folders-section'
import { CollapseSection } from './collapse-section'
import { DeletedSectionTip } from './deleted-section-tip'
import { Filter } from './filter'
import { PLACE_FILTERS, TRASH_FILTER, useDriveFilters } from './filter-presets'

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
  const sourceTypes = selectSourceTypes(useStoreSelector(getDocumentEntries))
  const { data: services = [] } = useIntegrationManifests()
  const driveFilters = useDriveFilters()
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
      {driveFilters.length + sourceTypes.length > 0 && (
        <CollapseSection label="Integrations">
          {driveFilters.map(({ filter, label, icon }) => (
            <Filter key={label} {...common(filter)} label={label} icon={icon} />
          ))}
          {sourceTypes.map((type) => {
            const { icon: Logo } = getFileSourceInfo({ name: type, integrationPlatformType: type })
            const filter = { key: 'external', args: [type] }
            const label = services.find((service) => service.type === type)?.name ?? type
            return <Filter key={type} {...common(filter)} label={label} icon={Logo && <Logo width={15} />} />
          })}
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
