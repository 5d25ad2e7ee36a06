import { getUserSetting, type UserSettings } from '@/account/settings'
import type { Thunk } from '@/core/store/access'
import type { RootState } from '@/core/store/root-state'
import { defineStore } from '@/core/store/slices'
import { store } from '@/core/store/store'
import { likeStart, recordParser, soundItems } from '@/core/store/stored-values'
import { isFlag, isNumber, isText } from '@/core/values/checks'
import { newId } from '@/core/values/ids'
import { removeDocument } from './documents-slice'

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

interface TabsState {
  readonly entries: readonly DocumentTab[]
  /** The id of the tab that is shown. */
  readonly active?: string | undefined
}

declare module '@/core/store/root-state' {
  interface RootState {
    canvasTabs?: TabsState
  }
}

const parseTab = recordParser<DocumentTab>(
  {
    id: isText,
    documentId: isText,
    pageFit: isText,
    pageLayout: isText,
    continuousMode: isFlag,
    horizontalLayout: isFlag,
    pageLayoutGridColumns: (columns) => isText(columns) || isNumber(columns),
  },
  'id',
)

const INITIAL_STATE: TabsState = { entries: [] }

const canvasTabsSlice = defineStore(store, {
  key: 'canvasTabs',
  initialState: INITIAL_STATE,
  persist: {
    load(stored) {
      const { entries, active } = likeStart(INITIAL_STATE, stored)
      return { entries: soundItems(entries, parseTab), active: isText(active) ? active : undefined }
    },
  },
  reach: 'windows',
})

const { defineAction, defineSliceAction, defineSetterAction, getState: getTabsState, mapState } = canvasTabsSlice

/** How documents open: the user's own settings, where something chosen can't be empty. */
function getDefaultViewSettings(state: RootState): ViewSettings {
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

/** For reducers of others, by the ids of the documents */
export const withoutTabsOf = (documents: object, state: RootState): RootState =>
  mapState((tabs) => ({
    ...tabs,
    entries: tabs.entries.filter(({ documentId = '' }) => !Object.hasOwn(documents, documentId)),
  }))(state)

export const setTabs = defineSetterAction('set', 'entries')
/** All windows have the same tabs, but each shows its own. */
export const setActiveTab = defineSetterAction('setActive', 'active', { noBroadcast: true })

/** Puts a tab before all others. @public */
export const addTab = defineSliceAction('add', (state, tab: DocumentTab) => ({
  ...state,
  entries: [tab, ...state.entries],
}))

export const reorderTab = defineSliceAction('reorderTab', (state, { id }: Pick<DocumentTab, 'id'>, index: number) => {
  const tab = state.entries.find((entry) => entry.id === id)
  if (!tab) return state
  return { ...state, entries: state.entries.filter((entry) => entry !== tab).toSpliced(index, 0, tab) }
})

const updateTab = defineSliceAction('updateTab', (state, tabId: string, fields: Partial<DocumentTab>) => ({
  ...state,
  entries: state.entries.map((entry) => (entry.id === tabId ? { ...entry, ...fields } : entry)),
}))

/** By its id, for another window may show another tab. */
export function updateActiveTab(fields: Partial<DocumentTab>): void {
  const tab = getActiveTab(store.getState())
  if (tab) updateTab(tab.id, fields)
}

export const removeAllTabs = defineSliceAction('removeAllTabs', (state) => ({ ...state, entries: [] }))

const setTab = defineAction('setTab', (root, tab: DocumentTab) => {
  const defaults = getDefaultViewSettings(root)
  return mapState(({ entries, ...state }) => ({
    ...state,
    entries: entries.some(({ id }) => id === tab.id)
      ? entries.map((entry) => (entry.id === tab.id ? { ...entry, ...tab } : entry))
      : [...entries, { ...tab, ...defaults }],
  }))(root)
})

/** Shows a document in its tab, which is made when there is none of that id. */
export function addActiveTab(tab: DocumentTab): void {
  setTab(tab)
  setActiveTab(tab.id)
}

const appendTabs = defineAction('addTabs', (root, tabs: readonly DocumentTab[]) => {
  const defaults = getDefaultViewSettings(root)
  return mapState((state) => {
    const open = new Set(state.entries.map(({ documentId }) => documentId))
    const added = tabs.filter(({ documentId }) => !open.has(documentId)).map((tab) => ({ ...defaults, ...tab }))
    return { ...state, entries: [...state.entries, ...added] }
  })(root)
})

/** Opens tabs for the documents that have none; the tab that is shown stays. All windows know them by the same ids. */
export const addTabs = (documentIds: readonly string[]): void =>
  appendTabs(documentIds.map((documentId) => ({ id: newId(), documentId })))

export const removeTabEntry = defineSliceAction('remove', (state, tab: DocumentTab | undefined) => ({
  ...state,
  entries: state.entries.filter(({ id }) => id !== tab?.id),
}))

canvasTabsSlice.handleExternalAction(removeDocument, (root, documentId) => mapState(withoutDocument(documentId))(root))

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
