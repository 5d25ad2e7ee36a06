/*
 * Shows the layers of one document in the side panel and connects them to the viewer state, the
 * permissions, the dialogs and the layer menu. It first settles which document is meant, and the
 * selectors and hooks after that work with this one key. The layers are sorted into groups, which
 * feed both the list and the box for all layers. Clicks on the list change the viewer state
 * directly, while a drop goes through moveLayer, which saves the new order. Which menu or dialog
 * is open, and for which layer, is kept here as local state.
 */
import { useMemo, useState } from 'react'
import { getIsCurrentUserAnonymous } from '@/account/profile'
import { type MenuPlace, PointMenu } from '@/canvas/interaction/context-menu/point-menu'
import { useViewport } from '@/canvas/viewport/viewport-context'
import { useStoreSelector } from '@/core/store/access'
import { type DocumentKey, isMultiBookDocumentKey } from '@/core/values/document-keys'
import { getLayersOfDocument, type LayerRecord } from '@/documents/store/layers'
import {
  getActiveLayerId,
  getFocusedDocumentPageKey,
  getHiddenLayerIds,
  getIsLayerFocusMode,
  setActiveLayerId,
  toggleLayerVisibility,
} from '@/documents/store/viewer-state'
import { CommandItems } from '@/ui/commands/command-menu'
import { ICON_DEFINITIONS } from '@/ui/icons/icon-definitions'
import { QlIcon } from '@/ui/icons/ql-icon'
import { Button } from '@/ui/kit/button/button'
import { Tooltip, TooltipGroup } from '@/ui/kit/tooltip'
import { messageText } from '@/ui/messages/lookup'
import { FocusedDocumentChip, NoFocusDocument } from '../../panels/side-panel/focused-document'
import { PanelHeaderPortal } from '../../panels/side-panel/panel-header'
import { DeleteLayerDialog } from '../dialogs/delete-layer-dialog'
import { EditLayerDialog } from '../dialogs/edit-layer-dialog'
import { useNewLayerDialog } from '../dialogs/new-layer-dialog'
import { ContentOpacityPicker, FocusLevelPicker } from '../focus-mode/opacity-pickers'
import { groupLayers, type LayerPlacement } from '../layer-model/layer-groups'
import { useLayersPermissions } from '../layer-model/layer-permissions'
import { layerMenuGroups } from './layer-commands'
import { useLayerHighlights } from './layer-highlights'
import { LayerList } from './layer-list'
import { moveLayer } from './move-layer'
import { AllLayers, FocusSwitch } from './panel-head'

/**
 * Holds the record as it was when the menu opened, so later changes to the layer don't reach an
 * open menu.
 */
interface OpenMenu {
  readonly layer: LayerRecord
  readonly at: MenuPlace
}

/**
 * The layers of a document: which are seen, which one is drawn on, and how they are ordered. A combined view has those of
 * the drawing that is in focus.
 */
