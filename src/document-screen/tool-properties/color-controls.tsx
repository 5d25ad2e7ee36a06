/*
 * Shows a palette as a row of swatches with a button that opens a full colour picker. ColorControl
 * gets the value and its change and cancel handlers from the property source, and draws nothing
 * where the group lacks that property. The row itself holds just its measured width and whether
 * the picker is open. A swatch reports its colour as a finished change, while the picker gets the
 * handler as it is and can also cancel.
 */
import { useState } from 'react'
import type { Palette } from '@/annotations/palettes'
import { useResizeObserverRef } from '@/core/hooks/elements'
import { useStoreSelector } from '@/core/store/access'
import { isSameColor, isVisibleColor } from '@/core/values/colors'
import { COLORED_PARTS } from '@/sync/style-edits'
import { ICON_DEFINITIONS } from '@/ui/icons/icon-definitions'
import { IconButton } from '@/ui/kit/button/icon-button'
import { ColorPickerMenu } from '@/ui/kit/color-picker/color-picker-menu'
import type { LiveChange } from '@/ui/kit/live-edit'
import { Popover } from '@/ui/kit/popover'
import { Field } from '@/ui/kit/property-panel'
import { Swatches } from '@/ui/kit/swatches'
import { translate } from '@/ui/messages/lookup'
import { isMixed, type Mixed, useProperty, usePropertySource } from './property-source'

interface ColorChoiceProps {
  color: string | null | Mixed | undefined
  onChange: LiveChange<string>
  onCancel: () => void
}

/** In pixels. A finger needs more than a mouse. */
const MOUSE_SWATCH = 21
const TOUCH_SWATCH = 30
/**
 * Also part of the count of swatches: n of them need n * size + (n - 1) * GAP. With a width of 183
 * and a size of 21, (183 + 6) / (21 + 6) gives 7.
 */
const GAP = 6

/** A row of colours as long as there is room, and a way to all others */
function ColorSchemePicker({ color, colors, onChange, onCancel }: ColorChoiceProps & { colors: Palette }) {
  // Until the first measurement the width is infinite, so the slice below keeps the whole palette.
  const [width, setWidth] = useState(Number.POSITIVE_INFINITY)
  // A report without an entry leaves the width as it was.
  const ref = useResizeObserverRef<HTMLDivElement>(([entry]) => setWidth(entry?.contentRect.width ?? width))
  const [isOpen, setIsOpen] = useState(false)
  const size = matchMedia('(pointer: coarse)').matches ? TOUCH_SWATCH : MOUSE_SWATCH
  // Swatches and picker take a colour or null, so differing colours are passed on as null.
  const ownColor = isMixed(color) ? null : color
  // The button wears a ring in the current colour when the palette doesn't offer it.
  const isOther = isVisibleColor(ownColor) && !colors.some((offered) => isSameColor(offered, ownColor))
  return (
    <div className="flex items-center" style={{ gap: GAP }}>
      <div ref={ref} className="min-w-0 flex-1">
        <Swatches
          label={translate('canvas.toolProp.color')}
          size={size}
          colors={colors.slice(0, Math.floor((width + GAP) / (size + GAP)))}
          value={ownColor}
          onValueChange={(next) => onChange(next, true)}
        />
      </div>
      <Popover.Root open={isOpen} onOpenChange={setIsOpen}>
        <Popover.Trigger asChild>
          <IconButton
            label="More colors"
            icon={ICON_DEFINITIONS.moreHoriz}
            isOn={isOpen}
            className="rounded-full bg-back-next"
            style={{
              width: size,
              height: size,
              ...(isOther && { boxShadow: `0 0 0 2px var(--color-back, transparent), 0 0 0 4px ${ownColor}` }),
            }}
          />
        </Popover.Trigger>
        <Popover.Content>
          <ColorPickerMenu color={ownColor} onChange={onChange} onCancel={onCancel} />
        </Popover.Content>
      </Popover.Root>
    </div>
  )
}

interface ColorControlProps {
  group: keyof typeof COLORED_PARTS | 'color'
  /** Where the group has more than one part */
  name?: 'captionColor'
  /** Else those of the tool */
  colors?: Palette
}

/** The colour of a line, of a fill, or of letters */
export function ColorControl({ group, name, colors }: ColorControlProps) {
  const source = usePropertySource()
  // A given name wins. The group 'color' keeps its colour under its own name, the others are
  // looked up in COLORED_PARTS.
  const color = useProperty(group, name ?? (group === 'color' ? 'color' : COLORED_PARTS[group].color))
  // Only a text box is seen without a line.
  const withNone = useStoreSelector((state) => group === 'outline' && source.read(state, group, 'type') === 'text')
  // Has to stay below the hooks, which must run in the same order on every render.
  if (!color) return null
  const offered = colors ?? source.palette(group)
  return (
    <Field label={translate('canvas.toolProp.color')}>
      <ColorSchemePicker
        color={color.value}
        colors={withNone ? ['none', ...offered] : offered}
        onChange={color.change}
        onCancel={color.cancel}
      />
    </Field>
  )
}
