/*
 * Builds enhancers that add a state value and its setter to a component's props, under names the
 * caller chooses. Calling a builder fixes the names and the initial value; the function it returns
 * calls React hooks, so it has to run during render and in the same order each time. Plain, mapped
 * and frame-bound state share useQuietState, whereas boolean, set and controllable state rest on
 * hooks from the core.
 */
import { useState } from 'react'
import { createFrameScheduler } from '@/core/async/frame-scheduler'
import { callIfFunction } from '@/core/hooks/callbacks'
import { useNow } from '@/core/hooks/effects'
import {
  type BooleanSetter,
  type SetSetter,
  type Setter,
  useControllableState,
  useSetState,
  useToggle,
} from '@/core/hooks/state'
import { type Enhancer, type FromProps, type With, withFields } from '../style/enhancer'

type Pair<Name extends string, SetterName extends string, T, S> = Record<Name, T> & Record<SetterName, S>

/** State whose setter drops the value that it holds already, also one set earlier in the same event. */
function useQuietState<T>(initial: () => T): [T, Setter<T>] {
  const [value, setValue] = useState(initial)
  // Made once per component, so the setter keeps its identity and can be a dependency or a prop
  // without causing renders.
  const [setter] = useState(() => {
    let latest = value
    return (change: T | ((current: T) => T)) => {
      // An updater gets the value set last, not the one rendered last. From 1, two calls of n => n
      // + 1 in one event give 2 and then 3.
      const next = callIfFunction(change, latest)
      // The comparison is by identity, so an object changed in place and set again is dropped; a
      // change needs a new object.
      if (next === latest) return
      latest = next
      // The wrapper keeps React from calling a next that is itself a function as an updater.
      setValue(() => next)
    }
  })
  return [value, setter]
}

export function state<P, Name extends string, SetterName extends string, T>(
  name: Name,
  setterName: SetterName,
  initial?: FromProps<P, T>,
): Enhancer<P, With<P, Pair<Name, SetterName, T, Setter<T>>>> {
  return (props) => {
    // The initial value is worked out at the first render; props that change later don't reset the
    // state.
    const [value, setter] = useQuietState(() => callIfFunction(initial as FromProps<P, T>, props))
    return withFields(props, { [name]: value, [setterName]: setter })
  }
}

export function boolState<P, Name extends string, SetterName extends string>(
  name: Name,
  setterName: SetterName,
  initial: FromProps<P, boolean> = false,
): Enhancer<P, With<P, Pair<Name, SetterName, boolean, BooleanSetter>>> {
  return (props) => {
    const [value, setter] = useToggle(callIfFunction(initial, props))
    return withFields(props, { [name]: value, [setterName]: setter })
  }
}

export function setState<P, Name extends string, SetterName extends string, T>(
  name: Name,
  setterName: SetterName,
  initial?: FromProps<P, ReadonlySet<T>>,
): Enhancer<P, With<P, Pair<Name, SetterName, ReadonlySet<T>, SetSetter<T>>>> {
  return (props) => {
    const [value, setter] = useSetState(callIfFunction(initial, props))
    return withFields(props, { [name]: value, [setterName]: setter })
  }
}

export function stateMap<P, Name extends string, SetterName extends string, In, T>(
  name: Name,
  setterName: SetterName,
  map: (value: In) => T | ((current: T) => T),
  initial?: FromProps<P, In>,
): Enhancer<P, With<P, Pair<Name, SetterName, T, (value: In) => void>>> {
  return (props) => {
    const [value, setValue] = useQuietState(() => map(callIfFunction(initial as FromProps<P, In>, props)) as T)
    // map may answer with an updater, which then gets the value set last. The setter is made once
    // and needs no props, because map belongs to the enhancer.
    const [setter] = useState(() => (next: In) => setValue(map(next)))
    return withFields(props, { [name]: value, [setterName]: setter })
  }
}

/** Follows the prop of this name when the parent gives one, else keeps the value itself. */
export function controllableState<P, Name extends keyof P & string, SetterName extends string>(
  name: Name,
  setterName: SetterName,
  onChangeKey?: keyof NoInfer<P> & string,
): Enhancer<P, With<P, Pair<Name, SetterName, P[Name], Setter<P[Name]>>>> {
  return (props) => {
    const onChange = onChangeKey && (props[onChangeKey] as ((value: P[Name]) => void) | undefined)
    // Being present is what counts: a prop passed as undefined still makes the state controlled.
    const isControlled = Object.hasOwn(props as object, name)
    const [value, setter] = useControllableState(onChange || undefined, props[name], isControlled, name)
    return withFields(props, { [name]: value, [setterName]: setter })
  }
}

/** State that changes at most once a frame: the first value set in it wins. */
export function animationFrameState<P, Name extends string, SetterName extends string, T>(
  name: Name,
  setterName: SetterName,
  initial?: FromProps<P, T>,
): Enhancer<P, With<P, Pair<Name, SetterName, T, Setter<T>>>> {
  return (props) => {
    const [value, setValue] = useQuietState(() => callIfFunction(initial as FromProps<P, T>, props))
    const [setter] = useState(() => {
      const animationFrame = createFrameScheduler()
      // An updater passed as next runs when the scheduled callback does, so it sees the value of
      // that moment and not of the call.
      const set: Setter<T> = (next) => animationFrame.next(() => setValue(next))
      // The scheduler travels on the setter, though the declared type doesn't show it. There is
      // one per component, so two components don't hold up each other's frames.
      return Object.assign(set, { animationFrame })
    })
    return withFields(props, { [name]: value, [setterName]: setter })
  }
}

export function currentEpochTime<P, Name extends string>(
  name: Name,
  options: { updateIntervalMs?: number } = {},
): Enhancer<P, With<P, Record<Name, number>>> {
  // The default options object is made once per enhancer, so useNow gets the same object at each
  // render.
  return (props) => withFields(props, { [name]: useNow(options) })
}
