import { type ElementType, type ReactNode, type SyntheticEvent, useId, useState } from 'react'
import { ClassicTransition } from '../../kit/transition/transition'
import { View } from '../../kit/view'
import { useBreakpointQuery } from '../../style/engine'
import type { StyleValue } from '../../style/style-values'
import { ClassicButtonCore, type ClassicButtonProps } from '../button/classic-button-core'
import { readableText } from '../readable-colors'
import { ClassicDialog, type ClassicDialogProps } from './classic-dialog'
import { ClassicModal } from './classic-modal'
import { type DialogState, useDialogState } from './dialog-state'

interface Question {
  title?: ReactNode
  description?: ReactNode
  cancelText?: ReactNode
  confirmText?: ReactNode
  /** In place of the confirm button */
  confirmButton?: ReactNode
  onConfirm?: ((event: SyntheticEvent) => unknown) | undefined
}

interface ConfirmContentProps extends Question {
  dialog: DialogState
}

/** Does what was confirmed; when that fails, the question stays and says why. */
export function useConfirm(onConfirm: Question['onConfirm']) {
  const [failure, setFailure] = useState<string>()
  async function confirm(event: SyntheticEvent) {
    setFailure(undefined)
    try {
      await onConfirm?.(event)
    } catch (error) {
      setFailure(error instanceof Error && error.message ? error.message : 'Something went wrong.')
      throw error
    }
  }
  const notice = failure && (
    <View role="alert" style={['w-full mt-4 text-sm', readableText('danger-dark')]}>
      That did not work: {failure} You can try again.
    </View>
  )
  return { confirm, notice }
}

/** The question and its two answers. */
function ConfirmContent({
  dialog,
  title = 'Are you sure?',
  description = 'This action cannot be undone',
  cancelText = 'Cancel',
  confirmText = 'Confirm',
  confirmButton,
  onConfirm,
}: ConfirmContentProps) {
  const id = useId()
  const { confirm, notice } = useConfirm(onConfirm)
  return (
    <View style="user-select-none" role="alertdialog" aria-labelledby={`${id}t`} aria-describedby={`${id}d`}>
      <View id={`${id}t`} style="w-full text-shade-7 text-lg font-bold">
        {title}
      </View>
      <View id={`${id}d`} style="w-full mt-4 text-shade-5">
        {description}
      </View>
      {notice}
      <View style="flex-center justify-end w-full mt-6">
        <ClassicDialog.Toggle dialog={dialog} component={ClassicButtonCore} text={cancelText} style="mr-5" />
        {confirmButton ?? <ClassicButtonCore md danger plain text={confirmText} onPress={confirm} />}
      </View>
    </View>
  )
}

const BOX = 'p-5 min-w-9 max-w-10 border border-shade-1 bg-drop-1 shadow-sm'

type ClassicConfirmDialogProps = Omit<ClassicDialogProps, keyof Question> & Question & { dialog: DialogState }

/** Asks before something is done. Closing it is left to whoever answers. */
function ClassicConfirmDialog({
  dialog,
  onConfirm,
  title,
  description,
  cancelText,
  confirmText,
  confirmButton,
  children,
  ...rest
}: ClassicConfirmDialogProps) {
  const isModal = useBreakpointQuery('mobile')
  const question = { dialog, onConfirm, title, description, cancelText, confirmText, confirmButton }
  const content = (
    <>
      <ConfirmContent {...question} />
      {children as ReactNode}
    </>
  )
  if (!isModal) {
    return (
      <ClassicDialog dialog={dialog} withArrow mouseAnchor marginLeft={0} style={`${BOX} rounded-lg`} {...rest}>
        {content}
      </ClassicDialog>
    )
  }
  return (
    <ClassicModal
      dialog={dialog}
      styleRight={['w-full h-full', { backgroundColor: 'rgba(0,0,0,0.666)' }]}
      bodyStyle="flex-center h-full w-full"
      transition="fade"
      {...rest}
    >
      <ClassicTransition name="popFadeSmall" component={View} style={`${BOX} rounded-md`}>
        {content}
      </ClassicTransition>
    </ClassicModal>
  )
}

export interface ConfirmButtonProps extends ClassicButtonProps, Question {
  placement?: string
  dialogProps?: Partial<ClassicDialogProps>
  dialogStyle?: StyleValue
  dialogClassName?: string
  component?: ElementType
}

/** A button that asks first, and waits with closing the question until what was confirmed is done. */
export function ConfirmButton({
  onConfirm,
  title,
  description,
  cancelText,
  confirmText,
  confirmButton,
  onCancel: _onCancel,
  placement = 'top',
  dialogProps,
  dialogStyle,
  dialogClassName,
  component = ClassicButtonCore,
  children,
  ...rest
}: ConfirmButtonProps) {
  const dialog = useDialogState('confirmDialog')
  async function confirm(event: SyntheticEvent) {
    await onConfirm?.(event)
    dialog.close()
  }
  return (
    <>
      <ClassicDialog.Toggle dialog={dialog} isAnchor component={component} {...rest}>
        {children}
      </ClassicDialog.Toggle>
      <ClassicConfirmDialog
        {...{ dialog, title, description, cancelText, confirmText, confirmButton, placement }}
        onConfirm={confirm}
        style={dialogStyle}
        className={dialogClassName}
        {...dialogProps}
      />
    </>
  )
}
