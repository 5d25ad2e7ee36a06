import type { ViewportInstance } from '@/canvas/viewport/viewport-instance'
import { getState } from '@/core/store/access'
import { type DocumentKey, pageKeyOf } from '@/core/values/document-keys'
import { canvasPageSelectionSetFromAnnotations, getSelectableAnnotations } from '@/documents/annotations/selection'
import { getLayersOfDocument, isOnLayer, type LayerRecord } from '@/documents/store/layers'
import { getPageAtIndex } from '@/documents/store/pages-slice'
import { getHiddenLayerIds, toggleLayerVisibility } from '@/documents/store/viewer-state'
import type { Command } from '@/ui/commands/command'
import type { CommandGroups, CommandSubmenu } from '@/ui/commands/command-menu'
import { ICON_DEFINITIONS } from '@/ui/icons/icon-definitions'
import type { InsertAt, LayerPlacement } from '../layer-model/layer-groups'
import type { LayerPermissions } from '../layer-model/layer-permissions'

/** What the menu of a layer works on */
interface LayerTarget {
  readonly documentKey: DocumentKey
  readonly layer: LayerRecord
  readonly viewport: ViewportInstance | null
  readonly permissions: LayerPermissions
  readonly onAdd: (placement: LayerPlacement) => void
  readonly onEdit: (layer: LayerRecord) => void
  readonly onDelete: (layer: LayerRecord) => void
}

type LayerCommand = Command<LayerTarget>

const adding = (insertAt: InsertAt, label: LayerCommand['label']): LayerCommand => ({
  id: `add layer ${insertAt}`,
  label,
  run: ({ layer, onAdd }) => onAdd({ insertAt, relativeToLayerId: layer.id }),
})

const ADD: CommandSubmenu<LayerTarget> = {
  label: '!Add layer',
  icon: ICON_DEFINITIONS.plus,
  whyNot: (_state, { permissions }) => permissions.addLayerDisabledReason,
  groups: [[adding('before', '!Before'), adding('after', '!After'), adding('child', '!As child')]],
}

const TOGGLE: LayerCommand = {
  id: 'toggle layer',
  label: '!Hide/show layer',
  icon: ICON_DEFINITIONS.visible,
  run: ({ documentKey, layer }) => toggleLayerVisibility(documentKey.documentId, layer.id),
}

/** Selects what the layer has on the page in view; a hidden one is shown first. */
function selectAnnotations({ documentKey, layer, viewport }: LayerTarget): void {
  const { documentId } = documentKey
  if (getHiddenLayerIds(documentId)(getState())?.includes(layer.id)) toggleLayerVisibility(documentId, layer.id)
  const page = viewport && getPageAtIndex(documentId, viewport.viewer.getCurrentPage())(getState())
  if (!page) return
  const pageKey = pageKeyOf(documentKey, page)
  const selectable = getSelectableAnnotations(pageKey, { hiddenLayerIds: null, isLayerFocusMode: false })
  const layers = getLayersOfDocument(documentId)(getState())
  const onLayer = selectable.filter((markup) => isOnLayer(markup, layer.id, layers))
  canvasPageSelectionSetFromAnnotations(pageKey, onLayer)
}

const SELECT: LayerCommand = {
  id: 'select markups of layer',
  label: 'contextMenu.annotations.selectAll',
  icon: ICON_DEFINITIONS.select,
  run: selectAnnotations,
}

const SETTINGS: LayerCommand = {
  id: 'layer settings',
  label: '!Layer settings',
  icon: ICON_DEFINITIONS.settings,
  whyNot: (_state, { permissions, layer }) => permissions.editLayerDisabledReason(layer),
  run: ({ layer, onEdit }) => onEdit(layer),
}

const DELETE: LayerCommand = {
  id: 'delete layer',
  label: 'actions.delete',
  icon: ICON_DEFINITIONS.trash,
  isDanger: true,
  whyNot: (_state, { permissions, layer }) => permissions.deleteLayerDisabledReason(layer),
  run: ({ layer, onDelete }) => onDelete(layer),
}

/** Nobody changes the layers that every document has. */
export const layerMenuGroups = ({ layer, permissions }: LayerTarget): CommandGroups<LayerTarget> =>
  layer.isStatic || permissions.cannotWrite ? [[SELECT, TOGGLE]] : [[ADD, SELECT, TOGGLE, SETTINGS], [DELETE]]
