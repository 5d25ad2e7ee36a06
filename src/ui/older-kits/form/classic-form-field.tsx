import { createElement, type ElementType, type FocusEvent, useLayoutEffect } from 'react'
import { useStableCallback } from '@/core/hooks/callbacks'
import { useLatestRef } from '@/core/hooks/values'
import type { Checks } from '../../kit/form/validators'
import type { ClassicFormState, FieldRecord, MountedField } from './classic-form-state'
import { useClassicFormContext, useFieldRecord } from './form-context'

/** What decides whether a field may say what is wrong with it. */
interface ErrorRuleProps extends FieldRecord {
  readonly form: ClassicFormState
}
type ErrorRule = (props: ErrorRuleProps) => unknown

const defaultShowError: ErrorRule = ({ dirty, touched, form }) => dirty || touched || form.isSubmitted
const showErrorOnTouched: ErrorRule = ({ touched, form }) => touched || form.isSubmitted
/** The default rule, but this message stays unsaid. */
const showNoErrorFy =
  (message: string): ErrorRule =>
  (props) =>
    props.error !== message && defaultShowError(props)

export interface FieldSettings {
  validate?: Checks<never> | undefined
  /** Taken while the form has no value for the field */
  defaultValue?: unknown
  /** A value from outside, given to the form whenever it changes */
  value?: unknown
  mapValue?: ((value: never) => unknown) | undefined
  showError?: boolean | ErrorRule | undefined
  invalid?: boolean | undefined
  /** In place of what the validators say */
  error?: string | undefined
  /** The form keeps the value when the field goes. */
  persist?: boolean | undefined
  /** Hears of a change after the form did. */
  onValueChange?: ((value: never, form: ClassicFormState, previous: ClassicFormState) => void) | undefined
  onBlur?: ((event: FocusEvent) => void) | undefined
}

export interface ClassicFormFieldProps extends FieldSettings {
  name: string
  /** What the user sees: it gets value, name, handlers, `invalid` and `error`. */
  component: ElementType
  [prop: string]: unknown
}

function useMounting(form: ClassicFormState, name: string, settings: MountedField['settings']) {
  const latest = useLatestRef(settings)
  const { mountField, unmountField } = form
  useLayoutEffect(() => {
    const field: MountedField = {
      name,
      get settings() {
        return latest.current
      },
    }
    mountField(field)
    return () => void unmountField(field)
  }, [mountField, unmountField, name, latest])
}

/** Binds an input to the field of the form around it. */
function Field({
  component,
  name,
  validate,
  defaultValue,
  value,
  mapValue = (given) => given,
  showError,
  invalid = false,
  error,
  persist,
  onValueChange,
  onBlur,
  ...rest
}: ClassicFormFieldProps) {
  const form = useClassicFormContext()
  useMounting(form, name, { validate, defaultValue, persist })
  const store = useStableCallback((given: unknown) => form.onFieldChange(name, mapValue(given as never)))
  useLayoutEffect(() => {
    if (value !== undefined) store(value)
  }, [value, store])

  const record = useFieldRecord(name)
  const { customError, dirty } = record
  const message = error ?? record.error
  const mayShow = typeof showError === 'function' ? showError : showError ? () => true : defaultShowError
  const isShown = Boolean(message && mayShow({ ...record, error: message, form }))
  return createElement(component, {
    ...rest,
    name,
    value: record.value,
    invalid: invalid || Boolean(customError) || isShown,
    error: (!dirty && customError) || message || customError || undefined,
    onValueChange(given: unknown) {
      const previous = form.getForm()
      const next = store(given)
      onValueChange?.(given as never, next, previous)
    },
    onBlur(event: FocusEvent) {
      onBlur?.(event)
      form.onFieldBlur(name)
    },
  })
}

export const ClassicFormField = Object.assign(Field, {
  displayName: 'ClassicForm.Field',
  defaultShowError,
  showErrorOnTouched,
  showNoErrorFy,
})
