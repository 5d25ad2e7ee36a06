import { getUserSetting, type UserSettings } from '@/account/settings'
import type { Thunk } from '@/core/store/access'
import type { RootState } from '@/core/store/root-state'
import { defineStore } from '@/core/store/slices'
import { store } from '@/core/store/store'
import { newId } from '@/core/values/ids'

/** How a document is laid out on the screen. */
export type ViewSettings = Pick<
  UserSettings,
  'pageFit' | 'pageLayout' | 'continuousMode' | 'horizontalLayout' | 'pageLayoutGridColumns'
>

export interface DocumentTab extends Partial<ViewSettings> {
  readonly id: string
  /** Missing in a new, empty tab. */
  readonly documentId?: string | undefined
}

export interface TabsState {
  readonly entries: readonly DocumentTab[]
  /** The id of the tab that is shown. */
  readonly active?: string | undefined
}

declare module '@/core/store/root-state' {
  interface RootState {
    canvasTabs?: TabsState
  }
}

const INITIAL_STATE: TabsState = { entries: [] }

export const canvasTabsSlice = defineStore(store, {
  key: 'canvasTabs',
  initialState: INITIAL_STATE,
  persist: { load: (stored) => ({ ...INITIAL_STATE, ...(stored as TabsState) }) },
})

const { defineAction, defineSliceAction, defineSetterAction, getState: getTabsState, mapState } = canvasTabsSlice

/** How documents open: the user's own settings, where something chosen can't be empty. */
export function getDefaultViewSettings(state: RootState): ViewSettings {
  return {
    pageFit: getUserSetting('pageFit')(state) || 'page',
    pageLayout: getUserSetting('pageLayout')(state) || 'single',
    continuousMode: getUserSetting('continuousMode')(state),
    horizontalLayout: getUserSetting('horizontalLayout')(state),
    pageLayoutGridColumns: getUserSetting('pageLayoutGridColumns')(state),
  }
}

const withoutDocument = (documentId: string) => (state: TabsState) => ({
  ...state,
  entries: state.entries.filter((tab) => String(tab.documentId) !== String(documentId)),
})

export const setTabs = defineSetterAction('set', 'entries')
export const setActiveTab = defineSetterAction('setActive', 'active')

/** Puts a tab before all others. */
export const addTab = defineSliceAction('add', (state, tab: DocumentTab) => ({
  ...state,
  entries: [tab, ...state.entries],
}))

export const reorderTab = defineSliceAction('reorderTab', (state, { id }: Pick<DocumentTab, 'id'>, index: number) => {
  const tab = state.entries.find((entry) => entry.id === id)
  if (!tab) return state
  return { ...state, entries: state.entries.filter((entry) => entry !== tab).toSpliced(index, 0, tab) }
})

export const updateActiveTab = defineSliceAction('updateActive', (state, fields: Partial<DocumentTab>) => {
  if (!state.entries.some(({ id }) => id === state.active)) return state
  return {
    ...state,
    entries: state.entries.map((entry) => (entry.id === state.active ? { ...entry, ...fields } : entry)),
  }
})

export const removeAllTabs = defineSliceAction('removeAllTabs', (state) => ({ ...state, entries: [] }))

/** Shows a document in its tab, which is made when there is none of that id. */
export const addActiveTab = defineAction('addActive', (root, tab: DocumentTab) => {
  const defaults = getDefaultViewSettings(root)
  return mapState(({ entries }) => ({
    entries: entries.some(({ id }) => id === tab.id)
      ? entries.map((entry) => (entry.id === tab.id ? { ...entry, ...tab } : entry))
      : [...entries, { ...tab, ...defaults }],
    active: tab.id,
  }))(root)
})

/** Opens tabs for the documents that have none; the tab that is shown stays. */
export const addTabs = defineAction('addTabs', (root, documentIds: readonly string[]) => {
  const defaults = getDefaultViewSettings(root)
  return mapState((state) => {
    const open = new Set(state.entries.map(({ documentId }) => documentId))
    const added = documentIds
      .filter((id) => !open.has(id))
      .map((documentId) => ({ ...defaults, id: newId(), documentId }))
    return { ...state, entries: [...state.entries, ...added] }
  })(root)
})

export const removeTabEntry = defineSliceAction('remove', (state, tab: DocumentTab | undefined) => ({
  ...state,
  entries: state.entries.filter(({ id }) => id !== tab?.id),
}))

canvasTabsSlice.handleExternalActionByKey('documents/remove', (root, documentId: string) =>
  mapState(withoutDocument(documentId))(root),
)

export const getTabs = (state: RootState): readonly DocumentTab[] => getTabsState(state).entries
export const getActiveTabId = (state: RootState): string | undefined => getTabsState(state).active
export const getActiveTab = (state: RootState): DocumentTab | undefined =>
  getTabs(state).find(({ id }) => id === getActiveTabId(state))

export function getNextTab(state: RootState): DocumentTab | undefined {
  const tabs = getTabs(state)
  const index = tabs.findIndex(({ id }) => id === getActiveTabId(state))
  return (index >= 0 ? tabs[index + 1] : undefined) ?? tabs[0]
}

export function getPreviousTab(state: RootState): DocumentTab | undefined {
  const tabs = getTabs(state)
  const index = tabs.findIndex(({ id }) => id === getActiveTabId(state))
  return tabs[index - 1] ?? tabs.at(-1)
}

/** The setting of the tab that is shown or, where it has none, the user's. */
export const getViewSetting =
  <K extends keyof ViewSettings>(key: K) =>
  (state: RootState): ViewSettings[K] =>
    (getActiveTab(state)?.[key] ?? getUserSetting(key)(state)) as ViewSettings[K]

/** Closes a tab, given itself or its id. */
export const removeTab =
  (tabOrId: DocumentTab | string | null | undefined): Thunk =>
  (_dispatch, getState) => {
    const tab = typeof tabOrId === 'string' ? getTabs(getState()).find(({ id }) => id === tabOrId) : tabOrId
    if (tab) removeTabEntry(tab)
  }

export const removeDocumentTabs =
  (documentId: string): Thunk =>
  (dispatch, getState) => {
    for (const tab of getTabs(getState())) if (tab.documentId === documentId) dispatch(removeTab(tab))
  }
