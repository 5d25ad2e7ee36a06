import { useEffect, useReducer, useState } from 'react'
import { isPromise } from '@/core/hooks/callbacks'
import { useLatestRef } from '@/core/hooks/values'
import { createEventEmitter } from '@/core/messaging/event-emitter'
import { toArray } from '@/core/values/lists'
import { type Checks, firstMessage } from '../../kit/form/validators'
import type { FromProps } from '../../style/enhancer'

export type FormValues = Record<string, unknown>

export interface FieldRecord {
  readonly value: unknown
  /** What the field's validators say about the value */
  readonly error?: string | undefined
  /** What somebody else says about it, usually the server. It goes with the next change. */
  readonly customError?: string | null | undefined
  /** The user has changed the value. */
  readonly dirty: boolean
  /** The user has left the field. */
  readonly touched: boolean
}

/** A field on the screen: its settings count whenever its value is set. */
export interface MountedField {
  readonly name: string
  readonly settings: { validate?: Checks<never> | undefined; defaultValue?: unknown; persist?: boolean | undefined }
}

export type SubmitFunction<Values extends FormValues = FormValues> = (
  values: Values,
  form: ClassicFormState<Values>,
  fields: Readonly<Record<string, MountedField>>,
) => unknown

interface FormFields {
  readonly name: string
  readonly fields: Readonly<Record<string, FieldRecord>>
  readonly isDirty: boolean
  readonly isValid: boolean
  /** What the owner says about the form as a whole */
  readonly isSelfValid: boolean
  /** A submit was refused or has started, so every field shows what is wrong with it. */
  readonly isSubmitted: boolean
  readonly submitInProgress: boolean
}

type FieldListener = (form: ClassicFormState) => void
type SubmitHandler = (event?: never) => unknown

/** What changes the form gives back the form as it is then. */
interface FormOperations<Values extends FormValues, Form> {
  /** The latest object, for those who got theirs a while ago */
  getForm(): Form
  reset(): Form
  submit(send: SubmitFunction<Values>, force?: boolean): unknown
  update(next: Form): Form
  getField(name: string): MountedField | undefined
  mountField(field: MountedField): Form
  unmountField(field: MountedField): Form
  onFieldBlur(name: string): Form
  /** Does nothing: the button sends its form as the browser does, and doing it here too would send it twice. */
  triggerSubmit(): void
  onFieldChange(name: string, value: unknown): Form
  getFieldValue<Name extends keyof Values & string>(name: Name): Values[Name]
  getFieldProps(name: string): FieldRecord
  setFieldValue(name: string, value: unknown, markDirty?: boolean): Form
  setFieldsValue(values: FormValues): Form
  setFieldsError(errors: Readonly<Record<string, string | null | undefined>>): Form
  getFieldValues(): Values
  setFormInstance(submit: SubmitHandler | null): void
  setFieldsPristine(names?: string | readonly string[]): Form
  addListenerForFieldChange(name: string, listener: FieldListener): void
  removeListenerForFieldChange(name: string, listener: FieldListener): void
}

/** A form as it is now. Every change makes another object; the operations always act on the latest one. */
export interface ClassicFormState<Values extends FormValues = FormValues>
  extends FormFields,
    FormOperations<Values, ClassicFormState<Values>> {}

const BLANK: FieldRecord = Object.freeze({ value: '', dirty: false, touched: false })

type Records = Readonly<Record<string, FieldRecord>>

function changeRecords(
  records: Records,
  names: readonly string[],
  change: (record: FieldRecord, name: string) => object,
) {
  const changed = names.map((name) => {
    const record = records[name] ?? BLANK
    return [name, { ...record, ...change(record, name) }] as const
  })
  return { ...records, ...Object.fromEntries(changed) }
}

