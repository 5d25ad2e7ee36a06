import { useMemo } from 'react'
import { trackEvent } from '@/account/usage-events'
import { unitsOf } from '@/canvas/interaction/group-rules'
import { dispatch, getState, useStoreSelector } from '@/core/store/access'
import type { PageKey } from '@/core/values/document-keys'
import { groupedBy } from '@/core/values/lists'
import { type AnnotationMap, getPageAnnotationMap } from '@/documents/annotations/collection'
import { moveAnnotationsToLayerAction } from '@/documents/operations/layer-operations'
import { getLayersOfDocument, layerIdOf } from '@/documents/store/layers'
import { runCommand } from '@/ui/commands/command'
import { Submenu } from '@/ui/commands/command-menu'
import { ICON_DEFINITIONS } from '@/ui/icons/icon-definitions'
import { QlIcon } from '@/ui/icons/ql-icon'
import { DropdownMenu } from '@/ui/kit/menu'
import { messageText } from '@/ui/messages/lookup'
import { groupLayers, layerGroupSections } from '../layer-model/layer-groups'
import { useLayersPermissions } from '../layer-model/layer-permissions'
import { LayerMenuItems } from './layer-menu-items'
import { useNewLayerDialog } from './new-layer-dialog'

/** How many markups lie on each layer; a group counts as one. */
const countByLayer = (
  onPage: AnnotationMap | null | undefined,
  ids: readonly string[],
): ReadonlyMap<string, number> => {
  const units = unitsOf(ids.flatMap((id) => onPage?.[id] ?? []))
  const layers = groupedBy(units, ([first]) => layerIdOf(first ?? {}))
  return new Map([...layers].map(([layerId, { length }]) => [layerId, length]))
}

const setLayer = (pageKey: PageKey, ids: readonly string[]) => (layerId: string) =>
  runCommand(
    {
      id: 'change layer',
      label: 'contextMenu.annotations.changeLayer',
      run() {
        trackEvent('UX.Canvas.SelectionMenu.ChangeLayer')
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
  const layers = useStoreSelector(getLayersOfDocument(pageKey.documentId))
  const onPage = useStoreSelector((state) => getPageAnnotationMap(state, pageKey))
  const sections = useMemo(() => layerGroupSections(groupLayers(layers)), [layers])
  const counts = useMemo(() => countByLayer(onPage, ids), [onPage, ids])
  const { addLayerDisabledReason: whyNotAdd } = useLayersPermissions(pageKey)
  const openNewLayerDialog = useNewLayerDialog()
  const change = setLayer(pageKey, ids)
  return (
    <Submenu label={messageText('contextMenu.annotations.changeLayer')} icon={ICON_DEFINITIONS.layers}>
      <LayerMenuItems sections={sections} counts={counts} onSelect={change} />
      <DropdownMenu.Separator />
      <DropdownMenu.MenuItem
        aria-disabled={whyNotAdd ? true : undefined}
        className="min-h-control"
        contentClassName={whyNotAdd && 'text-fore-300'}
        onSelect={(event) => {
          if (whyNotAdd) return event.preventDefault()
          openNewLayerDialog({ documentKey: pageKey, onCreated: ({ id }) => void change(id) })
        }}
      >
        <QlIcon icon={ICON_DEFINITIONS.plus} width={14} className="text-fore-200" />
        <span className="flex-1">
          {messageText('contextMenu.annotations.newLayer')}
          {whyNotAdd && <span className="block text-2xs">{messageText(whyNotAdd)}</span>}
        </span>
      </DropdownMenu.MenuItem>
    </Submenu>
  )
}
