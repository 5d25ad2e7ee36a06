import {
  type AnnotationRecord,
  flattenIfReference,
  hideInFile,
  isOnlyInFile,
  unwrapReference,
} from '@/annotations/records'
import { UnexpectedError } from '@/core/errors'
import type { Thunk } from '@/core/store/access'
import { intents } from '@/core/store/intents'
import type { RootState } from '@/core/store/root-state'
import { getCurrentUserId } from '@/core/user/current-user'
import { type DocumentKey, type PageKey, pageKeyOf } from '@/core/values/document-keys'
import { newId } from '@/core/values/ids'
import { isNonEmpty } from '@/core/values/lists'
import { ownValue } from '@/core/values/records'
import type { MarkupCommand, PageCommands, RecordChange } from '../annotations/change-intents'
import { canvasAnnotationsPagesCommands, canvasPageAnnotationsReplace } from '../annotations/change-intents'
import { getPageAnnotationMap } from '../annotations/collection'
import {
  getLayer,
  getLayerDescendants,
  getLayersOfDocument,
  isCustomLayer,
  isOnLayer,
  isVisibleInExport,
  type LayerRecord,
  removeDocumentLayer,
  STATIC_LAYERS,
  setDocumentLayer,
  setDocumentLayers,
} from '../store/layers'
import { getDocumentPages } from '../store/pages-slice'
import { filterEditableAnnotations } from '../store/role-permissions'
import { getDocumentRole, isCloudDocumentKey } from '../worker/open-documents'
import { askUndisturbed, fetchWholeIfCloud } from './cloud-documents'
import { createLayerOnServer, deleteLayerOnServer, fetchDocumentLayers, updateLayerOnServer } from './layer-requests'

export interface LayerDeletion {
  /** Otherwise its markups go to "General". */
  readonly deleteAnnotations?: boolean
  /** Hides what the PDF file itself has on the layer. */
  readonly deleteContent?: boolean
}

const layersOf = ({ documentId }: DocumentKey, state: RootState): LayerRecord[] =>
  Object.values(getLayersOfDocument(documentId)(state) ?? {})

const aliveLayersOf = (key: DocumentKey, state: RootState): LayerRecord[] =>
  layersOf(key, state).filter(({ isDeleted }) => !isDeleted)

/** The layer, if it can be changed. */
function requireLayer(documentKey: DocumentKey, layerId: string, whatFor: string, state: RootState): LayerRecord {
  const layer = getLayer(documentKey.documentId, layerId)(state)
  if (!layer) throw new UnexpectedError('Layer not found').withData({ documentKey, layerId })
  if (layer.isStatic) {
    throw new UnexpectedError(`Static layer cannot be ${whatFor}`).withData({ documentKey, layerId })
  }
  return layer
}

// ---- fetching, making and changing ----

export const fetchLayersAction =
  (documentKey: DocumentKey): Thunk<Promise<void>> =>
  async (_dispatch, getState) => {
    const getKnown = getLayersOfDocument(documentKey.documentId)
    const layers = await askUndisturbed(getKnown, () => fetchDocumentLayers(documentKey))
    // The server doesn't know how the file opens.
    const known = getKnown(getState())
    const listed = layers
      // Everybody has "General", but only its list tells whether the user has a personal one.
      ?.filter(({ id }) => id !== STATIC_LAYERS.general.id)
      .map((layer) => [layer.id, { ...layer, isHidden: ownValue(known, layer.id)?.isHidden }])
    if (listed) setDocumentLayers(documentKey.documentId, Object.fromEntries(listed))
  }

export const newLayerRecord = (fields: Partial<LayerRecord> & Pick<LayerRecord, 'label'>): LayerRecord => ({
  id: newId(),
  isStatic: false,
  isPrivate: false,
  createdAt: Date.now(),
  ...fields,
})

export const createLayerAction =
  (documentKey: DocumentKey, fields: Parameters<typeof newLayerRecord>[0]): Thunk<Promise<LayerRecord>> =>
  async (_dispatch, getState) => {
    const layer = newLayerRecord(fields)
    if (isCloudDocumentKey(documentKey)(getState())) await createLayerOnServer(documentKey, layer)
    setDocumentLayer(documentKey, layer)
    return layer
  }

const putLayerAction =
  (documentKey: DocumentKey, layer: LayerRecord): Thunk<Promise<LayerRecord>> =>
  async (_dispatch, getState) => {
    if (isCloudDocumentKey(documentKey)(getState())) await updateLayerOnServer(documentKey, layer)
    setDocumentLayer(documentKey, layer)
    return layer
  }

