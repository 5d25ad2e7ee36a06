import type { EngineDocument } from '@/engine/document'
import { withoutLayers } from '@/engine/hidden-layers'
import type { EnginePage } from '@/engine/page'
import type { LayerRenderOptions } from './contract'
import { isLayerShown } from './layers'

/** The page as its reader sees it: what isn't drawn of its layers can't be read, found or measured. */
export function shownPage(
  document: EngineDocument,
  pageIndex: number,
  layers: LayerRenderOptions | null | undefined,
): EnginePage {
  const page = document.page(pageIndex)
  const { groups, switchedOff } = document.layers
  const general = layers?.dict.general
  if (!groups.length && !general?.isHidden) return page
  const states = new Map(Object.values(layers?.dict ?? {}).map((state) => [state.referenceId, state]))
  const hidden = groups.filter(({ id, dictionary }) => {
    const state = id ? states.get(id) : undefined
    return state ? !isLayerShown(state, general) : switchedOff.has(dictionary)
  })
  return withoutLayers(page, new Set(hidden.map(({ dictionary }) => dictionary)), general?.isHidden === true)
}
