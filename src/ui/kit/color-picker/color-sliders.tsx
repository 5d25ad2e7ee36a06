import { Slider } from 'radix-ui'
import { type ComponentProps, type CSSProperties, useState } from 'react'
import { cx } from '../../style/class-names'
import { Selector } from './color-field'
import { useColorPicker } from './color-picker-state'
import { useFrameThrottledCallback } from './frame-throttle'

type SliderProps = ComponentProps<typeof Slider.Root>

interface ColorSliderProps extends Omit<SliderProps, 'value' | 'onValueChange' | 'onValueCommit'> {
  value: number
  change: (value: number, commit: boolean) => void
  trackStyle: CSSProperties
  thumbClassName: string
  label: string
}

/** Follows the hand from its own state; the owner hears of it once a frame, and for good when the hand lets go. */
function ColorSlider({ value, change, trackStyle, thumbClassName, label, className, ...rest }: ColorSliderProps) {
  const [slid, setSlid] = useState<number | null>(null)
  const changeLive = useFrameThrottledCallback((next: number) => change(next, false))
  return (
    <Slider.Root
      value={[slid ?? value]}
      className={cx('relative flex w-full touch-none select-none items-center forced-color-adjust-none', className)}
      onValueChange={([next = value]) => {
        setSlid(next)
        changeLive(next)
      }}
      onValueCommit={([next = value]) => {
        changeLive.cancel()
        setSlid(null)
        change(next, true)
      }}
      {...rest}
    >
      <Slider.Track className="relative w-full grow rounded-full" style={trackStyle} />
      <Slider.Thumb aria-label={label} className="block rounded-full">
        <Selector
          className={cx('bg-white shadow-[0_0_0_1px_rgb(0_0_0/0.14),0_1px_4px_rgb(0_0_0/0.35)]', thumbClassName)}
        />
      </Slider.Thumb>
    </Slider.Root>
  )
}

const RAINBOW = 'linear-gradient(to right, #FF0000, #FFFF00, #00FF00, #00FFFF, #0000FF, #FF00FF, #FF0000)'

export function ColorHue(props: SliderProps) {
  const { hue, setColor } = useColorPicker()
  return (
    <ColorSlider
      label="Hue"
      value={hue}
      change={(next, commit) => setColor({ hue: next }, commit)}
      min={0}
      max={360}
      step={1}
      trackStyle={{ height: 10, background: RAINBOW }}
      thumbClassName="size-3.5"
      {...(props as object)}
    />
  )
}
ColorHue.displayName = 'ColorHue'

const CHECKERBOARD = 'repeating-conic-gradient(#808080 0 25%, #c0c0c0 0 50%) 0 0 / 8px 8px'

export function ColorAlpha(props: SliderProps) {
  const { alpha, setAlpha, color } = useColorPicker()
  if (alpha === undefined || !setAlpha) return null
  return (
    <ColorSlider
      label="Opacity"
      value={Math.round(alpha * 100)}
      change={(next, commit) => setAlpha(next / 100, commit)}
      min={0}
      max={100}
      step={1}
      trackStyle={{ height: 12, background: `linear-gradient(to right, transparent, ${color}), ${CHECKERBOARD}` }}
      thumbClassName="size-[18px]"
      {...(props as object)}
    />
  )
}
ColorAlpha.displayName = 'ColorAlpha'
