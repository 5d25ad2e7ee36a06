import { UnexpectedError } from '@/core/errors'
import { copyToClipboard } from '@/core/files/clipboard'
import type { Thunk } from '@/core/store/access'
import type { RootState } from '@/core/store/root-state'
import { defineStore } from '@/core/store/slices'
import { store } from '@/core/store/store'
import { likeStart, recordParser } from '@/core/store/stored-values'
import { getCurrentUserId } from '@/core/user/current-user'
import { type Checks, hasFields, isFlag, isListOf, isMapOf, isNumber, isText } from '@/core/values/checks'
import { type DocumentKey, isMultiBookDocumentKey, isMultiBookKey, type PageKey } from '@/core/values/document-keys'
import { EMPTY_ARRAY } from '@/core/values/lists'
import { ownValue } from '@/core/values/records'
import { joinSelectedText, type SelectedText } from './copied-text'
import { removeDocument } from './documents-slice'
import {
  getLayerDescendants,
  getLayersHiddenAtStart,
  getLayersOfDocument,
  isStaticLayerId,
  removeLayer,
  STATIC_LAYERS,
} from './layers'
import { removeAllTabs, removeTabEntry } from './tabs'

export interface SelectionMenuState {
  /** "insitu": beside the selection. */
  readonly placement: string
  /** Shown as the selection panel. */
  readonly isExpanded: boolean
  /** Whether each section of the menu is open. */
  readonly sections: Readonly<Record<string, boolean>>
  /** Where a context menu was asked for, in the window. */
  readonly contextMenuPoint: { readonly left: number; readonly top: number } | null
}

export const DEFAULT_SELECTION_MENU: SelectionMenuState = {
  placement: 'insitu',
  isExpanded: false,
  sections: {},
  contextMenuPoint: null,
}

/** What is selected of the pages' own text. */
export type TextSelection = Readonly<Record<string, readonly SelectedText[]>>

export interface DocumentViewerState {
  /** The document that was in view last: what is hidden, faded or chosen belongs to it. */
  readonly lastDocumentId: string | null
  /** The template of the grid laid over the pages. */
  readonly grid: string | null
  readonly focusedDocumentPageKey: PageKey | null
  /** Null for the default. */
  readonly contentOpacity: number | null
  /** The layer chosen by the user; see `getActiveLayerId`. */
  readonly activeLayerId: string | null
  /** Those of the documents that were in view before */
  readonly activeLayerIdByDocument: Readonly<Record<string, string>>
  /** Only the active layer can be edited. */
  readonly isLayerFocusMode: boolean
  readonly hiddenLayerIdsByDocument: Readonly<Record<string, readonly string[]>>
  readonly textSelect: TextSelection | null
  readonly hideAnnotations: boolean
  /** Whose markups are hidden. */
  readonly hiddenUsers: readonly string[] | null
  /** Colours the markups by their authors. */
  readonly usersColor: boolean
  readonly lastClickedPageId: string | null
  readonly selectionMenu: SelectionMenuState
}

declare module '@/core/store/root-state' {
  interface RootState {
    documentViewer?: DocumentViewerState
  }
}

const DOCUMENT_VIEWER_INITIAL_STATE: DocumentViewerState = {
  lastDocumentId: null,
  grid: null,
  focusedDocumentPageKey: null,
  contentOpacity: null,
  activeLayerId: null,
  activeLayerIdByDocument: {},
  isLayerFocusMode: false,
  hiddenLayerIdsByDocument: {},
  textSelect: null,
  hideAnnotations: false,
  hiddenUsers: null,
  usersColor: false,
  lastClickedPageId: null,
  selectionMenu: DEFAULT_SELECTION_MENU,
}

const GENERAL = STATIC_LAYERS.general.id

