import { UnexpectedError } from '@/core/errors'
import { type DocumentKey, isPersistentDocumentKey } from '@/core/values/document-keys'
import { documentLayerPath, documentLayersPath } from '@/services/endpoints'
import { httpDelete, httpGet, httpPost, httpPut } from '@/services/http-client'
import { isStaticLayerId, type LayerRecord, STATIC_LAYERS } from '../store/layers'

type Maybe<T> = T | null | undefined

export interface LayerApiRecord {
  readonly id: string
  readonly label: string
  readonly type: 'Public' | 'Personal'
  readonly parentId?: Maybe<string>
  readonly ownerId?: Maybe<string>
  readonly referenceId?: Maybe<string>
  readonly index?: Maybe<number>
  readonly visibleInPrint?: Maybe<boolean>
  readonly visibleInExport?: Maybe<boolean>
  /** What has become of the layer of the PDF file that this one was read from. */
  readonly referenceState?: Maybe<'Alive' | 'Deleted' | 'DeletedPreserveContent'>
}

export function layerFromApi({ type, referenceState, ...layer }: LayerApiRecord): LayerRecord {
  const { id, label } = layer
  const isPrivate = type === 'Personal'
  if (isStaticLayerId(id)) return { ...STATIC_LAYERS[id], label, isPrivate }
  return {
    id,
    label,
    isStatic: false,
    isPrivate,
    parentId: layer.parentId ?? undefined,
    ownerId: layer.ownerId ?? undefined,
    referenceId: layer.referenceId ?? undefined,
    index: layer.index ?? undefined,
    visibleInPrint: layer.visibleInPrint ?? undefined,
    visibleInExport: layer.visibleInExport ?? undefined,
    ...(referenceState === 'Deleted' && { isDeleted: true, isContentDeleted: true }),
    ...(referenceState === 'DeletedPreserveContent' && { isDeleted: true }),
  }
}

function referenceStateOf({ isDeleted, isContentDeleted }: Partial<LayerRecord>): LayerApiRecord['referenceState'] {
  if (!isDeleted) return 'Alive'
  return isContentDeleted ? 'Deleted' : 'DeletedPreserveContent'
}

/** What a change of a layer changes on the server: emptied fields are null there, and missing ones stay. */
function layerChangeToApi(fields: Partial<LayerRecord>): Partial<LayerApiRecord> {
  const { label, parentId, index, visibleInPrint, visibleInExport } = fields
  const given = Object.entries({ label, parentId, index, visibleInPrint, visibleInExport })
    .filter(([name]) => name in fields)
    .map(([name, value]) => [name, value ?? null])
  return { ...Object.fromEntries(given), ...('isDeleted' in fields && { referenceState: referenceStateOf(fields) }) }
}

export const layerToApi = (layer: LayerRecord): LayerApiRecord => ({
  id: layer.id,
  label: layer.label,
  type: layer.isPrivate ? 'Personal' : 'Public',
  // What is left out stays as the server has it.
  parentId: layer.parentId ?? null,
  referenceId: layer.referenceId,
  index: layer.index,
  visibleInPrint: layer.visibleInPrint,
  visibleInExport: layer.visibleInExport,
  referenceState: referenceStateOf(layer),
})

function requireLayerSupport(documentKey: DocumentKey): string {
  if (!isPersistentDocumentKey(documentKey)) {
    throw new UnexpectedError('Layers are not supported for this document').withData({ documentKey })
  }
  return documentKey.documentId
}

const getLayers = httpGet<{ layers?: readonly LayerApiRecord[] } | null>(documentLayersPath)
const postLayer = httpPost(documentLayersPath)
const putLayer = httpPut(documentLayerPath)
const removeLayer = httpDelete(documentLayerPath)

/** Nothing when the server gave no list. */
export async function fetchDocumentLayers(documentKey: DocumentKey): Promise<LayerRecord[] | undefined> {
  const answer = await getLayers({ documentId: requireLayerSupport(documentKey) })
  return answer?.layers?.map(layerFromApi)
}

export const createLayerOnServer = async (documentKey: DocumentKey, layer: LayerRecord): Promise<unknown> =>
  postLayer({ documentId: requireLayerSupport(documentKey) }, layerToApi(layer))

export const changeLayerOnServer = async (
  documentKey: DocumentKey,
  layerId: string,
  fields: Partial<LayerRecord>,
): Promise<unknown> => putLayer({ documentId: requireLayerSupport(documentKey), layerId }, layerChangeToApi(fields))

export const deleteLayerOnServer = async (documentKey: DocumentKey, layerId: string): Promise<unknown> =>
  removeLayer({ documentId: requireLayerSupport(documentKey), layerId })
