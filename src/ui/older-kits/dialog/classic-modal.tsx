import type { ElementType, ReactNode } from 'react'
import { useBackButtonHandler } from '../../kit/back-button'
import { View } from '../../kit/view'
import { useBreakpointQuery } from '../../style/engine'
import type { StyleValue } from '../../style/style-values'
import { ClassicIconButton, type ClassicIconButtonProps } from '../button/classic-icon-button'
import { ClassicDialog, type ClassicDialogProps } from './classic-dialog'
import { type DialogState, withDialog } from './dialog-state'

export interface ClassicModalProps extends ClassicDialogProps {
  header?: ReactNode
  footer?: ReactNode
  bodyStyle?: StyleValue
  footerStyle?: StyleValue
  headerStyle?: StyleValue
  headerBodyStyle?: StyleValue
  closeStyle?: StyleValue
  withoutBackdrop?: boolean | undefined
}

const ROOM = { maxWidth: 'calc(100vw - 32px)', maxHeight: 'calc(100vh - 32px)' }

/** A window in the middle of the screen; on small screens it fills the screen. */
export function ClassicModal({
  header,
  footer,
  children,
  bodyStyle,
  footerStyle,
  headerStyle,
  headerBodyStyle,
  closeStyle,
  containerStyle,
  withoutBackdrop = false,
  ...rest
}: ClassicModalProps) {
  const isWide = useBreakpointQuery('tablet')
  const isLarge = useBreakpointQuery('laptop')
  return (
    <ClassicDialog
      bodyAnchor
      placement="center"
      screenMargin={0}
      notIsolated
      withBackdrop={!withoutBackdrop}
      transition={isWide ? 'popFadeSmall' : 'slideFadeTopSmall'}
      style="bg-drop-2 full tablet:shadow-md laptop:rounded-lg text-shade-7 transform-center"
      containerStyle={[isLarge && ROOM, 'w-full h-full laptop:w-2/3 laptop:h-auto', containerStyle]}
      {...rest}
    >
      {header && (
        <View style={['flex items-center pl-5', headerStyle]}>
          <View style={['p-5 text-lg', { flex: 1 }, headerBodyStyle]}>{header}</View>
          <ModalClose dialog={rest.dialog} style={closeStyle} />
        </View>
      )}
      <View style={['p-6', bodyStyle]}>{children}</View>
      {footer && <View style={['p-6 flex items-center justify-end', footerStyle]}>{footer}</View>}
    </ClassicDialog>
  )
}

interface ModalCloseProps extends Partial<ClassicIconButtonProps> {
  dialog?: DialogState | undefined
  component?: ElementType
}

/** The cross that closes a dialog; so does the phone's back button while the cross is there. */
function ModalClose({ dialog, component = ClassicIconButton, ...rest }: ModalCloseProps) {
  useBackButtonHandler(() => (dialog ? dialog.close() : rest.onPress?.(undefined as never)))
  const look = {
    icon: 'cross',
    'aria-label': 'Close',
    textStyle: 'text-md text-shade-2',
    hoverTextStyle: 'text-shade-5',
    styleLeft: 'm-3 tablet:m-4 p-5 rounded-md',
  }
  if (dialog) return <ClassicDialog.Toggle dialog={dialog} component={component} {...look} {...rest} />
  const Cross = component
  return <Cross {...look} {...rest} />
}

ClassicModal.Close = ModalClose
ClassicModal.withDialog = withDialog