const isIds = isListOf(isText)
const VIEWER_CHECKS: Checks<DocumentViewerState> = {
  lastDocumentId: isText,
  grid: isText,
  focusedDocumentPageKey: hasFields({ documentId: isText, pageId: isText }),
  contentOpacity: isNumber,
  activeLayerId: isText,
  activeLayerIdByDocument: isMapOf(isText),
  isLayerFocusMode: isFlag,
  hiddenLayerIdsByDocument: isMapOf(isIds),
  textSelect: isMapOf(isListOf(hasFields({ text: isText }))),
  hideAnnotations: isFlag,
  hiddenUsers: isIds,
  usersColor: isFlag,
  lastClickedPageId: isText,
  selectionMenu: hasFields({ sections: isMapOf(isFlag) }),
}
const parseViewer = recordParser<DocumentViewerState>(VIEWER_CHECKS)

export const documentViewerSlice = defineStore(store, {
  key: 'documentViewer',
  initialState: DOCUMENT_VIEWER_INITIAL_STATE,
  persist: {
    save({ selectionMenu = DEFAULT_SELECTION_MENU, ...state }) {
      const { contextMenuPoint: _point, ...menu } = selectionMenu
      return { ...state, selectionMenu: menu }
    },
    load: (stored) => likeStart(DOCUMENT_VIEWER_INITIAL_STATE, parseViewer(stored)),
  },
  // Another window may show another document.
  reach: 'window',
})

const { defineAction, defineSliceAction, defineSetterAction, getState: getViewer, mapState } = documentViewerSlice

/** Whose markups are hidden, and their authors' colours, are the same in all windows. */
const IN_ALL_WINDOWS = { noBroadcast: false }

export const setGrid = defineSetterAction('setGrid', 'grid')
export const setContentOpacity = defineSetterAction('setContentOpacity', 'contentOpacity')
export const setActiveLayerId = defineSetterAction('setActiveLayerId', 'activeLayerId')
export const setLayerFocusMode = defineSetterAction('setLayerFocusMode', 'isLayerFocusMode')
export const setHideAnnotations = defineSetterAction('setHideAnnotations', 'hideAnnotations')
export const setFocusedDocumentPageKey = defineSetterAction('setFocusedDocumentPageKey', 'focusedDocumentPageKey')
export const setHiddenUsers = defineSetterAction('setHiddenUsers', 'hiddenUsers', IN_ALL_WINDOWS)
export const setUsersColor = defineSetterAction('setUsersColor', 'usersColor', IN_ALL_WINDOWS)
export const setTextSelect = defineSetterAction('setTextSelect', 'textSelect')
export const setLastClickedPageId = defineSetterAction('setLastClickedPageId', 'lastClickedPageId')

const defineMenuSetter = <Field extends keyof SelectionMenuState>(name: string, field: Field) =>
  defineSliceAction(name, (state, value: SelectionMenuState[Field]) => ({
    ...state,
    selectionMenu: { ...state.selectionMenu, [field]: value },
  }))

export const setSelectionMenuPlacement = defineMenuSetter('setSelectionMenuPlacement', 'placement')
export const setSelectionMenuIsExpanded = defineMenuSetter('setSelectionMenuIsExpanded', 'isExpanded')
/** Where a context menu of the selection was asked for; null closes it. */
export const setSelectionMenuContextMenuPoint = defineMenuSetter('setSelectionMenuContextMenuPoint', 'contextMenuPoint')
export const setSelectionMenuSectionOpen = defineSliceAction(
  'setSelectionMenuSectionOpen',
  (state, section: string, isOpen: boolean) => {
    const { selectionMenu } = state
    return {
      ...state,
      selectionMenu: { ...selectionMenu, sections: { ...selectionMenu.sections, [section]: isOpen } },
    }
  },
)

const withHiddenLayers = (
  state: DocumentViewerState,
  documentId: string,
  ids: readonly string[],
): DocumentViewerState => ({
  ...state,
  hiddenLayerIdsByDocument: { ...state.hiddenLayerIdsByDocument, [documentId]: ids },
})

