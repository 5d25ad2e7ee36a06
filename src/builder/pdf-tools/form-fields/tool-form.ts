import { useState } from 'react'
import { dispatch, getState } from '@/core/store/access'
import { likeStart } from '@/core/store/stored-values'
import { getCurrentUser, selectUserLocalSetting, setUserLocalSetting } from '@/core/user/current-user'
import { deepEqual } from '@/core/values/deep-equal'
import { isPlainObject, pick } from '@/core/values/records'
import { useTool } from '../tool-page/tool-context'

type Errors<Values> = { readonly [Name in keyof Values]?: string | undefined }

interface ToolFormOptions<Values> {
  readonly defaults: Values
  /** Under this name, the device remembers the fields below. */
  readonly settingsKey: string
  readonly remembered: readonly (keyof Values)[]
  readonly validate: (values: Values) => Errors<Values>
}

export interface ToolForm<Values> {
  readonly values: Values
  readonly set: (fields: Partial<Values>) => void
  /** Of the fields that the user has seen to, and of all once the form was sent */
  readonly errors: Errors<Values>
  readonly isValid: boolean
  /** As it was at first; after a run, what belongs to the next files is empty, and all else as it was used. */
  readonly reset: () => void
  /** Calls back if all is right; else the errors show. */
  readonly submit: (send: (values: Values) => unknown) => void
}

/** The settings of a tool. They begin as they were used last. */
export function useToolForm<Values extends object>(options: ToolFormOptions<Values>): ToolForm<Values> {
  const { defaults, settingsKey, remembered, validate } = options
  const { keptValues } = useTool()
  const [initial, setInitial] = useState((): Values => {
    const stored = selectUserLocalSetting(settingsKey)(getState())
    const known = isPlainObject(stored) ? pick(stored as Values, remembered) : {}
    return likeStart(defaults, { ...defaults, ...known })
  })
  const key = `${getCurrentUser(getState()).id} ${settingsKey}`
  const [values, setValues] = useState((): Values => ({ ...initial, ...keptValues.get(key) }))
  const [seen, setSeen] = useState<ReadonlySet<string>>(new Set())
  const allErrors = validate(values)
  const isValid = Object.values(allErrors).every((message) => !message)

  function change(next: Values): void {
    setValues(next)
    keptValues.set(key, next)
    const kept = pick(next, remembered)
    const isNew = !deepEqual(kept, selectUserLocalSetting(settingsKey)(getState()))
    if (isNew) dispatch(setUserLocalSetting(settingsKey, kept))
  }
  return {
    values,
    isValid,
    errors: Object.fromEntries(Object.entries(allErrors).filter(([name]) => seen.has(name))) as Errors<Values>,
    set(fields) {
      setSeen(new Set([...seen, ...Object.keys(fields)]))
      change({ ...values, ...fields })
    },
    reset() {
      setSeen(new Set())
      change(initial)
    },
    submit(send) {
      if (!isValid) return setSeen(new Set(Object.keys(values)))
      setInitial({ ...defaults, ...pick(values, remembered) })
      void send(values)
    },
  }
}

export const validateWholeNumber = (value: number, min: number, max: number): string | undefined => {
  if (!Number.isFinite(value)) return 'Not a number'
  return value < min || value > max ? `Between ${min} and ${max}` : undefined
}
