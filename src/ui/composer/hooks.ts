/*
 * Assembles `Hooks`, the function that turns a list of enhancers into a component maker, and hangs
 * the enhancers on it as properties. A made component passes its props through `runAll` at each
 * render and gives the result to the wrapped component. `component` and `branch` go through
 * `maker`, while `hoc` and `pipe` use `runAll` directly. The implementations are loosely typed;
 * the casts to `Chain` give callers the real types.
 */
import { type ComponentType, createElement, type FunctionComponent, type ReactNode } from 'react'
import { useCallableRef } from '@/core/hooks/callbacks'
import { breakpointMatch, breakpoints, style, styles } from '../style/engine'
import { type Chain, runAll } from './chain'
import * as effects from './effects'
import * as handlers from './handlers'
import * as refs from './refs'
import * as router from './router'
import * as shaping from './shaping'
import * as state from './state'
import * as store from './store-enhancers'
import * as values from './values'

type Props = Record<string, unknown>
type Render = (props: Props) => ReactNode

/** Only plain functions can be called in place; classes, tags and component objects need an element. */
function isRenderFunction(component: unknown): component is Render & { displayName?: string } {
  // A class has `render` on its prototype; an arrow function has no prototype at all, hence the
  // `?.`. Results of `memo` and `forwardRef` are objects.
  return typeof component === 'function' && !component.prototype?.render
}

function nameOf(component: unknown): string {
  // `Object()` makes tags and even null destructurable, so "button" ends as "Hook" instead of
  // throwing.
  const { name, displayName } = Object(component)
  return name || displayName || 'Hook'
}

const maker =
  (...enhancers: unknown[]) =>
  (component: unknown, name?: string | object): FunctionComponent<Props> => {
    // A function called in place runs its hooks as part of `Composed`, after those of the
    // enhancers.
    const Composed: FunctionComponent<Props> = isRenderFunction(component)
      ? (props) => component(runAll(enhancers, props))
      : (props) => createElement(component as string, runAll<Props, Props>(enhancers, props))
    Composed.displayName = typeof name === 'string' && name ? name : nameOf(component)
    // An object in place of the name is copied onto the component, so a `displayName` in it wins
    // over the line above.
    return typeof name === 'object' ? Object.assign(Composed, name) : Composed
  }

/** Components that render the type found in their own `component` prop. */
const component =
  (...enhancers: unknown[]) =>
  (name = 'Component') =>
    maker(...enhancers)(({ component: type, ...props }: Props) => createElement(type as string, props), name)

/**
 * The enhancers run before the choice, so their hooks keep their order whichever side is drawn.
 * The two render functions are called in place and must not call hooks themselves;
 * `renderComponent` wraps a component that does.
 */
const branch =
  (...enhancers: unknown[]) =>
  (predicate: (props: Props) => unknown, renderTrue: Render, renderFalse: Render = () => null) =>
    maker(...enhancers)((props: Props) => (predicate(props) ? renderTrue(props) : renderFalse(props)), 'Branch')

const hoc =
  (...enhancers: unknown[]) =>
  (type: ComponentType<Props>) =>
  (props: Props) =>
    createElement(type, runAll<Props, Props>(enhancers, props))

function renderComponent<P extends object>(type: ComponentType<P>): (props: P) => ReactNode {
  return (props) => createElement(type, props)
}

/**
 * `default` is a reserved word and can't name a function declaration, so it gets that name as a
 * property below.
 */
const { defaultProp, ...otherValues } = values

/**
 * Builds components out of state, handlers and effects: `Hooks(…enhancers)(Component)`. Each enhancer sees the props that
 * those before it give; `Hooks.props<…>()` as the first one says what the parent gives.
 */
export const Hooks = Object.assign(maker as unknown as Chain<'maker'>, {
  ...state,
  ...otherValues,
  default: defaultProp,
  ...handlers,
  ...effects,
  ...refs,
  ...shaping,
  ...store,
  ...router,
  style,
  styles,
  breakpoints,
  breakpointMatch,
  pipe: ((...enhancers: unknown[]) =>
    (props: unknown) =>
      runAll(enhancers, props)) as Chain<'enhancer'>,
  component: component as unknown as Chain<'component'>,
  branch: branch as unknown as Chain<'branch'>,
  hoc: hoc as unknown as Chain<'hoc'>,
  renderComponent,
  useOldLazyRef: useCallableRef,
})