/** Keeps a form's latest state and tells `onChange` and the changed fields about each new one. */
function createForm(
  name: string,
  readInitialValues: () => FormValues,
  onChange: (next: FormFields, previous: FormFields) => void,
) {
  const mounted: Record<string, MountedField> = {}
  const listeners = createEventEmitter<Record<string, ClassicFormState>>()
  let submitHandler: SubmitHandler | null = null

  const check = (field: string, value: unknown) => firstMessage(mounted[field]?.settings.validate ?? [], value as never)
  const valued = (field: string, given: unknown) => {
    const value = given ?? ''
    return { value, error: check(field, value), customError: null }
  }

  function install(change: Partial<FormFields>): ClassicFormState {
    const previous = form
    const next = { ...form, ...change }
    const records = Object.values(next.fields)
    form = {
      ...next,
      isDirty: records.some(({ dirty }) => dirty),
      isValid: next.isSelfValid && !records.some(({ error }) => error),
    }
    onChange(form, previous)
    for (const field of Object.keys({ ...previous.fields, ...form.fields })) {
      if (previous.fields[field] !== form.fields[field]) listeners.emit(field, form)
    }
    return form
  }
  const changeFields = (names: readonly string[], change: Parameters<typeof changeRecords>[2]) =>
    install({ fields: changeRecords(form.fields, names, change) })

  const operations: FormOperations<FormValues, ClassicFormState> = {
    getForm: () => form,
    reset() {
      const initial = readInitialValues()
      const clean = (field: string) => ({ ...valued(field, initial[field] || ''), dirty: false, touched: false })
      const fields = changeRecords(form.fields, Object.keys(form.fields), (_, field) => clean(field))
      return install({ fields, isSubmitted: false })
    },
    submit(send, force = false) {
      if (form.submitInProgress) return
      if (!form.isValid && !force) return void install({ isSubmitted: true })
      const result = send(operations.getFieldValues(), form, { ...mounted })
      if (!isPromise(result)) return result
      const fields = changeRecords(form.fields, Object.keys(form.fields), () => ({ customError: null }))
      install({ fields, isSubmitted: true, submitInProgress: true })
      const end = () => install({ submitInProgress: false })
      return result.then(end, (failure) => {
        end()
        throw failure
      })
    },
    update: (next) => install(next),
    getField: (field) => mounted[field],
    mountField(field) {
      mounted[field.name] = field
      const value = form.fields[field.name]?.value
      return operations.setFieldValue(field.name, value || (field.settings.defaultValue ?? value), false)
    },
    unmountField(field) {
      if (mounted[field.name] !== field) return form
      delete mounted[field.name]
      if (field.settings.persist) return form
      const { [field.name]: _gone, ...fields } = form.fields
      return install({ fields })
    },
    onFieldBlur: (field) => changeFields([field], () => ({ touched: true })),
    triggerSubmit: () => void submitHandler?.(),
    onFieldChange: (field, value) => operations.setFieldValue(field, value),
    getFieldValue: (field) => form.fields[field]?.value,
    getFieldProps: (field) => form.fields[field] ?? BLANK,
    setFieldValue: (field, value, markDirty = true) =>
      changeFields([field], ({ dirty }) => ({ ...valued(field, value), dirty: markDirty || dirty })),
    setFieldsValue: (values) =>
      changeFields(Object.keys(values), (_, field) => {
        const value = values[field]
        return valued(field, typeof value === 'function' ? value(field, form) : value)
      }),
    setFieldsError: (errors) => changeFields(Object.keys(errors), (_, field) => ({ customError: errors[field] })),
    getFieldValues: () => Object.fromEntries(Object.entries(form.fields).map(([field, { value }]) => [field, value])),
    setFormInstance(handler) {
      submitHandler = handler
    },
    setFieldsPristine: (names = Object.keys(form.fields)) => changeFields(toArray(names), () => ({ dirty: false })),
    addListenerForFieldChange: (field, listener) => void listeners.on(field, listener),
    removeListenerForFieldChange: listeners.off,
  }

  const initial = Object.entries(readInitialValues())
  let form: ClassicFormState = {
    name,
    fields: Object.fromEntries(initial.map(([field, value]) => [field, { ...BLANK, value: value ?? '' }])),
    isDirty: false,
    isValid: true,
    isSelfValid: true,
    isSubmitted: false,
    submitInProgress: false,
    ...operations,
  }
  return { getForm: operations.getForm, install }
}

export interface ClassicFormOptions<Props = object> {
  /** Whether the form as a whole is right, whatever its fields say */
  isValid?: (props: Props) => unknown
  /** Draws the owner at every letter, not only when the state of the whole form changes. */
  rerenderOnChange?: boolean
}

const OWNER_FIELDS = ['isValid', 'isDirty', 'submitInProgress', 'isSubmitted'] as const

/** The state of a form, for the component that owns it. A field draws itself anew; the owner only when it must know. */
export function useClassicForm<Values extends FormValues, Props extends object = object>(
  name: string,
  initialValues: FromProps<Props, Values>,
  options: ClassicFormOptions<Props> = {},
  props = {} as Props,
): ClassicFormState<Values> {
  const latest = useLatestRef({ initialValues, options, props })
  const [, render] = useReducer((count: number) => count + 1, 0)
  const [form] = useState(() =>
    createForm(
      name,
      () => {
        const { initialValues: values, props } = latest.current
        return typeof values === 'function' ? values(props) : values
      },
      (next, previous) => {
        const concernsOwner = OWNER_FIELDS.some((field) => next[field] !== previous[field])
        if (concernsOwner || latest.current.options.rerenderOnChange) render()
      },
    ),
  )
  const isSelfValid = options.isValid ? Boolean(options.isValid(props)) : true
  useEffect(() => {
    if (form.getForm().isSelfValid !== isSelfValid) form.install({ isSelfValid })
  })
  return form.getForm() as unknown as ClassicFormState<Values>
}
