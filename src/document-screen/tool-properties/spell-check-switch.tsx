/*
 * Binds a small labelled switch to the stored `spellCheckTextbox` value: the selector reads it,
 * and each toggle writes the new state back through `uiSet`.
 */
import { useStoreSelector } from '@/core/store/access'
import { selectUiValue, uiSet } from '@/core/store/ui-state'
import { Switch } from '@/ui/kit/checkbox-switch'

export function SpellCheckSwitch() {
  const isOn = useStoreSelector(selectUiValue('spellCheckTextbox'))
  return (
    <label className="flex min-h-7 items-center gap-2 text-xs">
      <Switch size="sm" checked={isOn} onCheckedChange={(next) => uiSet('spellCheckTextbox', next)} />
      Check spelling while editing
    </label>
  )
}
