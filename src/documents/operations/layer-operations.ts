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
import { askForRecords, fieldsToTakeBack, sendChange } from '@/core/store/server-answers'
import { getCurrentUserId } from '@/core/user/current-user'
import { type DocumentKey, type PageKey, pageKeyOf } from '@/core/values/document-keys'
import { newId } from '@/core/values/ids'
import { isNonEmpty } from '@/core/values/lists'
import { ownValue, recordsById } from '@/core/values/records'
import type { MarkupCommand, PageCommands, RecordChange } from '../annotations/change-intents'
import { canvasAnnotationsPagesCommands, canvasPageAnnotationsReplace } from '../annotations/change-intents'
import { getPageAnnotationMap } from '../annotations/collection'
import { loadMarkupsOnLayers } from '../files/file-markups'
import { withDocument } from '../opening/document-handle'
import {
  addLayer,
  changeLayer,
  getLayer,
  getLayerDescendants,
  getLayersOfDocument,
  isCustomLayer,
  isOnLayer,
  isVisibleInExport,
  type LayerRecord,
  removeLayer,
  STATIC_LAYERS,
  setDocumentLayers,
} from '../store/layers'
import { getDocumentPages } from '../store/pages-slice'
import { filterEditableAnnotations } from '../store/role-permissions'
import { getDocumentRole, isCloudDocumentKey } from '../worker/open-documents'
import { fetchWholeIfCloud } from './cloud-documents'
import { changeLayerOnServer, createLayerOnServer, deleteLayerOnServer, fetchDocumentLayers } from './layer-requests'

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

const aboutLayers = ({ documentId }: DocumentKey) => `layers ${documentId}`

export const fetchLayersAction =
  (documentKey: DocumentKey): Thunk<Promise<void>> =>
  async (_dispatch, getState) => {
    const getKnown = () => getLayersOfDocument(documentKey.documentId)(getState()) ?? {}
    const layers = await askForRecords(aboutLayers(documentKey), getKnown, async () => {
      const answer = await fetchDocumentLayers(documentKey)
      // Everybody has "General", but only its list tells whether the user has a personal one.
      const listed = answer?.filter(({ id }) => id !== STATIC_LAYERS.general.id)
      // The server doesn't know how the file opens.
      const known = getKnown()
      return listed
        ? recordsById(listed.map((layer) => ({ ...layer, isHidden: ownValue(known, layer.id)?.isHidden })))
        : known
    })
    setDocumentLayers(documentKey.documentId, layers)
  }

export const newLayerRecord = (fields: Partial<LayerRecord> & Pick<LayerRecord, 'label'>): LayerRecord => ({
  id: newId(),
  isStatic: false,
  isPrivate: false,
  createdAt: Date.now(),
  ...fields,
})

/** Whoever tries again gives the same id: an answer may have been lost. */
export const createLayerAction =
  (documentKey: DocumentKey, fields: Parameters<typeof newLayerRecord>[0]): Thunk<Promise<LayerRecord>> =>
  async (_dispatch, getState) => {
    const layer = newLayerRecord(fields)
    if (isCloudDocumentKey(documentKey)(getState())) {
      await sendChange(aboutLayers(documentKey), () => createLayerOnServer(documentKey, layer))
    }
    addLayer(documentKey.documentId, layer)
    // Of a first try whose answer was lost, everybody may have heard by now.
    changeLayer(documentKey.documentId, layer.id, fields)
    return layer
  }

/** Its fields are what they were when the server refuses, unless they were changed again meanwhile. */
const changeLayerEverywhere =
  (documentKey: DocumentKey, id: string, fields: Partial<LayerRecord>): Thunk<Promise<void>> =>
  async (_dispatch, getState) => {
    const { documentId } = documentKey
    const find = () => getLayer(documentId, id)(getState())
    const before = find()
    changeLayer(documentId, id, fields)
    if (!before || !isCloudDocumentKey(documentKey)(getState())) return
    try {
      await sendChange(aboutLayers(documentKey), () => changeLayerOnServer(documentKey, id, fields))
    } catch (failure) {
      const now = find()
      if (now) changeLayer(documentId, id, fieldsToTakeBack(fields, before, now))
      throw failure
    }
  }

