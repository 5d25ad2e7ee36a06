/*
 * Sets line thickness, letter size and opacity with a slider, a number field and a list of usual
 * values. `ThicknessControl` and `OpacityControl` read a property, translate it into slider
 * numbers and hand changes back; `LabeledSlider` joins the slider, the field and the marks below
 * the track. A change carries a flag for whether it is final, and `cancel` is passed on for a drag
 * that is given up. Opacity is stored as a fraction but shown in per cent, with a lower limit that
 * depends on what else of the markup can be seen.
 */
import type { ComponentProps } from 'react'
import { useStoreSelector } from '@/core/store/access'
import { isVisibleColor } from '@/core/values/colors'
import { clamp, readNumber, roundTo, writeNumber } from '@/core/values/numbers'
import type { EditGroup } from '@/documents/annotations/collection'
import { COLORED_PARTS, MIN_OPACITY } from '@/sync/style-edits'
import { opacityTrack } from '@/ui/kit/color-picker/color-sliders'
import { ValueField } from '@/ui/kit/input/value-field'
import { Field } from '@/ui/kit/property-panel'
import { Slider, type SliderProps } from '@/ui/kit/slider'
import { positionOf, type SliderRange } from '@/ui/kit/slider-scale'
import { translate } from '@/ui/messages/lookup'
import { cx } from '@/ui/style/class-names'
import { isMixed, useProperty, usePropertySource } from './property-source'

interface LabeledSliderProps extends Omit<SliderProps, 'isMixed'> {
  unit: string
  options?: readonly number[]
  /** The largest that can be typed, where that is more than the slider reaches */
  inputMax?: number
  isMixed?: boolean
  /** The values that are written below the track; else some of its scale */
  marks?: readonly number[]
}

interface AmountFieldProps
  extends Pick<LabeledSliderProps, 'label' | 'unit' | 'options' | 'isMixed'>,
    Omit<ComponentProps<'input'>, 'value' | 'min' | 'max' | 'onChange'> {
  /**
   * Still a number when the values differ; `isMixed` then makes the field show "Mixed" instead of
   * it.
   */
  value: number
  min: number
  max: number
  onChange: (value: number) => void
  className?: string
}

/** A number with its unit: typed, or taken from a list */
export function AmountField({ value, min, max, isMixed: differs, ...rest }: AmountFieldProps) {
  // Text that isn't a number gives undefined instead of a value. A number outside the range is
  // moved to its nearest end: with a maximum of 64, "80" becomes 64.
  const parse = (text: string) => {
    const number = readNumber(text)
    return Number.isNaN(number) ? undefined : roundTo(clamp(number, min, max))
  }
  return (
    <ValueField
      text={differs ? '' : writeNumber(roundTo(value))}
      placeholder={differs ? 'Mixed' : undefined}
      parse={parse}
      {...rest}
    />
  )
}

interface MarksProps extends SliderRange {
  /**
   * Laid out with the same range and scale as the slider, so that each number stands under its
   * place on the track.
   */
  values: readonly number[]
  /** The one that is chosen now */
  chosen: number | null
}

/** Tells what lies where on an uneven track. The thumb's middle never reaches the track's ends. */
const Marks = ({ values, chosen, ...range }: MarksProps) => (
  <div aria-hidden className="relative mx-2 -mt-1 h-3 text-[10px] leading-3 text-fore-300 tabular-nums select-none">
    {values.map((value) => (
      <span
        key={value}
        className={cx('absolute -translate-x-1/2', value === chosen && 'font-semibold text-fore-100')}
        style={{ left: `${positionOf(value, range) * 100}%` }}
      >
        {value}
      </span>
    ))}
  </div>
)

/** There isn't room for all. */
const everyOther = (scale: readonly number[]) => scale.filter((_, index) => index % 2 === 0)

/** A number by hand, by key, or from a list */
export function LabeledSlider({ unit, options, inputMax, marks, ...slider }: LabeledSliderProps) {
  // `slider` stays whole, so that it can be spread onto the `Slider` as well. The defaults here
  // serve the number field and the marks.
  const { label, value, min = 0, max = 100, scale, isMixed: differs, disabled, onChange } = slider
  // Given marks win; else every second step of the scale is taken and the maximum added. The
  // thickness scale with a maximum of 50 gives 1, 2, 3, 6, 10 and 50. Without marks and scale,
  // nothing is written below the track.
  const marked = marks ?? (scale && [...everyOther(scale), max])
  return (
    <Field
      label={label}
      actions={
        <AmountField
          {...{ label, unit, options, value, min, disabled }}
          max={inputMax ?? max}
          isMixed={differs}
          onChange={(next) => onChange(next, true)}
        />
      }
    >
      <Slider valueText={`${roundTo(value)} ${unit}`} {...slider} />
      {marked && <Marks values={marked} chosen={differs ? null : value} {...{ min, max }} {...(scale && { scale })} />}
    </Field>
  )
}

// ---- thickness ----

const THICKNESS_SCALE = [1, 1.5, 2, 2.5, 3, 4.5, 6, 8, 10, 30]
/**
 * Offered in the list of the number field. Other values can still be typed, up to `inputMax`.
 */
