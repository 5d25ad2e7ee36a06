import { createLegacyRootState } from './intents'
import { sliceRegistry } from './slices'

/** Who is present in the open document just now. */
export const PRESENCE_STATE_KEYS = [
  'canvasFollowingUser',
  'canvasPresentingUsers',
  'canvasActiveUsers',
  'canvasFollowers',
  'canvasMyConnectionId',
]

const NEVER_SAVED: ReadonlySet<string> = new Set([
  '_persist',
  'messages',
  'images',
  'fileUploads',
  'transientUi',
  'canvasHighlights',
  ...PRESENCE_STATE_KEYS,
  // Would let everybody who reads the browser's files sign in as the user.
  'authToken',
  // The window may have another size next time.
  'width',
])

type Fields = Record<string, unknown>

/** What a search or a selection in progress keeps in `ui`, and the size of the window. */
const TRANSIENT_UI_FIELDS = [
  'canvasSearchResults',
  'canvasSearching',
  'canvasSearch',
  'canvasSearchCapable',
  'canvasSearchInProgress',
  'canvasSearchFocusedResult',
  'pendingSelectionIds',
  'breakpoint',
]

const uiPersistTransform = {
  save(ui: unknown): unknown {
    const kept = { ...(ui as Fields) }
    for (const field of TRANSIENT_UI_FIELDS) delete kept[field]
    return kept
  },
  // Flags that came with a newer version of the application have no stored value yet.
  load: (ui: unknown): unknown => ({ ...createLegacyRootState().ui, ...(ui as Fields) }),
}

export const persistTransform = {
  /** The value to store for a root key; nothing when it is not to be stored. */
  save(key: string, value: unknown): unknown {
    if (value === undefined || NEVER_SAVED.has(key)) return undefined
    if (key === 'ui') return uiPersistTransform.save(value)
    const slice = sliceRegistry.get(key)
    if (!slice) return value
    return value === null ? undefined : slice.persist?.save(value)
  },
  load(key: string, value: unknown): unknown {
    if (key === 'ui') return uiPersistTransform.load(value)
    const persist = sliceRegistry.get(key)?.persist
    return persist ? persist.load(value) : value
  },
}
