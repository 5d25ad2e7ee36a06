import type { LayerRenderState } from './contract'

// The page may use this module too: nothing of the engine here.

/** Names what lies on no layer. */
export const BASE_LAYER_ID = 'general'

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
    .sort((a, b) => a.index - b.index)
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
