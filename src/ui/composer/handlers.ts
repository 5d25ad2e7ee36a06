/*
 * Gives components callbacks whose identity stays the same between renders. `useHandler` keeps one
 * function in state and writes the latest props to its `current`; `handler` and `decorator` put
 * such a function among the props. `debounceHandler` wraps the function found at the first render
 * instead.
 */
import { useRef, useState } from 'react'
import { type Enhancer, type With, withFields } from '../style/enhancer'
import { debounceAsync } from './calls'

type AnyFunction = (...args: never[]) => unknown

/** A handler keeps its identity for the component's life; `current` holds the latest props. */
export type Handler<Props, Fn> = Fn & { current: Props }

/** The factory's function, which reads the latest props at each call. */
export function useHandler<P, Fn extends AnyFunction>(
  props: P,
  factory: (props: P, handler: Handler<P, Fn>) => Fn,
): Handler<P, Fn> {
  const [instance] = useState(() => {
    // The factory runs at each call, not at each render. `made` is declared on the next line,
    // which is fine because `call` can't run before it is set.
    const call = (...args: Parameters<Fn>) => factory(made.current, made)(...args)
    const made: Handler<P, Fn> = Object.assign(call as unknown as Fn, { current: props })
    return made
  })
  // Assigned during render, so effects of the same commit already call the handler with the new
  // props.
  instance.current = props
  return instance
}

export function handler<P, Name extends string, Fn extends AnyFunction>(
  name: Name,
  factory: (props: P, handler: Handler<P, Fn>) => Fn,
): Enhancer<P, With<P, Record<Name, Handler<P, Fn>>>> {
  return (props) => withFields(props, { [name]: useHandler(props, factory) })
}

/** Runs its own function and then the parent's of the same name. */
export function decorator<P, Name extends string, Fn extends AnyFunction>(
  name: Name,
  factory: (props: P) => Fn,
): Enhancer<P, With<P, Record<Name, (...args: Parameters<Fn>) => void>>> {
  return (props) => {
    const decorated = useHandler(props, (latest) => (...args: Parameters<Fn>) => {
      factory(latest)(...args)
      // `latest` holds the props from before this enhancer added its field, so this is the
      // parent's function and not the decorated one, which would call itself forever.
      const own = (latest as Record<string, unknown>)[name]
      if (typeof own === 'function') own(...args)
    })
    return withFields(props, { [name]: decorated })
  }
}

export function debounceHandler<P, Name extends string, Key extends keyof P & string>(
  name: Name,
  { waitMs = 1000, handlerKey, eager = false }: { waitMs?: number; handlerKey?: Key; eager?: boolean } = {},
): Enhancer<P, With<P, Record<Name, ReturnType<typeof debounceAsync<unknown[], unknown>>>>> {
  return (props) => {
    // The ref keeps its first value: a function that the parent passes later under this key isn't
    // picked up.
    const first = useRef((props as Record<string, unknown>)[handlerKey ?? name])
    const [debounced] = useState(() =>
      debounceAsync((...args: unknown[]) => (first.current as (...all: unknown[]) => unknown)(...args), {
        waitMs,
        eager,
      }),
    )
    return withFields(props, { [name]: debounced })
  }
}
