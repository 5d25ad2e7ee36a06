/*
 * Draws buttons and links for the older screens, with variants for loading and icons. Button turns
 * variant props into classes and CSS custom properties, and LoadingButton and ButtonIcon build on
 * it by passing adjusted props. Link has its own, simpler rules for disabled and inert, and
 * LinkIcon adds an icon to it. Waiting for a click's work is separate: withLoadingHandler wraps a
 * component and feeds its loading prop.
 */
import { type ComponentProps, createElement, type ElementType, type MouseEvent } from 'react'
import { usePress } from '../../kit/button/press'
import { cx } from '../../style/class-names'
import { defineVariants, type VariantProps } from '../../style/variants'
import { DESIGN_TOKENS } from '../classic-tokens'
import { BOX_SIZES, BOX_STYLES, type BoxSizeProps, withBoxSize } from './legacy-box'
import { type IconSource, LegacyIcon, type LegacyIconProps, LegacyLoading } from './legacy-icon'
import { useDelayedState } from './state'
import './legacy.css'

const configuration = {
  flags: ['flat', 'ghost'],
  config: { theme: ['primary', 'grey', 'success', 'danger'], size: BOX_SIZES },
  defaults: { theme: 'primary', size: 'md' },
} as const
const parseVariants = defineVariants(configuration)

/**
 * For each theme the resting color and the hover color, in the order in which Button takes them
 * apart.
 */
const THEMES = {
  primary: [DESIGN_TOKENS['--primary'], DESIGN_TOKENS['--primary-hover']],
  success: [DESIGN_TOKENS['--success'], '#00cf8d'],
  danger: [DESIGN_TOKENS['--danger'], '#ff8866'],
  grey: [DESIGN_TOKENS['--grey-4'], DESIGN_TOKENS['--grey-3']],
} as const

export interface LegacyButtonProps
  extends Omit<ComponentProps<'button'>, 'onClick'>,
    VariantProps<typeof configuration> {
  active?: boolean | undefined
  activeClassName?: string | undefined
  /** Looks enabled, does nothing. */
  inert?: boolean | undefined
  /** Looks disabled, works. */
  disabledEffect?: boolean | undefined
  component?: ElementType | undefined
  onClick?: ((event: MouseEvent) => unknown) | undefined
}

export function Button(props: LegacyButtonProps) {
  const [given, { theme, size, flat, ghost }] = parseVariants(props)
  const {
    active,
    activeClassName,
    inert,
    disabled,
    disabledEffect,
    component = 'button',
    className,
    style,
    ...rest
  } = given as LegacyButtonProps
  // Without a theme both are undefined, and neither custom property is set.
  const [tone, hover] = theme ? THEMES[theme] : []
  // Active has three states: true adds the active classes, false adds "inactive", and undefined
  // adds nothing.
  const looks = [
    flat && 'flat',
    ghost && 'ghost',
    active === false && 'inactive',
    active && ['active', activeClassName],
    (disabled || disabledEffect) && 'faded',
  ]
  // The type comes before the caller's props, so "submit" can still be asked for; without it a
  // plain button inside a form would submit. Inert disables the element too but doesn't add
  // "faded", which is how it keeps its enabled look. The caller's style is last and can replace
  // size and colors.
  return createElement(component, {
    ...(component === 'button' && { type: 'button' }),
    ...rest,
    disabled: disabled || inert,
    className: cx('legacy-box legacy-button', looks, className),
    style: { '--text': '#fff', '--tone': tone, '--hover': hover, ...(size && BOX_STYLES[size]), ...style },
  })
}

export interface LoadingProps {
  loading?: boolean | undefined
  /** What is done within these milliseconds never shows as loading. */
  loadingDelay?: number | undefined
}

