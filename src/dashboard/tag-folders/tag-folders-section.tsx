/*
 * Draws the folder tree as a flat list of indented sidebar lines, along with the switch between
 * tags and folders. The nested hierarchy is turned into paths, and the current path decides which
 * lines are marked. The switch writes the mode to the UI state and reads it back from there.
 */
import { useMemo } from 'react'
import { useStoreSelector } from '@/core/store/access'
import { selectUiValue, uiSet } from '@/core/store/ui-state'
import { getFolderPath } from '@/documents/store/document-filters'
import { type FolderPath, getTagFolderHierarchy, joinPath, type TagFolder } from '@/documents/store/tag-folders'
import { ICON_DEFINITIONS } from '@/ui/icons/icon-definitions'
import { IconButton } from '@/ui/kit/button/icon-button'
import { CollapseSection } from '../filters/collapse-section'
import { TagFolderFilter } from './tag-folder-filter'

const MODES = [
  { mode: 'tag', label: 'Tags', icon: ICON_DEFINITIONS.tag },
  { mode: 'tag-group', label: 'Folders', icon: ICON_DEFINITIONS.folder },
] as const

/** Tags as they are, or as folders */
export function DashboardModeSwitch({ isNamed = false }: { readonly isNamed?: boolean }) {
  // The pressed button follows the stored mode, so several switches on the page agree.
  const current = useStoreSelector(selectUiValue('dashboardMode'))
  return (
    <span className="flex w-fit rounded-lg bg-back-200 p-0.5">
      {MODES.map(({ mode, label, icon }) => (
        <IconButton
          key={mode}
          label={label}
          icon={icon}
          isOn={mode === current}
          isNamed={isNamed}
          {...(!isNamed && { className: 'size-5' })}
          onClick={() => uiSet('dashboardMode', mode)}
        />
      ))}
    </span>
  )
}

/**
 * A parent comes before its children: A holding B, next to C, gives home, A, A/B, C. The path
 * gives each line its indent.
 */
const flatten = (folder: TagFolder, path: FolderPath): FolderPath[] => [
  path,
  ...Object.entries(folder).flatMap(([name, inner]) => flatten(inner, [...path, name])),
]

/** All folders as a tree */
export function TagFoldersSection() {
  const hierarchy = useStoreSelector(getTagFolderHierarchy)
  const current = useStoreSelector(getFolderPath)
  const paths = useMemo(() => flatten(hierarchy, []), [hierarchy])
  // Marks the whole way, not just its end: in A/B, the lines for home, A and A/B are active, while
  // A/B/D isn't. Home is active everywhere, as an empty path has no name that could differ.
  return (
    <CollapseSection label="Folders" actions={<DashboardModeSwitch />}>
      {paths.map((path) => (
        <TagFolderFilter
          key={joinPath(path)}
          path={path}
          isActive={path.every((name, depth) => current[depth] === name)}
        />
      ))}
    </CollapseSection>
  )
}
