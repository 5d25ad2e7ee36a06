/*
 * Enhancers that reshape props: they rename, drop, join or gather fields, or add what a hook or
 * context gives. `consume`, `tap` and `tapInto` run whole lists of enhancers inside themselves and
 * decide which keys get out. Several of them call React hooks, so their place in the list must be
 * the same at each render.
 */
import { useForm } from '@tanstack/react-form'
import { type Context, use, useRef } from 'react'
import { UnexpectedError } from '@/core/errors'
import { callIfFunction } from '@/core/hooks/callbacks'
import { toArray } from '@/core/values/lists'
import { type ClassList, cx as joinClasses } from '../style/class-names'
import { type Enhancer, type FromProps, type With, withFields } from '../style/enhancer'
import { readVariantGroup } from '../style/variants'
import { type Chain, runAll, type Tapped } from './chain'

type Fields = Record<string, unknown>

function without(props: object, keys: readonly string[]): Fields {
  return Object.fromEntries(Object.entries(props).filter(([key]) => !keys.includes(key)))
}

/** Names what the parent gives, so that the enhancers after it know their props. */
export function props<P extends object>(): Enhancer<P, P> {
  // Changes nothing at run time; the type argument is the whole point.
  return (all) => all
}

export function rename<P, From extends keyof P & string, To extends string>(
  from: From,
  to: To,
): Enhancer<P, Omit<P, From | To> & Record<To, P[From]>> {
  return (all) => {
    const fields = all as Fields
    // `in` also finds a key whose value is undefined. Renaming `a` to `b` turns `{ a: 1, b: 2 }`
    // into `{ b: 1 }`; without `a`, the same object comes back and `b` is kept.
    const next = from in fields ? { ...without(fields, [from]), [to]: fields[from] } : fields
    return next as Omit<P, From | To> & Record<To, P[From]>
  }
}

/** Runs the enhancers and takes the keys out of what they give. */
export function consume<Key extends string>(keys: Key | readonly Key[]): Chain<'consumed', Key> {
  const list = toArray<string>(keys)
  // The keys go after the last enhancer has run, so the enhancers in the list can still read them.
  const chain =
    (...enhancers: unknown[]) =>
    (all: unknown) =>
      without(runAll<unknown, object>(enhancers, all), list)
  return chain as unknown as Chain<'consumed', Key>
}

/**
 * Given `{ id }`, inner enhancers that add `on` and outer ones that add `onClick`, the two results
 * differ in `onClick` alone, and `{ id, onClick }` comes out.
 */
function keepChanges(given: unknown, inner: readonly unknown[], outer: readonly unknown[]): unknown {
  const before = runAll<unknown, Fields>(inner, given)
  const after = runAll<unknown, Fields>(outer, before)
  // Compared by identity, and over the keys of `after`: an inner key gets out if an outer enhancer
  // replaces its value, while a key that an outer one removes keeps its given value.
  const changed = Object.entries(after).filter(([key, value]) => value !== before[key])
  // Without a change the given object itself is returned, so its identity is kept.
  return changed.length ? { ...(given as Fields), ...Object.fromEntries(changed) } : given
}

/** What the inner enhancers add is seen by the outer ones alone. */
export const tap = ((...inner: unknown[]) =>
  (...outer: unknown[]) =>
  (given: unknown) =>
    keepChanges(given, inner, outer)) as unknown as Chain<'tap'>

type Listed<In, Out> =
  Enhancer<In, Out> | readonly [Enhancer<In, unknown>, ...Enhancer<never, unknown>[], Enhancer<never, Out>]

export function tapInto<In, Inner, Out>(
  inner: Listed<In, Inner>,
  outer: Listed<Inner, Out>,
): Enhancer<In, Tapped<In, Inner, Out>>
export function tapInto<In, Inner>(
  inner: Listed<In, Inner>,
): <Out>(outer: Listed<Inner, Out>) => Enhancer<In, Tapped<In, Inner, Out>>
export function tapInto(inner: unknown, outer?: unknown): unknown {
  // `toArray` lets each side be one enhancer or a list.
  const into = (next: unknown) => (given: unknown) => keepChanges(given, toArray(inner), toArray(next))
  return outer === undefined ? into : into(outer)
}

export function map<P, Out>(fn: (all: P) => Out): Enhancer<P, Out> {
  // An enhancer is just a function of the props, so `fn` may itself call hooks.
  return fn
}

/** Calls a hook with the props. What it returns is added, or applied when it is a function. */
export function hook<P, Args extends unknown[], Out>(
  fn: (all: P, ...args: Args) => (all: P) => Out,
  ...args: Args
): Enhancer<P, Out>
export function hook<P, Args extends unknown[], Added extends object>(
  fn: (all: P, ...args: Args) => Added,
  ...args: Args
): Enhancer<P, With<P, Added>>
export function hook<P>(fn: (all: P, ...args: unknown[]) => unknown, ...args: unknown[]) {
  return (all: P) => {
    const result = fn(all, ...args)
    // A function result gets the same props that the hook got, and what it returns replaces them;
    // an object is added to them.
    return typeof result === 'function' ? result(all) : withFields(all, result as Fields)
  }
}

export function context<P, Name extends string, T>(
  name: Name,
  source: Context<T>,
): Enhancer<P, With<P, Record<Name, T>>> {
  return (all) => withFields(all, { [name]: use(source) })
}

