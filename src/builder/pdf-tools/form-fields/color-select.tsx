import { isSameColor } from '@/core/values/colors'
import { ICON_DEFINITIONS } from '@/ui/icons/icon-definitions'
import { QlIcon } from '@/ui/icons/ql-icon'
import { Button } from '@/ui/kit/button/button'
import { ColorPickerMenu } from '@/ui/kit/color-picker/color-picker-menu'
import { Popover } from '@/ui/kit/popover'
import { Swatches } from '@/ui/kit/swatches'

const PRESET_COLORS = ['#000000', '#808080', '#FF0000', '#0000FF']

interface ColorSelectProps {
  readonly value: string
  readonly onChange: (color: string) => void
}

/** The usual colours of stamps, and a way to all others */
export function ColorSelect({ value, onChange }: ColorSelectProps) {
  const isOther = !PRESET_COLORS.some((preset) => isSameColor(preset, value))
  return (
    <div className="flex items-center gap-2">
      <Swatches label="Color" shape="square" size={22} colors={PRESET_COLORS} value={value} onValueChange={onChange} />
      <Popover.Root>
        <Popover.Trigger asChild>
          <Button
            size={null}
            aria-label="More colors"
            className="size-[22px] justify-center rounded-sm border-fore-400 forced-color-adjust-none"
            style={isOther ? { background: value } : undefined}
          >
            <QlIcon
              icon={ICON_DEFINITIONS.chevronDown}
              width={8}
              className={isOther ? 'text-white mix-blend-difference' : 'text-fore-200'}
            />
          </Button>
        </Popover.Trigger>
        <Popover.Content align="end" sideOffset={8}>
          <ColorPickerMenu color={value} onChange={(color, isFinal) => isFinal && onChange(color)} />
        </Popover.Content>
      </Popover.Root>
    </div>
  )
}
