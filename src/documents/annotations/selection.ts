import { getUserSetting } from '@/account/settings'
import { type AnnotationRecord, getAnnotationType, isOnlyInFile } from '@/annotations/records'
import { dispatch, getState } from '@/core/store/access'
import { intentRegistry, registerStartValue } from '@/core/store/intents'
import type { RootState } from '@/core/store/root-state'
import { identity, setAtPath } from '@/core/store/state-paths'
import { checkedOr, orNull } from '@/core/store/stored-values'
import { isListOf, isMapOf, isText } from '@/core/values/checks'
import { type DocumentKey, isMultiBookDocumentKey, type PageKey } from '@/core/values/document-keys'
import { shallowEqualObjects } from '@/core/values/records'
import { getLayersOfDocument, type LayerMap, layerIdOf } from '../store/layers'
import {
  getActiveLayerId,
  getHiddenLayerIds,
  getHiddenUsers,
  getHideAnnotations,
  getIsLayerFocusMode,
} from '../store/viewer-state'
import { type AnnotationMap, clearChangeset, EMPTY_CHANGESET, getChangeset, getPageAnnotationMap } from './collection'

type Ids = readonly string[]
/** The selected ids of each page of a document. */
export type BookSelection = Readonly<Record<string, Ids>>
type MaybeSelection = BookSelection | null | undefined

/** How strongly a markup stands out; every markup that isn't listed has `HIGHLIGHT_NONE`. */
export const HIGHLIGHT_NONE = 0
/** Under the pointer, or what a tool is about to work on. */
export const HIGHLIGHT_HOVER = 1
/** About to be erased. */
export const HIGHLIGHT_DELETE = 2
export type HighlightLevel = typeof HIGHLIGHT_NONE | typeof HIGHLIGHT_HOVER | typeof HIGHLIGHT_DELETE
export type Highlights = Readonly<Record<string, HighlightLevel>>

declare module '@/core/store/root-state' {
  interface RootState {
    /** By document, then by page. At most one document has an entry. */
    canvasSelections: Readonly<Record<string, BookSelection>> | null
    /** Replaced whole with every move of the pointer; neither saved nor part of crash reports. */
    canvasHighlights?: Highlights
  }
  interface Intents {
    canvasPageSelectionToggle: (pageKey: PageKey, id: string) => void
    canvasPageSelectionSelectAll: (pageKey: PageKey) => void
    canvasPageSelectionSelect: (pageKey: PageKey, ids: Ids) => void
    canvasPageSelectionUnselect: (pageKey: PageKey, ids: Ids) => void
    canvasPageSelectionToggleEach: (pageKey: PageKey, ids: Ids) => void
    canvasPageSelectionSet: (pageKey: PageKey, ids: Ids) => void
    canvasPageSelectionSetFromAnnotations: (pageKey: PageKey, records: readonly AnnotationRecord[]) => void
    canvasPageSelectionClear: (pageKey: PageKey | DocumentKey) => void
    canvasBookSelectionClear: (documentKey: DocumentKey) => void
    canvasBookSelectionSet: (documentKey: DocumentKey, selection: BookSelection) => void
    canvasBookSelectionClearAll: () => void
    canvasAnnotationsHighlightsSet: (highlights: Highlights) => void
  }
}

const isSelections = isMapOf(isMapOf(isListOf(isText)))
const loadSelections = orNull(checkedOr({}, isSelections))

registerStartValue('canvasSelections', {}, { persist: { load: loadSelections }, reach: 'window' })
registerStartValue('canvasHighlights', undefined, { persist: false, reach: 'window' })

const pageSelectionPath = ({ documentId, pageId }: PageKey): Ids => ['canvasSelections', documentId, pageId]

export const getBookSelection = (state: RootState, { documentId }: DocumentKey): BookSelection | undefined =>
  state.canvasSelections?.[documentId]
export const getPageSelection = (state: RootState, pageKey: PageKey): Ids | undefined =>
  getBookSelection(state, pageKey)?.[pageKey.pageId]

export const isSelectionEmpty = (selection: MaybeSelection): boolean =>
  !selection || Object.values(selection).every((ids) => !ids?.length)

export const hasAnySelection = (state: RootState): boolean =>
  Object.values(state.canvasSelections ?? {}).some((selection) => !isSelectionEmpty(selection))

/** Selects these markups of a document and nothing else. An empty selection also ends the edition in progress. */
function setBookSelection(state: RootState, documentKey: DocumentKey, selection: MaybeSelection): RootState {
  const next = isSelectionEmpty(selection) ? clearChangeset(state, documentKey) : state
  // Selections belong to the documents that a combined view shows, never to the view.
  const canvasSelections = isMultiBookDocumentKey(documentKey) ? null : { [documentKey.documentId]: selection ?? {} }
  return { ...next, canvasSelections }
}

