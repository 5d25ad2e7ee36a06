/*
 * Offers the layers of a document as a submenu and moves the given markups of one page to the
 * layer chosen there. The ids are looked up in the page's annotations for display, and again when
 * the command runs. An existing layer and a newly created one go through the same function, so the
 * move is the same for both.
 */
import { useMemo } from 'react'
import { trackEvent } from '@/account/usage-events'
import { unitsOf } from '@/canvas/interaction/group-rules'
import { dispatch, getState, useStoreSelector } from '@/core/store/access'
import type { PageKey } from '@/core/values/document-keys'
import { groupedBy } from '@/core/values/lists'
import { type AnnotationMap, getPageAnnotationMap } from '@/documents/annotations/collection'
import { moveAnnotationsToLayerAction } from '@/documents/operations/layer-operations'
import { layerIdOf } from '@/documents/store/layers'
import { runCommand } from '@/ui/commands/command'
import { Submenu } from '@/ui/commands/command-menu'
import { ICON_DEFINITIONS } from '@/ui/icons/icon-definitions'
import { messageText } from '@/ui/messages/lookup'
import { useLayerChoices } from '../layer-model/layer-choices'
import { LayerMenuItems } from './layer-menu-items'
import { NewLayerItem } from './new-layer-item'

/** How many markups lie on each layer; a group counts as one. */
const countByLayer = (
  onPage: AnnotationMap | null | undefined,
  ids: readonly string[],
): ReadonlyMap<string, number> => {
  // Ids that are no longer on the page yield an empty list and drop out, as they do before the
  // page's annotations are there.
  const units = unitsOf(ids.flatMap((id) => onPage?.[id] ?? []))
  // A unit is filed under the layer of its first member. With a and b grouped on layer X and c
  // alone on Y, the units [a, b] and [c] give X 1 and Y 1.
  const layers = groupedBy(units, ([first]) => layerIdOf(first ?? {}))
  return new Map([...layers].map(([layerId, { length }]) => [layerId, length]))
}

/**
 * Takes the page and the ids first and returns a function that needs only the layer id, which is
 * the shape both menu entries call.
 */
const setLayer = (pageKey: PageKey, ids: readonly string[]) => (layerId: string) =>
  runCommand(
    {
      id: 'change layer',
      label: 'contextMenu.annotations.changeLayer',
      run() {
        trackEvent('UX.Canvas.SelectionMenu.ChangeLayer')
        // Read when the command runs, not when the menu was drawn: markups that changed meanwhile
        // go in as they are now, and those that went are left out.
        const onPage = getPageAnnotationMap(getState(), pageKey)
        const markups = ids.flatMap((id) => onPage?.[id] ?? [])
        return dispatch(moveAnnotationsToLayerAction(pageKey, markups, layerId))
      },
    },
    undefined,
  )

interface ChangeLayerMenuProps {
  readonly pageKey: PageKey
  readonly ids: readonly string[]
}

/** Moves markups of a page to another layer, or to a new one. */
export function ChangeLayerMenu({ pageKey, ids }: ChangeLayerMenuProps) {
  const onPage = useStoreSelector((state) => getPageAnnotationMap(state, pageKey))
  const markups = ids.flatMap((id) => onPage?.[id] ?? [])
  const sections = useLayerChoices(pageKey.documentId, markups)
  // Depends on the ids and not on the markups, because that list is built anew on every render and
  // would defeat the memo.
  const counts = useMemo(() => countByLayer(onPage, ids), [onPage, ids])
  const change = setLayer(pageKey, ids)
  return (
    <Submenu label={messageText('contextMenu.annotations.changeLayer')} icon={ICON_DEFINITIONS.layers}>
      <LayerMenuItems sections={sections} counts={counts} onSelect={change} />
      <NewLayerItem documentKey={pageKey} onCreated={(layerId) => void change(layerId)} />
    </Submenu>
  )
}
