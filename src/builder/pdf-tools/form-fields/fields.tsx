import type { ReactNode } from 'react'
import { LabelError, LabelTitle } from '@/ui/kit/form/fields'
import { Input } from '@/ui/kit/input/input'
import { Select } from '@/ui/kit/select/select'
import { cx } from '@/ui/style/class-names'

interface FieldProps {
  readonly label?: ReactNode
  readonly error?: string | undefined
  readonly className?: string
  readonly children: ReactNode
}

export const Field = ({ label, error, className, children }: FieldProps) => (
  <div className={cx('flex min-w-0 flex-col gap-1.5', className)}>
    {(label || error) && (
      <LabelTitle>
        {label}
        {error && <LabelError>{error}</LabelError>}
      </LabelTitle>
    )}
    {children}
  </div>
)

export const INPUT = { size: 'sm', variant: 'outline', ghost: true } as const
/** As wide as its room, and as high as a finger needs */
export const WIDE_INPUT = { ...INPUT, className: 'h-9 w-full text-sm pointer-coarse:h-11' } as const

interface TextFieldProps extends Omit<FieldProps, 'children'> {
  /** For assistive technology, where there is no label */
  readonly name?: string
  readonly value: string
  readonly placeholder?: string
  readonly onChange: (value: string) => void
}

export const TextField = ({ label, name, error, className, value, placeholder, onChange }: TextFieldProps) => (
  <Field label={label} error={error} className={className}>
    <Input
      {...WIDE_INPUT}
      aria-label={name ?? (typeof label === 'string' ? label : undefined)}
      error={error}
      value={value}
      placeholder={placeholder}
      onValueChange={(next) => onChange(String(next))}
    />
  </Field>
)

interface NumberFieldProps extends Omit<TextFieldProps, 'value' | 'onChange'> {
  /** Not a number while the field is empty */
  readonly value: number
  readonly min: number
  readonly max: number
  readonly onChange: (value: number) => void
}

export const NumberField = ({ label, name, error, className, value, min, max, onChange }: NumberFieldProps) => (
  <Field label={label} error={error} className={className}>
    <Input
      {...WIDE_INPUT}
      type="number"
      aria-label={name ?? (typeof label === 'string' ? label : undefined)}
      error={error}
      min={min}
      max={max}
      value={Number.isFinite(value) ? value : ''}
      onValueChange={(next) => onChange(Number.parseInt(String(next), 10))}
    />
  </Field>
)

export interface Option {
  readonly value: string
  readonly label: string
}

interface SelectFieldProps extends Omit<TextFieldProps, 'placeholder'> {
  readonly options: readonly Option[]
}

export const SelectField = ({ label, name, error, className, value, options, onChange }: SelectFieldProps) => (
  <Field label={label} error={error} className={className}>
    <Select.Root value={value} onValueChange={onChange}>
      <Select.TriggerButton {...WIDE_INPUT} aria-label={name ?? (typeof label === 'string' ? label : undefined)} />
      <Select.Content>
        {options.map((option) => (
          <Select.Item key={option.value} value={option.value}>
            {option.label}
          </Select.Item>
        ))}
      </Select.Content>
    </Select.Root>
  </Field>
)
