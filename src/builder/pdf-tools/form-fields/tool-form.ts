import { useState } from 'react'
import { dispatch, getState } from '@/core/store/access'
import { likeStart } from '@/core/store/stored-values'
import { getCurrentUser, selectUserLocalSetting, setUserLocalSetting } from '@/core/user/current-user'
import { deepEqual } from '@/core/values/deep-equal'
import { isPlainObject, pick } from '@/core/values/records'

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
  readonly reset: () => void
  /** Calls back if all is right; else the errors show. */
  readonly submit: (send: (values: Values) => unknown) => void
}

/**
 * All that was set last, by tool and user: whoever leaves a tool and comes back goes on there. The device remembers less of it.
 */
const lastValues = new Map<string, object>()

/** The settings of a tool. They begin as they were used last. */
export function useToolForm<Values extends object>(options: ToolFormOptions<Values>): ToolForm<Values> {
  const { defaults, settingsKey, remembered, validate } = options
  const [initial] = useState((): Values => {
    const stored = selectUserLocalSetting(settingsKey)(getState())
    const known = isPlainObject(stored) ? pick(stored as Values, remembered) : {}
    return likeStart(defaults, { ...defaults, ...known })
  })
  const lastKey = `${getCurrentUser(getState()).id} ${settingsKey}`
  const [values, setValues] = useState((): Values => ({ ...initial, ...lastValues.get(lastKey) }))
  const [seen, setSeen] = useState<ReadonlySet<string>>(new Set())
  const allErrors = validate(values)
  const isValid = Object.values(allErrors).every((message) => !message)

  function change(next: Values): void {
    setValues(next)
    lastValues.set(lastKey, next)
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
      if (isValid) void send(values)
      else setSeen(new Set(Object.keys(values)))
    },
  }
}

export const validateWholeNumber = (value: number, min: number, max: number): string | undefined => {
  if (!Number.isFinite(value)) return 'Not a number'
  return value < min || value > max ? `Between ${min} and ${max}` : undefined
}
