/*
 * Draws a checkbox and a switch as styled shapes under an invisible native checkbox, which takes
 * the clicks and keys. Both go through `CheckboxBase`: it reads the state from `value` and reports
 * the opposite to `onValueChange`, and the caller must pass the new value back for the control to
 * change. `Checkbox` and `ClassicSwitch` first split off size and colour, then work out their box
 * and tick, or track and knob, from the remaining props.
 */
import { type ElementType, type ReactNode, useEffect, useRef } from 'react'
import { useMergedRefs } from '@/core/hooks/refs'
import { ClassicTransition } from '../kit/transition/transition'
import { View } from '../kit/view'
import type { StyleValue } from '../style/style-values'
import { defineVariants, type VariantProps } from '../style/variants'
import { ClassicIcon } from './classic-icon'
import { InputBase, type InputBaseProps } from './input/input-base'
import { focusOutlineStyle } from './input/input-looks'

const configuration = {
  config: { size: ['xs', 'sm', 'md', 'lg'], color: ['primary', 'secondary', 'success', 'danger', 'brand'] },
  defaults: { size: 'md' },
} as const
const parseVariants = defineVariants(configuration)
type ToggleVariants = VariantProps<typeof configuration>

interface CheckboxBaseProps extends Omit<InputBaseProps, 'value' | 'onValueChange'> {
  value?: unknown
  /** Gets the opposite of `value`; the component keeps no state. */
  onValueChange?: ((value: boolean) => void) | undefined
}

/**
 * Fills the whole wrapper so that a click anywhere on it reaches the input; `opacity` hides it
 * without taking it out of reach of the keyboard.
 */
const COVER: StyleValue = ['absolute absolute-fill full', { opacity: 0, margin: 0, cursor: 'inherit' }]

/** A native checkbox, unseen over whatever shows its state */
function CheckboxBase({ value, onValueChange, inputProps, inputStyle, style, ...rest }: CheckboxBaseProps) {
  return (
    <InputBase
      {...rest}
      type="checkbox"
      inputProps={{ ...inputProps, checked: Boolean(value) }}
      inputStyle={[COVER, inputStyle]}
      style={['relative', !rest.inert && { cursor: 'pointer' }, style]}
      onValueChange={() => {
        // The argument is the opposite of the prop, not what the input holds: undefined leads to
        // true, a truthy value to false. An inert box must stay silent even if a change event
        // arrives.
        if (!rest.inert) onValueChange?.(!value)
      }}
    />
  )
}
CheckboxBase.displayName = 'CheckboxBase'

/**
 * Pixels. There is no `lg`, for which the switch uses `md`.
 */
const TRACKS = {
  xs: { width: 42, height: 18, knob: 12, offset: 3 },
  sm: { width: 46, height: 24, knob: 16, offset: 4 },
  md: { width: 54, height: 32, knob: 22, offset: 5 },
} as const
/**
 * The same for the three sizes; at `md` the knob goes from 4 to 25 pixels from the left.
 */
const KNOB_WAY = 21

interface ClassicSwitchProps extends CheckboxBaseProps, ToggleVariants {
  okLabel?: ReactNode
  koLabel?: ReactNode
  labelStyle?: StyleValue
  switchStyle?: StyleValue
  switchChildren?: ReactNode
  switchComponent?: ElementType | undefined
}

/**
 * `disabled` is asked first and so hides the colour. A `primary` track looks the same on or off,
 * because its knob shows the state; without a colour the track doesn't change either.
 */
function trackLook({ color }: ToggleVariants, isOn: boolean, disabled: boolean): StyleValue {
  if (disabled) return 'bg-shade-0 dark:bg-shade-1'
  if (color === 'primary') return 'bg-shade-0 border-shade-2 dark:bg-shade-1'
  return isOn && color ? `bg-${color}` : 'bg-shade-3'
}

function knobLook({ color }: ToggleVariants, isOn: boolean): StyleValue {
  const knob: StyleValue = ['absolute flex-center rounded-full bg-white shadow-input events-none box transition']
  if (color !== 'primary') return [knob, 'border border-2', { borderColor: 'transparent' }]
  return [knob, 'border border-2', isOn ? 'bg-success border-success' : 'bg-shade-2 border-shade-3']
}

