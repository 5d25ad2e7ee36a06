/*
 * Shows the way from home to the current folder as breadcrumbs that open on click and accept
 * documents. Where the width runs out, folders from the start of the way go into a popover. A
 * button at the end creates a folder inside the current one. The bar shows nothing outside folder
 * mode or in the trash.
 */
import { useState } from 'react'
import { useStoreSelector } from '@/core/store/access'
import { getFolderPath, isTrashView } from '@/documents/store/document-filters'
import { type FolderPath, isTagFolderMode, joinPath } from '@/documents/store/tag-folders'
import { ICON_DEFINITIONS } from '@/ui/icons/icon-definitions'
import { QlIcon } from '@/ui/icons/ql-icon'
import { Button } from '@/ui/kit/button/button'
import { ResponsiveList } from '@/ui/kit/list/responsive-list'
import { Popover } from '@/ui/kit/popover'
import { translate } from '@/ui/messages/lookup'
import { BreadcrumbItem } from './tag-folder-filter'

const Chevron = () => <QlIcon icon={ICON_DEFINITIONS.chevronRight} width={7} className="shrink-0 text-fore-300" />

/** Pixels for the mark of those that don't fit */
const FOLD = 47

/**
 * Holds the breadcrumbs that found no room. They keep their full paths, so opening one or dropping
 * on it works as it does in the bar.
 */
function FoldedFolders({ paths }: { readonly paths: readonly FolderPath[] }) {
  // Held here because three things change it: the popover itself, a drag over the mark, and the
  // end of a move, which closes it again.
  const [isOpen, setIsOpen] = useState(false)
  return (
    <span className="flex items-center">
      <Chevron />
      <Popover.Root open={isOpen} onOpenChange={setIsOpen}>
        <Popover.Trigger
          aria-label="Folders on the way"
          className="h-6 cursor-pointer rounded-full px-2 text-xs hover:bg-back-300"
          // Documents can be dropped on what it hides.
          onDragOver={() => setIsOpen(true)}
        >
          …
        </Popover.Trigger>
        <Popover.Content className="flex flex-col p-1.5">
          {paths.map((path) => (
            <BreadcrumbItem key={joinPath(path)} path={path} onDropped={() => setIsOpen(false)} />
          ))}
        </Popover.Content>
      </Popover.Root>
    </span>
  )
}

/** Where the list is among the folders */
export function TagFoldersBar() {
  const isFolderMode = useStoreSelector(isTagFolderMode)
  const isTrash = useStoreSelector(isTrashView)
  const current = useStoreSelector(getFolderPath)
  // Stands below the store hooks, since React needs them called in the same order at each render.
  if (!isFolderMode || isTrash) return null
  // One path for each step: A/B/C becomes A, A/B and A/B/C. At home the list is empty and just the
  // house remains.
  const paths = current.map((_, depth) => current.slice(0, depth + 1))
  // The commands are loaded on the first click. The new folder's parent is the one shown when the
  // button was drawn.
  const create = async () => (await import('./folder-commands')).askForFolder(current)
  return (
    <div className="flex items-center gap-1 px-4 pb-2">
      <BreadcrumbItem path={[]}>
        <QlIcon icon={ICON_DEFINITIONS.home} width={16} />
      </BreadcrumbItem>
      <ResponsiveList
        items={paths}
        collapseAt="start"
        intersectPadding={FOLD}
        className="min-w-0 flex-1 items-center"
        renderRemainder={(hidden) => <FoldedFolders paths={hidden} />}
        renderItem={(path) => (
          <span className="flex items-center">
            <Chevron />
            <BreadcrumbItem path={path} />
          </span>
        )}
      />
      <Button size={null} outline ghost className="h-7 shrink-0 gap-1.5 rounded-full px-3 text-xs" onClick={create}>
        <QlIcon icon={ICON_DEFINITIONS.folder} width={14} />
        {translate('dashboard.document.tagFolders.new')}
      </Button>
    </div>
  )
}
