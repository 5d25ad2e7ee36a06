import type { CSSProperties } from 'react'
import type { EventEmitter } from '@/core/messaging/event-emitter'

export type ThemeName = 'light' | 'dark'
type Size = { width: number; height: number }
type StyleFunction = (props: never, context: StyleEngineContext) => StyleValue

/** A style whose further keys are conditions: names of breakpoints or directives. */
interface StyleRecord extends CSSProperties {
  [condition: string]: StyleValue | number
}

/** What a style prop takes: styles, utility names, a function of the props, or a list of these. */
export type StyleValue =
  string | false | null | undefined | StyleRecord | CSSProperties | StyleFunction | readonly StyleValue[]

type Globals = { readonly theme?: ThemeName; readonly [name: string]: unknown }
type UtilityLookup = (name: string, globals: Globals, props: object, context: StyleEngineContext) => object | undefined

export interface EngineConfiguration {
  constants?: Readonly<Record<string, unknown>>
  directives?: Readonly<Record<string, (globals: Globals, context: StyleEngineContext) => boolean>>
  globals?: Globals
  breakpoints?: readonly (readonly [name: string, test: (size: Size) => boolean])[]
  utilities?: Readonly<Record<string, object>> | UtilityLookup
}

export interface StyleEvents {
  breakpointsChange: { type: 'breakpointsChange' }
  themeChange: { type: 'themeChange' }
}

export interface StyleEngineContext
  extends Pick<EventEmitter<StyleEvents>, 'addEventListener' | 'removeEventListener'> {
  configuration: EngineConfiguration
  globals: Globals
  breakpoints: NonNullable<EngineConfiguration['breakpoints']>
  activeBreakpoints: readonly string[]
  activeBreakpointNames: ReadonlySet<string>
  breakpointNames: ReadonlySet<string>
  constants: Readonly<Record<string, unknown>>
  directives: NonNullable<EngineConfiguration['directives']>
  utilities: UtilityLookup
}

export interface ResolvedStyles<Name extends string> {
  /** Whether the size of the window matters to these styles. */
  isResponsive: boolean
  /** The props that stood at the side of a style prop and were used up. */
  sideStyleProps: string[]
  styles: Record<Name, CSSProperties>
}

type Target = Record<string, unknown>

interface Resolving {
  props: object
  context: StyleEngineContext
  isResponsive: boolean
}

function isActive(name: string, state: Resolving): boolean {
  const { breakpointNames, activeBreakpointNames, directives, globals } = state.context
  if (!breakpointNames.has(name)) return directives[name]?.(globals, state.context) ?? false
  state.isResponsive = true
  return activeBreakpointNames.has(name)
}

function substituteConstants(value: unknown, { props, context }: Resolving): unknown {
  if (typeof value !== 'string') return value
  return value.replace(/\{([^{}]*)\}/g, (_braces, name: string) => {
    const constant = context.constants[name]
    return String((typeof constant === 'function' ? constant(props, context) : constant) ?? null)
  })
}

function resolveUtilities(target: Target, classes: string, state: Resolving): void {
  const { context, props } = state
  for (const entry of classes.split(' ')) {
    const conditions = entry.split(':')
    const name = conditions.pop() ?? ''
    // Each condition is asked, so that a breakpoint behind a failed one still marks the styles as responsive.
    const failed = conditions.filter((condition) => !isActive(condition, state))
    if (!failed.length) Object.assign(target, context.utilities(name, context.globals, props, context))
  }
}

function resolveRecord(target: Target, record: Readonly<Record<string, unknown>>, state: Resolving): void {
  const { breakpointNames, activeBreakpoints, directives } = state.context
  for (const [key, value] of Object.entries(record)) {
    if (breakpointNames.has(key)) state.isResponsive = true
    else if (!Object.hasOwn(directives, key)) target[key] = substituteConstants(value, state)
    else if (isActive(key, state)) resolveValue(target, value, state)
  }
  for (const name of activeBreakpoints) if (Object.hasOwn(record, name)) resolveValue(target, record[name], state)
}

function resolveValue(target: Target, value: unknown, state: Resolving): void {
  if (typeof value === 'string') resolveUtilities(target, value, state)
  else if (typeof value === 'function') resolveValue(target, value(state.props, state.context), state)
  else if (Array.isArray(value)) for (const item of value) resolveValue(target, item, state)
  else if (typeof value === 'object' && value !== null) resolveRecord(target, value as Target, state)
}

/** Each style prop's base, its left side, itself and its right side, in that order; the last one wins. */
export function resolveStyleProps<Name extends string>(
  defaults: Readonly<Record<Name, StyleValue>>,
  props: object,
  context: StyleEngineContext,
): ResolvedStyles<Name> {
  const given = props as Target
  const state: Resolving = { props, context, isResponsive: false }
  const sideStyleProps: string[] = []
  const styles = {} as Record<Name, CSSProperties>
  for (const name of Object.keys(defaults) as Name[]) {
    const target: Target = {}
    const [left, right] = [`${name}Left`, `${name}Right`]
    sideStyleProps.push(...[left, right].filter((side) => side in given))
    for (const value of [defaults[name], given[left], given[name], given[right]]) resolveValue(target, value, state)
    styles[name] = target
  }
  return { isResponsive: state.isResponsive, sideStyleProps, styles }
}
