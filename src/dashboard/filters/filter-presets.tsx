import { useMemo } from 'react'
import { useStoreSelector } from '@/core/store/access'
import { selectSourceTypes } from '@/documents/store/document-filters'
import type { FileSource } from '@/documents/store/document-records'
import { getDocumentEntries } from '@/documents/store/documents-slice'
import { DOCUMENT_FILTERS, type DocumentsFilter } from '@/documents/store/filter-kinds'
import { availableDrives, DRIVES } from '@/integrations/cloud-drives/drives'
import { getFileSourceInfo } from '@/integrations/cloud-drives/file-sources'
import { useIntegrationManifests } from '@/integrations/platform/queries'
import { ICON_DEFINITIONS, type IconDefinition } from '@/ui/icons/icon-definitions'
import { QlIcon } from '@/ui/icons/ql-icon'
import type { FilterLook } from './filter-view'

interface FilterPreset extends FilterLook {
  readonly filter: DocumentsFilter
  /** Where the label has little room */
  readonly short?: string
}

const drawn = (icon: IconDefinition, width = 16) => <QlIcon icon={icon} width={width} />

/** Where documents are, and who has them */
export const PLACE_FILTERS: readonly FilterPreset[] = [
  { filter: DOCUMENT_FILTERS.all, label: 'All Files', short: 'All', icon: drawn(ICON_DEFINITIONS.home) },
  { filter: DOCUMENT_FILTERS.local, label: 'Temporary', icon: drawn(ICON_DEFINITIONS.localFile) },
  { filter: DOCUMENT_FILTERS.cloud, label: 'Cloud', type: 'cloud', icon: drawn(ICON_DEFINITIONS.cloud) },
  {
    filter: DOCUMENT_FILTERS.sharedByMe,
    label: 'Shared by me',
    type: 'cloud',
    icon: drawn(ICON_DEFINITIONS.androidShare, 14),
  },
  {
    filter: DOCUMENT_FILTERS.sharedWithMe,
    label: 'Shared with me',
    type: 'cloud',
    icon: drawn(ICON_DEFINITIONS.usersAlt),
  },
]

export const TRASH_FILTER: FilterPreset = {
  filter: DOCUMENT_FILTERS.deleted,
  label: 'Recently deleted',
  type: 'cloud',
  icon: drawn(ICON_DEFINITIONS.trash),
}

const { googledrive, onedrive, sharepoint, dropbox } = DOCUMENT_FILTERS

function sourceFilter(filter: DocumentsFilter, source: FileSource, label?: string): FilterPreset {
  const { name = '', icon: Logo } = getFileSourceInfo(source)
  return { filter, label: label ?? name, icon: Logo && <Logo width={15} /> }
}

/** Of drives that can be reached here, and of drives and services that documents came from */
export function useSourceFilters(): readonly FilterPreset[] {
  const documents = useStoreSelector(getDocumentEntries)
  const { data: services } = useIntegrationManifests()
  return useMemo(() => {
    const types = selectSourceTypes(documents)
    const reachable = availableDrives().map((key) => DRIVES[key].sourceName)
    const used = Object.values(documents).map(({ fileSource }) => fileSource?.name)
    const names = new Set<unknown>([...reachable, ...used])
    const drives = [googledrive, onedrive, sharepoint, dropbox].filter(
      ({ args: [name] }) => names.has(name) && !types.includes(name.toLowerCase()),
    )
    return [
      ...drives.map((filter) => sourceFilter(filter, { name: filter.args[0] })),
      ...types.map((type) => {
        const name = services?.find((service) => service.type === type)?.name
        return sourceFilter({ key: 'external', args: [type] }, { name: type, integrationPlatformType: type }, name)
      }),
    ]
  }, [documents, services])
}
