import { Toolbar } from 'radix-ui'
import { type ComponentProps, type ReactNode, useState } from 'react'
import { selectToolRecord } from '@/canvas/toolbox/current-tool'
import { closeToolMenu } from '@/canvas/toolbox/tool-menu'
import { useStoreSelector } from '@/core/store/access'
import { isSameColor, parseHexColor, perceivedBrightness } from '@/core/values/colors'
import { COLORED_PARTS } from '@/sync/style-edits'
import { ICON_DEFINITIONS } from '@/ui/icons/icon-definitions'
import { QlIcon } from '@/ui/icons/ql-icon'
import { ColorPickerMenu } from '@/ui/kit/color-picker/color-picker-menu'
import { Popover } from '@/ui/kit/popover'
import { swatchBackground } from '@/ui/kit/swatches'
import { quickColorsOf, useToolProperties } from '../../tool-properties/tool-source'
import { BarPopover } from '../tool-buttons/bar-popover'
import { leaveFocusToPage } from '../tool-buttons/tool-button'

export type ColoredPart = 'text' | 'outline' | 'fill' | 'link'

interface ColorPresetsProps {
  readonly toolId: string
  /** Which colour of the tool is chosen here */
  readonly part: ColoredPart
  readonly withNone?: boolean
}

interface ColorPresetProps extends ColorPresetsProps {
  readonly index: number
  readonly color: string
  readonly isActive: boolean
  readonly onUse: () => void
}

const isBright = (color: string) => !color.startsWith('#') || perceivedBrightness(parseHexColor(color)) > 0.6

interface ColorButtonProps extends ComponentProps<typeof Toolbar.Button> {
  readonly index: number
  readonly color: string
  readonly isActive: boolean
}

export const ColorButton = ({ index, color, isActive, ...rest }: ColorButtonProps) => (
  <Toolbar.Button
    aria-label={`Color Picker Preset ${index + 1}`}
    aria-pressed={isActive}
    className="relative flex size-5 shrink-0 cursor-pointer items-center justify-center rounded-sm forced-color-adjust-none shadow-[inset_0_0_0_1px_rgb(128_128_128/0.4)] ring-fore-400 hover:ring-2 pointer-coarse:before:absolute pointer-coarse:before:-inset-1.5"
    style={{ background: swatchBackground(color) }}
    onClickCapture={leaveFocusToPage}
    {...rest}
  >
    {isActive && (
      <QlIcon icon={ICON_DEFINITIONS.check} width={12} className={isBright(color) ? 'text-black' : 'text-white'} />
    )}
  </Toolbar.Button>
)

/** The colours of a strip */
export const ColorRow = ({ children }: { readonly children: ReactNode }) => (
  <fieldset aria-label="Colors" className="flex gap-1.5 px-1 pointer-coarse:gap-3 pointer-coarse:px-2">
    {children}
  </fieldset>
)

/** A press draws with this colour; the next one replaces it by another. */
function ColorPreset({ toolId, part, withNone, index, color, isActive, onUse }: ColorPresetProps) {
  const [isOpen, setIsOpen] = useState(false)
  const { change, cancel } = useToolProperties(toolId, index)
  const name = COLORED_PARTS[part].color
  function use(next: string, isFinal: boolean) {
    change(part, { [name]: next }, isFinal)
    if (!isFinal) return
    onUse()
    setIsOpen(false)
  }
  function toggle(open: boolean) {
    if (open && !isActive) return use(color, true)
    if (open) closeToolMenu()
    setIsOpen(open)
  }
  return (
    <Popover.Root open={isOpen} onOpenChange={toggle}>
      <Popover.Trigger asChild>
        <ColorButton index={index} color={color} isActive={isActive} />
      </Popover.Trigger>
      <BarPopover sideOffset={14} aria-label={`Color Picker Preset ${index + 1}`}>
        <ColorPickerMenu color={color} withNone={withNone} onChange={use} onCancel={cancel} />
      </BarPopover>
    </Popover.Root>
  )
}

/** The colours that a tool has at hand */
export function ColorPresets({ toolId, part, withNone }: ColorPresetsProps) {
  const [used, setUsed] = useState<number>()
  const { read } = useToolProperties(toolId)
  const name = COLORED_PARTS[part].color
  const inUse = useStoreSelector((state) => read(state, part, name))
  const colors = useStoreSelector((state) => {
    const tool = selectToolRecord(state, toolId)
    return tool && quickColorsOf(tool, part, name)
  })
  const isInUse = (color: string | undefined) => typeof inUse === 'string' && isSameColor(color, inUse)
  // The same colour may stand there twice.
  const active = used !== undefined && isInUse(colors?.[used]) ? used : colors?.findIndex(isInUse)
  return (
    <ColorRow>
      {colors?.map((color, index) => (
        <ColorPreset
          // biome-ignore lint/suspicious/noArrayIndexKey: a preset is its place; its colour changes.
          key={index}
          {...{ toolId, part, withNone, index, color }}
          isActive={index === active}
          onUse={() => setUsed(index)}
        />
      ))}
    </ColorRow>
  )
}
