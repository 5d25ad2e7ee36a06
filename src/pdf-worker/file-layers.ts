import { newId } from '@/core/values/ids'
import type { EngineDocument } from '@/engine/document'
import { hasLayerContent, removeLayerContent } from '@/engine/layer-content'
import type { PdfDictionary } from '@/engine/objects/values'
import type { EngineLayerGroup, LayerNode } from '@/engine/optional-content'
import type { EnginePage } from '@/engine/page'
import type { EngineLayer, LayerRenderOptions, LayerRenderState } from './contract'
import { layerTreeOrder } from './layers'

/** The layers of the file as records, or null when it lists none. */
export function getDocumentLayers(document: EngineDocument): Record<string, EngineLayer> | null {
  const layers: Record<string, EngineLayer> = {}
  let index = 0
  const add = (nodes: readonly LayerNode[], parentId?: string) => {
    for (const { title, group, children } of nodes) {
      const id = newId()
      layers[id] = {
        id,
        label: title || group?.name || group?.id || `label-${index}`,
        isPrivate: false,
        isStatic: false,
        index,
        ...(group?.id && { referenceId: group.id }),
        ...(group && !group.isExported && { visibleInExport: false }),
        ...(group?.isPrinted !== undefined && { visibleInPrint: group.isPrinted }),
        ...(group && !group.isVisible && { isHidden: true }),
        ...(parentId && { parentId }),
      }
      index++
      add(children, id)
    }
  }
  add(document.layers.tree)
  return index ? layers : null
}

const withIds = (groups: readonly EngineLayerGroup[], ids: readonly (string | null | undefined)[]) =>
  groups.filter(({ id }) => id && ids.includes(id))

export function hasLayersContent(document: EngineDocument, layerIds: readonly string[]): boolean {
  const groups = withIds(document.layers.groups, layerIds)
  return groups.length > 0 && hasLayerContent(document.pages, new Set(groups.map(({ dictionary }) => dictionary)))
}

function removeAnnotations(page: EnginePage, layers: ReadonlySet<PdfDictionary>) {
  const { annotations } = page
  const kept = annotations.filter((annotation) => {
    const layer = annotation.dictionary('OC')
    return !layer || !layers.has(layer)
  })
  if (kept.length < annotations.length) page.annotations = kept
}

/** Deleted layers may leave behind what lies on them; excluded ones go with everything. */
function removeLayers(document: EngineDocument, pages: readonly EnginePage[], states: readonly LayerRenderState[]) {
  const { layers } = document
  const find = (matches: (state: LayerRenderState) => unknown) => {
    const ids = states.filter(matches).map(({ referenceId }) => referenceId)
    return new Set(withIds(layers.everKnown, ids).map(({ dictionary }) => dictionary))
  }
  const cleared = find((state) => state.isContentDeleted || !state.isDeleted)
  if (cleared.size) removeLayerContent(pages, cleared)
  const bare = find((state) => state.isAnnotationsDeleted || !state.isDeleted)
  if (bare.size) for (const page of pages) removeAnnotations(page, bare)
  const all = find(() => true)
  for (const group of layers.groups) if (all.has(group.dictionary)) layers.remove(group)
}

/** For a page that comes into an export after its layers were written: it brings those along that are left out. */
export function removeLayersOfPage(page: EnginePage, { dict }: LayerRenderOptions) {
  const removed = Object.values(dict).filter((state) => state.isDeleted || (state.isExcludedFromExport && !state.ocgId))
  if (removed.length) removeLayers(page.document, [page], removed)
}

/** Makes the layers of the file those of the application; answers the lasting id that each has there. */
export function applyLayersToDocument(
  document: EngineDocument,
  { dict }: LayerRenderOptions,
  keepExcluded = false,
): Record<string, string> {
  const { layers } = document
  const removed = Object.values(dict).filter(
    (state) => state.isDeleted || (state.isExcludedFromExport && !keepExcluded),
  )
  if (removed.length) removeLayers(document, document.pages, removed)

  const tree: LayerNode[] = []
  const nodes = new Map<string, LayerNode>()
  const written: Record<string, string> = {}
  for (const { id, parentId } of layerTreeOrder(dict)) {
    const state = dict[id]
    if (!state || removed.includes(state)) continue
    // The same id as in the file it comes from, so that pages copied from there find their layer.
    const group = layers.find(state.referenceId) ?? layers.add(state.name ?? '', state.referenceId ?? newId())
    if (state.name) group.name = state.name
    group.isVisible = !state.isHidden
    group.isExported = !state.isExcludedFromExport
    if (state.isPrinted !== undefined) group.isPrinted = state.isPrinted
    const node: LayerNode = { group, children: [] }
    nodes.set(id, node)
    ;(nodes.get(parentId ?? '')?.children ?? tree).push(node)
    if (group.id) written[id] = group.id
  }
  const own = new Set([...nodes.values()].map(({ group }) => group))
  const others = (list: readonly LayerNode[]): LayerNode[] =>
    list.flatMap((node) => {
      const children = others(node.children)
      if (!node.group || own.has(node.group)) return node.group || !children.length ? children : [{ ...node, children }]
      return [{ ...node, children }]
    })
  layers.tree = [...tree, ...others(layers.tree)]
  return written
}
