/*
 * Puts a dialog between a press and its effect. For a missing right, the control's click handler
 * gives way to one that opens an explanation; for a link that asks first, the press opens a
 * question that carries the caller's handlers. In both cases the control and its dialog are drawn
 * side by side and share one dialog state.
 */
import { type ComponentProps, createElement, type ElementType, type MouseEvent, type ReactNode } from 'react'
import { cx } from '../../style/class-names'
import { useDialogState } from '../dialog/dialog-state'
import { Button, Link } from './button-parts'
import { type LegacyConfirmProps, LegacyDialog } from './legacy-dialog'

interface WithPermissionProps {
  component?: ElementType | undefined
  /** What the user may not do; empty when they may. */
  notPermitted?: string | undefined
  onClick?: ((event: MouseEvent) => unknown) | undefined
  propsWhenNotPermitted?: object | undefined
  /** Props that would act, such as a link's target */
  unpermittedProps?: readonly string[] | undefined
  className?: string | undefined
  permittedClassName?: string | undefined
  notPermittedClassName?: string | undefined
  dialogComponent?: ElementType | undefined
  onNotPermittedDialogClose?: (() => void) | undefined
  children?: ReactNode
  [prop: string]: unknown
}

/** Says which right is missing, in place of doing what it can't. */
export function WithPermission({
  component = Button,
  notPermitted,
  onClick,
  propsWhenNotPermitted,
  unpermittedProps = [],
  className,
  permittedClassName,
  notPermittedClassName = 'faded',
  dialogComponent: PermissionDialog = LegacyDialog.Permission,
  onNotPermittedDialogClose,
  ...rest
}: WithPermissionProps) {
  // Stands before the early return, since hooks must run in the same order with and without the
  // right.
  const dialog = useDialogState('permissionDialog')
  if (!notPermitted) return createElement(component, { ...rest, onClick, className: cx(className, permittedClassName) })
  // With 'href' in unpermittedProps, a link given href and target keeps only target.
  // propsWhenNotPermitted is spread later and can put a name back.
  const allowed = Object.fromEntries(Object.entries(rest).filter(([name]) => !unpermittedProps.includes(name)))
  const props = {
    ...allowed,
    ...propsWhenNotPermitted,
    // Comes after both spreads, so neither can replace it. The caller's onClick is not called.
    onClick: (event: MouseEvent) => dialog.open(event),
    className: cx(className, notPermittedClassName),
  }
  return (
    <>
      {createElement(component, props)}
      <PermissionDialog dialog={dialog} placement="bottom" label={notPermitted} onClose={onNotPermittedDialogClose} />
    </>
  )
}

/**
 * The props of a single use override the fixed ones, but not the component. Call this outside of
 * drawing: each call makes a new component type, which React would mount afresh.
 */
export const withPermission = (Component: ElementType, fixed: Partial<WithPermissionProps> = {}) =>
  function Permitted(props: Omit<WithPermissionProps, 'component'>) {
    return <WithPermission {...fixed} {...props} component={Component} />
  }

type QuestionProps = Pick<
  LegacyConfirmProps,
  'title' | 'onCancel' | 'onConfirm' | 'placement' | 'cancelText' | 'confirmText' | 'confirmButton'
>

/**
 * Where names collide, the question wins: title is the question's, not the link's tooltip, while
 * className stays with the link.
 */
interface ConfirmLinkProps extends QuestionProps, Omit<ComponentProps<typeof Link>, keyof QuestionProps> {
  dialogClassName?: string | undefined
  dialogProps?: Partial<LegacyConfirmProps> | undefined
}

/** A link that asks first */
export function ConfirmLink({
  title,
  onCancel,
  onConfirm,
  placement = 'top',
  cancelText,
  confirmText,
  confirmButton,
  dialogClassName,
  dialogProps,
  component = Link,
  ...rest
}: ConfirmLinkProps) {
  const dialog = useDialogState('confirmDialog')
  // dialogProps is spread after these and can override them, but not the shared dialog state.
  const question = { title, onCancel, onConfirm, placement, cancelText, confirmText, confirmButton }
  return (
    <>
      <LegacyDialog.Toggle {...rest} dialog={dialog} component={component} isAnchor />
      <LegacyDialog.Confirm withArrow {...question} className={dialogClassName} {...dialogProps} dialog={dialog} />
    </>
  )
}
