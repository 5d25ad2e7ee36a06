import { useWindowEvent } from '@/core/hooks/effects'
import { registerUiValue, selectUiValue, uiSet } from '@/core/store/ui-state'

export const TOOL_MENU_ACTIONS = { OPEN: 1, CLOSE: 2, HIDE: 3, UNHIDE: 4 } as const
const TOOL_MENU_LOCATIONS = { standard: 'standard', favorites: 'favorites' } as const

type ValueOf<T> = T[keyof T]

export interface ToolMenuUpdate {
  readonly action: ValueOf<typeof TOOL_MENU_ACTIONS>
  readonly location?: ValueOf<typeof TOOL_MENU_LOCATIONS>
  readonly toolId?: string
  readonly view: string
  readonly viewType?: string
  readonly isStandaloneTool: boolean
}

declare global {
  interface WindowEventMap {
    /** The menu with a tool's properties stands on the screen; what happens on the pages may close it. */
    updateToolMenu: CustomEvent<ToolMenuUpdate>
  }
}

export function dispatchToolMenuUpdate(update: Pick<ToolMenuUpdate, 'action'> & Partial<ToolMenuUpdate>): void {
  const detail: ToolMenuUpdate = { view: 'toolEditor', isStandaloneTool: false, ...update }
  window.dispatchEvent(new CustomEvent('updateToolMenu', { detail }))
}

export const closeToolMenu = (): void => dispatchToolMenuUpdate({ action: TOOL_MENU_ACTIONS.CLOSE })

export const useToolMenuUpdates = (callback: (update: ToolMenuUpdate) => void): void =>
  useWindowEvent('updateToolMenu', ({ detail }) => callback(detail))

export const isStandardToolMenuOpen = ({ location, action }: ToolMenuUpdate): boolean =>
  location === TOOL_MENU_LOCATIONS.standard && action !== TOOL_MENU_ACTIONS.CLOSE

/** What the toolbar of the user's own tools has open beside it */
export type FavoriteMenu =
  | { readonly view: 'toolEditor'; readonly toolId: string }
  /** For tools that this device can't use */
  | { readonly view: 'toolInfo'; readonly toolId: string }
  /** A tool that is chosen comes to the end, or takes the place of another one. */
  | { readonly view: 'toolPicker'; readonly replacedId?: string }

declare module '@/core/store/ui-state' {
  interface UiState {
    favoriteMenu?: FavoriteMenu | null
  }
}

// In the state, for it may be opened before the toolbar is there.
registerUiValue('favoriteMenu', undefined, { persist: false, reach: 'window' })

export const selectFavoriteMenu = selectUiValue('favoriteMenu')
export const setFavoriteMenu = (menu: FavoriteMenu | null) => uiSet('favoriteMenu', menu)
