import {
  type ComponentProps,
  type ComponentType,
  type CSSProperties,
  createContext,
  createElement,
  type FunctionComponent,
  type JSX,
  type ReactNode,
  use,
  useCallback,
  useEffect,
  useState,
  useSyncExternalStore,
} from 'react'
import { UnexpectedError } from '@/core/errors'
import { createEventEmitter } from '@/core/messaging/event-emitter'
import { shallowEqualArrays } from '@/core/values/lists'
import { type Enhancer, type With, withFields } from './enhancer'
import {
  type EngineConfiguration,
  type ResolvedStyles,
  resolveStyleProps,
  type StyleEngineContext,
  type StyleEvents,
  type StyleValue,
  type ThemeName,
} from './style-values'

/** Constants of a group carry its name in front; those of the unnamed group stand alone. */
function flattenConstants(constants: object): Record<string, unknown> {
  const flat = Object.entries(constants).flatMap(([group, value]) =>
    typeof value === 'function' || (typeof value === 'object' && value !== null)
      ? Object.entries(value).map(([name, inner]) => [group ? `${group}-${name}` : name, inner])
      : [[group, value]],
  )
  return Object.fromEntries(flat)
}

/** Holds what a provider gives to the components below it. Its identity stays; they ask when they render. */
class StyleSource {
  private readonly emitter = createEventEmitter<StyleEvents>()
  private configuration: EngineConfiguration
  private active: readonly string[]
  private activeNames: ReadonlySet<string>
  private resolved: StyleEngineContext | undefined

  constructor(configuration: EngineConfiguration) {
    this.configuration = configuration
    this.active = this.measure()
    this.activeNames = new Set(this.active)
  }

  configure(configuration: EngineConfiguration): void {
    if (configuration === this.configuration) return
    this.configuration = configuration
    this.active = this.measure()
    this.activeNames = new Set(this.active)
    this.resolved = undefined
  }

  announceTheme(): void {
    this.emitter.dispatchEvent({ type: 'themeChange' })
  }

  readonly onResize = (): void => {
    const active = this.measure()
    if (shallowEqualArrays(active, this.active)) return
    this.active = active
    this.activeNames = new Set(active)
    this.resolved = undefined
    this.emitter.dispatchEvent({ type: 'breakpointsChange' })
  }

  readonly get = (): StyleEngineContext => {
    this.resolved ??= this.resolve()
    return this.resolved
  }

  private measure(): readonly string[] {
    const size = { width: globalThis.innerWidth ?? 0, height: globalThis.innerHeight ?? 0 }
    return (this.configuration.breakpoints ?? []).filter(([, test]) => test(size)).map(([name]) => name)
  }

  private resolve(): StyleEngineContext {
    const { constants = {}, directives, globals = {}, breakpoints = [], utilities } = this.configuration
    const always = () => true
    return {
      configuration: this.configuration,
      globals,
      breakpoints,
      activeBreakpoints: this.active,
      activeBreakpointNames: this.activeNames,
      breakpointNames: new Set(breakpoints.map(([name]) => name)),
      constants: flattenConstants(constants),
      directives: { all: always, web: always, ...directives },
      utilities: typeof utilities === 'function' ? utilities : (name) => utilities?.[name],
      addEventListener: this.emitter.addEventListener,
      removeEventListener: this.emitter.removeEventListener,
    }
  }
}

/** Outside a provider there are no breakpoints, themes or utilities; plain styles still work. */
const bareSource = new StyleSource({})

const StyleContext = createContext<() => StyleEngineContext | undefined>(bareSource.get)
StyleContext.displayName = 'StyleContext'

export function StyleProvider({ value, children }: { value: EngineConfiguration; children?: ReactNode }) {
  const [source] = useState(() => new StyleSource(value))
  source.configure(value)
  useEffect(() => {
    source.onResize()
    window.addEventListener('resize', source.onResize)
    return () => window.removeEventListener('resize', source.onResize)
  }, [source])
  const [announced] = useState<{ value?: EngineConfiguration }>(() => ({ value }))
  useEffect(() => {
    if (announced.value === value) return
    announced.value = value
    source.announceTheme()
  }, [source, announced, value])
  return <StyleContext value={source.get}>{children}</StyleContext>
}