/** Whether a layer is exported holds for all below it, too. */
export const changeLayerAction =
  (documentKey: DocumentKey, id: string, fields: Partial<LayerRecord>): Thunk<Promise<void>> =>
  async (dispatch, getState) => {
    const before = requireLayer(documentKey, id, 'updated', getState())
    const { visibleInExport } = fields
    const layers = aliveLayersOf(documentKey, getState())
    const below = new Set(
      visibleInExport === undefined || visibleInExport === isVisibleInExport(before)
        ? []
        : getLayerDescendants(layers, id),
    )
    const others = layers.filter((layer) => below.has(layer.id) && isVisibleInExport(layer) !== visibleInExport)
    await Promise.all([
      dispatch(changeLayerEverywhere(documentKey, id, fields)),
      ...others.map((layer) => dispatch(changeLayerEverywhere(documentKey, layer.id, { visibleInExport }))),
    ])
  }

/** The layers that a document doesn't have by itself, each after its parent. */
export function customLayersInOrder(documentKey: DocumentKey, state: RootState): LayerRecord[] {
  const layers = layersOf(documentKey, state).filter(isCustomLayer)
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
  return layers.toSorted((a, b) => depthOf(a) - depthOf(b) || placeOf(a) - placeOf(b))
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

export const deleteLayerAction =
  (documentKey: DocumentKey, layerId: string, options: LayerDeletion = {}): Thunk<Promise<void>> =>
  async (dispatch, getState) => {
    const layer = requireLayer(documentKey, layerId, 'deleted', getState())
    const { deleteContent = false, deleteAnnotations = false } = options
    if (deleteAnnotations) await dispatch(deleteLayerAnnotationsAction(documentKey, layerId))
    else await dispatch(moveLayerAnnotationsAction(documentKey, layerId))

    if (layer.referenceId) {
      // The layer stays, marked: the PDF file still has it, and an export must know to leave it out.
      const marks = { isDeleted: true, isContentDeleted: deleteContent, isAnnotationsDeleted: deleteAnnotations }
      await dispatch(changeLayerEverywhere(documentKey, layerId, marks))
      return
    }
    if (isCloudDocumentKey(documentKey)(getState())) {
      await sendChange(aboutLayers(documentKey), () => deleteLayerOnServer(documentKey, layerId))
    }
    removeLayer(documentKey.documentId, layerId)
  }

/** Deletes a layer with all below it, children before their parents. */
export const deleteLayerTreeAction =
  (documentKey: DocumentKey, layerId: string, options?: LayerDeletion): Thunk<Promise<void>> =>
  async (dispatch, getState) => {
    await fetchWholeIfCloud(documentKey.documentId)
    const layers = aliveLayersOf(documentKey, getState())
    const ids = [layerId, ...getLayerDescendants(layers, layerId)]
    const ofFile = layers.flatMap(({ id, referenceId }) => (referenceId && ids.includes(id) ? [id] : []))
    if (options?.deleteAnnotations && ofFile.length > 0 && isCloudDocumentKey(documentKey)(getState())) {
      // Others hear only that the layers are gone: what the file has there must be taken off each page.
      await withDocument(documentKey, (document) => dispatch(loadMarkupsOnLayers(document, ofFile)))
    }
    for (const id of ids.reverse()) await dispatch(deleteLayerAction(documentKey, id, options))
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
    addLayer(documentId, layer)
  }

export const layerUpdatedAction =
  ({ documentId }: DocumentKey, layer: LayerRecord): Thunk =>
  (_dispatch, getState) => {
    const known = getLayer(documentId, layer.id)(getState())
    if (!known || known.isStatic) return
    // The server doesn't know these of every layer.
    const { referenceId = known.referenceId, ownerId = known.ownerId, createdAt, isHidden, ...fields } = layer
    changeLayer(documentId, layer.id, { ...fields, referenceId, ownerId })
  }

export const layerRemovedAction =
  ({ documentId }: DocumentKey, { id }: Pick<LayerRecord, 'id'>): Thunk =>
  () =>
    removeLayer(documentId, id)
