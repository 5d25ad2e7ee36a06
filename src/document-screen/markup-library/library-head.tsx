import type { ToolDefinition } from '@/annotations/tool-catalogue'
import { CommandButton } from '@/ui/commands/command-button'
import { CommandItems } from '@/ui/commands/command-menu'
import { ICON_DEFINITIONS } from '@/ui/icons/icon-definitions'
import { Button } from '@/ui/kit/button/button'
import { IconButton } from '@/ui/kit/button/icon-button'
import { SearchInput } from '@/ui/kit/input/extendable-input'
import { DropdownMenu } from '@/ui/kit/menu'
import { ToolEditorHeader } from '../tool-properties/tool-editor-header'
import { IMPORT_MARKUPS, LIBRARY_MENU } from './library-commands'
import { useLibrary } from './library-context'
import { changeLibraryView, type LibraryView } from './library-view'
import { RecentMarkups } from './recent-markups'

function LibraryMenu() {
  const library = useLibrary()
  return (
    <DropdownMenu.Root modal={false}>
      <DropdownMenu.Trigger asChild>
        <IconButton label="Library menu" icon={ICON_DEFINITIONS.moreHoriz} side="top" />
      </DropdownMenu.Trigger>
      <DropdownMenu.Content className="w-max min-w-52 overflow-y-auto">
        <CommandItems groups={LIBRARY_MENU} context={{ library, ids: library.markups.map(({ id }) => id) }} />
      </DropdownMenu.Content>
    </DropdownMenu.Root>
  )
}

const GROUPINGS = { name: 'Sort by name', tags: 'Group by tag' }

function GroupingMenu() {
  const { grouping, search } = useLibrary().view
  return (
    <DropdownMenu.Root modal={false}>
      <DropdownMenu.Trigger asChild>
        <IconButton
          label="Order of the markups"
          icon={ICON_DEFINITIONS.sortAlt}
          whyNot={search.trim() ? 'What is found has an order of its own.' : undefined}
        />
      </DropdownMenu.Trigger>
      <DropdownMenu.Content>
        <DropdownMenu.RadioGroup
          value={grouping}
          onValueChange={(next) => changeLibraryView({ grouping: next as LibraryView['grouping'] })}
        >
          {Object.entries(GROUPINGS).map(([value, label]) => (
            <DropdownMenu.MenuItem key={value} type="radio" value={value} showIndicator>
              {label}
            </DropdownMenu.MenuItem>
          ))}
        </DropdownMenu.RadioGroup>
      </DropdownMenu.Content>
    </DropdownMenu.Root>
  )
}

interface LibraryHeadProps {
  readonly tool: ToolDefinition
  readonly showPin: boolean
  readonly search: string
  readonly onSearch: (text: string) => void
}

export function LibraryHead({ tool, showPin, search, onSearch }: LibraryHeadProps) {
  const library = useLibrary()
  const { isSelecting, selection, view, setIsSelecting } = library
  return (
    <>
      <ToolEditorHeader
        tool={tool}
        showPin={showPin && !isSelecting}
        subtitle={isSelecting ? `${selection.size} selected` : undefined}
        actions={
          isSelecting ? (
            <Button cta size="xs" color="primary" onClick={() => setIsSelecting(false)}>
              Done
            </Button>
          ) : (
            <LibraryMenu />
          )
        }
      />
      <div className="flex shrink-0 items-center gap-0.5 pr-2 pb-2 pl-4">
        <SearchInput
          size="xs"
          placeholder="Search keyword/tag"
          value={search}
          onValueChange={(text) => onSearch(String(text))}
          showClearButton={search !== ''}
          onClear={() => onSearch('')}
          className="h-control min-w-0 flex-1"
        />
        <GroupingMenu />
        <CommandButton command={IMPORT_MARKUPS} context={{ library, ids: [] }} aria-label="Import Markups" />
      </div>
      {view.showRecent && !search.trim() && <RecentMarkups />}
    </>
  )
}
