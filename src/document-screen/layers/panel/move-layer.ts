import { dispatch } from '@/core/store/access'
import type { DocumentKey } from '@/core/values/document-keys'
import { orderIndexFor } from '@/core/values/sibling-order'
import { changeLayerAction } from '@/documents/operations/layer-operations'
import { isVisibleInExport, type LayerRecord } from '@/documents/store/layers'
import { messageCritical } from '@/ui/toasts/toasts-slice'
import type { DropPlace } from './layer-drag'

/** Puts a layer elsewhere among the others, with all below it. */
export async function moveLayer(
  documentKey: DocumentKey,
  layers: readonly LayerRecord[],
  id: string,
  { layerId, position }: DropPlace,
): Promise<void> {
  // Those without a place stand last.
  const others = layers
    .filter((layer) => layer.id !== id)
    .map(({ index = Number.MAX_SAFE_INTEGER, ...layer }) => ({ ...layer, index }))
  const { index, parentId } = orderIndexFor(others, layerId, position)
  const parent = layers.find((layer) => layer.id === parentId)
  // What lies below a layer that isn't exported isn't either.
  const isKept = !parent || isVisibleInExport(parent)
  try {
    await dispatch(changeLayerAction(documentKey, id, { index, parentId, ...(!isKept && { visibleInExport: false }) }))
  } catch (failure) {
    messageCritical('updating layer', failure)
  }
}
