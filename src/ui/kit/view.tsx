/*
 * Builds the boxes that the interface is drawn with: components that take any form of style value
 * and draw an element or component of the caller's choice. `makeView` makes the basic ones, which
 * resolve their styles through the style engine and pass all other props on. The text, message and
 * breakpoint variants are built on these boxes and hung on one `View` object as its properties.
 */
import {
  type ComponentProps,
  type ComponentType,
  createElement,
  type ElementType,
  type FunctionComponent,
  type ReactNode,
} from 'react'
import { T, type TProps } from '../messages/lookup'
import { styledElement, useBreakpointQuery, useStyleProps } from '../style/engine'
import type { StyleValue } from '../style/style-values'

interface StyleProps {
  style?: StyleValue
  /** Resolved before and after `style`. */
  styleLeft?: StyleValue
  styleRight?: StyleValue
}

/** A box takes the props of the element or component that it draws. */
type ViewProps<C extends ElementType> = Omit<ComponentProps<C>, keyof StyleProps | 'component'> &
  StyleProps & { component?: C }

interface ViewComponent<Default extends ElementType> {
  <C extends ElementType = Default>(props: ViewProps<C>): ReactNode
  displayName: string
}

const DEFAULTS = { style: null }

function makeView<Default extends ElementType>(displayName: string, fallback: Default): ViewComponent<Default> {
  const draw = (props: ViewProps<ElementType>) => {
    // The two side styles are taken out so that they don't reach the drawn element.
    // `useStyleProps` still gets them, because it is handed the whole `props`.
    const { component = fallback, styleLeft: _left, styleRight: _right, ...rest } = props
    const { styles } = useStyleProps(DEFAULTS, props)
    return createElement(component as ElementType, { ...rest, style: styles.style })
  }
  return Object.assign(draw as ViewComponent<Default>, { displayName })
}

const Box = makeView('View', 'div')
const TextBox = makeView('Text', 'span')

type TextViewProps = ViewProps<'span'>

const TextView = Object.assign(TextBox, {
  /** For props that take a text or a function that draws it. */
  invoke(content: ReactNode | ((props: TextViewProps) => ReactNode), props: TextViewProps = {}): ReactNode {
    // Every falsy content draws nothing, the number 0 and an empty string included. A function is
    // called with the props and gets no text box around it.
    if (!content) return null
    return typeof content === 'function' ? content(props) : <TextBox {...props}>{content}</TextBox>
  },
})

interface TViewProps extends StyleProps {
  className?: string
  component?: ElementType
  viewProps?: TextViewProps
}

function TView({ style, styleLeft, styleRight, className, component, viewProps, ...rest }: TProps & TViewProps) {
  // Spread after `viewProps`, so these five keys replace the ones in there even when they are
  // undefined.
  const own = { component, style, styleLeft, styleRight, className }
  return (
    <TextBox {...viewProps} {...own}>
      <T {...(rest as TProps)} />
    </TextBox>
  )
}

function ChildrenOnly({ children }: { children?: ReactNode }) {
  return children ? children : null
}

interface BreakpointProps extends StyleProps {
  query: string
  /** Draws the content in both states. */
  render?: (props: Record<string, unknown> & { matches: boolean }) => ReactNode
  component?: ElementType
  /** Shown while the breakpoint isn't active. */
  complement?: ReactNode
  complementComponent?: ElementType
  children?: ReactNode
  [prop: string]: unknown
}

function Breakpoint({
  query,
  render,
  component,
  complement,
  complementComponent,
  children,
  ...rest
}: BreakpointProps): ReactNode {
  // Read before any branch, as a hook must run on every render.
  const matches = useBreakpointQuery(query)
  const content = render ? render({ matches, ...rest }) : children
  // Outside the breakpoint, `complementComponent` comes before `component`, and `component` is
  // drawn only around a truthy `complement`. So `View.Phone` with children alone draws a box with
  // them on a match and null otherwise. The last line has no wrapper: `rest` is dropped there
  // unless `render` took it.
  if (component && matches) return createElement(component, rest, content)
  if (complementComponent && !matches) return createElement(complementComponent, rest, complement ?? content)
  if (component && complement) return createElement(component, rest, complement)
  return (matches || render ? content : complement) ?? null
}

type QueryProps = Partial<BreakpointProps>

function forBreakpoint(query: string) {
  // The caller's props come last, so a `component` given to `View.Phone` replaces the box.
  // `Fragment` wraps in `ChildrenOnly`, which adds no element of its own.
  const make =
    (component: ElementType): FunctionComponent<QueryProps> =>
    (props) => <Breakpoint query={query} component={component} {...props} />
  return Object.assign(make(Box as ElementType), { Fragment: make(ChildrenOnly) })
}

interface GenericProps {
  component: ComponentType<Record<string, unknown>>
  innerComponent?: ElementType
  [prop: string]: unknown
}

function Generic({ component: Component, innerComponent, ...rest }: GenericProps) {
  // `component` says what to draw here, so the drawn component's own `component` prop has to
  // arrive under the name `innerComponent`. Without it no such prop is passed at all.
  return <Component {...rest} {...(innerComponent && { component: innerComponent })} />
}

/** The box whose `style` takes every form of the style engine, with its relatives. */
export const View = Object.assign(Box, {
  Text: TextView,
  Form: makeView('Form', 'form'),
  Button: styledElement('button'),
  T: Object.assign(TView, { Fragment: T }),
  Breakpoint,
  Fragment: ChildrenOnly,
  Mobile: forBreakpoint('mobile'),
  Phone: forBreakpoint('phone'),
  Tablet: forBreakpoint('tablet'),
  Laptop: forBreakpoint('laptop'),
  Desktop: forBreakpoint('desktop'),
  Monitor: forBreakpoint('monitor'),
  Generic,
})