export function expectContext<P, Name extends string, T>(
  name: Name,
  source: Context<T>,
): Enhancer<P, With<P, Record<Name, NonNullable<T>>>> {
  return (all) => {
    const value = use(source)
    // Only null and undefined count as missing, so a context may hold 0, false or an empty string.
    if (value === undefined || value === null) {
      throw new UnexpectedError(
        `Expected context "${source.displayName}" but not found.  Tried to store in "${name}" key.`,
      )
    }
    return withFields(all, { [name]: value })
  }
}

function isRemoved(name: string, removals: readonly string[]): boolean {
  // "p-*" is tested as the prefix "p-": it takes `p-2` but leaves `px-2`. A lone "*" has an empty
  // prefix and takes everything.
  return removals.some((token) => (token.endsWith('*') ? name.startsWith(token.slice(0, -1)) : name === token))
}

/** Joins the class lists and takes out the removed names; a removal ending in "*" means all that begin so. */
function joinAndRemove(removals: ClassList, ...lists: ClassList[]): string {
  // Splitting an empty string gives one empty token, which the filter drops, so having no removals
  // really gives an empty list.
  const tokens = joinClasses(removals).split(' ').filter(Boolean)
  const names = joinClasses(...lists)
  return tokens.length
    ? names
        .split(' ')
        .filter((name) => !isRemoved(name, tokens))
        .join(' ')
    : names
}

export function cx<P, Key extends string = 'className'>(
  classes?: FromProps<P, ClassList>,
  removals?: FromProps<P, ClassList>,
  key: Key = 'className' as Key,
): Enhancer<P, With<P, Record<Key, string>>> {
  return (all) => {
    const fields = all as Record<string, ClassList>
    // An argument takes the place of the `cx` prop, and likewise for `cr` below; they aren't
    // combined.
    const added = callIfFunction(classes ?? fields.cx, all) as ClassList
    const removed = callIfFunction(removals ?? fields.cr, all) as ClassList
    // The added classes come after those already under the key, so they win where the join
    // resolves a conflict. Removals apply to both.
    return withFields(all, { [key]: joinAndRemove(removed, fields[key], added) })
  }
}

type Groups = Readonly<Record<string, readonly string[]>>
type Defaults = Readonly<Record<string, string>>
type VariantOptions = Readonly<Record<string, readonly string[] | Defaults>>
/** A group's name and the names of its variants. */
type ChosenNames<Options> = {
  [Group in Exclude<keyof Options, 'defaults'>]:
    | (Group extends '_' ? never : Group)
    | (Options[Group] extends readonly string[] ? Options[Group][number] : never)
}[Exclude<keyof Options, 'defaults'>]

/** Gathers variant props in one object. The group "_" lists plain flags. */
export function variants<P, Name extends string, const Options extends VariantOptions>(
  name: Name,
  options: Options,
  strip = true,
): Enhancer<P, With<P, Record<Name, Partial<Record<ChosenNames<Options>, unknown>>>>> {
  // `defaults` sits among the options but is no group, so it must be split off before the groups
  // are listed.
  const { defaults = {}, ...groups } = options as { defaults?: Defaults }
  const lists = Object.entries(groups as Groups)
  // The props to strip, worked out once. For `size: ['sm', 'md']` and `_: ['wide']` these are
  // `size`, `sm`, `md` and `wide`.
  const own = lists.flatMap(([group, names]) => (group === '_' ? names : [group, ...names]))
  return (all) => {
    const fields = all as Fields
    type Result = ReturnType<ReturnType<typeof variants<P, Name, Options>>>
    // The parent has gathered the variants already, so its object is passed on and nothing is read
    // or stripped.
    if (fields[name]) return all as unknown as Result
    const chosen: Fields = {}
    for (const [group, names] of lists) {
      // Plain flags have no group value or default: an undefined one is left out, and a function
      // is called with the props.
      if (group !== '_') Object.assign(chosen, readVariantGroup(fields, group, names, defaults[group]))
      else for (const flag of names) if (fields[flag] !== undefined) chosen[flag] = callIfFunction(fields[flag], fields)
    }
    return { ...(strip ? without(fields, own) : fields), [name]: chosen } as Result
  }
}

type FormOptions = Parameters<typeof useForm>[0]

export function form<P, Name extends string>(
  name: Name,
  options?: FromProps<P, FormOptions>,
): Enhancer<P, With<P, Record<Name, ReturnType<typeof useForm>>>> {
  // Without options the props themselves serve as the form's options.
  return (all) =>
    withFields(all, { [name]: useForm(callIfFunction(options ?? (all as FormOptions), all) as FormOptions) })
}

export function log<P>(label: string, select: (all: P) => unknown = (all) => all): Enhancer<P, P> {
  return (all) => {
    console.log(label, select(all))
    return all
  }
}

/** Says which props changed since the render before. */
export function debug<P>(label: string): Enhancer<P, P> {
  return (all) => {
    const last = useRef<P>(undefined)
    const before = last.current as Fields | undefined
    // Stored before the early return, so the first render gives the second something to compare
    // with.
    last.current = all
    if (!before) return all
    const changes = Object.entries(before).filter(([key, value]) => (all as Fields)[key] !== value)
    if (changes.length) {
      // Each changed prop is shown as a pair of old and new value, as in `{ step: [1, 10] }`.
      const pairs = changes.map(([key, value]) => [key, [value, (all as Fields)[key]]])
      console.info(label, 'props changed: ', Object.fromEntries(pairs))
    } else console.info(label, 'nothing changed')
    return all
  }
}
