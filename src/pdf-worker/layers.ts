import { ownValue } from '@/core/values/records'
import { bySiblingOrder } from '@/core/values/sibling-order'
import type { LayerRenderOptions, LayerRenderState } from './contract'

// The page may use this module too: nothing of the engine here.

/** Names what lies on no layer. */
const BASE_LAYER_ID = 'general'

export interface LayerPlace {
  readonly id: string
  readonly parentId: string | null
}

/** Parents before their children, siblings by their index. Layers that lie under themselves come last. */
export function layerTreeOrder(layers: Readonly<Record<string, LayerRenderState>>): LayerPlace[] {
  const places = Object.entries(layers)
    .filter(([id]) => id !== BASE_LAYER_ID)
    .map(([id, { parentId, index = 0 }]) => ({
      id,
      index,
      parentId: parentId && parentId !== BASE_LAYER_ID && Object.hasOwn(layers, parentId) ? parentId : null,
    }))
    .sort(bySiblingOrder)
  const order: LayerPlace[] = []
  const addChildren = (parent: string | null) => {
    for (const { id, parentId } of places) {
      if (parentId !== parent) continue
      order.push({ id, parentId })
      addChildren(id)
    }
  }
  addChildren(null)
  const reached = new Set(order.map(({ id }) => id))
  const unreached = Object.keys(layers).filter((id) => id !== BASE_LAYER_ID && !reached.has(id))
  return [...order, ...unreached.map((id) => ({ id, parentId: null }))]
}

// ---- how layers are drawn and exported ----

/** What a document says of a layer */
interface LayerSettings {
  readonly label: string
  readonly index?: number
  readonly parentId?: string | null
  readonly referenceId?: string | null
  /** Switched off when the file is opened */
  readonly isHidden?: boolean
  readonly visibleInExport?: boolean
  readonly visibleInPrint?: boolean
  readonly isDeleted?: boolean
  readonly isContentDeleted?: boolean
  readonly isAnnotationsDeleted?: boolean
}

type Layers = Readonly<Record<string, LayerSettings>>

/** Whether a layer isn't simply drawn, so that its markups aren't either */
const isAnnotationExcluded = (state: LayerRenderState | null | undefined): boolean =>
  Boolean(
    state?.isHidden || state?.isUnfocused || state?.isDeleted || state?.isContentDeleted || state?.isExcludedFromExport,
  )

/** What lay on a deleted layer lies on none. */
export const isLayerShown = (state: LayerRenderState | undefined, general: LayerRenderState | undefined): boolean =>
  !state?.isHidden && !state?.isContentDeleted && !(state?.isDeleted && general?.isHidden)

const ownLayers = (layers: Layers | null | undefined) =>
  Object.entries(layers ?? {}).filter(([id]) => id !== BASE_LAYER_ID)

interface LayerView {
  readonly hiddenLayerIds: readonly string[] | null | undefined
  /** All layers but the active one are faded. */
  readonly isLayerFocusMode: boolean
  readonly activeLayerId: string
  /** In percent */
  readonly focusOpacity: number
}

/** Null when every layer is drawn as it is. */
export function buildRasterLayers(
  layers: Layers | null | undefined,
  { hiddenLayerIds, isLayerFocusMode, activeLayerId, focusOpacity }: LayerView,
): LayerRenderOptions | null {
  const hidden = new Set(hiddenLayerIds)
  const viewOf = (id: string) => ({
    isHidden: hidden.has(id),
    isUnfocused: isLayerFocusMode && activeLayerId !== id,
  })
  const general = viewOf(BASE_LAYER_ID)
  const own = ownLayers(layers)
  const states = own.map(([id, { isDeleted = false, isContentDeleted = false, referenceId }]) => {
    const state: LayerRenderState = { ...viewOf(id), isDeleted, isContentDeleted, ...(referenceId && { referenceId }) }
    return [id, state] as const
  })
  // A layer that the file switches off shows only when it is told to.
  const treated = states.filter(([id, state]) => isAnnotationExcluded(state) || ownValue(layers, id)?.isHidden)
  // The file's own layers may be hidden there, so they are always named.
  const hasFileLayer = own.some(([, { referenceId }]) => referenceId)
  if (!hasFileLayer && treated.length === 0 && !isAnnotationExcluded(general)) return null
  return {
    dict: { [BASE_LAYER_ID]: general, ...Object.fromEntries(treated) },
    ...(isLayerFocusMode && { focusOpacity: focusOpacity / 100 }),
  }
}

/** Null when there is no layer to be written. */
export function buildExportLayers(
  layers: Layers | null | undefined,
  hiddenLayerIds: readonly string[] | null | undefined,
): LayerRenderOptions | null {
  const hidden = new Set(hiddenLayerIds)
  const states = ownLayers(layers).map(([id, layer]) => {
    const { isDeleted = false, isContentDeleted = false, visibleInExport = true, label, index, parentId } = layer
    const { visibleInPrint } = layer
    const state: LayerRenderState = {
      isHidden: hidden.has(id),
      isDeleted,
      isContentDeleted,
      ...(layer.isAnnotationsDeleted && { isAnnotationsDeleted: true }),
      isExcludedFromExport: !visibleInExport,
      ...(visibleInPrint !== undefined && { isPrinted: visibleInPrint }),
      name: label,
      ...(index !== undefined && { index }),
      ...(parentId && { parentId }),
      ...(layer.referenceId && { referenceId: layer.referenceId }),
    }
    return [id, state] as const
  })
  return states.length > 0 ? { dict: Object.fromEntries(states) } : null
}