/** Whether a layer is exported holds for all below it, too. */
export const updateLayerAction =
  (documentKey: DocumentKey, changes: Partial<LayerRecord> & Pick<LayerRecord, 'id'>): Thunk<Promise<LayerRecord>> =>
  async (dispatch, getState) => {
    const before = requireLayer(documentKey, changes.id, 'updated', getState())
    const layer = await dispatch(putLayerAction(documentKey, { ...before, ...changes }))
    const { visibleInExport } = changes
    if (visibleInExport === undefined || visibleInExport === isVisibleInExport(before)) return layer

    const layers = aliveLayersOf(documentKey, getState())
    const below = new Set(getLayerDescendants(layers, layer.id))
    for (const descendant of layers) {
      if (!below.has(descendant.id) || isVisibleInExport(descendant) === visibleInExport) continue
      await dispatch(putLayerAction(documentKey, { ...descendant, visibleInExport }))
    }
    return layer
  }

/** Gives the server the layers of a document that is being put there, each after its parent. */
export const uploadLayersAction =
  (documentKey: DocumentKey): Thunk<Promise<void>> =>
  async (_dispatch, getState) => {
    const layers = layersOf(documentKey, getState()).filter(isCustomLayer)
    const byId = new Map(layers.map((layer) => [layer.id, layer]))
    const depthOf = ({ id, parentId }: LayerRecord): number => {
      const ancestors = new Set([id])
      // Damaged data may hold a circle.
      for (let parent = parentId; parent && byId.has(parent) && !ancestors.has(parent); ) {
        ancestors.add(parent)
        parent = byId.get(parent)?.parentId
      }
      return ancestors.size
    }
    const placeOf = ({ index = Number.MAX_VALUE }: LayerRecord) => index
    const parentsFirst = layers.toSorted((a, b) => depthOf(a) - depthOf(b) || placeOf(a) - placeOf(b))
    let failure: unknown
    for (const layer of parentsFirst) {
      try {
        await createLayerOnServer(documentKey, layer)
      } catch (error) {
        failure ??= error
        const { id: layerId, label } = layer
        new UnexpectedError('LAYER_UPLOAD_SYNC_FAILED')
          .withCause(error)
          .withData({ documentKey, layerId, label, error })
          .captureInSentry()
      }
    }
    if (failure) throw failure
  }

// ---- markups of a layer ----

interface LayerPage {
  readonly pageKey: PageKey
  readonly annotations: readonly AnnotationRecord[]
}

/** The pages that have markups on the layer. */
function pagesWithLayer(documentKey: DocumentKey, layerId: string | null | undefined, state: RootState): LayerPage[] {
  return getDocumentPages(documentKey.documentId)(state).flatMap((page) => {
    const pageKey = pageKeyOf(documentKey, page)
    const annotations = Object.values(getPageAnnotationMap(state, pageKey) ?? {}).filter((annotation) =>
      isOnLayer(annotation, layerId),
    )
    return annotations.length > 0 ? [{ pageKey, annotations }] : []
  })
}

const deleteLayerAnnotationsAction =
  (documentKey: DocumentKey, layerId: string): Thunk<Promise<void>> =>
  async (_dispatch, getState) => {
    const pages: Record<string, PageCommands> = {}
    for (const { pageKey, annotations } of pagesWithLayer(documentKey, layerId, getState())) {
      // Without its removal, a markup of the file would show again.
      const deleted = annotations.filter(({ type }) => type !== 'documentDereference')
      if (deleted.length === 0) continue
      const commands = deleted.map(
        (annotation): MarkupCommand =>
          isOnlyInFile(annotation)
            ? { type: 'add', annotation: hideInFile({ annotation, pageKey }) }
            : { type: 'del', annotation },
      )
      pages[pageKey.pageId] = { pageKey, commands }
    }
    if (Object.keys(pages).length > 0) await canvasAnnotationsPagesCommands(pages)
  }

