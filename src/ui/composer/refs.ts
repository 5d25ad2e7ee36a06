/*
 * Adds callable refs to the props, either always the component's own or the parent's when there is
 * one.
 */
import { type CallableRef, callIfFunction, useCallableRef } from '@/core/hooks/callbacks'
import { type Enhancer, type FromProps, type With, withFields } from '../style/enhancer'

export function ref<P, Name extends string, T>(
  name: Name,
  initial?: FromProps<P, T>,
  transform?: (value: T, ref: CallableRef<T, T>) => T,
): Enhancer<P, With<P, Record<Name, CallableRef<T, T>>>> {
  return (props) =>
    withFields(props, { [name]: useCallableRef(() => callIfFunction(initial as FromProps<P, T>, props), transform) })
}

/** The parent's ref when it gave one, else one of the component's own, which hands its values to `sourceKey`. */
export function bubbleRef<P, Name extends string, T>(
  name: Name,
  initial?: FromProps<P, T>,
  sourceKey: string = name,
): Enhancer<P, With<P, Record<Name, Name extends keyof P ? NonNullable<P[Name]> : CallableRef<T, T>>>> {
  return (props) => {
    const all = props as Record<string, unknown>
    // When both keys are the same, the prop under that name is itself the ref to use, so nothing
    // is forwarded.
    const source = sourceKey === name ? undefined : all[sourceKey]
    // Called even if the parent's ref wins below, so that the order of hooks holds when the parent
    // starts or stops giving one.
    const own = useCallableRef<T, T>(
      () => callIfFunction(initial as FromProps<P, T>, props),
      typeof source === 'function'
        ? (value, self) => {
            // The source's result is ignored; the ref stores the value unchanged.
            source(value, self)
            return value
          }
        : undefined,
    )
    return withFields(props, { [name]: all[name] ?? own })
  }
}
