import { createElement, type ElementType, type MouseEvent, type ReactNode } from 'react'
import { View } from '../../kit/view'
import { cx } from '../../style/class-names'
import type { StyleValue } from '../../style/style-values'
import { ClassicConfirmDialog, type ClassicConfirmDialogProps, ConfirmButton } from '../dialog/classic-confirm'
import { ClassicDialog, type ClassicDialogProps } from '../dialog/classic-dialog'
import { type DialogState, useDialogState } from '../dialog/dialog-state'
import { LegacyButton, type LegacyButtonProps, LegacyLink } from './legacy-button'
import { LegacyIcon } from './legacy-icon'

const BOX: StyleValue = {
  color: '#2b313c',
  background: '#fff',
  border: '1px solid #f9f9f9',
  borderRadius: 5,
  boxShadow: '0 2px 3px #97a0ad4d',
}

/** The dialog of the oldest screens: the classic one in another box */
function Dialog({ style, ...rest }: ClassicDialogProps) {
  return <ClassicDialog screenMargin={16} {...rest} style={[BOX, style]} />
}

interface PermissionProps extends ClassicDialogProps {
  dialog: DialogState
  /** What is not allowed: it ends the sentence. */
  label?: ReactNode
}

function Permission({ dialog, label, children, ...rest }: PermissionProps) {
  return (
    <Dialog {...rest} dialog={dialog}>
      <View style={['p-5', { width: 375, maxWidth: '100%' }]}>
        <View style="flex items-center justify-between mb-4">
          <b style={{ color: '#c4341c' }}>
            <LegacyIcon icon="new/error" className="inline-block" /> Permission error
          </b>
          <LegacyLink.Icon icon="new/cancel" aria-label="Close" onClick={() => dialog.close()} />
        </View>
        {label && <p>You do not have permission to {label}.</p>}
        {children}
        <p className="mt-2">Please contact your administrator.</p>
      </View>
    </Dialog>
  )
}

interface DeleteProps extends ClassicConfirmDialogProps {
  subtitle?: ReactNode
}

const Delete = ({ subtitle, title = <>Deleting {subtitle}</>, children, ...rest }: DeleteProps) => (
  <ClassicConfirmDialog
    {...rest}
    title={title}
    description={
      <>
        Are you sure you want to delete <b>{children as ReactNode}</b>? This action cannot be undone.
      </>
    }
  />
)

interface WithHeaderProps extends ClassicDialogProps {
  dialog: DialogState
  title?: ReactNode
}

const WithHeader = ({ dialog, title, children, ...rest }: WithHeaderProps) => (
  <Dialog {...rest} dialog={dialog}>
    <View style={['flex items-center justify-between p-5', { height: 48, color: '#fff', background: '#15191f' }]}>
      {title}
      <LegacyLink.Icon icon="new/cancel" aria-label="Close" onClick={() => dialog.close()} />
    </View>
    {children}
  </Dialog>
)

export const LegacyDialog = Object.assign(Dialog, {
  displayName: 'LegacyDialog',
  Anchor: ClassicDialog.Anchor,
  Toggle: ClassicDialog.Toggle,
  withDialog: ClassicDialog.withDialog,
  withAnchor: ClassicDialog.withAnchor,
  Permission,
  Confirm: Object.assign(ClassicConfirmDialog, { Delete }),
  WithHeader,
})

interface WithPermissionProps extends Omit<LegacyButtonProps, 'component'> {
  component?: ElementType | undefined
  /** What the user may not do; empty when they may. */
  notPermitted?: string | undefined
}

/** Says which right is missing, in place of doing what it can't. */
export function WithPermission({ component = LegacyButton, notPermitted, onClick, ...rest }: WithPermissionProps) {
  const dialog = useDialogState('permissionDialog')
  if (!notPermitted) return createElement(component, { ...rest, onClick })
  const explain = (event: MouseEvent) => dialog.open(event)
  return (
    <>
      {createElement(component, { ...rest, onClick: explain, className: cx('faded', rest.className) })}
      <LegacyDialog.Permission dialog={dialog} mouseAnchor placement="bottom" label={notPermitted} />
    </>
  )
}

/** A link that asks first */
export const ConfirmLink = ConfirmButton
