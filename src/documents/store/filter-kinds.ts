import { isFlag, isListOf, isText } from '@/core/values/checks'
import { deepEqual } from '@/core/values/deep-equal'
import { isPlainObject } from '@/core/values/records'
import { type DocumentRecord, isDocumentDeleted } from './document-records'
import { type FolderPath, isDirectlyInFolder, type TagFolder } from './tag-folders'

/** What each kind of filter is asked for */
interface FilterArguments {
  readonly all: true
  readonly isCloud: boolean
  readonly isDeleted: true
  readonly hasTag: string
  readonly sharedByMe: boolean
  readonly external: string
  readonly tagFolder: FolderPath
}
type FilterKey = keyof FilterArguments
type FilterOf<Key extends FilterKey> = {
  [Each in Key]: { readonly key: Each; readonly args: readonly [FilterArguments[Each]] }
}[Key]

/** One condition on what the list of documents shows */
export type DocumentsFilter = FilterOf<FilterKey>
export type Filters = readonly DocumentsFilter[]

const isTrue = (argument: unknown) => argument === true
const ARGUMENT_CHECKS: Readonly<Record<FilterKey, (argument: unknown) => boolean>> = {
  all: isTrue,
  isCloud: isFlag,
  isDeleted: isTrue,
  hasTag: isText,
  sharedByMe: isFlag,
  external: isText,
  tagFolder: isListOf(isText),
}

export const parseFilter = (stored: unknown): DocumentsFilter | undefined => {
  if (!isPlainObject(stored) || !Array.isArray(stored.args) || !Object.hasOwn(ARGUMENT_CHECKS, String(stored.key)))
    return undefined
  const [key, argument] = [stored.key as FilterKey, stored.args[0]]
  return ARGUMENT_CHECKS[key](argument) ? ({ key, args: [argument] } as DocumentsFilter) : undefined
}

export const DOCUMENT_FILTERS = {
  all: { key: 'all', args: [true] },
  cloud: { key: 'isCloud', args: [true] },
  local: { key: 'isCloud', args: [false] },
  sharedByMe: { key: 'sharedByMe', args: [true] },
  sharedWithMe: { key: 'sharedByMe', args: [false] },
  googledrive: { key: 'external', args: ['GoogleDrive'] },
  onedrive: { key: 'external', args: ['OneDrive'] },
  sharepoint: { key: 'external', args: ['SharePoint'] },
  dropbox: { key: 'external', args: ['Dropbox'] },
  deleted: { key: 'isDeleted', args: [true] },
} as const satisfies Record<string, DocumentsFilter>

export const tagFilter = (tag: string): FilterOf<'hasTag'> => ({ key: 'hasTag', args: [tag] })
export const tagFolderFilter = (path: FolderPath): FilterOf<'tagFolder'> => ({ key: 'tagFolder', args: [path] })

export const isTagFilter = (filter: DocumentsFilter): filter is FilterOf<'hasTag'> => filter.key === 'hasTag'
export const isTagFolderFilter = (filter: DocumentsFilter): filter is FilterOf<'tagFolder'> =>
  filter.key === 'tagFolder'
export const isDeletedFilter = ({ key }: DocumentsFilter): boolean => key === 'isDeleted'
export const isAllFilter = ({ key }: DocumentsFilter): boolean => key === 'all'

export const hasDeletedFilter = (filters: Filters): boolean => filters.some(isDeletedFilter)
export const hasFilter =
  (filter: DocumentsFilter) =>
  (filters: Filters): boolean =>
    filters.some((other) => deepEqual(other, filter))

export interface FilterContext {
  readonly currentUserId: string
  readonly tagFolderHierarchy: TagFolder
}

type Predicates = {
  readonly [Key in FilterKey]: (
    document: DocumentRecord,
    argument: FilterArguments[Key],
    context: FilterContext,
  ) => boolean
}

/** Documents of an integration platform are filed under its service. */
export const sourceName = ({ fileSource }: DocumentRecord): string =>
  (fileSource?.integrationPlatformType ?? fileSource?.name ?? '').toLowerCase()

const FILTER_PREDICATES: Predicates = {
  all: () => true,
  isCloud: (document, isWanted) => Boolean(document.isCloud) === isWanted,
  isDeleted: isDocumentDeleted,
  hasTag: ({ tags }, tag) => tags?.includes(tag) ?? false,
  sharedByMe: ({ userCount = 0, ownerId }, isMine, { currentUserId }) =>
    userCount > 1 && (ownerId === currentUserId) === isMine,
  external: (document, name) => sourceName(document) === name.toLowerCase(),
  tagFolder: ({ tags }, path, { tagFolderHierarchy }) => isDirectlyInFolder(tags, path, tagFolderHierarchy),
}

export const documentMatchesFilter =
  (context: FilterContext) =>
  <Key extends FilterKey>({ key, args }: FilterOf<Key>) =>
  (document: DocumentRecord): boolean => {
    // No list shows what others have taken back.
    if (document.isVirtual || document.accessRevoked) return false
    if (isDocumentDeleted(document) && key !== 'isDeleted') return false
    return FILTER_PREDICATES[key](document, args[0], context)
  }

/** Any of the tags will do, and all that isn't a tag. */
export function documentMatchesFilters(
  filters: Filters,
  context: FilterContext,
): (document: DocumentRecord) => boolean {
  const matches = documentMatchesFilter(context)
  const tags = filters.filter(isTagFilter).map(matches)
  const others = filters.filter((filter) => !isTagFilter(filter)).map(matches)
  return (document) =>
    others.every((isMatch) => isMatch(document)) && (tags.length === 0 || tags.some((isMatch) => isMatch(document)))
}
