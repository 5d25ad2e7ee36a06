import type { AnnotationRecord } from '@/annotations/records'
import type { RootState } from '@/core/store/root-state'
import { defineStore } from '@/core/store/slices'
import { clearUserData, store } from '@/core/store/store'
import { likeStart, recordParser, soundRecords } from '@/core/store/stored-values'
import { isNumber, isText } from '@/core/values/checks'
import { type DocumentKey, isMultiBookDocumentKey, type PageKey } from '@/core/values/document-keys'
import { ownValue } from '@/core/values/records'
import { isCloudDocument } from './document-records'
import { getDocumentById } from './documents-slice'

/** A named set of a document's markups. */
export interface LayerRecord {
  readonly id: string
  readonly label: string
  readonly isStatic: boolean
  readonly isPrivate: boolean
  /** Absent for a layer of the top level. */
  readonly parentId?: string
  readonly ownerId?: string
  /** The layer of the PDF file that it was read from. */
  readonly referenceId?: string
  /** Switched off when the document is opened; the user's own choice holds from then on. */
  readonly isHidden?: boolean
  /** Position among its siblings; absent means last. */
  readonly index?: number
  /** Absent counts as visible, like `visibleInExport`. */
  readonly visibleInPrint?: boolean
  readonly visibleInExport?: boolean
  /** Layers of the file are only marked deleted, so that the file's own layer can be hidden at export. */
  readonly isDeleted?: boolean
  readonly isContentDeleted?: boolean
  readonly isAnnotationsDeleted?: boolean
  readonly createdAt?: number
  readonly ocgId?: string
}

export type LayerMap = Readonly<Record<string, LayerRecord>>

declare module '@/core/store/root-state' {
  interface RootState {
    documentLayers?: { readonly collection: Readonly<Record<string, LayerMap>> }
  }
}

/** Every document has the general one without storing it; where the user has a personal one, the server lists it. */
export const STATIC_LAYERS = {
  general: { id: 'general', label: 'General', isStatic: true, isPrivate: false },
  personal: { id: 'personal', label: 'Personal', isStatic: true, isPrivate: true },
} satisfies Record<string, LayerRecord>

export const isCustomLayer = (layer: LayerRecord): boolean => !layer.isStatic
export const isStaticLayerId = (id: string | null | undefined): id is keyof typeof STATIC_LAYERS =>
  id === STATIC_LAYERS.general.id || id === STATIC_LAYERS.personal.id
export const isVisibleInExport = ({ visibleInExport = true }: LayerRecord): boolean => visibleInExport

/**
 * Markups without a layer lie on "General". Among these layers, so does what somebody has drawn on one that was deleted
 * meanwhile: the others went there, too.
 */
export function layerIdOf({ layerId }: Pick<AnnotationRecord, 'layerId'>, layers?: LayerMap | null): string {
  if (!layerId) return STATIC_LAYERS.general.id
  const isThere = !layers || isStaticLayerId(layerId) || (layers[layerId] && !layers[layerId].isDeleted)
  return isThere ? layerId : STATIC_LAYERS.general.id
}

/** Without a wanted layer, "General" is meant. */
export const isOnLayer = (
  annotation: Pick<AnnotationRecord, 'layerId'>,
  wanted: string | null | undefined,
  layers?: LayerMap | null,
): boolean => layerIdOf(annotation, layers) === (wanted || STATIC_LAYERS.general.id)

/** The ids of all layers below a layer, each before its own children. */
export function getLayerDescendants(layers: readonly LayerRecord[], id: string): string[] {
  // Damaged data may hold a circle; nobody is visited twice.
  const seen = new Set([id])
  const visit = (parentId: string): string[] =>
    layers.flatMap((layer) => {
      if (layer.parentId !== parentId || seen.has(layer.id)) return []
      seen.add(layer.id)
      return [layer.id, ...visit(layer.id)]
    })
  return visit(id)
}

const parseLayer = recordParser<LayerRecord>(
  { id: isText, label: isText, parentId: isText, index: isNumber },
  'id',
  'label',
)

const INITIAL_STATE = { collection: {} }

export const documentLayersSlice = defineStore(store, {
  key: 'documentLayers',
  initialState: INITIAL_STATE,
  persist: {
    load(stored) {
      const { collection } = likeStart(INITIAL_STATE, stored)
      return { collection: soundRecords(collection, (layers) => soundRecords(layers, parseLayer)) }
    },
  },
  reach: 'windows',
})

export const getLayersOfDocument =
  (documentId: string | null | undefined) =>
  (state: RootState): LayerMap | null =>
    ownValue(documentLayersSlice.getState(state).collection, documentId) ?? null

export const getLayer =
  (documentId: string, layerId: string) =>
  (state: RootState): LayerRecord | undefined =>
    isStaticLayerId(layerId) ? STATIC_LAYERS[layerId] : ownValue(getLayersOfDocument(documentId)(state), layerId)

/**
 * The document whose layers apply: in a combined view that of the page that has the focus. Nothing where there is none.
 */
export const getLayerDocumentId = (
  documentKey: DocumentKey,
  focusedPageKey: PageKey | null | undefined,
): string | undefined =>
  focusedPageKey?.documentId ?? (isMultiBookDocumentKey(documentKey) ? undefined : documentKey.documentId)

const startsHidden = new WeakMap<LayerMap, readonly string[] | null>()

/** The layers that a document opens without; null for none. */
export function getLayersHiddenAtStart(layers: LayerMap | null): readonly string[] | null {
  if (!layers) return null
  const known = startsHidden.get(layers)
  if (known !== undefined) return known
  const ids = Object.values(layers).flatMap(({ id, isHidden }) => (isHidden ? [id] : []))
  const hidden = ids.length > 0 ? ids : null
  startsHidden.set(layers, hidden)
  return hidden
}

const updateLayers = (
  state: NonNullable<RootState['documentLayers']>,
  documentId: string,
  update: (layers: LayerMap) => LayerMap,
) => ({ ...state, collection: { ...state.collection, [documentId]: update(state.collection[documentId] ?? {}) } })

/** A new one; one that is known already stays as it is. */
export const addLayer = documentLayersSlice.defineSliceAction('add', (state, documentId: string, layer: LayerRecord) =>
  updateLayers(state, documentId, (layers) => (layers[layer.id] ? layers : { ...layers, [layer.id]: layer })),
)

/** Changes a layer as it is now. One that is gone stays so. */
export const changeLayer = documentLayersSlice.defineSliceAction(
  'change',
  (state, documentId: string, id: string, fields: Partial<LayerRecord>) => {
    const layer = ownValue(state.collection[documentId], id)
    return layer ? updateLayers(state, documentId, (layers) => ({ ...layers, [id]: { ...layer, ...fields } })) : state
  },
)

export const removeLayer = documentLayersSlice.defineSliceAction(
  'remove',
  (state, documentId: string, layerId: string) => {
    if (!state.collection[documentId]) return state
    return updateLayers(state, documentId, ({ [layerId]: _removed, ...layers }) => layers)
  },
)

export const setDocumentLayers = documentLayersSlice.defineSliceAction(
  'setDocumentLayers',
  (state, documentId: string, layers: LayerMap) => updateLayers(state, documentId, () => layers),
)

// The markups of local documents outlive a sign-out, and they name their layers.
documentLayersSlice.handleExternalAction(clearUserData, (root) =>
  documentLayersSlice.mapState(({ collection }) => ({
    collection: Object.fromEntries(
      Object.entries(collection).filter(([documentId]) => {
        const document = getDocumentById(documentId)(root)
        return document && !isCloudDocument(document)
      }),
    ),
  }))(root),
)
