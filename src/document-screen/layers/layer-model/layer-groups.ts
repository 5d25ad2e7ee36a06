import { getIsCurrentUserAnonymous } from '@/account/profile'
import { type AnnotationRecord, isOnlyInFile } from '@/annotations/records'
import { getState } from '@/core/store/access'
import { isGuestUserId } from '@/core/user/current-user'
import { orderIndexFor, type SiblingPlace, type SiblingPosition } from '@/core/values/sibling-order'
import { type LayerMap, type LayerRecord, STATIC_LAYERS } from '@/documents/store/layers'

type LayerGroup = 'static' | 'public' | 'private'
export type LayerGroups = Readonly<Record<LayerGroup, readonly LayerRecord[]>>

const byLabel = new Intl.Collator()
const indexOf = ({ index = Number.POSITIVE_INFINITY }: LayerRecord) => index

/** From the top of a list to its end */
function compareLayers(a: LayerRecord, b: LayerRecord): number {
  if (a.isStatic !== b.isStatic) return a.isStatic ? -1 : 1
  if (indexOf(a) !== indexOf(b)) return indexOf(a) - indexOf(b)
  return (a.createdAt ?? 0) - (b.createdAt ?? 0) || byLabel.compare(a.label, b.label)
}

const groupOf = ({ isStatic, isPrivate }: LayerRecord): LayerGroup =>
  isStatic ? 'static' : isPrivate ? 'private' : 'public'

/** The layers of a document that the user may see, in their order */
export function groupLayers(
  layers: LayerMap | null | undefined,
  { hasPersonalLayer = !getIsCurrentUserAnonymous(getState()) } = {},
): LayerGroups {
  const groups: Record<LayerGroup, LayerRecord[]> = { static: [], public: [], private: [] }
  const all: LayerMap = { general: STATIC_LAYERS.general, ...layers }
  for (const layer of Object.values(all).sort(compareLayers)) {
    if (layer.isDeleted || (layer.id === STATIC_LAYERS.personal.id && !hasPersonalLayer)) continue
    groups[groupOf(layer)].push(layer)
  }
  return groups
}

export interface LayerSection {
  readonly key: LayerGroup
  readonly label?: string
  readonly items: readonly LayerRecord[]
}

/** How menus list the layers */
export const layerGroupSections = (groups: LayerGroups): LayerSection[] =>
  [
    { key: 'static' as const, items: groups.static },
    { key: 'public' as const, label: 'Public', items: groups.public },
    { key: 'private' as const, label: 'Private', items: groups.private },
  ].filter(({ items }) => items.length > 0)

/** What came with the file belongs to whoever changes it first, and what a guest has to whom the guest becomes. */
export const areOwnMarkups = (markups: readonly AnnotationRecord[], me: string): boolean =>
  markups.every((markup) => {
    const { userId } = markup
    return !userId || userId === me || isGuestUserId(userId) || isOnlyInFile(markup)
  })

/** The layers that markups can go to: a private one takes only those of its owner. */
export function layerChoices(layers: LayerMap | null, areOwn: boolean): LayerSection[] {
  const open = Object.entries(layers ?? {}).filter(([, { isPrivate }]) => areOwn || !isPrivate)
  return layerGroupSections(groupLayers(Object.fromEntries(open)))
}

interface InsertPosition {
  readonly position: SiblingPosition
  readonly needsReference: boolean
  readonly text: string
}

export const LAYER_INSERT_POSITIONS = {
  top: { position: 'before', needsReference: false, text: 'at top' },
  bottom: { position: 'after', needsReference: false, text: 'at bottom' },
  before: { position: 'before', needsReference: true, text: 'before' },
  after: { position: 'after', needsReference: true, text: 'after' },
  child: { position: 'lastChild', needsReference: true, text: 'as child of' },
} satisfies Record<string, InsertPosition>

export type InsertAt = keyof typeof LAYER_INSERT_POSITIONS

export interface LayerPlacement {
  readonly insertAt: InsertAt
  readonly relativeToLayerId: string | null
}

export const needsReference = (insertAt: InsertAt): boolean => LAYER_INSERT_POSITIONS[insertAt].needsReference

/** Where a layer goes among the custom ones that aren't deleted */
export function layerPlacement(
  layers: readonly LayerRecord[],
  insertAt: InsertAt,
  relativeToLayerId: string | null,
): SiblingPlace {
  const items = layers.map(({ id, parentId, index = 0 }) => ({ id, index, ...(parentId && { parentId }) }))
  const isKnown = needsReference(insertAt) && items.some(({ id }) => id === relativeToLayerId)
  return orderIndexFor(items, isKnown ? relativeToLayerId : null, LAYER_INSERT_POSITIONS[insertAt].position)
}