const withPageSelection = (state: RootState, pageKey: PageKey, ids: Ids): RootState =>
  setAtPath(state, pageSelectionPath(pageKey), ids)

/** Selects these markups of one page and nothing else, and ends the edition in progress. */
export const setPageSelection = (state: RootState, pageKey: PageKey, ids: Ids): RootState =>
  withPageSelection(setBookSelection(state, pageKey, null), pageKey, ids)

/** Takes markups out of the selection. If one was selected, the edition in progress ends, for it was meant for all. */
export function unselect(state: RootState, pageKey: PageKey, ids: Ids): RootState {
  const selected = getPageSelection(state, pageKey)
  const taken = new Set(ids)
  const rest = selected?.filter((id) => !taken.has(id))
  if (!rest || rest.length === selected?.length) return state
  return withPageSelection(clearChangeset(state, pageKey), pageKey, rest)
}

export function removeDocumentSelection(state: RootState, { documentId }: DocumentKey): RootState {
  if (!state.canvasSelections || !(documentId in state.canvasSelections)) return state
  const { [documentId]: _removed, ...canvasSelections } = state.canvasSelections
  return { ...state, canvasSelections }
}

/** References to other documents stand on the page, but are not selected with the rest. */
export const selectableIds = (records: readonly AnnotationRecord[]): Ids =>
  records.filter(({ type }) => type !== 'documentDereference').map(({ id }) => id)

/** Adds new markups to the selection of pages that have one. */
export function addToPageSelections(
  state: RootState,
  additions: readonly { readonly pageKey: PageKey; readonly annotations: readonly AnnotationRecord[] }[],
): RootState {
  let next = state
  for (const { pageKey, annotations } of additions) {
    const selected = getPageSelection(next, pageKey)
    const added = selectableIds(annotations).filter((id) => !selected?.includes(id))
    if (selected && added.length > 0) next = withPageSelection(next, pageKey, [...selected, ...new Set(added)])
  }
  return next
}

/** The selected records of each page, in the order of the selection. */
export function selectionRecords<T = readonly AnnotationRecord[]>(
  selection: BookSelection,
  recordsByPage: Readonly<Record<string, AnnotationMap | undefined>> | null | undefined,
  fn: (records: readonly AnnotationRecord[]) => T = identity as never,
): Record<string, T> {
  const recordsOf = (pageId: string, ids: Ids) =>
    ids.map((id) => recordsByPage?.[pageId]?.[id]).filter((record) => record !== undefined)
  return Object.fromEntries(Object.entries(selection).map(([pageId, ids]) => [pageId, fn(recordsOf(pageId, ids))]))
}

export const getHighlights = (state: RootState): Highlights | undefined => state.canvasHighlights
export const getHighlightLevel = (state: RootState, id: string): HighlightLevel =>
  state.canvasHighlights?.[id] ?? HIGHLIGHT_NONE
export const highlightsForIds = (ids: Ids, level: HighlightLevel): Highlights =>
  Object.fromEntries(ids.map((id) => [id, level]))
export const highlightsForAnnotations = (
  records: readonly Pick<AnnotationRecord, 'id'>[],
  level: HighlightLevel,
): Highlights => Object.fromEntries(records.map(({ id }) => [id, level]))

/** What decides whether a markup is seen and can be selected. */
export interface VisibilityOptions {
  /** The user has put all markups out of sight. */
  areAllHidden?: boolean
  layers?: LayerMap | null
  hiddenUsers?: Ids
  hiddenLayerIds?: Ids | null
  /** Hyperlinks that the server found by itself. */
  showAutoGeneratedHyperLinks?: boolean
  activeLayerId?: string
  isLayerFocusMode?: boolean
  bypassLocked?: boolean
}

export function isAnnotationHidden(record: AnnotationRecord, options: VisibilityOptions): boolean {
  const { areAllHidden, layers, hiddenUsers, hiddenLayerIds, showAutoGeneratedHyperLinks = true } = options
  return Boolean(
    areAllHidden ||
      record.isHidden ||
      (record.userId && hiddenUsers?.includes(record.userId)) ||
      hiddenLayerIds?.includes(layerIdOf(record, layers)) ||
      // What the file has there went with the layer.
      (isOnlyInFile(record) && layers?.[layerIdOf(record)]?.isDeleted) ||
      (!showAutoGeneratedHyperLinks && record.isAutoGenerated && getAnnotationType(record) === 'hyperlink'),
  )
}

export function isAnnotationSelectable(record: AnnotationRecord, options: VisibilityOptions): boolean {
  const { activeLayerId, isLayerFocusMode = false, bypassLocked = false, layers } = options
  return (
    record.type !== 'documentDereference' &&
    !record.isFlattened &&
    (bypassLocked || !record.isLocked) &&
    (!isLayerFocusMode || layerIdOf(record, layers) === activeLayerId) &&
    !isAnnotationHidden(record, options)
  )
}

