/*
 * Provides the two controls at the top of the layers panel: a box that shows or hides layers
 * together, and the switch for focus mode. Both get the current state as props and write changes
 * to the viewer state, from where they come back with the next render.
 */
import { type CSSProperties, useId } from 'react'
import { trackEvent } from '@/account/usage-events'
import type { LayerRecord } from '@/documents/store/layers'
import { setHiddenLayerIds, setLayerFocusMode } from '@/documents/store/viewer-state'
import { Switch } from '@/ui/kit/checkbox-switch'
import { Tooltip } from '@/ui/kit/tooltip'
import { cx } from '@/ui/style/class-names'
import { layerColor, Stripes } from '../layer-model/layer-look'
import { LayerCheckbox } from './layer-checkbox'

type ShowAllMode = 'showAll' | 'hideAll' | 'hideOthers'

/** What a click on the box for all layers does next */
function showAllMode(layers: number, hidden: number, isActiveHidden: boolean): ShowAllMode {
  // Also the answer for an empty list, where both counts are 0.
  if (hidden === layers) return 'showAll'
  // With 5 layers, all shown, a click hides the 4 others; the next finds 4 hidden and hides all;
  // the one after shows all again. If the active layer is hidden itself, there is nothing to
  // single out, so all are hidden at once.
  return hidden === layers - 1 || isActiveHidden ? 'hideAll' : 'hideOthers'
}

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

export function AllLayers({ documentId, layerIds, hidden, activeLayerId }: AllLayersProps) {
  const id = useId()
  // Counts the listed layers only: an id in the hidden set that isn't among layerIds must not
  // upset the comparison with their number.
  const hiddenCount = layerIds.filter((id) => hidden.has(id)).length
  const mode = showAllMode(layerIds.length, hiddenCount, hidden.has(activeLayerId))
  const change = () => {
    // Each mode writes the whole list of hidden ids anew and doesn't add to the earlier one.
    if (mode === 'showAll') setHiddenLayerIds(documentId, [])
    else setHiddenLayerIds(documentId, mode === 'hideAll' ? layerIds : layerIds.filter((id) => id !== activeLayerId))
  }
  return (
    <label htmlFor={id} className="flex h-7 cursor-pointer items-center gap-2.5 text-fore-200">
      <LayerCheckbox
        id={id}
        explanation={MODE_TEXTS[mode]}
        aria-label="All layers"
        checked={hiddenCount === 0}
        indeterminate={hiddenCount > 0 && hiddenCount < layerIds.length}
        onValueChange={change}
      />
      All layers
    </label>
  )
}

interface FocusSwitchProps {
  readonly isFocusMode: boolean
  /**
   * Undefined while the layers aren't there yet, or when none of them has the active id.
   */
  readonly activeLayer: LayerRecord | undefined
}

export function FocusSwitch({ isFocusMode, activeLayer }: FocusSwitchProps) {
  const change = (isOn: boolean) => {
    setLayerFocusMode(isOn)
    // Counted when the mode is turned on, not when it is left.
    if (isOn) trackEvent('Layer.FocusModeUsed')
  }
  // Tells what the next click will do, not what holds now.
  const explanation = isFocusMode ? 'Show and allow edits on other layers' : 'Dim and prevent edits on other layers'
  return (
    <Tooltip content={explanation} size="xs">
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
