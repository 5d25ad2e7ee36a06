import { createContext, useCallback, useContext, useSyncExternalStore } from 'react'
import { UnexpectedError } from '@/core/errors'
import type { ClassicFormState, FieldRecord } from './classic-form-state'

/** The form that the components inside belong to */
export const ClassicFormContext = createContext<ClassicFormState | null>(null)

export function useClassicFormContext(): ClassicFormState {
  const form = useContext(ClassicFormContext)
  if (!form) throw new UnexpectedError('A field or submit button stands outside any ClassicForm.')
  return form
}

/** The record of one field, which draws the component again whenever it changes. */
export function useFieldRecord(name: string): FieldRecord {
  const {
    addListenerForFieldChange: add,
    removeListenerForFieldChange: remove,
    getFieldProps,
  } = useClassicFormContext()
  const subscribe = useCallback(
    (listener: () => void) => {
      add(name, listener)
      return () => remove(name, listener)
    },
    [add, remove, name],
  )
  return useSyncExternalStore(subscribe, () => getFieldProps(name))
}
