import { type KeyboardEvent, useRef } from 'react'
import { matchesShortcut } from '@/core/keyboard/keys'
import { keyboardShortcuts } from '@/core/keyboard/shortcuts'
import { CommandButton } from '@/ui/commands/command-button'
import { useCommandKeys } from '@/ui/commands/command-keys'
import { ICON_DEFINITIONS } from '@/ui/icons/icon-definitions'
import { IconButton } from '@/ui/kit/button/icon-button'
import { Loading } from '@/ui/kit/loading'
import { translate } from '@/ui/messages/lookup'
import { PanelConfig, PanelOption } from '../panels/side-panel/panel-config'
import { PanelHeaderPortal } from '../panels/side-panel/panel-header'
import { PanelSearchInput } from '../panels/side-panel/panel-search-input'
import { SEARCH_COMMANDS } from './search-commands'
import type { Search } from './use-search'

const SEARCH_KEYS = Object.values(SEARCH_COMMANDS)

function Options({ search: { options, setOptions } }: { readonly search: Search }) {
  return (
    <PanelConfig label="Search options">
      {(['caseSensitive', 'wholeWord'] as const).map((name) => (
        <PanelOption
          key={name}
          label={translate(`canvas.search.filter.${name}`)}
          value={options[name] ?? false}
          onValueChange={(value) => setOptions({ ...options, [name]: value })}
        />
      ))}
    </PanelConfig>
  )
}

function statusOf({ hits: { count }, position }: Search): string {
  const matches = count === 1 ? 'match' : 'matches'
  return `${count > 0 ? `${position + 1}/` : ''}${count}\u00a0 ${matches} found`
}

interface SearchHeaderProps {
  readonly search: Search
  readonly isMobile?: boolean
}

/** What is searched, how many times it was found, and the way from one hit to the next */
export function SearchHeader({ search, isMobile = false }: SearchHeaderProps) {
  const field = useRef<HTMLInputElement>(null)
  const context = { search, field }
  // Other commands have some of these keys while nobody searches.
  useCommandKeys(SEARCH_KEYS, context, { capture: true })

  function onKeyDown(event: KeyboardEvent) {
    const { nativeEvent, key } = event
    const isPrevious = matchesShortcut(nativeEvent, keyboardShortcuts.searchPrev) || (key === 'Enter' && event.shiftKey)
    const isNext = matchesShortcut(nativeEvent, keyboardShortcuts.searchNext) || key === 'Enter'
    if (key !== 'Escape' && !isPrevious && !isNext) return
    event.preventDefault()
    if (key === 'Escape') search.close()
    else search.step(isPrevious ? -1 : 1)
  }

  const isFound = search.hits.count > 0
  const isSettled = isFound && !search.isInProgress
  const hasStatus = search.isInProgress || isFound || (isMobile && search.text !== '')
  return (
    <>
      <PanelHeaderPortal
        minWidth={320}
        headerClassName="flex items-center gap-1"
        bodyClassName={isMobile ? 'flex h-14 items-center gap-1 px-2' : 'flex items-center gap-1 px-3 pb-1'}
      >
        {isMobile && <IconButton label="Close the search" icon={ICON_DEFINITIONS.close} onClick={search.close} />}
        <PanelSearchInput
          ref={field}
          isAskedFor
          data-canvas-search-field
          value={search.text}
          onValueChange={search.setText}
          onKeyDown={onKeyDown}
        />
        <Options search={search} />
      </PanelHeaderPortal>
      <div role="status" className="flex h-7 shrink-0 items-center gap-2 px-4 text-xs tabular-nums text-fore-200">
        {/* Screen readers say it at the end, and once: for that, it has to be new. */}
        {hasStatus && (
          <span key={`${isSettled}`} aria-hidden={!isSettled}>
            {statusOf(search)}
          </span>
        )}
        {search.isInProgress && <Loading width={12} />}
        {isFound && (
          <span className="-mr-1 ml-auto flex">
            <CommandButton command={SEARCH_COMMANDS.previous} context={context} className="size-7" />
            <CommandButton command={SEARCH_COMMANDS.next} context={context} className="size-7" />
          </span>
        )}
      </div>
    </>
  )
}
