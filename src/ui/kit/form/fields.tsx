import type { ChangeEvent, ComponentProps, FormEvent, ReactNode } from 'react'
import { capitalizeFirst } from '@/core/values/text'
import { ICON_DEFINITIONS } from '../../icons/icon-definitions'
import { QlIcon } from '../../icons/ql-icon'
import { cx } from '../../style/class-names'
import type { ThemeName } from '../../style/style-values'
import { Ellipsis } from '../ellipsis'
import { Input, type InputProps } from '../input/input'
import { useFieldContext } from './form-context'

export function FormRoot({ onSubmit, ...rest }: ComponentProps<'form'>) {
  const submit = (event: FormEvent<HTMLFormElement>) => {
    event.preventDefault()
    // A form in a dialog stands inside the one behind it.
    event.stopPropagation()
    onSubmit?.(event as Parameters<NonNullable<typeof onSubmit>>[0])
  }
  return <form noValidate {...rest} onSubmit={submit} />
}

interface LabelProps extends ComponentProps<'label'> {
  name?: string
  field?: { name: string }
  inline?: boolean
}

export function FormLabel({ name, field, inline, className, ...rest }: LabelProps) {
  return (
    // biome-ignore lint/a11y/noLabelWithoutControl: the caller gives the control, inside or by its name.
    <label
      htmlFor={name ?? field?.name}
      className={cx(inline ? 'flex items-center justify-between gap-3' : 'flex flex-col gap-1.5', className)}
      {...rest}
    />
  )
}
FormLabel.displayName = 'Form.Label'

export function LabelTitle({
  inline,
  disabled,
  className,
  ...rest
}: ComponentProps<'div'> & { inline?: boolean; disabled?: boolean }) {
  return (
    <div
      className={cx(
        'flex shrink-0 items-center justify-between overflow-hidden font-semibold',
        inline ? 'text-md flex-1' : 'w-full gap-3 text-sm',
        disabled ? 'text-fore-300' : 'text-fore-200',
        className,
      )}
      {...rest}
    />
  )
}

export function LabelError({
  mode,
  className,
  children,
  ...rest
}: ComponentProps<'div'> & { mode?: ThemeName; children?: ReactNode }) {
  return (
    <div
      role="alert"
      className={cx('text-negative ml-auto flex min-w-0 items-center justify-end gap-1 text-xs', className)}
      {...rest}
    >
      <Ellipsis mode={mode} className="font-semibold">
        {typeof children === 'string' ? capitalizeFirst(children) : children}
      </Ellipsis>
      <QlIcon icon={ICON_DEFINITIONS.errorSymbol} className="shrink-0 text-sm" />
    </div>
  )
}

interface FieldState<Value> {
  name: string
  state: { value: Value; meta: { errors?: readonly unknown[] } }
  handleBlur: () => void
  handleChange: (value: Value) => void
}

/** Binds an `Input` to a form field. */
export function fieldInputProps<Value extends string>({ name, state, handleBlur, handleChange }: FieldState<Value>) {
  return {
    id: name,
    name,
    value: state.value,
    onBlur: handleBlur,
    onValueChange: (value: string) => handleChange(value as Value),
    error: state.meta.errors?.join(', '),
    onChange: (event: ChangeEvent<HTMLInputElement>) => handleChange(event.target.value as Value),
  }
}

export interface LabelFieldProps extends Omit<LabelProps, 'field'> {
  label?: ReactNode
  error?: ReactNode
  disabled?: boolean
  labelTitleProps?: ComponentProps<typeof LabelTitle>
  labelClassName?: string
  mode?: ThemeName
}

function FieldFrame({
  label,
  error,
  errorClassName,
  inline,
  disabled,
  labelTitleProps,
  labelClassName,
  mode,
  children,
  ...rest
}: LabelFieldProps & { errorClassName?: string }) {
  const field = useFieldContext<unknown>()
  const message = error || field.state.meta.errors.join(', ')
  return (
    <FormLabel inline={inline} field={field} {...rest}>
      <LabelTitle className={labelClassName} inline={inline} disabled={disabled} {...labelTitleProps}>
        {label}
        {message && (
          <LabelError mode={mode} className={errorClassName}>
            {message}
          </LabelError>
        )}
      </LabelTitle>
      {children}
    </FormLabel>
  )
}

export function LabelField(props: LabelFieldProps) {
  return <FieldFrame {...props} />
}

interface LabelInputFieldProps
  extends Omit<LabelFieldProps, 'color' | 'autoFocus'>,
    Pick<
      InputProps,
      'placeholder' | 'size' | 'maxLength' | 'autoFocus' | 'color' | 'value' | 'onValueChange' | 'variant' | 'type'
    > {
  errorClassName?: string
  inputClassName?: string
}

export function LabelInputField({
  inputClassName,
  placeholder,
  size,
  maxLength,
  autoFocus,
  color,
  value,
  onValueChange,
  variant = 'outline',
  type,
  disabled,
  children,
  ...rest
}: LabelInputFieldProps) {
  const bound = fieldInputProps(useFieldContext<string>())
  return (
    // The label holds its input. By name it could find that of another form, behind a dialog.
    <FieldFrame disabled={disabled} htmlFor={undefined} {...rest}>
      <Input
        {...bound}
        ghost
        {...{ placeholder, size, maxLength, disabled, autoFocus, color, variant, type }}
        error={rest.error || bound.error}
        value={value ?? bound.value}
        onChange={undefined}
        onValueChange={(next) => {
          onValueChange?.(next)
          bound.onValueChange(next)
        }}
        className={inputClassName}
      />
      {children}
    </FieldFrame>
  )
}

/** The messages of a field that the user has touched. */
export function FieldErrors({
  errorFilter = () => true,
  className = 'text-danger-500',
  ...rest
}: ComponentProps<'span'> & { errorFilter?: (message: string) => boolean }) {
  const { isTouched, errors } = useFieldContext<unknown>().state.meta
  if (!isTouched) return null
  return errors.map(String).flatMap((message) =>
    errorFilter(message)
      ? [
          <span key={message} className={className} {...rest}>
            {message}
          </span>,
        ]
      : [],
  )
}
