/*
 * Builds two families of press targets by attaching variants to Button and Link as static members.
 * Object.assign writes onto the imported components themselves, so LegacyButton and Button are one
 * and the same object. Anchor variants are the ordinary components with RouterAnchor as their
 * `component`, which turns a press into navigation. Variants for loading and permission come from
 * wrapping a component while the module loads, so their identity holds between renders and React
 * doesn't remount them.
 */
import type { ComponentProps, ElementType, MouseEvent, ReactNode } from 'react'
import { useStoreSelector } from '@/core/store/access'
import { cx } from '../../style/class-names'
import { messageError, messageSuccess } from '../../toasts/toasts-slice'
import {
  Button,
  ButtonIcon,
  type IconProps,
  type LegacyButtonProps,
  type LegacyLinkProps,
  Link,
  LinkIcon,
  type LinkIconProps,
  LoadingButton,
  type LoadingProps,
  withLoadingHandler,
} from './button-parts'
import { Box } from './legacy-box'
import { LegacyIcon, LegacyLoading } from './legacy-icon'
import { RouterAnchor, type RouterAnchorProps } from './router-anchor'
import { ConfirmLink, withPermission } from './with-permission'

/**
 * Picked by name, so the index signature of RouterAnchorProps, which would admit any prop, stays
 * out.
 */
type Target = Pick<RouterAnchorProps, 'to' | 'href' | 'action' | 'strict'>

/**
 * The spinner takes the place of the icon as a component, which an icon source may be as well as a
 * name. Nothing here disables the button meanwhile.
 */
const LoadingIcon = ({ loading, icon, ...rest }: IconProps & LoadingProps) => (
  <ButtonIcon {...rest} icon={loading ? LegacyLoading : icon} />
)

interface CollapseIconProps extends IconProps {
  label?: ReactNode
}

/** On a phone only its icon is left. */
function CollapseIcon({ icon, iconClassName, label, children, ...rest }: CollapseIconProps) {
  const isSmallest = useStoreSelector((state) => state.ui.breakpoint) === 0
  if (isSmallest) {
    // Only a string can serve as aria-label; a label made of elements is dropped in this form. An
    // aria-label from the caller comes later in the props and wins.
    const name = typeof label === 'string' ? label : undefined
    return (
      <ButtonIcon aria-label={name} {...rest} icon={icon} iconClassName={iconClassName}>
        {children}
      </ButtonIcon>
    )
  }
  return (
    <Button {...rest}>
      {LegacyIcon.render(icon, { className: cx('mr-2', iconClassName) })} {label}
      {children}
    </Button>
  )
}

const ButtonAnchor = (props: LegacyButtonProps & Target) => <Button {...props} component={RouterAnchor} />
const CollapseAnchor = (props: CollapseIconProps & Target) => <CollapseIcon {...props} component={RouterAnchor} />

const FADED = { propsWhenNotPermitted: { disabledEffect: true } }
/**
 * These are the two props from which RouterAnchor derives its address; `action` and `strict` lead
 * nowhere by themselves.
 */
const GOES_NOWHERE = { unpermittedProps: ['to', 'href'] }

/** The oldest button, with its relatives */
export const LegacyButton = Object.assign(Button, {
  displayName: 'LegacyButton',
  Group: ({
    className,
    component: Component = 'div',
    ...rest
  }: ComponentProps<'div'> & { component?: ElementType }) => (
    <Component {...rest} className={cx('legacy-group', className)} />
  ),
  Icon: Object.assign(ButtonIcon, {
    Loading: Object.assign(LoadingIcon, { OnClick: withLoadingHandler(LoadingIcon) }),
  }),
  Loading: Object.assign(LoadingButton, { OnClick: withLoadingHandler(LoadingButton) }),
  CollapseIcon,
  WithPermission: withPermission(Button, FADED),
  Anchor: Object.assign(ButtonAnchor, {
    Icon: (props: IconProps & Target) => <ButtonIcon {...props} component={RouterAnchor} />,
    Loading: (props: LegacyButtonProps & LoadingProps & Target) => (
      <LoadingButton {...props} component={RouterAnchor} />
    ),
    CollapseIcon: Object.assign(CollapseAnchor, {
      WithPermission: withPermission(CollapseAnchor, { ...FADED, ...GOES_NOWHERE }),
    }),
    WithPermission: withPermission(ButtonAnchor, { ...FADED, ...GOES_NOWHERE }),
  }),
})

/**
 * A link that is both disabled and loading shows no spinner but stays disabled. The link has to be
 * disabled here because LegacyLoading.Content merely fades what it holds and would let a second
 * press through.
 */
const LoadingLink = ({ loading = false, loadingDelay, ...rest }: LegacyLinkProps & LoadingProps) => (
  <LegacyLoading.Content loading={loading && !rest.disabled} loadingDelay={loadingDelay} className="inline-block">
    <Link {...rest} disabled={rest.disabled || loading} />
  </LegacyLoading.Content>
)
const LoadingOnClick = withLoadingHandler(LoadingLink)
const LoadingWithPermission = withPermission(LoadingOnClick)

const LinkAnchor = (props: LegacyLinkProps & Target) => <Link {...props} component={RouterAnchor} />
/**
 * Made once and reachable under two names, LegacyLink.Anchor.WithPermission and
 * LegacyLink.WithPermission.Anchor. Wrapping again for the second name would give React two
 * different component types.
 */
const AnchorWithPermission = withPermission(LinkAnchor, GOES_NOWHERE)
const IconWithPermission = withPermission(LinkIcon)

interface MessageLinkProps extends LegacyLinkProps {
  errorMessage?: string | undefined
  successMessage?: string | undefined
}

/**
 * The messages go out before onClick runs, whatever comes of it, and both appear if both are
 * given. The result of onClick is returned, so a promise from it isn't lost to the caller.
 */
function MessageLink({ errorMessage, successMessage, onClick, ...rest }: MessageLinkProps) {
  function tell(event: MouseEvent) {
    if (errorMessage) messageError(errorMessage)
    if (successMessage) messageSuccess(successMessage)
    return onClick?.(event)
  }
  return <Link {...rest} onClick={tell} />
}

/** Text that can be pressed, with its relatives */
export const LegacyLink = Object.assign(Link, {
  displayName: 'LegacyLink',
  Icon: Object.assign(LinkIcon, { WithPermission: IconWithPermission }),
  Box: (props: Omit<ComponentProps<typeof Box>, 'component'>) => <Box {...props} component={Link} />,
  Anchor: Object.assign(LinkAnchor, {
    Icon: (props: LinkIconProps & Target) => <LinkIcon {...props} component={RouterAnchor} />,
    WithPermission: AnchorWithPermission,
  }),
  WithPermission: Object.assign(withPermission(Link), {
    Icon: IconWithPermission,
    Anchor: AnchorWithPermission,
    Loading: LoadingWithPermission,
  }),
  Loading: Object.assign(LoadingLink, { OnClick: LoadingOnClick, WithPermission: LoadingWithPermission }),
  Confirm: ConfirmLink,
  Message: MessageLink,
})