export function LoadingButton(props: LegacyButtonProps & LoadingProps) {
  const { loadingDelay = 0 } = props
  // Only loading that turns on is held back. With a delay of 200, going from false to true answers
  // true; going from true to false answers false, so the end shows at once. A delay of 0 makes the
  // answer falsy in both cases.
  const delayed = useDelayedState(
    props,
    ({ loading }, previous) => ({ loading: loadingDelay && loading && !previous.loading }),
    loadingDelay,
  )
  const { loading = false, loadingDelay: _, children, ...rest } = delayed
  // While loading, the button is inert and so takes no second click, without looking faded. A
  // disabled one keeps its children instead of the loading sign.
  return (
    <Button {...rest} inert={rest.inert || loading} aria-busy={loading || undefined}>
      {loading && !rest.disabled ? <LegacyLoading /> : children}
    </Button>
  )
}

/** Waits for what a click has started. */
export const withLoadingHandler = <Props extends Pick<LegacyButtonProps, 'onClick'> & LoadingProps>(
  Component: (props: Props) => React.ReactNode,
) =>
  function WithLoading(props: Props) {
    const { press, isPending } = usePress<MouseEvent>({ onPress: props.onClick })
    // These two follow the spread because they must replace the caller's: clicks have to pass
    // through press, or isPending would know nothing of them. A loading given from outside still
    // counts.
    return <Component {...props} onClick={press} loading={props.loading || isPending} />
  }

export interface IconProps extends LegacyButtonProps {
  icon?: IconSource
  iconClassName?: string | undefined
}

/** A square button */
export function ButtonIcon({ icon, iconClassName, children, flat = true, style, ...rest }: IconProps) {
  return (
    <Button flat={flat} {...rest} style={{ aspectRatio: 1, padding: 0, ...style }}>
      {children}
      {LegacyIcon.render(icon, { className: iconClassName })}
    </Button>
  )
}

export interface LegacyLinkProps extends Omit<ComponentProps<'button'>, 'onClick'> {
  component?: ElementType | undefined
  inert?: boolean | undefined
  noDisabledEffect?: boolean | undefined
  active?: boolean | undefined
  activeClassName?: string | undefined
  inactiveClassName?: string | undefined
  withoutLinkStyling?: boolean | undefined
  onClick?: ((event: MouseEvent) => unknown) | undefined
}

export function Link({
  component = 'button',
  disabled = false,
  inert = false,
  noDisabledEffect = false,
  active,
  activeClassName,
  inactiveClassName,
  withoutLinkStyling = false,
  className,
  onClick,
  ...rest
}: LegacyLinkProps) {
  // The inactive class needs an explicit false; a link whose active is undefined gets neither of
  // the two classes.
  const looks = [
    !withoutLinkStyling && 'legacy-link',
    disabled && !noDisabledEffect && 'faded',
    inert && 'inert',
    active && activeClassName,
    active === false && inactiveClassName,
  ]
  return createElement(component, {
    ...(component === 'button' && { type: 'button' }),
    ...rest,
    // Only a button keeps clicks to itself while it is disabled.
    onClick: disabled ? undefined : onClick,
    disabled: disabled || inert,
    className: cx(looks, className),
  })
}

export interface LinkIconProps extends LegacyLinkProps, BoxSizeProps {
  icon?: IconSource
  iconLeftSide?: boolean | undefined
  iconClassName?: string | undefined
  iconProps?: LegacyIconProps | undefined
}

/**
 * Has no fallback, unlike the reader of Box, so a link without a size leaves that of its icon
 * open.
 */
const readSize = withBoxSize()

export function LinkIcon(props: LinkIconProps) {
  // Takes the size flags out of the props, so they don't end up as attributes on the link's
  // element.
  const { icon, iconLeftSide = false, iconClassName, iconProps, size, children, ...rest } = readSize(props)
  // An xlg is not passed on to the icon. As iconProps come last, they can replace both size and
  // class name.
  const drawn = LegacyIcon.render(icon, {
    ...(size && size !== 'xlg' && { size }),
    className: iconClassName,
    ...iconProps,
  })
  return (
    <Link {...rest}>
      {iconLeftSide && drawn}
      {children}
      {!iconLeftSide && drawn}
    </Link>
  )
}
