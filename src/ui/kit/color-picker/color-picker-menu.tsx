import { COLOR_GRID } from '@/annotations/palettes'
import { isVisibleColor } from '@/core/values/colors'
import type { LiveChange } from '../live-edit'
import { Swatches } from '../swatches'
import { ColorField } from './color-field'
import { ColorInput } from './color-inputs'
import { ColorPicker } from './color-picker-state'
import { ColorHue } from './color-sliders'
import { ColorEyeDropper } from './eye-dropper'

interface ColorPickerMenuProps {
  /** Nothing, where several differ */
  color: string | null | undefined
  onChange: LiveChange<string>
  onCancel?: (() => void) | undefined
  withNone?: boolean
}

/** Any colour: by hand, by its number, from the screen, or one of forty */
export function ColorPickerMenu({ color, onChange, onCancel, withNone }: ColorPickerMenuProps) {
  return (
    <div className="flex w-58 flex-col gap-3 p-3 select-none">
      <ColorPicker.Root
        value={isVisibleColor(color) ? color : '#ffffff'}
        onValueChange={onChange}
        onCancel={onCancel}
        className="gap-3"
      >
        <div className="h-29">
          <ColorField className="rounded-md" />
        </div>
        <div className="flex items-center gap-3">
          <ColorEyeDropper />
          <ColorHue />
          <ColorInput size="xs" variant="outline" ghost inputSize={8} className="w-20" />
        </div>
      </ColorPicker.Root>
      <div className="flex flex-col gap-1.5">
        {COLOR_GRID.map((row, index) => (
          <Swatches
            key={row[0]}
            label={`Colors ${index + 1}`}
            shape="square"
            colors={withNone && index === 0 ? ['none', ...row] : row}
            value={color}
            onValueChange={(next) => onChange(next, true)}
            className="justify-between gap-0"
          />
        ))}
      </div>
    </div>
  )
}
