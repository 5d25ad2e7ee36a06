import type { ComponentProps, ComponentType, FunctionComponent, JSX, ReactNode } from 'react'
import type { Enhancer, With } from '../style/enhancer'

type Tag = keyof JSX.IntrinsicElements

/** Makes components of the enhancers it was built from. */
interface Maker<In, Out> {
  <T extends Tag>(tag: T, name?: string | object): FunctionComponent<In & Omit<ComponentProps<T>, keyof In>>
  (component: ((props: Out) => ReactNode) | ComponentType<Out>, name?: string | object): FunctionComponent<In>
}

/** The inner keys stay private: only what the outer enhancers add or change comes out. */
export type Tapped<In, Inner, Out> = With<
  In,
  { [Key in keyof Out as Key extends keyof Inner ? (Out[Key] extends Inner[Key] ? never : Key) : Key]: Out[Key] }
>

/** What a list of enhancers from `In` to `Out` can become; `Extra` is what was said before the list. */
interface Results<In, Out, Extra> {
  enhancer: Enhancer<In, Out>
  maker: Maker<In, Out>
  consumed: Enhancer<In, Omit<Out, Extra & PropertyKey>>
  tap: <Next>(
    ...outer: [Enhancer<Out, Next>] | [Enhancer<Out, unknown>, ...Enhancer<never, unknown>[], Enhancer<never, Next>]
  ) => Enhancer<In, Tapped<In, Out, Next>>
  branch: (
    predicate: (props: Out) => unknown,
    renderTrue: (props: Out) => ReactNode,
    renderFalse?: (props: Out) => ReactNode,
  ) => FunctionComponent<In>
  component: (name?: string) => FunctionComponent<In & { component: Tag | ComponentType<Out> }>
  hoc: (component: ComponentType<Out>) => FunctionComponent<In>
}

type E<A, B> = Enhancer<A, B>

/** A list of enhancers, each of which sees the props that those before it give. */
export interface Chain<Kind extends keyof Results<unknown, unknown, unknown>, Extra = unknown> {
  <A, B>(a: E<A, B>): Results<A, B, Extra>[Kind]
  <A, B, C>(a: E<A, B>, b: E<B, C>): Results<A, C, Extra>[Kind]
  <A, B, C, D>(a: E<A, B>, b: E<B, C>, c: E<C, D>): Results<A, D, Extra>[Kind]
  <A, B, C, D, F>(a: E<A, B>, b: E<B, C>, c: E<C, D>, d: E<D, F>): Results<A, F, Extra>[Kind]
  <A, B, C, D, F, G>(a: E<A, B>, b: E<B, C>, c: E<C, D>, d: E<D, F>, e: E<F, G>): Results<A, G, Extra>[Kind]
  <A, B, C, D, F, G, H>(...all: [E<A, B>, E<B, C>, E<C, D>, E<D, F>, E<F, G>, E<G, H>]): Results<A, H, Extra>[Kind]
  <A, B, C, D, F, G, H, I>(
    ...all: [E<A, B>, E<B, C>, E<C, D>, E<D, F>, E<F, G>, E<G, H>, E<H, I>]
  ): Results<A, I, Extra>[Kind]
  <A, B, C, D, F, G, H, I, J>(
    ...all: [E<A, B>, E<B, C>, E<C, D>, E<D, F>, E<F, G>, E<G, H>, E<H, I>, E<I, J>]
  ): Results<A, J, Extra>[Kind]
  <A, B, C, D, F, G, H, I, J, K>(
    ...all: [E<A, B>, E<B, C>, E<C, D>, E<D, F>, E<F, G>, E<G, H>, E<H, I>, E<I, J>, E<J, K>]
  ): Results<A, K, Extra>[Kind]
  <A, B, C, D, F, G, H, I, J, K, L>(
    ...all: [E<A, B>, E<B, C>, E<C, D>, E<D, F>, E<F, G>, E<G, H>, E<H, I>, E<I, J>, E<J, K>, E<K, L>]
  ): Results<A, L, Extra>[Kind]
}

/** Runs enhancers left to right. */
export function runAll<In, Out>(enhancers: readonly unknown[], props: In): Out {
  let result: unknown = props
  for (const enhance of enhancers) result = (enhance as Enhancer<unknown, unknown>)(result)
  return result as Out
}
