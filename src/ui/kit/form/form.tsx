import type { AnyFieldApi } from '@tanstack/react-form'
import { Slot } from 'radix-ui'
import type { ComponentProps, ComponentType, FormEvent, ReactNode } from 'react'
import { useAppForm } from './app-form'
import { FormLabel, FormRoot, fieldInputProps, LabelField, type LabelFieldProps } from './fields'
import { fieldContext, useFormContext } from './form-context'
import { type Checks, fieldValidators } from './validators'

/** What `useAppForm` gives, as far as a form element needs it */
interface FormInstance {
  handleSubmit: () => unknown
  reset: () => void
  AppForm: ComponentType<{ children?: ReactNode }>
}

type AppFormOptions = Parameters<typeof useAppForm>[0]
type CreationOptions = Pick<
  AppFormOptions,
  'defaultState' | 'asyncAlways' | 'asyncDebounceMs' | 'validators' | 'onSubmitInvalid' | 'transform'
>

interface FrameProps extends Omit<ComponentProps<'form'>, 'onSubmit' | 'onReset'> {
  /** Hears of a reset before the values go. */
  onReset?: ((event: FormEvent<HTMLFormElement>) => void) | undefined
}

export interface FormProps<Values> extends FrameProps, CreationOptions {
  /** A form that exists already; else one is made of the other options. */
  form?: FormInstance | undefined
  defaultValues?: Values | undefined
  /** Gets the values once they are right. */
  onSubmit?: ((values: Values, form: FormInstance) => unknown) | undefined
}

function FormFrame({ form, onReset, ...rest }: FrameProps & { form: FormInstance }) {
  return (
    <form.AppForm>
      <FormRoot
        {...rest}
        onSubmit={() => form.handleSubmit()}
        onReset={(event) => {
          onReset?.(event)
          form.reset()
        }}
      />
    </form.AppForm>
  )
}

function OwnForm({ options, ...rest }: FrameProps & { options: AppFormOptions }) {
  return <FormFrame {...rest} form={useAppForm(options) as FormInstance} />
}

/** A form element with its state, which the fields inside find by themselves. */
function FormElement<Values>({
  form,
  defaultValues,
  defaultState,
  asyncAlways,
  asyncDebounceMs,
  validators,
  onSubmitInvalid,
  transform,
  onSubmit,
  ...rest
}: FormProps<Values>) {
  if (form) return <FormFrame {...rest} form={form} />
  const options = {
    ...{ defaultValues, defaultState, asyncAlways, asyncDebounceMs, validators, onSubmitInvalid, transform },
    onSubmit: ({ value, formApi }: { value: unknown; formApi: unknown }) =>
      onSubmit?.(value as Values, formApi as FormInstance),
  }
  return <OwnForm {...rest} options={options as AppFormOptions} />
}

export const Form = Object.assign(FormElement, { displayName: 'Form', Label: FormLabel })

type BoundField = AnyFieldApi & { inputProps: ReturnType<typeof fieldInputProps> }
type FieldContent = ReactNode | ((field: BoundField) => ReactNode)

interface ClassicFieldProps {
  name: string
  validate?: Checks<never> | undefined
  /** In place of `validate`, in the form package's own words */
  validators?: object | undefined
  /** An input, which is bound to the field, or a function that draws one. */
  children?: FieldContent
  [option: string]: unknown
}

type PackageField = ComponentType<{ name: string; children: (field: AnyFieldApi) => ReactNode }>

const drawInput = (content: FieldContent, field: BoundField, props?: { disabled: boolean | undefined }) =>
  typeof content === 'function' ? (
    content(field)
  ) : (
    <Slot.Root {...(field.inputProps as object)} {...props}>
      {content}
    </Slot.Root>
  )

/** Binds an input to a field of the form around it. */
export function ClassicField({ validate, validators, children, ...rest }: ClassicFieldProps) {
  const Field = useFormContext().Field as unknown as PackageField
  const checks = validators ? { validators } : { validate: validate ?? [] }
  return (
    <Field {...rest} {...{ validators: fieldValidators(checks as { validators: object }) }}>
      {(field) => drawInput(children, Object.assign(field, { inputProps: fieldInputProps(field) }))}
    </Field>
  )
}
ClassicField.displayName = 'Field'

interface ClassicLabelFieldProps extends Omit<LabelFieldProps, 'children' | 'name' | 'mode'> {
  name: string
  validate?: Checks<never> | undefined
  validators?: object | undefined
  children?: FieldContent
}

/** The same under a label that also says what is wrong. */
export function ClassicLabelField({ name, validate, validators, children, ...rest }: ClassicLabelFieldProps) {
  return (
    <ClassicField name={name} validate={validate} validators={validators}>
      {(field: BoundField) => (
        <fieldContext.Provider value={field}>
          {/* The label holds its input. By name it could find that of another form, behind a dialog. */}
          <LabelField {...rest} mode="light" htmlFor={undefined}>
            {drawInput(children, field, { disabled: rest.disabled })}
          </LabelField>
        </fieldContext.Provider>
      )}
    </ClassicField>
  )
}
ClassicLabelField.displayName = 'LabelField'
