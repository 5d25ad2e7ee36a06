import { useRef, useState } from 'react'
import { UnexpectedError } from '../errors'
import { callIfFunction, isPromise, useStableCallback } from './callbacks'

export type Setter<T> = (value: T | ((current: T) => T)) => void

export interface BooleanSetter extends Setter<boolean> {
  true(): void
  false(): void
  toggle(): void
  /** True while the promise is pending, as long as the component is mounted. Gives the promise back. */
  promise<T>(value: T, mounted?: { readonly current: unknown }): T
}

export interface SetSetter<T> extends Setter<ReadonlySet<T>> {
  add(item: T): void
  remove(item: T): void
  clear(): void
  addAll(items: Iterable<T>): void
  removeAll(items: Iterable<T>): void
  toggle(item: T): void
  toggleAll(items: Iterable<T>): void
}

/** The caller's value when it gives one, else a state of the component's own that starts there. */
export function useControllableState<T>(
  onChange: ((value: T) => void) | undefined,
  value: T | undefined,
  isControlled = value !== undefined,
  callerName = 'unknown',
): [T, Setter<T>] {
  const startedControlled = useRef(isControlled)
  UnexpectedError.assertSentry(
    startedControlled.current === isControlled,
    `useControllableState switched from controlled to uncontrolled or vice-versa.  Make sure you always provide prop.\n Caller: ${callerName}`,
  )
  const [own, setOwn] = useState(value as T)
  const current = isControlled ? (value as T) : own
  const latest = useRef(current)
  latest.current = current
  const setValue = useStableCallback((change: T | ((current: T) => T)) => {
    const next = callIfFunction(change, latest.current)
    if (!isControlled) {
      // Two changes in one event build on each other.
      latest.current = next
      setOwn(() => next)
    }
    onChange?.(next)
  })
  return [current, setValue]
}

export function booleanSetter(setValue: Setter<boolean>): BooleanSetter {
  return Object.assign((next: boolean | ((current: boolean) => boolean)) => setValue(next), {
    true: () => setValue(true),
    false: () => setValue(false),
    toggle: () => setValue((current) => !current),
    promise<T>(result: T, mounted?: { readonly current: unknown }): T {
      if (!isPromise(result)) return result
      const set = (next: boolean) => {
        if (!mounted || mounted.current) setValue(next)
      }
      set(true)
      return result.finally(() => set(false)) as T
    },
  })
}

export function useToggle(initial = false): [boolean, BooleanSetter] {
  const [value, setValue] = useState(initial)
  const [setter] = useState(() => booleanSetter(setValue))
  return [value, setter]
}

/** For a set that is kept elsewhere */
export function setSetter<T>(setValue: Setter<ReadonlySet<T>>): SetSetter<T> {
  const change = (edit: (copy: Set<T>) => void) =>
    setValue((current) => {
      const copy = new Set(current)
      edit(copy)
      return copy
    })
  const toggleAll = (items: Iterable<T>) =>
    setValue((current) => {
      const copy = new Set(current)
      for (const item of items) {
        if (current.has(item)) copy.delete(item)
        else copy.add(item)
      }
      return copy
    })
  return Object.assign((next: Parameters<SetSetter<T>>[0]) => setValue(next), {
    add: (item: T) => change((copy) => copy.add(item)),
    remove: (item: T) => change((copy) => copy.delete(item)),
    clear: () => setValue(new Set<T>()),
    addAll: (items: Iterable<T>) =>
      change((copy) => {
        for (const item of items) copy.add(item)
      }),
    removeAll: (items: Iterable<T>) =>
      change((copy) => {
        for (const item of items) copy.delete(item)
      }),
    toggle: (item: T) => toggleAll([item]),
    toggleAll,
  })
}

export function useSetState<T>(initial: ReadonlySet<T> = new Set()): [ReadonlySet<T>, SetSetter<T>] {
  const [value, setValue] = useState(initial)
  const [setter] = useState(() => setSetter(setValue))
  return [value, setter]
}