export const setHiddenLayerIds = defineSliceAction('setHiddenLayerIds', withHiddenLayers)

/** Hides a layer with all below it; a hidden one is shown again with all below it. */
export const toggleLayerVisibility = defineAction(
  'toggleLayerVisibility',
  (root, documentId: string, layerId: string) => {
    const layers = Object.values(getLayersOfDocument(documentId)(root) ?? {}).filter(({ isDeleted }) => !isDeleted)
    const subtree = [layerId, ...getLayerDescendants(layers, layerId)]
    const hidden = getHiddenLayerIds(documentId)(root) ?? []
    const next = hidden.includes(layerId)
      ? hidden.filter((id) => !subtree.includes(id))
      : [...new Set([...subtree, ...hidden])]
    return mapState((state) => withHiddenLayers(state, documentId, next))(root)
  },
)

/**
 * A document comes into view. The same one goes on as it was; of another, only the layer in hand waits until it comes back.
 */
export const resetSettings = defineSliceAction('resetSettings', (state, documentId: string) => {
  const { lastDocumentId: before, activeLayerId, activeLayerIdByDocument } = state
  if (before === documentId) return state
  if (before === null) return { ...state, lastDocumentId: documentId }
  return {
    ...state,
    lastDocumentId: documentId,
    grid: null,
    activeLayerId: ownValue(activeLayerIdByDocument, documentId) ?? null,
    activeLayerIdByDocument: { ...activeLayerIdByDocument, [before]: activeLayerId ?? GENERAL },
    contentOpacity: null,
    focusedDocumentPageKey: null,
    lastClickedPageId: null,
    hiddenUsers: null,
    isLayerFocusMode: false,
    hideAnnotations: false,
    usersColor: false,
  }
})

/** Ends every selection, too: it may hold what is hidden now. */
export const hideUsers = defineAction(
  'hideUsers',
  (root, userIds: readonly string[]) =>
    mapState((state) => ({ ...state, hiddenUsers: [...new Set([...userIds, ...(state.hiddenUsers ?? [])])] }))({
      ...root,
      canvasSelections: null,
    }),
  IN_ALL_WINDOWS,
)

export const showUsers = defineSliceAction(
  'showUsers',
  (state, userIds: readonly string[]) => ({
    ...state,
    hiddenUsers: (state.hiddenUsers ?? []).filter((id) => !userIds.includes(id)),
  }),
  IN_ALL_WINDOWS,
)

const forgetDocument = (state: DocumentViewerState, documentId: string | undefined): DocumentViewerState => {
  const known = { ...state.hiddenLayerIdsByDocument, ...state.activeLayerIdByDocument }
  if (documentId === undefined || !(documentId in known)) return state
  const { [documentId]: _hidden, ...hiddenLayerIdsByDocument } = state.hiddenLayerIdsByDocument
  const { [documentId]: _active, ...activeLayerIdByDocument } = state.activeLayerIdByDocument
  return { ...state, hiddenLayerIdsByDocument, activeLayerIdByDocument }
}

documentViewerSlice.handleExternalAction(
  removeLayer,
  mapState((state, documentId, layerId) => {
    const hidden = state.hiddenLayerIdsByDocument[documentId]
    const next = state.activeLayerId === layerId ? { ...state, activeLayerId: null } : state
    if (!hidden?.includes(layerId)) return next
    return withHiddenLayers(
      next,
      documentId,
      hidden.filter((id) => id !== layerId),
    )
  }),
)
documentViewerSlice.handleExternalAction(
  removeTabEntry,
  mapState((state, tab) => forgetDocument(state, tab?.documentId)),
)
documentViewerSlice.handleExternalAction(
  removeAllTabs,
  mapState((state) => ({ ...state, hiddenLayerIdsByDocument: {}, activeLayerIdByDocument: {} })),
)
documentViewerSlice.handleExternalAction(removeDocument, mapState(forgetDocument))

