import { getState } from '@/core/store/access'
import { registerUiValue, selectUiValue, uiSet } from '@/core/store/ui-state'

/** How the library is looked at. It stays so in this window, also when the panel is closed. */
export interface LibraryView {
  readonly grouping: 'tags' | 'name'
  readonly search: string
  readonly isListMode: boolean
  /** So many markups stand beside each other; in a list, rows are as high as they would be then. */
  readonly itemSize: number
  readonly showRecent: boolean
  /** Titles of the groups that are closed */
  readonly collapsed: readonly string[]
  readonly scroll: number
}

declare module '@/core/store/ui-state' {
  interface UiState {
    markupLibraryView: LibraryView
  }
}

const START: LibraryView = {
  grouping: 'tags',
  search: '',
  isListMode: false,
  itemSize: 5,
  showRecent: false,
  collapsed: [],
  scroll: 0,
}

registerUiValue('markupLibraryView', START, { persist: true, reach: 'window' })

export const selectLibraryView = selectUiValue('markupLibraryView')
export const changeLibraryView = (changes: Partial<LibraryView>): void =>
  uiSet('markupLibraryView', { ...selectLibraryView(getState()), ...changes })