export const getVisibilityOptions = (state: RootState, documentKey: DocumentKey): VisibilityOptions => ({
  areAllHidden: getHideAnnotations(state),
  hiddenUsers: getHiddenUsers(state),
  activeLayerId: getActiveLayerId(documentKey)(state),
  hiddenLayerIds: getHiddenLayerIds(documentKey.documentId)(state),
  isLayerFocusMode: getIsLayerFocusMode(state),
  layers: getLayersOfDocument(documentKey.documentId)(state),
  showAutoGeneratedHyperLinks: getUserSetting('showAutoGeneratedHyperLinks')(state),
})

export function getSelectableAnnotations(pageKey: PageKey, overrides?: VisibilityOptions): AnnotationRecord[] {
  const state = getState()
  const options = { ...getVisibilityOptions(state, pageKey), ...overrides }
  return Object.values(getPageAnnotationMap(state, pageKey) ?? {}).filter((record) =>
    isAnnotationSelectable(record, options),
  )
}

/** The key of a page, or of a whole document. */
const isPageKey = (key: DocumentKey): key is PageKey => 'pageId' in key && Boolean(key.pageId)

const hasEdition = (state: RootState, key: DocumentKey): boolean => getChangeset(state, key) !== EMPTY_CHANGESET

const { pair } = intentRegistry

export const canvasPageSelectionSelect = pair('canvasPageSelectionSelect', undefined, (state, pageKey, ids) => {
  const selected = getPageSelection(state, pageKey)
  return selected ? setPageSelection(state, pageKey, [...new Set([...selected, ...ids])]) : state
})

export const canvasPageSelectionUnselect = pair('canvasPageSelectionUnselect', undefined, unselect)

export const canvasPageSelectionToggleEach = pair('canvasPageSelectionToggleEach', undefined, (state, pageKey, ids) => {
  const next = new Set(getPageSelection(state, pageKey))
  for (const id of ids) if (!next.delete(id)) next.add(id)
  return setPageSelection(state, pageKey, [...next])
})

export const canvasPageSelectionSet = pair('canvasPageSelectionSet', undefined, setPageSelection)

export const canvasPageSelectionSetFromAnnotations = pair(
  'canvasPageSelectionSetFromAnnotations',
  undefined,
  (state, pageKey, records) => setPageSelection(state, pageKey, selectableIds(records)),
)

export const canvasBookSelectionClear = pair('canvasBookSelectionClear', undefined, (state, documentKey) =>
  setBookSelection(state, documentKey, {}),
)

export const canvasBookSelectionSet = pair('canvasBookSelectionSet', undefined, setBookSelection)

export const canvasBookSelectionClearAll = pair('canvasBookSelectionClearAll', undefined, (state) => ({
  ...state,
  canvasSelections: null,
}))

// Most moves of the pointer find the same markups under it: then nothing that follows the highlights is drawn again.
export const canvasAnnotationsHighlightsSet = pair(
  'canvasAnnotationsHighlightsSet',
  undefined,
  (state, canvasHighlights) =>
    shallowEqualObjects(state.canvasHighlights ?? {}, canvasHighlights) ? state : { ...state, canvasHighlights },
)

export const canvasPageSelectionToggle = pair('canvasPageSelectionToggle', (pageKey, id) => {
  const isSelected = getPageSelection(getState(), pageKey)?.includes(id)
  if (isSelected) canvasPageSelectionUnselect(pageKey, [id])
  else canvasPageSelectionSelect(pageKey, [id])
})

export const canvasPageSelectionClear = pair(
  'canvasPageSelectionClear',
  (key) => {
    const state = getState()
    const isEmpty = isPageKey(key)
      ? !getPageSelection(state, key)?.length
      : isSelectionEmpty(getBookSelection(state, key))
    // Tools call this freely, with every press on the page: nothing to clear costs nothing.
    if (!isEmpty || hasEdition(state, key)) dispatch('canvasPageSelectionClear', key)
  },
  (state, key) => (isPageKey(key) ? setPageSelection(state, key, []) : setBookSelection(state, key, {})),
)

export const canvasPageSelectionSelectAll = pair('canvasPageSelectionSelectAll', (pageKey) => {
  const ids = getSelectableAnnotations(pageKey).map(({ id }) => id)
  canvasPageSelectionSet(pageKey, ids)
})

export function clearSelection(documentKey: DocumentKey): void {
  if (isMultiBookDocumentKey(documentKey)) canvasBookSelectionClearAll()
  else canvasPageSelectionClear(documentKey)
}
