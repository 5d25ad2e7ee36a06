import { Slider as Primitive } from 'radix-ui'
import type { ComponentProps, CSSProperties, KeyboardEvent } from 'react'
import { cx } from '../style/class-names'
import { type LiveChange, useLiveEdit } from './live-edit'
import { nextStep, positionOf, type SliderRange, valueAt } from './slider-scale'

const PIECES = 10_000
const KEYS: Readonly<Record<string, 1 | -1>> = {
  ArrowRight: 1,
  ArrowUp: 1,
  PageUp: 1,
  ArrowLeft: -1,
  ArrowDown: -1,
  PageDown: -1,
}

export interface SliderProps
  extends Partial<SliderRange>,
    Omit<ComponentProps<typeof Primitive.Root>, 'value' | 'min' | 'max' | 'step' | 'onChange'> {
  label: string
  /** Where the values that it stands for differ, any one of the range; it is written only if the hand moves it. */
  value: number
  isMixed?: boolean
  valueText?: string
  onChange: LiveChange<number>
  onCancel?: (() => void) | undefined
  /** Fills the whole track, in place of the part up to the value. */
  trackStyle?: CSSProperties | undefined
  thumbClassName?: string
}

/** A number by hand: what is pulled previews, what is let go stays, and Escape takes it back. */
export function Slider({
  label,
  value,
  min = 0,
  max = 100,
  step = 1,
  scale,
  isMixed = false,
  valueText,
  onChange,
  onCancel,
  trackStyle,
  thumbClassName,
  className,
  disabled,
  ...rest
}: SliderProps) {
  const range = { min, max, step, ...(scale && { scale }) }
  const { shown, begin, move } = useLiveEdit({ value, onChange, onCancel })
  const isUnknown = isMixed && shown === value

  function handleKey(event: KeyboardEvent) {
    const direction = KEYS[event.key]
    const end = event.key === 'Home' ? min : event.key === 'End' ? max : undefined
    if ((!direction && end === undefined) || disabled) return
    // The primitive would step along the track.
    event.preventDefault()
    begin(event)
    const isFar = event.shiftKey || event.key.startsWith('Page')
    let next = end ?? shown
    for (let count = isFar ? 10 : 1; direction && count > 0; count--) next = nextStep(next, direction, range)
    move(next)
  }
  return (
    <Primitive.Root
      min={0}
      max={PIECES}
      value={[positionOf(shown, range) * PIECES]}
      disabled={disabled}
      onPointerDown={begin}
      onKeyDown={handleKey}
      onValueChange={([position = 0]) => move(valueAt(position / PIECES, range))}
      className={cx(
        'relative flex h-4 w-full touch-none items-center select-none pointer-coarse:h-control',
        disabled && 'opacity-40',
        className,
      )}
      {...rest}
    >
      <Primitive.Track
        className={cx('relative h-1 w-full grow rounded-full forced-color-adjust-none', !trackStyle && 'bg-shade-200')}
        style={trackStyle}
      >
        {!trackStyle && !isUnknown && <Primitive.Range className="absolute h-full rounded-full bg-primary-500" />}
      </Primitive.Track>
      <Primitive.Thumb
        aria-label={label}
        aria-valuemin={min}
        aria-valuemax={max}
        aria-valuenow={shown}
        aria-valuetext={isUnknown ? 'Mixed' : valueText}
        className={cx(
          'block size-4 rounded-full bg-white shadow-[0_0_0_1px_rgb(0_0_0/0.14),0_1px_4px_rgb(0_0_0/0.35)]',
          isUnknown && 'opacity-60',
          thumbClassName,
        )}
      />
    </Primitive.Root>
  )
}
Slider.displayName = 'Slider'