export function LayersPanel({ documentKey: shownKey }: { readonly documentKey: DocumentKey }) {
  const isCombined = isMultiBookDocumentKey(shownKey)
  // Null in two cases: the view isn't a combined one, or it is and no drawing has the focus. The
  // next line tells them apart.
  const focusedKey = useStoreSelector((state) => (isCombined ? getFocusedDocumentPageKey(state) : null))
  const isUnfocused = isCombined && !focusedKey
  // Without a focus this falls back to the key of the combined view, so that the hooks below run
  // in the same order with some key on every render. The button for adding a layer is left out in
  // that case.
  const documentKey = focusedKey ?? shownKey
  const { documentId } = documentKey
  const viewport = useViewport()
  const layers = useStoreSelector(getLayersOfDocument(documentId))
  const isAnonymous = useStoreSelector(getIsCurrentUserAnonymous)
  const activeLayerId = useStoreSelector(getActiveLayerId(documentKey))
  const hiddenIds = useStoreSelector(getHiddenLayerIds(documentId))
  const isFocusMode = useStoreSelector(getIsLayerFocusMode)
  const permissions = useLayersPermissions(documentKey)
  const { highlighted, enter, leave } = useLayerHighlights(documentKey, viewport)
  const openNewLayerDialog = useNewLayerDialog()
  const [menu, setMenu] = useState<OpenMenu>()
  // This and the next state stay undefined while nothing is edited or deleted. Both dialogs are
  // rendered all the time and get the layer, or undefined, as a prop.
  const [edited, setEdited] = useState<LayerRecord>()
  const [deleted, setDeleted] = useState<LayerRecord>()

  const groups = useMemo(() => groupLayers(layers, { hasPersonalLayer: !isAnonymous }), [layers, isAnonymous])
  // Taken from the groups and not from the store, so the box for all layers counts just what the
  // list was given.
  const layerIds = useMemo(() => Object.values(groups).flatMap((group) => group.map(({ id }) => id)), [groups])
  const hidden = useMemo(() => new Set(hiddenIds), [hiddenIds])

  const { cannotWrite, addLayerDisabledReason: whyNotAdd } = permissions
  // The new layer becomes the active one as soon as it is created. The button calls this through
  // an arrow function, since its click event would otherwise arrive as the placement.
  const add = (placement?: LayerPlacement) =>
    openNewLayerDialog({ documentKey, placement, onCreated: ({ id }) => setActiveLayerId(id) })
  // Exists only while a menu is open, which is why the markup below can read menu.at and
  // menu.layer once it has checked target.
  const target = menu && {
    ...{ documentKey, viewport, permissions, layer: menu.layer },
    ...{ onAdd: add, onEdit: setEdited, onDelete: setDeleted },
  }
  // A layer can be dragged if it isn't static, writing is allowed and the permissions give no
  // reason against editing it. A drop is ordered among the public group alone. The key on the
  // opacity picker gives it fresh state when the focus moves to another document.
  return (
    <TooltipGroup>
      <div className="flex h-full min-h-0 flex-col text-sm text-fore-100">
        {focusedKey && (
          <PanelHeaderPortal minWidth={120} bodyClassName="px-5 pb-2">
            <FocusedDocumentChip documentKey={focusedKey} />
          </PanelHeaderPortal>
        )}
        <div className="flex h-10 shrink-0 items-center justify-between border-b border-shade-100 pr-3.5 pl-5">
          <AllLayers {...{ documentId, layerIds, hidden, activeLayerId }} />
          <FocusSwitch isFocusMode={isFocusMode} activeLayer={layers?.[activeLayerId]} />
        </div>
        <LayerList
          groups={groups}
          activeLayerId={activeLayerId}
          hiddenLayerIds={hidden}
          highlighted={highlighted}
          isFocusMode={isFocusMode}
          cannotWrite={cannotWrite}
          canMove={(layer) => !layer.isStatic && !cannotWrite && !permissions.editLayerDisabledReason(layer)}
          onActivate={setActiveLayerId}
          onToggleVisible={(layerId) => toggleLayerVisibility(documentId, layerId)}
          onOpenMenu={(layer, at) => setMenu({ layer, at })}
          onEnter={enter}
          onLeave={leave}
          onMove={(id, place) => moveLayer(documentKey, groups.public, id, place)}
        />
        {isUnfocused && <NoFocusDocument action="to view its layers" />}
        {!isFocusMode && !isUnfocused && (
          <Tooltip content={whyNotAdd && messageText(whyNotAdd)} size="xs">
            <span className="shrink-0 self-start px-5 py-2.5">
              <Button primary plain size="xs" shape="rounded" disabled={whyNotAdd !== undefined} onClick={() => add()}>
                <QlIcon icon={ICON_DEFINITIONS.plus} width={14} />
                Add layer
              </Button>
            </span>
          </Tooltip>
        )}
        <div className="mt-auto shrink-0">
          {isFocusMode && <FocusLevelPicker />}
          <ContentOpacityPicker key={documentId} />
        </div>
      </div>
      {target && (
        <PointMenu at={menu.at} label={`Actions for ${menu.layer.label}`} onClose={() => setMenu(undefined)}>
          <CommandItems groups={layerMenuGroups(target)} context={target} />
        </PointMenu>
      )}
      <EditLayerDialog documentKey={documentKey} layer={edited} onClose={() => setEdited(undefined)} />
      <DeleteLayerDialog documentKey={documentKey} layer={deleted} onClose={() => setDeleted(undefined)} />
    </TooltipGroup>
  )
}