/** On or off */
function ClassicSwitch(props: ClassicSwitchProps) {
  const [given, variants] = parseVariants(props)
  const { okLabel, koLabel, labelStyle, switchStyle, switchChildren, switchComponent, ...rest } =
    given as ClassicSwitchProps
  const isOn = Boolean(rest.value)
  const size = variants.size === 'lg' ? 'md' : (variants.size ?? 'md')
  const { width, height, knob, offset } = TRACKS[size]
  // An absolute place counts from inside the track's border, hence one pixel less than `offset`.
  // The label below uses the same place and so travels with the knob.
  const place = { width: knob, height: knob, top: offset - 1, left: offset - 1 + (isOn ? KNOB_WAY : 0) }
  const hasCheck = variants.primary && isOn && size !== 'xs'
  return (
    <CheckboxBase
      {...rest}
      inputProps={{ role: 'switch', ...rest.inputProps }}
      style={[
        'inline-block rounded-full transition box border flex-shrink-none',
        { width, height, borderColor: 'transparent' },
        trackLook(variants, isOn, Boolean(rest.disabled)),
        rest.style,
      ]}
      keyFocusStyle={[focusOutlineStyle({ ...variants, disabled: rest.disabled }), rest.keyFocusStyle]}
    >
      <View component={switchComponent ?? 'span'} style={[knobLook(variants, isOn), place, switchStyle]}>
        {switchChildren}
        {hasCheck && <ClassicIcon icon="check" size={size === 'sm' ? 8 : 11} style="text-white" />}
      </View>
      {(okLabel || koLabel) && (
        <View.Text style={['absolute flex-center text-xxs events-none transition', place, labelStyle]}>
          {isOn ? okLabel : koLabel}
        </View.Text>
      )}
    </CheckboxBase>
  )
}
ClassicSwitch.displayName = 'ClassicSwitch'

const BOXES = { xs: 16, sm: 18, md: 20, lg: 22 } as const

export interface ClassicCheckboxProps extends CheckboxBaseProps, ToggleVariants {
  isActive?: boolean | undefined
  isIndeterminate?: boolean | undefined
  checkStyle?: StyleValue
  indeterminateStyle?: StyleValue
}

/**
 * The still look comes last so that it is laid over the chosen colour when a ticked box is
 * disabled or inert.
 */
function boxLook({ color }: ToggleVariants, isChecked: boolean, isStill: boolean): StyleValue {
  return [
    { display: 'inline-flex' },
    'center border rounded-md flex-shrink-none box shadow-input transition-quick',
    color ? 'border-shade-3' : 'border-shade-4',
    isChecked && color && `bg-${color} border-${color}`,
    isStill && 'bg-shade-1 border-shade-3',
  ]
}

function Checkbox(props: ClassicCheckboxProps) {
  const [given, variants] = parseVariants(props)
  const { isActive, isIndeterminate, checkStyle, indeterminateStyle, children, ...rest } = given as ClassicCheckboxProps
  // Merged with the caller's ref below, so that both get the element.
  const input = useRef<HTMLInputElement>(null)
  // HTML has no attribute for this state; it can only be set on the element itself, so it is done
  // after rendering.
  useEffect(() => {
    if (input.current) input.current.indeterminate = Boolean(isIndeterminate)
  }, [isIndeterminate])
  // `isActive` draws the tick even without a `value`; the native input's `checked` and the
  // reported opposite still follow `value`.
  const isChecked = Boolean(isActive || rest.value)
  const isStill = Boolean(rest.disabled || rest.inert)
  const { size, color } = variants
  // The tick and the dash scale with it: at `md`, 20 pixels give a tick of 11 and a dash 10 wide.
  const length = BOXES[size ?? 'md']
  // A still or colourless box shows no coloured fill behind the tick, so the tick takes a text
  // shade instead of white.
  const checkColor =
    !color || isStill ? 'text-shade-7' : color === 'secondary' ? 'text-white dark:text-black' : 'text-white'
  return (
    <CheckboxBase
      {...rest}
      ref={useMergedRefs(input, rest.ref)}
      style={[boxLook(variants, isChecked, isStill), { width: length, height: length }, rest.style]}
      keyFocusStyle={[focusOutlineStyle({ ...variants, disabled: rest.disabled }), rest.keyFocusStyle]}
    >
      {isChecked && (
        <ClassicTransition name="fade">
          <View component="span" style="flex-center events-none">
            <ClassicIcon icon="check" size={length / 2 + 1} style={[checkColor, checkStyle]} />
          </View>
        </ClassicTransition>
      )}
      {isIndeterminate && (
        <ClassicTransition name="popFade">
          <View
            component="span"
            style={[
              'rounded-full events-none',
              { width: length / 2, height: 2 },
              isStill ? 'bg-shade-3' : color ? `bg-${color}` : 'bg-shade-4',
              indeterminateStyle,
            ]}
          />
        </ClassicTransition>
      )}
      {children}
    </CheckboxBase>
  )
}

/** A box to tick, with its relatives */
export const ClassicCheckbox = Object.assign(Checkbox, {
  displayName: 'ClassicCheckbox',
  Switch: ClassicSwitch,
  Base: CheckboxBase,
})
