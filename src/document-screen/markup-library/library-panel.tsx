import { useCallback, useEffect, useState } from 'react'
import { createPortal } from 'react-dom'
import type { ToolDefinition } from '@/annotations/tool-catalogue'
import { PointMenu } from '@/canvas/interaction/context-menu/point-menu'
import { useDebouncedCallback } from '@/core/hooks/timers'
import { useStoreSelector } from '@/core/store/access'
import { requireMarkups } from '@/sync/markup-library/library-sync'
import { getMarkup } from '@/sync/markup-library/saved-markups'
import { CommandItems } from '@/ui/commands/command-menu'
import { useAppRoot } from '@/ui/kit/app-root'
import { Popover } from '@/ui/kit/popover'
import { ColorMenu } from './color-menu'
import { MARKUP_MENU } from './library-commands'
import { LibraryProvider, useLibrary, useLibraryState } from './library-context'
import { LibraryFooter } from './library-footer'
import { LibraryHead } from './library-head'
import { LibraryList } from './library-list'
import { LibraryState } from './library-state'
import { changeLibraryView, selectLibraryView } from './library-view'
import { TagsMenu } from './tags-menu'

const saveSearch = (search: string) => changeLibraryView({ search })

/** Every letter counts at once; what is kept follows when the typing pauses. */
function useSearch(): [string, (text: string) => void] {
  const stored = useStoreSelector((state) => selectLibraryView(state).search)
  const [text, setText] = useState(stored)
  useEffect(() => setText(stored), [stored])
  const save = useDebouncedCallback(saveSearch, 300)
  const search = useCallback(
    (next: string) => {
      setText(next)
      save(next)
    },
    [save],
  )
  return [text, search]
}

/** The menu of a markup, and what opens from it */
function OpenWindow() {
  const library = useLibrary()
  const { window, openWindow } = library
  if (!window) return null
  const { kind, ids, at } = window
  const close = () => openWindow(null)
  if (kind === 'menu')
    return (
      // What is chosen may have opened the next one already.
      <PointMenu at={at} label="Markup menu" onClose={() => openWindow((open) => (open === window ? null : open))}>
        <CommandItems groups={MARKUP_MENU} context={{ library, ids, at }} />
      </PointMenu>
    )
  return (
    <Popover.Root open onOpenChange={(isOpen) => isOpen || close()}>
      <Popover.Anchor className="pointer-events-none fixed size-0" style={at} />
      <Popover.Content side="right" align="start" aria-label={kind === 'tags' ? 'Edit tags' : 'Edit color'}>
        {kind === 'tags' ? <TagsMenu ids={ids} /> : <ColorMenu ids={ids} />}
      </Popover.Content>
    </Popover.Root>
  )
}

interface MarkupLibraryPanelProps {
  readonly tool: ToolDefinition
  readonly showPin: boolean
}

/** The markups that the user has saved: one is picked for placing, others are tagged, coloured and handed on. */
export function MarkupLibraryPanel({ tool, showPin }: MarkupLibraryPanelProps) {
  const [search, setSearch] = useSearch()
  const library = useLibraryState(tool, search)
  const [hovered, setHovered] = useState<string>()
  const hoveredName = useStoreSelector((state) => (hovered ? getMarkup(hovered)(state)?.name : undefined))
  useEffect(() => requireMarkups({ forceUpdate: true }), [])
  const isEmpty = library.groups.length === 0
  return (
    <LibraryProvider value={library}>
      <div
        data-markup-library
        className="flex min-h-0 flex-[1_1_32rem] flex-col"
        onPointerOver={({ target }) =>
          setHovered((target as Element).closest<HTMLElement>('[data-markup-id]')?.dataset.markupId)
        }
        onPointerLeave={() => setHovered(undefined)}
      >
        <LibraryHead tool={tool} showPin={showPin} search={search} onSearch={setSearch} />
        {!isEmpty && <LibraryList />}
        <LibraryState isEmpty={isEmpty} />
        <LibraryFooter hoveredName={hoveredName} />
        {/* What floats is moved by transforms, which would move the point in the window along. */}
        {createPortal(<OpenWindow />, useAppRoot() ?? document.body)}
      </div>
    </LibraryProvider>
  )
}
