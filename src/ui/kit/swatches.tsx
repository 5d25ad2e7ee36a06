import { RadioGroup } from 'radix-ui'
import type { ComponentProps } from 'react'
import { isSameColor, isVisibleColor } from '@/core/values/colors'
import { cx } from '../style/class-names'

/** No colour is a red line on paper. */
const NO_COLOR = 'linear-gradient(135deg, transparent 46%, #e11d2e 46% 54%, transparent 54%), #fff'

/** For the background of whatever shows a colour */
export const swatchBackground = (color: string | null | undefined): string => (isVisibleColor(color) ? color : NO_COLOR)

export interface SwatchesProps extends Omit<ComponentProps<typeof RadioGroup.Root>, 'value' | 'onValueChange'> {
  label: string
  colors: readonly string[]
  value: string | null | undefined
  onValueChange: (color: string) => void
  shape?: 'round' | 'square'
  /** In pixels */
  size?: number
}

/** Colours to choose from; a ring marks the chosen one. */
export function Swatches({
  label,
  colors,
  value,
  onValueChange,
  shape = 'round',
  size = 21,
  className,
  ...rest
}: SwatchesProps) {
  const chosen = colors.find((color) => isSameColor(color, value))
  return (
    <RadioGroup.Root
      aria-label={label}
      value={chosen ?? ''}
      className={cx('flex gap-1.5', className)}
      onValueChange={onValueChange}
      {...rest}
    >
      {colors.map((color) => (
        <RadioGroup.Item
          key={color}
          value={color}
          aria-label={isVisibleColor(color) ? color : 'No color'}
          className={cx(
            'relative shrink-0 cursor-pointer forced-color-adjust-none',
            'shadow-[inset_0_0_0_1px_rgb(128_128_128/0.4)] ring-offset-back hover:ring-2 hover:ring-fore-400',
            'data-[state=checked]:ring-2 data-[state=checked]:ring-offset-2 data-[state=checked]:ring-fore-200',
            'pointer-coarse:before:absolute pointer-coarse:before:-inset-1.5',
            shape === 'round' ? 'rounded-full' : 'rounded-sm',
          )}
          style={{ width: size, height: size, background: swatchBackground(color) }}
        />
      ))}
    </RadioGroup.Root>
  )
}
Swatches.displayName = 'Swatches'