export const getHiddenUsers = (state: RootState): readonly string[] => getViewer(state).hiddenUsers ?? EMPTY_ARRAY
export const getUsersColor = (state: RootState): boolean => getViewer(state).usersColor
export const getHideAnnotations = (state: RootState): boolean => getViewer(state).hideAnnotations
export const getGrid = (state: RootState): string | null => getViewer(state).grid
export const getContentOpacity = (state: RootState): number | null => getViewer(state).contentOpacity
export const getActiveLayerIdSetting = (state: RootState): string | null => getViewer(state).activeLayerId
export const getIsLayerFocusMode = (state: RootState): boolean => getViewer(state).isLayerFocusMode
/** What the user has chosen, or else how the document opens. */
export const getHiddenLayerIds =
  (documentId: string) =>
  (state: RootState): readonly string[] | null =>
    ownValue(getViewer(state).hiddenLayerIdsByDocument, documentId) ??
    getLayersHiddenAtStart(getLayersOfDocument(documentId)(state))
export const getFocusedDocumentPageKey = (state: RootState): PageKey | null => getViewer(state).focusedDocumentPageKey
export const getLastClickedPageId = (state: RootState): string | null => getViewer(state).lastClickedPageId
export const getTextSelect = (state: RootState): TextSelection | null => getViewer(state).textSelect

/** For reducers of others. */
export const setGridState = (grid: string | null): ((state: RootState) => RootState) =>
  mapState((state) => ({ ...state, grid }))

export const getSelectionMenu = (state?: RootState): SelectionMenuState => getViewer(state).selectionMenu

/** The layer that new markups of a document go to. */
export const getActiveLayerId =
  (documentKey: DocumentKey | PageKey | null | undefined) =>
  (state: RootState): string => {
    UnexpectedError.assertSentry(documentKey, 'DocumentKey is required')
    const layerId = getActiveLayerIdSetting(state)
    if (!documentKey || !layerId) return GENERAL
    if (isStaticLayerId(layerId)) return layerId
    // It may have been deleted, here or by somebody else: what is drawn on it then would never be seen.
    const isThere = (documentId: string) => {
      const layer = getLayersOfDocument(documentId)(state)?.[layerId]
      return layer !== undefined && !layer.isDeleted
    }
    if (!isMultiBookKey(documentKey)) return isThere(documentKey.documentId) ? layerId : GENERAL

    // The chosen layer belongs to the one document of the view that has the focus.
    const focusedPageId = getFocusedDocumentPageKey(state)?.pageId
    if (!focusedPageId || ('pageId' in documentKey && documentKey.pageId !== focusedPageId)) return GENERAL
    return isMultiBookDocumentKey(documentKey) || isThere(documentKey.documentId) ? layerId : GENERAL
  }

/** Why the user wouldn't see what is drawn now; the message that says so. */
export const whyUnseen =
  (key: DocumentKey | PageKey) =>
  (state: RootState): 'canvas.ownAreHidden' | 'layers.activeIsHidden' | undefined => {
    const areOwnHidden = getHideAnnotations(state) || getHiddenUsers(state).includes(getCurrentUserId(state))
    if (areOwnHidden) return 'canvas.ownAreHidden'
    const isLayerHidden = getHiddenLayerIds(key.documentId)(state)?.includes(getActiveLayerId(key)(state))
    return isLayerHidden ? 'layers.activeIsHidden' : undefined
  }

/** Copies the selected text; tells whether there was any. */
export const copySelectedText = (): Thunk<boolean> => (_dispatch, getState) => {
  const [pieces = []] = Object.values(getTextSelect(getState()) ?? {})
  if (pieces.length === 0) return false
  copyToClipboard(joinSelectedText(pieces)).catch((failure) => console.error('Copying failed', failure))
  return true
}
