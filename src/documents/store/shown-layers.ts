import type { RootState } from '@/core/store/root-state'
import { deepEqual } from '@/core/values/deep-equal'
import type { LayerRenderOptions } from '@/pdf-worker/contract'
import { buildRasterLayers } from '@/pdf-worker/layers'
import { getLayersOfDocument, STATIC_LAYERS } from './layers'
import { getHiddenLayerIds } from './viewer-state'

const { id: activeLayerId } = STATIC_LAYERS.general
/** Layers out of focus are pale, but can be read. */
const NO_FOCUS = { isLayerFocusMode: false, activeLayerId, focusOpacity: 100 }

interface ShownLayers {
  readonly from: readonly unknown[]
  readonly options: LayerRenderOptions | null
}

const known = new Map<string, ShownLayers>()

/**
 * Which layers of a document are shown, for whoever reads its pages. It stays the same object until one is hidden or shown.
 */
export const getShownLayers =
  (documentId: string | undefined) =>
  (state: RootState): LayerRenderOptions | null => {
    if (!documentId) return null
    const [layers, hiddenLayerIds] = [getLayersOfDocument(documentId)(state), getHiddenLayerIds(documentId)(state)]
    const last = known.get(documentId)
    if (last?.from[0] === layers && last.from[1] === hiddenLayerIds) return last.options
    const drawn = buildRasterLayers(layers, { ...NO_FOCUS, hiddenLayerIds })
    const options = last && deepEqual(last.options, drawn) ? last.options : drawn
    known.set(documentId, { from: [layers, hiddenLayerIds], options })
    return options
  }
