import { type CSSProperties, useMemo, useState } from 'react'
import { getIsCurrentUserAnonymous } from '@/account/profile'
import { trackEvent } from '@/account/usage-events'
import { type MenuPlace, PointMenu } from '@/canvas/interaction/context-menu/point-menu'
import { useViewport } from '@/canvas/viewport/viewport-context'
import { dispatch, useStoreSelector } from '@/core/store/access'
import type { DocumentKey } from '@/core/values/document-keys'
import { orderIndexFor } from '@/core/values/sibling-order'
import { updateLayerAction } from '@/documents/operations/layer-operations'
import { getLayersOfDocument, isVisibleInExport, type LayerRecord } from '@/documents/store/layers'
import {
  getActiveLayerId,
  getHiddenLayerIds,
  getIsLayerFocusMode,
  setActiveLayerId,
  setHiddenLayerIds,
  setLayerFocusMode,
  toggleLayerVisibility,
} from '@/documents/store/viewer-state'
import { CommandItems } from '@/ui/commands/command-menu'
import { ICON_DEFINITIONS } from '@/ui/icons/icon-definitions'
import { QlIcon } from '@/ui/icons/ql-icon'
import { Button } from '@/ui/kit/button/button'
import { Switch } from '@/ui/kit/checkbox-switch'
import { Tooltip, TooltipGroup } from '@/ui/kit/tooltip'
import { messageText } from '@/ui/messages/lookup'
import { cx } from '@/ui/style/class-names'
import { messageCritical } from '@/ui/toasts/toasts-slice'
import { DeleteLayerDialog } from '../dialogs/delete-layer-dialog'
import { EditLayerDialog } from '../dialogs/edit-layer-dialog'
import { useNewLayerDialog } from '../dialogs/new-layer-dialog'
import { ContentOpacityPicker, FocusLevelPicker } from '../focus-mode/opacity-pickers'
import { groupLayers, type LayerPlacement } from '../layer-model/layer-groups'
import { layerColor, Stripes } from '../layer-model/layer-look'
import { useLayersPermissions } from '../layer-model/layer-permissions'
import { LayerCheckbox } from './layer-checkbox'
import { layerMenuGroups } from './layer-commands'
import type { DropPlace } from './layer-drag'
import { useLayerHighlights } from './layer-highlights'
import { LayerList } from './layer-list'
import { type ShowAllMode, showAllMode } from './show-all'

const MODE_TEXTS: Readonly<Record<ShowAllMode, string>> = {
  showAll: 'Show all',
  hideAll: 'Hide all',
  hideOthers: 'Hide others',
}

interface AllLayersProps {
  readonly documentId: string
  readonly layerIds: readonly string[]
  readonly hidden: ReadonlySet<string>
  readonly activeLayerId: string
}

function AllLayers({ documentId, layerIds, hidden, activeLayerId }: AllLayersProps) {
  const hiddenCount = layerIds.filter((id) => hidden.has(id)).length
  const mode = showAllMode(layerIds.length, hiddenCount, hidden.has(activeLayerId))
  const change = () => {
    if (mode === 'showAll') setHiddenLayerIds(documentId, [])
    else setHiddenLayerIds(documentId, mode === 'hideAll' ? layerIds : layerIds.filter((id) => id !== activeLayerId))
  }
  return (
    <LayerCheckbox
      explanation={MODE_TEXTS[mode]}
      aria-label="All layers"
      checked={hiddenCount === 0}
      indeterminate={hiddenCount > 0 && hiddenCount < layerIds.length}
      onValueChange={change}
    />
  )
}

interface FocusSwitchProps {
  readonly isFocusMode: boolean
  readonly activeLayer: LayerRecord | undefined
}

function FocusSwitch({ isFocusMode, activeLayer }: FocusSwitchProps) {
  const change = (isOn: boolean) => {
    setLayerFocusMode(isOn)
    if (isOn) trackEvent('Layer.FocusModeUsed')
  }
  const explanation = isFocusMode ? 'Show and allow edits on other layers' : 'Dim and prevent edits on other layers'
  return (
    <Tooltip content={explanation} size="xs">
      {/* biome-ignore lint/a11y/noLabelWithoutControl: the switch is a button, which a label may hold. */}
      <label
        className={cx(
          'relative -mr-1 flex h-7 cursor-pointer items-center gap-2.5 overflow-hidden rounded-full pr-1 pl-3',
          isFocusMode ? 'bg-(--layer) text-white' : 'text-fore-200',
        )}
        style={{ '--layer': layerColor(activeLayer) } as CSSProperties}
      >
        {isFocusMode && <Stripes />}
        <span className="relative">Focus mode</span>
        <Switch size="sm" className="relative" value={isFocusMode} onValueChange={change} />
      </label>
    </Tooltip>
  )
}

interface OpenMenu {
  readonly layer: LayerRecord
  readonly at: MenuPlace
}

/** The layers of a document: which are seen, which one is drawn on, and how they are ordered */
export function LayersPanel({ documentKey }: { readonly documentKey: DocumentKey }) {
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
  const [edited, setEdited] = useState<LayerRecord>()
  const [deleted, setDeleted] = useState<LayerRecord>()

  const groups = useMemo(() => groupLayers(layers, { hasPersonalLayer: !isAnonymous }), [layers, isAnonymous])
  const layerIds = useMemo(() => Object.values(groups).flatMap((group) => group.map(({ id }) => id)), [groups])
  const hidden = useMemo(() => new Set(hiddenIds), [hiddenIds])

  const { cannotWrite, addLayerDisabledReason: whyNotAdd } = permissions
  const add = (placement?: LayerPlacement) =>
    openNewLayerDialog({ documentKey, placement, onCreated: ({ id }) => setActiveLayerId(id) })
  const move = async (id: string, { layerId, position }: DropPlace) => {
    const siblings = groups.public.filter((layer) => layer.id !== id)
    const items = siblings.map(({ index = Number.MAX_SAFE_INTEGER, ...layer }) => ({ ...layer, index }))
    const { index, parentId } = orderIndexFor(items, layerId, position)
    const parent = groups.public.find((layer) => layer.id === parentId)
    // What lies below a layer that isn't exported isn't either.
    const isKept = !parent || isVisibleInExport(parent)
    try {
      await dispatch(
        updateLayerAction(documentKey, { id, index, parentId, ...(!isKept && { visibleInExport: false }) }),
      )
    } catch (failure) {
      messageCritical('updating layer', failure)
    }
  }
  const target = menu && {
    ...{ documentKey, viewport, permissions, layer: menu.layer },
    ...{ onAdd: add, onEdit: setEdited, onDelete: setDeleted },
  }
  return (
    <TooltipGroup>
      <div className="flex h-full min-h-0 flex-col text-sm text-fore-100">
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
          canMove={!cannotWrite && whyNotAdd === undefined}
          onActivate={setActiveLayerId}
          onToggleVisible={(layerId) => toggleLayerVisibility(documentId, layerId)}
          onOpenMenu={(layer, at) => setMenu({ layer, at })}
          onEnter={enter}
          onLeave={leave}
          onMove={move}
        />
        {!isFocusMode && (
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
