import { useEffect, useReducer, useRef, useState } from 'react'
import { callIfFunction } from '@/core/hooks/callbacks'
import { type BooleanSetter, booleanSetter } from '@/core/hooks/state'

/** A boolean setter that tells whether it changed anything. */
export type TellingSetter = ((next: boolean | ((current: boolean) => boolean)) => boolean) & BooleanSetter

export function useBooleanState(initial = false): [boolean, TellingSetter] {
  const [value, setValue] = useState(initial)
  const isGone = useRef(false)
  useEffect(() => {
    isGone.current = false
    return () => {
      isGone.current = true
    }
  }, [])
  const [setter] = useState((): TellingSetter => {
    let latest = initial
    const set = (change: boolean | ((current: boolean) => boolean)) => {
      const next = callIfFunction(change, latest)
      if (next === latest || isGone.current) return false
      latest = next
      setValue(next)
      return true
    }
    return Object.assign(set, booleanSetter(set))
  })
  return [value, setter]
}

/** Names the props whose change is to be held back. */
type FindChanges<P> = (props: P, previous: Partial<P>) => { [Name in keyof P]?: unknown }

/** The props, but for so many milliseconds after a change that counts with the values from before it. */
export function useDelayedState<P extends object>(props: P, findChanges: FindChanges<P>, delay: number): P {
  const [, rerender] = useReducer((count: number) => count + 1, 0)
  // Not state: the change must not be seen for a single drawing.
  const memory = useRef<{ previous: Partial<P>; held?: Partial<P> | undefined }>({ previous: {} }).current
  const changes = Object.entries(findChanges(props, memory.previous)).filter(([, counts]) => counts)
  if (changes.length > 0) {
    memory.held = Object.fromEntries(changes.map(([name]) => [name, memory.previous[name as keyof P]])) as Partial<P>
  }
  memory.previous = props
  const { held } = memory
  useEffect(() => {
    if (!held) return
    const timer = setTimeout(() => {
      memory.held = undefined
      rerender()
    }, delay)
    return () => clearTimeout(timer)
  }, [held, delay, memory])
  return held ? { ...props, ...held } : props
}
