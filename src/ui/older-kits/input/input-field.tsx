/*
 * Builds a field from a label, an input and an error line, and ties them together for assistive
 * technology with ids made from one useId. LabelledField first decides whether a surrounding form
 * takes part; either way Field does the drawing. Field sends the props it doesn't take out on to
 * the input and hands the ARIA attributes down through FieldDescriptionContext.
 */
import { createElement, type ElementType, type ReactNode, type Ref, useContext, useId } from 'react'
import { capitalizeFirst } from '@/core/values/text'
import { View } from '../../kit/view'
import type { StyleValue } from '../../style/style-values'
import { type ButtonText, renderText } from '../button/classic-button-core'
import { ClassicIcon } from '../classic-icon'
import { ClassicFormField, type FieldSettings } from '../form/classic-form-field'
import { ClassicFormContext } from '../form/form-context'
import { readableText } from '../readable-colors'
import { FieldDescriptionContext, InputLabel } from './classic-input'
import { TextInput } from './input-box'

interface LabelProps {
  id?: string | undefined
  invalid?: boolean | undefined
  disabled?: boolean | undefined
  style?: StyleValue
  children?: ButtonText
}

function FieldLabel({ id, invalid, disabled, style, children }: LabelProps) {
  // Invalid is asked first, so a field that is both invalid and disabled keeps the danger color.
  const color = invalid ? readableText('danger') : disabled ? readableText('shade-3') : 'text-secondary'
  return (
    <View id={id} style={['font-semibold text-sm mb-4', color, style]}>
      {renderText(children, {})}
    </View>
  )
}

interface ErrorViewProps {
  noIcon?: boolean | undefined
  id?: string | undefined
  role?: string | undefined
  style?: StyleValue
  children?: ReactNode
}

const ERROR_STYLE: StyleValue = ['text-xxs my-2 font-semibold', readableText('danger-dark')]

function ErrorView({ noIcon = false, style, children, ...rest }: ErrorViewProps) {
  return (
    <View {...rest} style={['flex items-center', style]}>
      {!noIcon && <ClassicIcon icon="errorSymbol" style={['text-danger mr-3 flex-shrink-none', { fontSize: 10 }]} />}
      {children}
    </View>
  )
}

interface FrameProps {
  style?: StyleValue
  inputRef?: Ref<HTMLElement> | undefined
  children?: ReactNode
}

const FieldFrame = ({ style, inputRef, children }: FrameProps) => (
  <View component={InputLabel} style={['block', style]} ref={inputRef}>
    {children}
  </View>
)

/** Whatever else the input takes can be given too. */
export interface InputFieldProps extends FieldSettings {
  name?: string | undefined
  label?: ButtonText
  /** Around the whole field */
  component?: ElementType | undefined
  inputComponent?: ElementType | undefined
  /**
   * Not called when an inputComponent is given.
   */
  renderInput?: ((props: Record<string, unknown>) => ReactNode) | undefined
  /**
   * Must put the id it gets on its element, since aria-describedby points there while there is an
   * error. Without an error it gets noIcon and a blank text instead of id and role.
   */
  errorComponent?: ElementType | undefined
  inputRef?: Ref<HTMLElement> | undefined
  style?: StyleValue
  labelStyle?: StyleValue
  /** Of the box around the input */
  inputStyle?: StyleValue
  innerInputStyle?: StyleValue
  errorStyle?: StyleValue
  danger?: boolean | undefined
  /** Without an error, no line is kept free for one. */
  noError?: boolean | undefined
  withoutErrorPlaceholder?: boolean | undefined
  disabled?: boolean | undefined
  inert?: boolean | undefined
  [prop: string]: unknown
}

interface LayoutProps extends InputFieldProps {
  frame: ElementType | undefined
}

function Field({
  label,
  frame = FieldFrame,
  inputComponent,
  renderInput,
  errorComponent = ErrorView,
  inputRef,
  style,
  labelStyle,
  inputStyle,
  innerInputStyle,
  errorStyle,
  danger = false,
  noError = false,
  withoutErrorPlaceholder = false,
  invalid = false,
  error,
  ...rest
}: LayoutProps) {
  const id = useId()
  // Read without being taken out of rest, so the input gets them as well.
  const { disabled, inert } = rest
  // Both are needed for a message. Invalid without an error text still colors the field and sets
  // aria-invalid, but shows no alert.
  const hasError = invalid && Boolean(error)
  // Style names move one level inward here: the field's inputStyle is the input's style, and
  // innerInputStyle is the input's inputStyle.
  const inputProps = {
    ...rest,
    ref: inputRef,
    style: inputStyle,
    inputStyle: innerInputStyle,
    danger: danger || invalid,
  }
  const description = {
    'aria-labelledby': label ? `${id}label` : undefined,
    'aria-describedby': hasError ? `${id}error` : undefined,
    'aria-invalid': invalid || undefined,
  }
  // An actual error is shown whatever the two flags say; they only give up the line that is kept
  // free without one.
  const hasLine = hasError || !(noError || withoutErrorPlaceholder)
  // The non-breaking space gives the empty line the height of a text, so the field doesn't jump
  // when an error appears. An ordinary space would collapse.
  const message = hasError
    ? { id: `${id}error`, role: 'alert', children: capitalizeFirst(String(error)) }
    : { noIcon: true, children: '\u00a0' }
  return createElement(
    frame,
    { style: [{ cursor: disabled ? 'not-allowed' : inert ? 'default' : 'pointer' }, style] },
    label && (
      <FieldLabel id={`${id}label`} invalid={invalid} disabled={disabled || inert} style={labelStyle}>
        {label}
      </FieldLabel>
    ),
    <FieldDescriptionContext value={description}>
      {!inputComponent && renderInput
        ? renderInput(inputProps)
        : createElement(inputComponent ?? TextInput, inputProps)}
    </FieldDescriptionContext>,
    hasLine && createElement(errorComponent, { style: [ERROR_STYLE, errorStyle], ...message }),
  )
}

/** A label, an input and what is wrong with it. In a form it is bound to the form's field of its name. */
function LabelledField({ component, ...rest }: InputFieldProps) {
  const form = useContext(ClassicFormContext)
  // Without a form or a name there is nothing to bind to, and value and onValueChange come from
  // the caller. An undefined component makes Field fall back to FieldFrame.
  if (!form || rest.name === undefined) return <Field {...rest} frame={component} />
  // The component prop is taken by Field here, so the caller's own one travels as frame.
  return <ClassicFormField {...rest} name={rest.name} component={Field} frame={component} />
}

export const InputField = Object.assign(LabelledField, { displayName: 'Field', Label: FieldLabel })
