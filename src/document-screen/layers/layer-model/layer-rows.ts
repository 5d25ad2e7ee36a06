import { groupedBy } from '@/core/values/lists'
import type { LayerRecord } from '@/documents/store/layers'

/** A layer as the list shows it: the tree is a list of rows, of which only those in view are drawn. */
export interface LayerRow {
  readonly layer: LayerRecord
  /** 0 for the top level */
  readonly depth: number
  readonly hasChildren: boolean
  readonly isExpanded: boolean
  /** Beside the row run the lines of the branches that go on below it: one answer a level, its own one last. */
  readonly branches: readonly boolean[]
}

const TOP = ''

/**
 * The rows of one group of layers. What has no parent in the group stands at the top level: else nobody could hide or
 * choose it.
 */
export function layerRows(layers: readonly LayerRecord[], collapsed: ReadonlySet<string>): LayerRow[] {
  const known = new Set(layers.map(({ id }) => id))
  const children = groupedBy(layers, ({ parentId }) => (parentId && known.has(parentId) ? parentId : TOP))
  const rows: LayerRow[] = []
  const seen = new Set<string>()

  const addBelow = (parentId: string) => {
    for (const layer of children.get(parentId) ?? []) {
      if (seen.has(layer.id)) continue
      seen.add(layer.id)
      addBelow(layer.id)
    }
  }
  function add(siblings: readonly LayerRecord[], branches: readonly boolean[]) {
    siblings.forEach((layer, position) => {
      if (seen.has(layer.id)) return
      seen.add(layer.id)
      const below = children.get(layer.id) ?? []
      const isExpanded = !collapsed.has(layer.id)
      const depth = branches.length
      const own = depth === 0 ? branches : [...branches.slice(0, -1), position < siblings.length - 1]
      rows.push({ layer, depth, hasChildren: below.length > 0, isExpanded, branches: own })
      if (isExpanded) add(below, [...own, true])
      else addBelow(layer.id)
    })
  }
  add(children.get(TOP) ?? [], [])
  // In damaged data, layers may be each other's parents.
  for (const layer of layers) add([layer], [])
  return rows
}