function useStyleContext(): () => StyleEngineContext {
  const get = use(StyleContext)
  return () => {
    const context = get()
    if (!context) throw new UnexpectedError('StyleContext not found in the component tree.')
    return context
  }
}

/** Reads from the style context, again when one of these events happens. */
function useStyleSnapshot<T>(read: (context: StyleEngineContext) => T, ...events: (keyof StyleEvents)[]): T {
  const get = useStyleContext()
  const types = events.join()
  const { addEventListener } = get()
  const subscribe = useCallback(
    (onChange: () => void) => {
      const stops = types.split(',').map((type) => addEventListener(type as keyof StyleEvents, onChange))
      return () => {
        for (const stop of stops) stop()
      }
    },
    [addEventListener, types],
  )
  return useSyncExternalStore(subscribe, () => read(get()))
}

export function useTheme(): ThemeName | undefined {
  return useStyleSnapshot((context) => context.globals.theme, 'themeChange')
}

export function useBreakpointQuery(query: string): boolean {
  return useStyleSnapshot((context) => context.activeBreakpointNames.has(query), 'breakpointsChange')
}

function useActiveBreakpointNames(): ReadonlySet<string> {
  return useStyleSnapshot((context) => context.activeBreakpointNames, 'breakpointsChange')
}

/** The resolved styles. Size changes render the component only if its styles ask for the size. */
export function useStyleProps<Name extends string>(
  defaults: Readonly<Record<Name, StyleValue>>,
  props: object,
): ResolvedStyles<Name> {
  const context = useStyleContext()()
  const resolved = resolveStyleProps(defaults, props, context)
  const events: (keyof StyleEvents)[] = resolved.isResponsive ? ['themeChange', 'breakpointsChange'] : ['themeChange']
  useStyleSnapshot((now) => (resolved.isResponsive ? now : now.configuration), ...events)
  return resolved
}

function withoutKeys(props: object, keys: readonly string[]): Record<string, unknown> {
  return keys.length ? Object.fromEntries(Object.entries(props).filter(([key]) => !keys.includes(key))) : { ...props }
}

type StyleProps<Name extends string> = {
  [Key in Name | `${Name}Left` | `${Name}Right`]?: StyleValue
}

/** For each style prop, its resolved object under the same name. */
export function styles<P, Name extends string>(
  defaults: Readonly<Record<Name, StyleValue>>,
): Enhancer<P, With<P, Record<Name, CSSProperties>>> {
  return (props) => {
    const resolved = useStyleProps(defaults, props as object)
    const rest = withoutKeys(props as object, resolved.sideStyleProps)
    return withFields(rest as P, resolved.styles)
  }
}

/** Resolves its styles with the props it gets and hands plain style objects on. */
function createStyledComponent<Name extends string>(defaults: Readonly<Record<Name, StyleValue>>) {
  type Styled<P> = FunctionComponent<Omit<P, keyof StyleProps<Name>> & StyleProps<Name>>
  function styled<Tag extends keyof JSX.IntrinsicElements>(component: Tag): Styled<ComponentProps<Tag>>
  function styled<P extends object>(component: ComponentType<P>): Styled<P>
  function styled(component: string | ComponentType<object>): FunctionComponent<object> {
    const enhance = styles<object, Name>(defaults)
    return (props) => createElement(component as string, enhance(props))
  }
  return styled
}

export const styledElement = createStyledComponent({ style: null })

export function style<P>(base: StyleValue): Enhancer<P, With<P, { style: CSSProperties }>> {
  return styles<P, 'style'>({ style: base })
}

export function breakpoints<P, Name extends string>(
  name: Name,
): Enhancer<P, With<P, Record<Name, ReadonlySet<string>>>> {
  return (props) => withFields(props, { [name]: useActiveBreakpointNames() })
}

export function breakpointMatch<P, Name extends string>(
  name: Name,
  query: string,
): Enhancer<P, With<P, Record<Name, boolean>>> {
  return (props) => withFields(props, { [name]: useBreakpointQuery(query) })
}
