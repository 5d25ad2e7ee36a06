import { getBreakpointIndex } from '../platform/screen-breakpoints'
import { getState, storeAccessor } from './access'
import { intentRegistry, registerStartValue } from './intents'
import type { RootState } from './root-state'

/** Flags and small values of the screens, each under its name. Who adds one declares it here. */
export interface UiState {
  canvas: boolean
  /** The panel with the properties of the tool or the selected markups. */
  toolsOpen?: boolean
  navOpen: boolean
  settingsModalOpen: boolean
  isScreenSideOpen: boolean
  isRemoteProcessing: boolean
  showArchivedProjects: boolean
  projectBooksViewAsList: boolean
  /** 0 (smallest) to 4: the width of the window. */
  breakpoint: number | undefined
  projectsScreenLayout: string
  projectsScreenOrder: string
  showUtilityBar: boolean
  noNav: boolean
  noBack: boolean
  narrowNav: boolean
  expandedNav: boolean
  noGuestAccess: boolean
  noProjectFileUploads: boolean
  navOrganizationNavId: string | null
  navWorkspaceNavId: string | null
}

declare module './root-state' {
  interface RootState {
    ui: UiState
    /** Belongs to this window: neither saved nor mirrored to other tabs. */
    transientUi?: { breakpoint?: number }
    onTouchDevice: boolean
    /** Inner width of the window when the application started. */
    width: number
  }
  interface Intents {
    uiSet: <K extends keyof UiState>(key: K, value: UiState[K]) => void
    navOpen: () => void
    navClose: () => void
    navSet: (isOpen: boolean) => void
    settingsModalOpen: () => void
    settingsModalClose: () => void
    settingsModalSet: (isOpen: boolean) => void
  }
  interface CentralActions {
    uiToggle: [key: keyof UiState]
    navToggle: []
    settingsModalToggle: []
    breakpointSet: [breakpoint: number]
  }
}

registerStartValue('ui', {
  canvas: true,
  navOpen: false,
  settingsModalOpen: false,
  isScreenSideOpen: false,
  isRemoteProcessing: false,
  showArchivedProjects: false,
  projectBooksViewAsList: true,
  breakpoint: getBreakpointIndex(),
  projectsScreenLayout: 'largeGrid',
  projectsScreenOrder: 'uploaded.desc',
  showUtilityBar: true,
  noNav: false,
  noBack: false,
  narrowNav: false,
  expandedNav: false,
  noGuestAccess: false,
  noProjectFileUploads: false,
  navOrganizationNavId: null,
  navWorkspaceNavId: null,
})
registerStartValue('onTouchDevice', false)
registerStartValue('width', globalThis.innerWidth ?? 0)

const withUi = (state: RootState, fields: Partial<UiState>): RootState => ({ ...state, ui: { ...state.ui, ...fields } })
const toggled = (state: RootState, key: keyof UiState): RootState => withUi(state, { [key]: !state.ui[key] })

/** Setting what is set already dispatches nothing. */
export function uiSet<K extends keyof UiState>(key: K, value: UiState[K]): void {
  if (getState().ui[key] !== value) storeAccessor.dispatch('uiSet', key, value)
}

intentRegistry.pair('uiSet', uiSet, (state, key, value) => withUi(state, { [key]: value }))
intentRegistry.handler('uiToggle', toggled)

export const navOpen = intentRegistry.intent('navOpen', () => uiSet('navOpen', true))
intentRegistry.intent('navClose', () => uiSet('navOpen', false))
export const navSet = intentRegistry.intent('navSet', (isOpen) => uiSet('navOpen', isOpen))
intentRegistry.handler('navToggle', (state) => toggled(state, 'navOpen'))

intentRegistry.intent('settingsModalOpen', () => uiSet('settingsModalOpen', true))
intentRegistry.intent('settingsModalClose', () => uiSet('settingsModalOpen', false))
intentRegistry.intent('settingsModalSet', (isOpen) => uiSet('settingsModalOpen', isOpen))
intentRegistry.handler('settingsModalToggle', (state) => toggled(state, 'settingsModalOpen'))

intentRegistry.handler('breakpointSet', (state, breakpoint) => ({
  ...withUi(state, { breakpoint }),
  transientUi: { ...state.transientUi, breakpoint },
}))

export const setUI = <K extends keyof UiState>(key: K, value: UiState[K]) => intentRegistry.action('uiSet')(key, value)
export const uiToggleAction = intentRegistry.action('uiToggle')

export const selectUiValue =
  <K extends keyof UiState>(key: K) =>
  (state: RootState): UiState[K] =>
    state.ui[key]
