/*
 * Renders a link, or any component in its place, that moves through the application's history
 * without loading a page. The current address comes from a subscription to the history, so each
 * anchor renders again when it changes. From this address and its own target it derives two
 * separate states: active, which picks the class, and inert, which takes the address away and
 * stops presses.
 */
import { createElement, type ElementType, type MouseEvent, type ReactNode, type Ref, useSyncExternalStore } from 'react'
import { getHistory, type LocationTarget } from '@/core/navigation/browser-history'
import { toLocation } from '../../composer/navigation'
import { cx } from '../../style/class-names'

export interface RouterAnchorProps {
  to?: LocationTarget | undefined
  /** An address outside the application */
  href?: string | undefined
  action?: 'push' | 'replace' | undefined
  onClick?: ((event: MouseEvent) => unknown) | undefined
  disabled?: boolean | undefined
  inert?: boolean | undefined
  active?: boolean | undefined
  /** Active only where the whole address is the same, not the path alone */
  strict?: boolean | undefined
  activeClassName?: string | undefined
  inactiveClassName?: string | undefined
  className?: string | undefined
  component?: ElementType | undefined
  renderChildren?: ((state: { isActive: boolean }) => ReactNode) | undefined
  innerRef?: Ref<HTMLElement> | undefined
  children?: ReactNode
  [prop: string]: unknown
}

/** With these the browser opens another tab or window. */
const isForBrowser = (event: MouseEvent) => event.ctrlKey || event.metaKey || event.shiftKey

/** A link that knows whether the user is where it leads; there it does nothing. */
export function RouterAnchor({
  to,
  href,
  action,
  onClick,
  disabled = false,
  inert = false,
  active,
  strict = false,
  activeClassName,
  inactiveClassName,
  className,
  component = 'a',
  renderChildren,
  innerRef,
  children,
  ...rest
}: RouterAnchorProps) {
  const history = getHistory()
  // The snapshot is a string, which compares by value; a fresh object each time would make React
  // render without end.
  const here = useSyncExternalStore(history.listen, () => history.createHref(history.location))
  const location = to === undefined ? undefined : toLocation(to)
  // `href` wins over `to`; with neither the address is empty.
  const address = href ?? (location ? history.createHref(location) : '')
  // A link with a handler stays alive on its own address, because the handler may still have
  // something to do.
  const isInert = inert || (!onClick && address === here)
  // At /plans?page=2 a link to /plans is active by its path, but its address differs, so it isn't
  // inert and a press still drops the query.
  const isSamePlace = location && !strict ? location.pathname === history.location.pathname : address === here
  const isActive = active ?? isSamePlace

  function follow(event: MouseEvent) {
    // Returns before onClick, so a disabled or inert link tells nobody of the press.
    if (disabled || isInert) return event.preventDefault()
    // An `href` and presses with a modifier key are left to the browser; onClick is called for
    // them all the same.
    if (location && href === undefined && !isForBrowser(event)) {
      event.preventDefault()
      history[action === 'replace' ? 'replace' : 'push'](location, location.state)
    }
    onClick?.(event)
  }
  // The caller's own props come first and can't replace those below. `inert` goes to components
  // alone: on a plain tag it would be the HTML attribute, which shuts an element off from pointer
  // and focus.
  const props = {
    ...rest,
    ...(innerRef && { ref: innerRef }),
    ...(typeof component !== 'string' && { inert: isInert }),
    href: disabled || isInert ? undefined : address,
    'aria-disabled': disabled || undefined,
    className: cx(className, isActive ? activeClassName : inactiveClassName),
    onClick: follow,
  }
  // Children and the result of renderChildren are both drawn, in this order.
  return createElement(component, props, children, renderChildren?.({ isActive }))
}
RouterAnchor.displayName = 'Anchor'
