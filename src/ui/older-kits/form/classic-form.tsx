import {
  type ComponentProps,
  type ComponentType,
  createElement,
  type ElementType,
  type FormEvent,
  type ReactNode,
  type Ref,
  useEffect,
} from 'react'
import { useStableCallback } from '@/core/hooks/callbacks'
import {
  validateEmail,
  validateLength,
  validateMaxLength,
  validateNotBlank,
  validateNumberPattern,
  validatePattern,
  validateRange,
  validateRequired,
} from '../../kit/form/validators'
import type { FromProps } from '../../style/enhancer'
import { ClassicFormField } from './classic-form-field'
import {
  type ClassicFormOptions,
  type ClassicFormState,
  type FormValues,
  type SubmitFunction,
  useClassicForm,
} from './classic-form-state'
import { ClassicFormContext, useClassicFormContext, useFieldRecord } from './form-context'

export interface ClassicFormProps<Values extends FormValues> extends Omit<ComponentProps<'form'>, 'onSubmit' | 'ref'> {
  form: ClassicFormState<Values>
  onSubmit?: SubmitFunction<Values> | undefined
  /** Takes the place of `onSubmit`, and the browser sends the form too. */
  onHttpSubmit?: SubmitFunction<Values> | undefined
  /** The browser sends the form. */
  method?: string | undefined
  submitOnInvalid?: boolean | undefined
  noStopPropagation?: boolean | undefined
  /** Leaves the checks of the browser on. */
  doValidate?: boolean | undefined
  noAutoComplete?: boolean | undefined
  innerRef?: Ref<HTMLFormElement> | undefined
  component?: ElementType | undefined
  children?: ReactNode
}

/** The element that sends a form of the older screens. */
function Form<Values extends FormValues>({
  form,
  onSubmit,
  onHttpSubmit,
  method,
  submitOnInvalid = false,
  noStopPropagation = false,
  doValidate = false,
  noAutoComplete = false,
  innerRef,
  component = 'form',
  children,
  ...rest
}: ClassicFormProps<Values>) {
  const send = useStableCallback((event?: FormEvent) => {
    if (!event) return
    if (!onHttpSubmit && !method) event.preventDefault()
    // A form in a dialog stands inside the one behind it.
    if (!noStopPropagation) event.stopPropagation()
    const submit = onHttpSubmit ?? onSubmit
    return submit && form.submit(submit, submitOnInvalid)
  })
  const { setFormInstance } = form
  useEffect(() => {
    setFormInstance(send)
    return () => setFormInstance(null)
  }, [setFormInstance, send])
  const props = {
    ...rest,
    name: form.name,
    method,
    noValidate: !doValidate,
    autoComplete: noAutoComplete ? 'off' : rest.autoComplete,
    ref: innerRef,
    onSubmit: send,
  }
  return (
    <ClassicFormContext value={form as unknown as ClassicFormState}>
      {createElement(component, props, children)}
    </ClassicFormContext>
  )
}

interface SubmitProps {
  /** The button */
  component: ElementType
  loading?: boolean | undefined
  disabled?: boolean | undefined
  /** Can be pressed only once something has changed. */
  whenDirty?: boolean | undefined
  onPress?: ((event: never) => unknown) | undefined
  [prop: string]: unknown
}

function Submit({ component, loading = false, disabled = false, whenDirty = false, onPress, ...rest }: SubmitProps) {
  const { isValid, isDirty, submitInProgress, triggerSubmit } = useClassicFormContext()
  return createElement(component, {
    ...rest,
    type: 'submit',
    loading: loading || submitInProgress,
    disabled: disabled || !isValid || (whenDirty && !isDirty),
    onPress(event: never) {
      triggerSubmit()
      return onPress?.(event)
    },
  })
}

/** Gives a component what a hook makes of its props. */
const wrap =
  <Added extends object, Given extends object = object>(use: (props: Given) => Added) =>
  <Props extends object>(Component: ComponentType<Props>) =>
    function WithForm(props: Omit<Props, keyof Added>) {
      return createElement(Component, { ...props, ...use(props as unknown as Given) } as unknown as Props)
    }

const withForm = <Name extends string, Values extends FormValues, Props extends object = object>(
  name: Name,
  initialValues: FromProps<Props, Values>,
  options?: ClassicFormOptions<Props>,
) =>
  wrap(
    (props: Props) =>
      ({ [name]: useClassicForm(name, initialValues, options, props) }) as Record<Name, ClassicFormState<Values>>,
  )

type FieldName<Props> = FromProps<Props, string>
const fieldNameOf = <Props,>(field: FieldName<Props>, props: Props) =>
  typeof field === 'function' ? field(props) : field

/** The classic form: its state, its fields, what sends it and what checks it. */
export const ClassicForm = Object.assign(Form, {
  displayName: 'ClassicForm',
  Field: ClassicFormField,
  Submit,
  withForm,
  withContext: wrap(() => ({ form: useClassicFormContext() })),
  /** Spreads the record of a field into the props. */
  withFieldProps: <Props extends object>(field: FieldName<Props>) =>
    wrap((props: Props) => useFieldRecord(fieldNameOf(field, props))),
  /** Draws the component again whenever the field changes. */
  withFieldListening: <Props extends object>(field: FieldName<Props>) =>
    wrap((props: Props) => {
      useFieldRecord(fieldNameOf(field, props))
      return {}
    }),
  email: validateEmail,
  number: validateNumberPattern,
  regexp: validatePattern,
  required: validateRequired,
  notBlank: validateNotBlank,
  maxLength: validateMaxLength,
  len: validateLength,
  numberBetween: validateRange,
})
