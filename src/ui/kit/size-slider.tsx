import { Slider } from 'radix-ui'
import { cx } from '../style/class-names'

interface SizeSliderProps {
  readonly label: string
  readonly value: number
  readonly onValueChange: (value: number) => void
  readonly min: number
  readonly max: number
  readonly step: number
  readonly disabled?: boolean
  readonly className?: string
}

/** How large things are shown in a grid */
export function SizeSlider({ label, value, onValueChange, disabled, className, ...range }: SizeSliderProps) {
  return (
    <Slider.Root
      {...range}
      value={[value]}
      disabled={disabled}
      onValueChange={([next]) => next !== undefined && onValueChange(next)}
      className={cx('relative flex h-control touch-none items-center select-none', disabled && 'opacity-50', className)}
    >
      <Slider.Track className="relative h-1 grow rounded-full bg-shade-300">
        <Slider.Range className="absolute h-full rounded-full bg-shade-500" />
      </Slider.Track>
      <Slider.Thumb aria-label={label} className="block size-3.5 rounded-full bg-fore-100 shadow-sm" />
    </Slider.Root>
  )
}
