import { getUserSetting } from '@/account/settings'
import { updateUserSettingsAction } from '@/account/settings-changes'
import { dispatch, getState } from '@/core/store/access'
import type { RootState } from '@/core/store/root-state'
import { registerUiValue, selectUiValue } from '@/core/store/ui-state'
import { isFeatureFlagOn } from '@/core/user/feature-flags'
import { ownValue } from '@/core/values/records'
import { UNIT_SEPARATOR } from '@/core/values/text'

/** By name; documents belong to a folder by their tags. */
export interface TagFolder {
  readonly [name: string]: TagFolder
}
/** The names from the top down; the empty one leads home. */
export type FolderPath = readonly string[]

declare module '@/core/store/ui-state' {
  interface UiState {
    /** "tag-group" shows tags as folders. */
    dashboardMode: 'tag' | 'tag-group'
  }
}

registerUiValue('dashboardMode', 'tag', { persist: true, reach: 'windows' })

const getDashboardMode = selectUiValue('dashboardMode')
export const isTagFoldersFlagOn = (): boolean => isFeatureFlagOn('tagFolders')
export const isTagFolderMode = (state: RootState): boolean =>
  isTagFoldersFlagOn() && getDashboardMode(state) === 'tag-group'

export const getTagFolderHierarchy = (state: RootState): TagFolder =>
  getUserSetting('tagFolderHierarchy')(state) as TagFolder

const folderAt = (hierarchy: TagFolder, path: FolderPath): TagFolder | undefined =>
  path.reduce<TagFolder | undefined>((folder, name) => folder && ownValue(folder, name), hierarchy)

export const getTagFolder = (state: RootState, path: FolderPath): TagFolder | undefined =>
  folderAt(getTagFolderHierarchy(state), path)

/** The folder itself or, when it is gone, the one that it was in */
export const nearestFolder = (hierarchy: TagFolder, path: FolderPath): FolderPath =>
  folderAt(hierarchy, path) ? path : nearestFolder(hierarchy, path.slice(0, -1))

/** One key for a path */
export const joinPath = (path: FolderPath): string => path.join(UNIT_SEPARATOR)

/** A folder shows what isn't in one of its sub-folders. */
export function isDirectlyInFolder(
  ownTags: readonly string[] | undefined,
  path: FolderPath,
  hierarchy: TagFolder,
): boolean {
  const folder = folderAt(hierarchy, path)
  const tags = ownTags ?? []
  if (!folder) return false
  // Documents of this device have none.
  return path.every((tag) => tags.includes(tag)) && !tags.some((tag) => Object.hasOwn(folder, tag))
}

/** How many documents each folder holds, sub-folders included, by joined path: only folders that hold one are asked. */
export function countByFolder(
  documents: readonly { readonly tags?: readonly string[] }[],
  hierarchy: TagFolder,
): ReadonlyMap<string, number> {
  const counts = new Map<string, number>()
  const enter = (tags: ReadonlySet<string>, folder: TagFolder, path: FolderPath) => {
    const key = joinPath(path)
    counts.set(key, (counts.get(key) ?? 0) + 1)
    for (const name in folder) if (tags.has(name)) enter(tags, folder[name] ?? {}, [...path, name])
  }
  for (const { tags } of documents) enter(new Set(tags), hierarchy, [])
  return counts
}

const withFolder = (folder: TagFolder, [name, ...rest]: FolderPath, node: TagFolder): TagFolder =>
  name === undefined
    ? { ...folder, ...node }
    : { ...folder, [name]: withFolder(ownValue(folder, name) ?? {}, rest, node) }

function withoutFolder(folder: TagFolder, [name = '', ...rest]: FolderPath): TagFolder {
  const { [name]: inner, ...others } = folder
  if (!inner) return folder
  return rest.length === 0 ? others : { ...folder, [name]: withoutFolder(inner, rest) }
}

/** Saved with the account at once: whoever signs in elsewhere looks for their folders, too. */
function updateTagFolderHierarchy(change: (hierarchy: TagFolder) => TagFolder): void {
  const tagFolderHierarchy = change(getTagFolderHierarchy(getState()))
  void dispatch(updateUserSettingsAction({ tagFolderHierarchy }))
}

/** Makes a folder and those on the way to it; what it has in it already stays. */
export const restoreTagFolderAction = (path: FolderPath, node: TagFolder = {}): void =>
  updateTagFolderHierarchy((hierarchy) => withFolder(hierarchy, path, node))

/** Returns the folder with all that was in it. */
export function removeTagFolderAction(path: FolderPath): TagFolder {
  const folder = getTagFolder(getState(), path) ?? {}
  if (path.length > 0) updateTagFolderHierarchy((hierarchy) => withoutFolder(hierarchy, path))
  return folder
}
