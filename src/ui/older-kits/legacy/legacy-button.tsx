import { type ComponentProps, type CSSProperties, createElement, type ElementType, type MouseEvent } from 'react'
import { usePress } from '../../kit/button/press'
import { RouterLink } from '../../kit/link'
import { cx } from '../../style/class-names'
import { defineVariants, type VariantProps } from '../../style/variants'
import { DESIGN_TOKENS } from '../classic-tokens'
import { type IconSource, LegacyIcon, LegacyLoading } from './legacy-icon'
import './legacy.css'

const configuration = {
  flags: ['flat', 'ghost'],
  config: { theme: ['primary', 'grey', 'success', 'danger'], size: ['md', 'sm', 'xs', 'lg', 'xlg'] },
  defaults: { theme: 'primary', size: 'md' },
} as const
const parseVariants = defineVariants(configuration)

const THEMES = {
  primary: [DESIGN_TOKENS['--primary'], DESIGN_TOKENS['--primary-hover']],
  success: [DESIGN_TOKENS['--success'], '#00cf8d'],
  danger: [DESIGN_TOKENS['--danger'], '#ff8866'],
  grey: [DESIGN_TOKENS['--grey-4'], DESIGN_TOKENS['--grey-3']],
} as const

const SIZES: Readonly<Record<string, CSSProperties>> = {
  xs: { height: 26, padding: '0 20px', fontSize: 11 },
  sm: { height: 32, padding: '0 20px', fontSize: 11 },
  md: { height: 40, padding: '0 20px' },
  lg: { height: 48, padding: '0 20px' },
}

export interface LegacyButtonProps
  extends Omit<ComponentProps<'button'>, 'onClick'>,
    VariantProps<typeof configuration> {
  active?: boolean | undefined
  /** Looks enabled, does nothing. */
  inert?: boolean | undefined
  /** Looks disabled, works. */
  disabledEffect?: boolean | undefined
  component?: ElementType | undefined
  onClick?: ((event: MouseEvent) => unknown) | undefined
}

function Button(props: LegacyButtonProps) {
  const [given, { theme, size, flat, ghost }] = parseVariants(props)
  const {
    active,
    inert,
    disabled,
    disabledEffect,
    component = 'button',
    className,
    style,
    ...rest
  } = given as LegacyButtonProps
  const [tone, hover] = theme ? THEMES[theme] : []
  const looks = [
    flat && 'flat',
    ghost && 'ghost',
    active === false && 'inactive',
    (disabled || disabledEffect) && 'faded',
  ]
  return createElement(component, {
    type: 'button',
    ...rest,
    disabled: disabled || inert,
    className: cx('legacy-box legacy-button', looks, className),
    style: { '--text': '#fff', '--tone': tone, '--hover': hover, ...(size && SIZES[size]), ...style },
  })
}

interface LoadingProps {
  loading?: boolean | undefined
}

function LoadingButton({ loading = false, children, ...rest }: LegacyButtonProps & LoadingProps) {
  return (
    <Button {...rest} inert={rest.inert || loading} aria-busy={loading || undefined}>
      {loading ? <LegacyLoading /> : children}
    </Button>
  )
}

/** Waits for what a click has started. */
export const withLoadingHandler = <Props extends Pick<LegacyButtonProps, 'onClick'> & LoadingProps>(
  Component: (props: Props) => React.ReactNode,
) =>
  function WithLoading(props: Props) {
    const { press, isPending } = usePress<MouseEvent>({ onPress: props.onClick })
    return <Component {...props} onClick={press} loading={props.loading || isPending} />
  }

interface IconProps extends LegacyButtonProps {
  icon?: IconSource
}

function ButtonIcon({ icon, children, flat = true, style, ...rest }: IconProps) {
  return (
    <Button flat={flat} {...rest} style={{ aspectRatio: 1, padding: 0, ...style }}>
      {children}
      {LegacyIcon.render(icon)}
    </Button>
  )
}

const LoadingIcon = ({ loading, icon, ...rest }: IconProps & LoadingProps) => (
  <ButtonIcon {...rest} icon={loading ? LegacyLoading : icon} />
)

/** The oldest button, with its relatives */
export const LegacyButton = Object.assign(Button, {
  displayName: 'LegacyButton',
  Group: ({ className, ...rest }: ComponentProps<'div'>) => <div {...rest} className={cx('legacy-group', className)} />,
  Icon: Object.assign(ButtonIcon, {
    Loading: Object.assign(LoadingIcon, { OnClick: withLoadingHandler(LoadingIcon) }),
  }),
  Loading: Object.assign(LoadingButton, { OnClick: withLoadingHandler(LoadingButton) }),
  Anchor: (props: LegacyButtonProps & { to: string }) => <Button component={RouterLink} {...props} />,
})

export interface LegacyLinkProps extends Omit<ComponentProps<'button'>, 'onClick'> {
  component?: ElementType | undefined
  inert?: boolean | undefined
  noDisabledEffect?: boolean | undefined
  onClick?: ((event: MouseEvent) => unknown) | undefined
}

function Link({
  component = 'button',
  disabled = false,
  inert = false,
  noDisabledEffect,
  className,
  ...rest
}: LegacyLinkProps) {
  return createElement(component, {
    ...(component === 'button' && { type: 'button' }),
    ...rest,
    disabled: disabled || inert,
    className: cx('legacy-link', disabled && !noDisabledEffect && 'faded', className),
  })
}

const LinkIcon = ({ icon, children, ...rest }: LegacyLinkProps & { icon?: IconSource }) => (
  <Link {...rest}>
    {children}
    {LegacyIcon.render(icon)}
  </Link>
)

const LoadingLink = ({ loading = false, ...rest }: LegacyLinkProps & LoadingProps) => (
  <LegacyLoading.Content loading={loading} className="inline-block">
    <Link {...rest} disabled={rest.disabled || loading} />
  </LegacyLoading.Content>
)

/** Text that can be pressed, with its relatives */
export const LegacyLink = Object.assign(Link, {
  displayName: 'LegacyLink',
  Icon: LinkIcon,
  Anchor: (props: LegacyLinkProps & { to: string }) => <Link component={RouterLink} {...props} />,
  Loading: Object.assign(LoadingLink, { OnClick: withLoadingHandler(LoadingLink) }),
})
