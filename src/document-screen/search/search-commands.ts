import { keyboardShortcuts } from '@/core/keyboard/shortcuts'
import type { KeyCommand } from '@/ui/commands/command'
import { ICON_DEFINITIONS } from '@/ui/icons/icon-definitions'
import type { Search } from './use-search'

interface OpenSearch {
  readonly search: Search
  readonly field: { readonly current: HTMLInputElement | null }
}

export const SEARCH_COMMANDS = {
  find: {
    id: 'find',
    label: 'canvas.searchDrawer',
    shortcuts: [keyboardShortcuts.search],
    worksInFields: true,
    run: ({ field }) => {
      field.current?.focus()
      field.current?.select()
    },
  },
  previous: {
    id: 'previousHit',
    label: '!Previous match',
    icon: ICON_DEFINITIONS.arrowUp,
    shortcuts: [keyboardShortcuts.searchPrev],
    run: ({ search }) => search.step(-1),
  },
  next: {
    id: 'nextHit',
    label: '!Next match',
    icon: ICON_DEFINITIONS.arrowDown,
    shortcuts: [keyboardShortcuts.searchNext],
    run: ({ search }) => search.step(1),
  },
} satisfies Record<string, KeyCommand<OpenSearch>>
