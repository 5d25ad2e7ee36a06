import { BREAKPOINT_QUERIES, getBreakpointIndex } from '../platform/screen-breakpoints'
import { isPlainObject } from '../values/records'
import { dispatch, getState, hasStore, storeAccessor } from './access'
import { shareValue } from './broadcast'
import { intentRegistry, registerStartValue } from './intents'
import type { RootState } from './root-state'
import type { StateRules } from './state-rules'
import { likeStart } from './stored-values'

/** Flags and small values of the screens, each under its name. Who adds one declares it here and registers it. */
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

type Fields = Record<string, unknown>

interface UiRules extends StateRules<unknown> {
  readonly persist: boolean
}

const startValues: Fields = {}
const rulesByName = new Map<string, UiRules>()

function loadField(name: string, stored: unknown): unknown {
  const rules = rulesByName.get(name)
  // The code that owns it comes later.
  if (!rules) return stored
  return rules.persist ? likeStart(startValues[name], stored) : startValues[name]
}

const persist = {
  save: (ui: UiState) =>
    Object.fromEntries(Object.entries(ui).filter(([name]) => rulesByName.get(name)?.persist ?? true)),
  load(stored: unknown) {
    const saved = isPlainObject(stored) ? stored : {}
    const names = new Set([...Object.keys(startValues), ...Object.keys(saved)])
    return Object.fromEntries([...names].map((name) => [name, loadField(name, saved[name])])) as unknown as UiState
  },
}

/** Gives a value of the screens what it starts with, and says what becomes of it, as for a root key. */
export function registerUiValue<K extends keyof UiState>(name: K, value: UiState[K], rules: UiRules): void {
  const isNew = !rulesByName.has(name)
  rulesByName.set(name, rules)
  startValues[name] = value
  registerStartValue('ui', { ...startValues } as unknown as UiState, { persist, reach: 'window' })
  if (!isNew) return
  if (rules.reach !== 'window') shareValue(['ui', name])
  if (!hasStore()) return
  // Screens load late: what was saved for them has waited in the state.
  const waiting = getState().ui?.[name]
  const payload = [name, loadField(name, waiting)]
  if (payload[1] !== waiting) {
    storeAccessor.dispatch({ type: 'uiSet', payload, isCentral: true, noBroadcast: true })
  }
}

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

/** From now on, `ui.breakpoint` changes with the window. */
export function followBreakpoint(): void {
  for (const { mq, value } of BREAKPOINT_QUERIES())
    mq.addEventListener('change', () => mq.matches && dispatch('breakpointSet', value))
}

intentRegistry.handler('breakpointSet', (state, breakpoint) => ({
  ...withUi(state, { breakpoint }),
  transientUi: { ...state.transientUi, breakpoint },
}))

const UNTIL_RELOAD = { persist: false, reach: 'window' } as const
const SAVED = { persist: true, reach: 'window' } as const

for (const name of ['navOpen', 'settingsModalOpen', 'isScreenSideOpen', 'isRemoteProcessing'] as const) {
  registerUiValue(name, false, UNTIL_RELOAD)
}
registerUiValue('breakpoint', getBreakpointIndex(), UNTIL_RELOAD)
for (const name of ['noNav', 'noBack', 'narrowNav', 'expandedNav', 'noGuestAccess', 'noProjectFileUploads'] as const) {
  registerUiValue(name, false, SAVED)
}
registerUiValue('canvas', true, SAVED)
registerUiValue('toolsOpen', undefined, SAVED)
registerUiValue('showArchivedProjects', false, SAVED)
registerUiValue('projectBooksViewAsList', true, SAVED)
registerUiValue('projectsScreenLayout', 'largeGrid', { persist: true, reach: 'windows' })
registerUiValue('projectsScreenOrder', 'uploaded.desc', { persist: true, reach: 'windows' })
registerUiValue('showUtilityBar', true, SAVED)
registerUiValue('navOrganizationNavId', null, SAVED)
registerUiValue('navWorkspaceNavId', null, SAVED)

registerStartValue('transientUi', undefined, UNTIL_RELOAD)
registerStartValue('onTouchDevice', false, UNTIL_RELOAD)
// The window may have another size next time.
registerStartValue('width', globalThis.innerWidth ?? 0, UNTIL_RELOAD)

export const selectUiValue =
  <K extends keyof UiState>(key: K) =>
  (state: RootState): UiState[K] =>
    state.ui[key]