/** Without a layer, the markups go to "General". Resolves to null when there is nothing to change. */
export const moveAnnotationsToLayerAction =
  (
    pageKey: PageKey,
    annotations: readonly AnnotationRecord[],
    layerId?: string | null,
    ignoreLocks = false,
  ): Thunk<Promise<unknown>> =>
  async (_dispatch, getState) => {
    const target = layerId === STATIC_LAYERS.general.id ? null : layerId
    const state = getState()
    const role = getDocumentRole(pageKey)(state)
    const changes = filterEditableAnnotations(annotations, getCurrentUserId(state), role, true, ignoreLocks)
      // What only stands for something in the file, and nothing here, can't be taken out of the file.
      .filter((annotation) => !isOnLayer(annotation, target) && unwrapReference(annotation))
      .map((before): RecordChange => {
        const { layerId: _former, ...after } = flattenIfReference(before)
        return { before, after: target ? { ...after, layerId: target } : after }
      })
    return isNonEmpty(changes) ? canvasPageAnnotationsReplace(pageKey, changes) : null
  }

const moveLayerAnnotationsAction =
  (documentKey: DocumentKey, from: string | null | undefined, to?: string | null): Thunk<Promise<void>> =>
  async (dispatch, getState) => {
    for (const { pageKey, annotations } of pagesWithLayer(documentKey, from, getState())) {
      await dispatch(moveAnnotationsToLayerAction(pageKey, annotations, to, true))
    }
  }

// ---- deleting ----

/** The layer stays, marked: the PDF file still has it, and an export must know to leave it out. */
const softDeleteLayerAction =
  (
    documentKey: DocumentKey,
    layerId: string,
    { deleteContent = false, deleteAnnotations = false }: LayerDeletion = {},
  ): Thunk<Promise<LayerRecord>> =>
  async (dispatch, getState) => {
    const layer = requireLayer(documentKey, layerId, 'deleted', getState())
    const marks = { isDeleted: true, isContentDeleted: deleteContent, isAnnotationsDeleted: deleteAnnotations }
    return dispatch(putLayerAction(documentKey, { ...layer, ...marks }))
  }

export const deleteLayerAction =
  (documentKey: DocumentKey, layerId: string, options: LayerDeletion = {}): Thunk<Promise<void>> =>
  async (dispatch, getState) => {
    const layer = requireLayer(documentKey, layerId, 'deleted', getState())
    if (options.deleteAnnotations) await dispatch(deleteLayerAnnotationsAction(documentKey, layerId))
    else await dispatch(moveLayerAnnotationsAction(documentKey, layerId))

    if (layer.referenceId) {
      await dispatch(softDeleteLayerAction(documentKey, layerId, options))
      return
    }
    if (isCloudDocumentKey(documentKey)(getState())) await deleteLayerOnServer(documentKey, layerId)
    removeDocumentLayer(documentKey, layerId)
  }

/** Deletes a layer with all below it, children before their parents. */
export const deleteLayerTreeAction =
  (documentKey: DocumentKey, layerId: string, options?: LayerDeletion): Thunk<Promise<void>> =>
  async (dispatch, getState) => {
    await fetchWholeIfCloud(documentKey.documentId)
    const below = getLayerDescendants(aliveLayersOf(documentKey, getState()), layerId)
    for (const id of [layerId, ...below].reverse()) await dispatch(deleteLayerAction(documentKey, id, options))
  }

// ---- what other people do ----

export const layerAddedAction =
  (documentKey: DocumentKey, layer: LayerRecord): Thunk =>
  (_dispatch, getState) => {
    const { documentId } = documentKey
    if (getLayer(documentId, layer.id)(getState())) return
    for (const page of getDocumentPages(documentId)(getState())) {
      if (page.cloudAnnotationsStatus !== 'done') continue
      // Markups on the new layer may have come before it, and were left out.
      intents
        .canvasPageAnnotationsHashFetch(pageKeyOf(documentKey, page))
        .catch((failure) => console.error('Fetching the markups of a new layer failed', failure))
    }
    setDocumentLayer(documentKey, layer)
  }

export const layerUpdatedAction =
  (documentKey: DocumentKey, layer: LayerRecord): Thunk =>
  (_dispatch, getState) => {
    if (layer.isStatic) return
    const known = getLayer(documentKey.documentId, layer.id)(getState())
    setDocumentLayer(documentKey, {
      ...layer,
      referenceId: layer.referenceId ?? known?.referenceId,
      ownerId: layer.ownerId ?? known?.ownerId,
      createdAt: layer.createdAt || known?.createdAt,
      isHidden: layer.isHidden ?? known?.isHidden,
    })
  }

export const layerRemovedAction =
  (documentKey: DocumentKey, { id }: Pick<LayerRecord, 'id'>): Thunk =>
  () =>
    removeDocumentLayer(documentKey, id)