export const THICKNESS_OPTIONS = [0.25, 0.5, 1, 1.5, 2, 3, 4, 5, 6, 7, 8, 9, 10, 12, 14, 16, 18, 30, 35, 40, 45, 50]

/**
 * Steps grow with the value: 0.25 up to 1, 0.5 between 1 and 2, 1 from 2 to 10, and 5 above that.
 * At exactly 2 the step is already 1, and at exactly 10 it is still 1.
 */
function thicknessStep(value: number): number {
  if (value > 10) return 5
  if (value >= 2) return 1
  return value > 1 ? 0.5 : 0.25
}

interface ThicknessControlProps extends Partial<Pick<SliderProps, 'label' | 'min' | 'max' | 'step' | 'scale'>> {
  group?: EditGroup
  /**
   * The property to change. The defaults for range, steps and list are those of a line, so a
   * caller for letters can pass its own.
   */
  name?: 'strokeWidth' | 'captionFontSize'
  inputMax?: number
  options?: readonly number[]
}

/** In points. The size of letters is one, too. */
export function ThicknessControl({
  group = 'outline',
  name = 'strokeWidth',
  label = translate('canvas.toolProp.thickness'),
  min = 0.25,
  max = 50,
  inputMax = 64,
  step = thicknessStep,
  scale = THICKNESS_SCALE,
  options = THICKNESS_OPTIONS,
}: ThicknessControlProps) {
  const thickness = useProperty(group, name)
  if (!thickness) return null
  // For mixed values the thumb stands at half the maximum, 25 by default. That is a place to drag
  // from, not a value that any markup needs to have.
  const { value, change, cancel } = thickness
  return (
    <LabeledSlider
      {...{ label, min, max, inputMax, step, scale, options }}
      unit={translate('canvas.toolProp.thickness.unit')}
      isMixed={isMixed(value)}
      value={isMixed(value) ? max / 2 : (value ?? 0)}
      onChange={change}
      onCancel={cancel}
    />
  )
}

// ---- opacity ----

const OPACITY_MARKS = [25, 50, 75, 100]
const OPACITY_OPTIONS = [10, 20, 30, 40, 50, 60, 70, 80, 90, 100]
/**
 * `MIN_OPACITY` is a fraction, while the slider counts in per cent.
 */
const MIN_PERCENT = MIN_OPACITY * 100

/** Something of a markup must be seen: its line, its fill or its words. In per cent. */
function useMinOpacity(group: EditGroup): number {
  const source = usePropertySource()
  return useStoreSelector((state) => {
    // The rule below weighs outline against fill, so other groups keep the plain minimum.
    if (group !== 'outline' && group !== 'fill') return MIN_PERCENT
    const type = source.read(state, group, 'type')
    // A text, and the fill of a callout, may vanish completely, as the words remain to be seen.
    if (type === 'text' || (type === 'callout' && group === 'fill')) return 0
    const other = group === 'fill' ? 'outline' : 'fill'
    const { color, opacity } = COLORED_PARTS[other]
    // False when the markup has no such part, and not a string when the colours differ. In both
    // cases the other part can't be relied on to be seen, and the minimum stays.
    const shownColor = source.has(other) && source.read(state, other, color)
    const shownOpacity = source.read(state, other, opacity)
    const isSeen =
      typeof shownColor === 'string' &&
      isVisibleColor(shownColor) &&
      (isMixed(shownOpacity) || Number(shownOpacity || 0) > 0)
    // An outline may go down to 0 when the fill has a visible colour and an opacity above 0, and
    // the other way round. Mixed opacities count as seen. A callout comes this far only with its
    // outline, which keeps the minimum whatever its fill is.
    return isSeen && type !== 'callout' ? 0 : MIN_PERCENT
  })
}

interface OpacityControlProps {
  group: keyof typeof COLORED_PARTS
}

export function OpacityControl({ group }: OpacityControlProps) {
  // Names the colour and opacity properties of this group, so one control serves every coloured
  // part.
  const part = COLORED_PARTS[group]
  const opacity = useProperty(group, part.opacity)
  const shownColor = useProperty(group, part.color)?.value
  const min = useMinOpacity(group)
  if (!opacity) return null
  // Stored 0.29 times 100 is 28.999999999999996 in floating point, hence the rounding to 29. A
  // missing opacity counts as 100 per cent, and mixed ones put the thumb at 50. On the way back 29
  // is divided by 100 again.
  const { value, change, cancel } = opacity
  // The track fades in the markup's colour. Grey stands in where that is mixed, missing or can't
  // be seen.
  const trackColor = typeof shownColor === 'string' && isVisibleColor(shownColor) ? shownColor : '#808080'
  return (
    <LabeledSlider
      label={translate('canvas.toolProp.opacity')}
      unit="%"
      min={min}
      options={OPACITY_OPTIONS}
      marks={OPACITY_MARKS}
      isMixed={isMixed(value)}
      value={isMixed(value) ? 50 : Math.round((value ?? 1) * 100)}
      trackStyle={opacityTrack(trackColor)}
      onChange={(percent, isFinal) => change(percent / 100, isFinal)}
      onCancel={cancel}
    />
  )
}
