/*
 * Radio buttons whose choice is owned by the caller. A group puts its current value, change
 * handler and name into a context; each item reads that context through a shared hook, compares
 * its own value and gets back whether it is chosen and what a press does. Nothing here stores the
 * choice, so a press shows only once the caller passes the new value down again. Two looks share
 * this logic: a native radio mark with a label, and a button with an invisible radio spread over
 * it.
 */
import { createContext, createElement, type ElementType, type ReactNode, useContext } from 'react'
import { SharedActive } from '@/ui/kit/radio-group/shared-active'
import { View } from '@/ui/kit/view'
import { ClassicIcon } from '@/ui/older-kits/classic-icon'
import { ClassicInput, type ClassicInputProps } from '@/ui/older-kits/input/classic-input'
import { InputBase } from '@/ui/older-kits/input/input-base'
import type { StyleValue } from '@/ui/style/style-values'

interface RadioGroup {
  activeValue: unknown
  /**
   * The never parameter lets a handler with any parameter type be assigned here; the price is the
   * cast to never where it is called.
   */
  onValueChange?: ((value: never) => void) | undefined
  name?: string | undefined
}

/**
 * Null means that no group is around. An item then depends on its own isActive and its own
 * handlers.
 */
const RadioContext = createContext<RadioGroup | null>(null)

interface ClassicRadioProps extends Omit<RadioGroup, 'activeValue'> {
  value?: unknown
  /** Around the items */
  component?: ElementType | undefined
  children?: ReactNode
  [prop: string]: unknown
}

/**
 * Without a component the group adds no element of its own, so the radiogroup role and the
 * remaining props apply only when one is given. As rest comes after the role, a caller can replace
 * it.
 */
function Group({ value, onValueChange, name, component, children, ...rest }: ClassicRadioProps) {
  return (
    <RadioContext value={{ activeValue: value, onValueChange, name }}>
      {component ? createElement(component, { role: 'radiogroup', ...rest }, children) : children}
    </RadioContext>
  )
}

/**
 * The order decides when several flags are set, since the first match wins.
 */
const COLORS = ['danger', 'success', 'primary'] as const

interface ItemProps extends Omit<ClassicInputProps, 'value' | 'onPress' | 'onValueChange'> {
  value?: unknown
  isActive?: boolean | undefined
  md?: boolean | undefined
  primary?: boolean | undefined
  success?: boolean | undefined
  danger?: boolean | undefined
  activeInputStyle?: StyleValue
  renderChildren?: ((state: { isActive: boolean }) => ReactNode) | undefined
  onValueChange?: ((value: never) => void) | undefined
  onPress?: (() => void) | undefined
}

/** Whether the item is chosen, and what choosing it does */
function useRadio({ value, isActive, disabled, inert, onValueChange, onPress }: ItemProps) {
  const group = useContext(RadioContext)
  // Either source is enough: isActive={false} doesn't undo a match with the group. Values are
  // compared by identity, so 'b' matches 'b', but two equal objects don't match.
  const isChosen = isActive || (group !== null && group.activeValue === value)
  function choose() {
    // A disabled or inert item stops here, before onPress as well.
    if (disabled || inert) return
    // Pressing the item that is already chosen reports no change but still reaches onPress below.
    // On a real change the group hears of it before the item's own handler.
    if (!isChosen) {
      group?.onValueChange?.(value as never)
      onValueChange?.(value as never)
    }
    onPress?.()
  }
  return { isActive: Boolean(isChosen), name: group?.name, choose }
}

/** A label followed by its mark */
function Item(props: ItemProps) {
  const { isActive, name, choose } = useRadio(props)
  // Takes out the props meant for this component, so that they aren't handed on to ClassicInput
  // with the rest.
  const { value: _value, isActive: _active, md: _md, primary, success, danger, ...rest } = props
  const { activeInputStyle, renderChildren, onValueChange: _change, inputStyle, inputProps, ...others } = rest
  // With primary and danger both set this gives 'danger', hence the accent colour '{danger}'; with
  // no flag set it gives 'brand'.
  const color = COLORS.find((key) => ({ primary, success, danger })[key]) ?? 'brand'
  return (
    <ClassicInput
      name={name}
      {...others}
      type="radio"
      inputProps={{ ...inputProps, checked: isActive }}
      style={['items-center', { display: 'inline-flex', cursor: cursorOf(props) }, props.style]}
      inputStyle={[
        { width: 18, height: 18, appearance: 'auto', cursor: 'inherit', accentColor: `{${color}}` },
        inputStyle,
        isActive && activeInputStyle,
      ]}
      onValueChange={choose}
      onPress={undefined}
    >
      {props.children}
      {renderChildren?.({ isActive })}
    </ClassicInput>
  )
}

/**
 * Disabled is tested first, so an item that is both disabled and inert shows 'not-allowed'.
 */
const cursorOf = ({ disabled, inert }: ItemProps) => (disabled ? 'not-allowed' : inert ? 'default' : 'pointer')
/**
 * Spreads the real radio over the whole button at zero opacity, so that it takes the presses while
 * the content beneath is what one sees.
 */
const COVER: StyleValue = ['absolute absolute-fill full', { opacity: 0, margin: 0, cursor: 'inherit' }]

interface ButtonItemProps extends ItemProps {
  icon?: string | undefined
  renderIcon?: ((state: { isActive: boolean }) => ReactNode) | undefined
  label?: ReactNode
}

function ButtonItem({ icon, renderIcon, label, ...rest }: ButtonItemProps) {
  const { isActive, name, choose } = useRadio(rest)
  const text = isActive ? 'text-shade-7 font-semibold' : 'text-shade-4'
  return (
    <InputBase
      name={name}
      type="radio"
      inputProps={{ checked: isActive }}
      inputStyle={COVER}
      onValueChange={choose}
      style={['relative flex-center px-5 h-md', { cursor: cursorOf(rest) }]}
    >
      <SharedActive.Item isActive={isActive} className="absolute inset-0 rounded-md bg-white" />
      <View style={['relative flex-center', text]}>
        {icon && <ClassicIcon icon={icon} style="mr-3" />}
        {renderIcon?.({ isActive })}
        {label}
      </View>
    </InputBase>
  )
}

/** Choices side by side, with one highlight that moves between them */
const RadioButton = (props: ClassicRadioProps) => (
  <SharedActive className="relative flex rounded-md">
    <Group {...props} />
  </SharedActive>
)

/**
 * Object.assign adds the parts to Group itself, so ClassicRadio and Group are the same function.
 */
export const ClassicRadio = Object.assign(Group, {
  Item,
  // The component comes before the spread, so a caller's own component replaces View.
  View: (props: ClassicRadioProps) => <Group component={View} {...props} />,
  Button: Object.assign(RadioButton, { Item: ButtonItem }),
})
