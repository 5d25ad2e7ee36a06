/*
 * Adapts ClassicDialog to another look and to its own rules for closing, and builds the toggle,
 * permission, confirm and header variants on it. The caller owns a DialogState and passes the same
 * one to the toggle and the dialog, so opening, closing and placement meet there. Dialog sets
 * withoutEscape and withoutClickout on ClassicDialog and supplies DialogBox as the box, whose
 * ClickOut reports to `leave`, where closing is decided. The variants put content into Dialog and
 * call dialog.close themselves.
 */
import {
  type ComponentProps,
  type ComponentType,
  createElement,
  type ElementType,
  type MouseEvent,
  type ReactNode,
  type SyntheticEvent,
  useEffect,
  useRef,
} from 'react'
import { getBreakpointIndex } from '@/core/platform/screen-breakpoints'
import { useAppRoot } from '../../kit/app-root'
import { stopEvent } from '../../kit/event-bus'
import { useThemeClass } from '../../kit/theme-class'
import { View } from '../../kit/view'
import { cx } from '../../style/class-names'
import type { StyleValue } from '../../style/style-values'
import { useConfirm } from '../dialog/classic-confirm'
import { ClassicDialog, type ClassicDialogProps } from '../dialog/classic-dialog'
import { DialogAnchor } from '../dialog/dialog-anchor'
import { DialogRootContext } from '../dialog/dialog-provider'
import type { AnchorHolder, DialogState } from '../dialog/dialog-state'
import type { ScreenBoundariesProps } from '../dialog/screen-boundaries'
import { type LegacyButtonProps, Link, LinkIcon, LoadingButton, withLoadingHandler } from './button-parts'
import { ClickOut, type ClickOutProps, clickoutIgnored, useStoppedEvents } from './click-out'
import { LegacyIcon } from './legacy-icon'
import { StayOnScreen } from './stay-on-screen'

const BOX: StyleValue = { color: '#2b313c', background: '#fff', borderRadius: 5 }
const BORDER: StyleValue = { border: '1px solid #f9f9f9', borderRadius: 2 }
const SHADOW: StyleValue = { boxShadow: '0 2px 3px #97a0ad4d' }

interface BoxProps extends ScreenBoundariesProps, Pick<ClickOutProps, 'onClickOut'> {
  noStayOnScreen?: boolean
}

/**
 * Chooses the box: ClickOut alone, or StayOnScreen rendering itself as ClickOut. The props for
 * measuring go to StayOnScreen only, and onScreenUpdate is taken out so that it reaches neither.
 * The two stopping handlers come after the rest and replace any that were passed in.
 */
function DialogBox({ noStayOnScreen, margin, onScreenUpdate: _, updateOnChange, updateOnChanges, ...rest }: BoxProps) {
  // What is typed or clicked inside concerns nobody outside: Escape in a field of the dialog closes none.
  const props = { ...rest, onClick: stopEvent, onKeyDown: stopEvent }
  if (noStayOnScreen) return <ClickOut {...(props as ClickOutProps)} />
  return <StayOnScreen {...props} {...{ margin, updateOnChange, updateOnChanges }} component={ClickOut} withScroll />
}

export interface LegacyDialogProps extends ClassicDialogProps {
  dialog: DialogState
  className?: string | undefined
  innerStyle?: StyleValue
  noBorder?: boolean | undefined
  noBoxShadow?: boolean | undefined
  /** It may lie partly outside the window, and turning the wheel doesn't close it. */
  noStayOnScreen?: boolean | undefined
}

/** The dialog of the oldest screens: the classic one in another box, of which a press outside closes only the newest. */
function Dialog({
  dialog,
  className,
  style,
  innerStyle,
  noBorder = false,
  noBoxShadow = false,
  noStayOnScreen = false,
  withoutClickout = false,
  withoutEscape = false,
  onClickOut,
  ...rest
}: LegacyDialogProps) {
  const root = useAppRoot()
  const theme = useThemeClass()
  // Decides whether an event outside ends the dialog. Refusals return clickoutIgnored and a real
  // close returns undefined, so the two results must stay distinct.
  function leave(event: Event) {
    // With withoutClickout a press or a moved focus is refused, but a keydown still passes unless
    // withoutEscape is set too.
    const isShut = withoutClickout && (event.type !== 'keydown' || withoutEscape)
    // Focus that lands on the body was lost, for instance because the focused element was removed,
    // and not moved to something else.
    const isFocusLost = event.type === 'focusin' && event.target === document.body
    if (dialog.isHidden || isShut || isFocusLost) return clickoutIgnored
    dialog.close({ isClickOut: true, event })
    // The dialog is already closing when the caller hears of it. `void` drops the caller's result,
    // which could otherwise be taken for clickoutIgnored.
    return void onClickOut?.(event)
  }
  // Props before the spread of the rest are defaults that a caller may change; those after it are
  // fixed. withoutEscape and withoutClickout are among the fixed ones because `leave` has already
  // weighed the caller's values. A dialog with a backdrop goes without the border.
  return (
    <DialogRootContext value={root ?? null}>
      <ClassicDialog
        screenMargin={16}
        noAutoFocus
        notIsolated
        {...rest}
        dialog={dialog}
        isLegacy
        withoutEscape
        withoutClickout
        component={DialogBox}
        boxProps={{ noStayOnScreen, onClickOut: leave, className: cx(theme, className) }}
        style={[BOX, !noBorder && !rest.withBackdrop && BORDER, !noBoxShadow && SHADOW, innerStyle, style]}
      />
    </DialogRootContext>
  )
}

interface AnchorProps extends Omit<ComponentProps<typeof DialogAnchor>, 'dialog' | 'anchor'> {
  dialog?: DialogState | undefined
  /**
   * Used when there is no dialog or when passDialog is set; otherwise the dialog's own anchor
   * takes its place.
   */
  anchor?: AnchorHolder | undefined
  /** Hands the dialog on to the component. */
  passDialog?: boolean | undefined
}

/** The element beside which the dialog is placed, also when it is given another dialog. */
function Anchor({ dialog, anchor, passDialog = false, ...rest }: AnchorProps) {
  const updatePosition = dialog?.updatePosition
  useEffect(() => {
    // Put off to a later task, when this commit and its effects are over and the element is in
    // place. The cleanup cancels it if the anchor goes first.
    const timer = setTimeout(() => updatePosition?.())
    return () => clearTimeout(timer)
  }, [updatePosition])
  if (passDialog || !dialog) return <DialogAnchor {...rest} dialog={dialog} anchor={anchor} />
  // The dialog is reduced to the three functions that DialogAnchor needs, and the dialog itself is
  // not handed on. attach and detach are taken off their object, so they must work without `this`.
  // `get` reads the anchor when it is asked for, not while rendering.
  const holder = { attach: dialog.attachAnchor, detach: dialog.detachAnchor, get: () => dialog.anchor }
  return <DialogAnchor {...rest} anchor={holder} />
}

interface ToggleProps {
  dialog: DialogState
  component: ElementType
  isAnchor?: boolean | undefined
  /** Opens the dialog in place of the toggle; null leaves that to others. */
  openDialog?: ((event: MouseEvent) => void) | null | undefined
  passToggleDialog?: boolean | undefined
  blockEventBubbling?: boolean | undefined
  disabled?: boolean | undefined
  onClick?: ((event: MouseEvent) => unknown) | undefined
  /**
   * Whatever else is given goes on to the component.
   */
  [prop: string]: unknown
}

function Toggle({
  dialog,
  component,
  isAnchor = false,
  openDialog,
  passToggleDialog = false,
  blockEventBubbling = false,
  onClick,
  ...rest
}: ToggleProps) {
  const element = useRef<HTMLElement>(null)
  // Pressing the toggle of an open dialog is no press outside: the click closes it.
  useStoppedEvents(element, dialog.isOpen ? 'mousedown touchstart focusin' : '')
  function toggle(event: MouseEvent) {
    if (blockEventBubbling) {
      event.preventDefault()
      event.stopPropagation()
    }
    if (!rest.disabled) {
      // An open dialog is closed here whatever openDialog holds. For a closed one, undefined means
      // toggle it, a function is called instead, and null does nothing beyond onClick.
      if (dialog.isOpen || openDialog === undefined) dialog.toggle(event)
      else openDialog?.(event)
    }
    return onClick?.(event)
  }
  const props = { ...rest, onClick: toggle, ref: element }
  if (isAnchor) return <Anchor {...props} dialog={dialog} passDialog={passToggleDialog} component={component} />
  // The dialog is added only on request, so a component that spreads its props on an element
  // doesn't put it there.
  return createElement(component, { ...props, ...(passToggleDialog && { dialog }) })
}

interface PermissionProps extends LegacyDialogProps {
  /** What is not allowed: it ends the sentence. */
  label?: ReactNode
  /** Called by the close button alone */
  onClose?: () => void
}

/**
 * The label completes a sentence: "share this document" gives "You do not have permission to share
 * this document." Without a label that line is left out, while the children and the closing advice
 * remain.
 */
function Permission({ dialog, label, onClose, children, ...rest }: PermissionProps) {
  function close() {
    dialog.close()
    onClose?.()
  }
  return (
    <Dialog {...rest} dialog={dialog}>
      <View style={['p-5', { width: 375, maxWidth: '100%' }]}>
        <View style="flex items-center justify-between mb-4">
          <b style={{ color: '#c4341c' }}>
            <LegacyIcon icon="new/error" /> Permission error
          </b>
          <LinkIcon icon="new/cancel" aria-label="Close" onClick={close} />
        </View>
        {label && <p>You do not have permission to {label}.</p>}
        {children}
        <p className="mt-2">Please contact your administrator.</p>
      </View>
    </Dialog>
  )
}

interface AutoFocusOptions {
  /** Selects the text too. */
  select?: boolean
  /**
   * By default the focus is set without scrolling the page to the element.
   */
  noPreventScroll?: boolean
  delay?: number
  /** On a phone the focus may bring up the keyboard. */
  focusOnMobile?: boolean
}

/**
 * Returns a ref that the caller must attach to the element to focus. The effect depends on the
 * single options and not on their object, so a new object with equal values doesn't take the focus
 * again.
 */
function useAutoFocus({ select, noPreventScroll, delay = 0, focusOnMobile }: AutoFocusOptions) {
  const element = useRef<HTMLElement>(null)
  useEffect(() => {
    // The width is read when the effect runs; a later resize doesn't bring the focus back.
    if (getBreakpointIndex() === 0 && !focusOnMobile) return
    const timer = setTimeout(() => {
      element.current?.focus({ preventScroll: !noPreventScroll })
      // Selecting applies to input elements alone; a textarea is focused but its text is not
      // selected.
      if (select && element.current instanceof HTMLInputElement) element.current.select()
    }, delay)
    // A dialog closed before the delay has passed must not have its timer fire afterwards.
    return () => clearTimeout(timer)
  }, [select, noPreventScroll, delay, focusOnMobile])
  return element
}

/**
 * Takes the options first and the component second. Call it outside of rendering: each call makes
 * a new component type, which React would mount afresh.
 */
const withAutoFocus =
  (options: AutoFocusOptions = {}) =>
  <Props extends object>(Component: ComponentType<Props>) =>
    function WithAutoFocus(props: Props) {
      return createElement(Component, { ...props, ref: useAutoFocus(options) })
    }

/**
 * This is the cancelling link of a question, so a key pressed without reading falls on the
 * harmless answer. The focus waits 300 ms after mounting.
 */
const AutoFocusLink = withAutoFocus({ delay: 300 })(Link)
const ConfirmButton = withLoadingHandler(LoadingButton)

type Answer = ((event: SyntheticEvent) => unknown) | undefined

/**
 * `cancel` and `onCancel` are two names for one answer, as are `confirm` and `onConfirm`; the
 * short name wins if both are given.
 */
export interface LegacyConfirmProps extends LegacyDialogProps {
  title?: ReactNode
  cancel?: Answer
  onCancel?: Answer
  confirm?: Answer
  onConfirm?: Answer
  cancelText?: ReactNode
  confirmText?: ReactNode
  confirmButton?: LegacyButtonProps['theme']
  confirmComponent?: ElementType | undefined
  withoutBackdrop?: boolean | undefined
}

/** Asks, and stays until what was confirmed is done. */
function Confirm(props: LegacyConfirmProps) {
  const { dialog, withoutBackdrop = false, title, cancel, onCancel, confirm, onConfirm, ...others } = props
  const { cancelText, confirmText, confirmButton, confirmComponent, children, ...rest } = others
  // Texts that were not given are passed on as undefined, which lets the defaults of ConfirmBody
  // apply. A null would suppress them.
  const question = { dialog, title, cancelText, confirmText, confirmButton, confirmComponent, children }
  return (
    <Dialog withBackdrop={!withoutBackdrop} {...rest} dialog={dialog}>
      <ConfirmBody {...question} cancel={cancel ?? onCancel} confirm={confirm ?? onConfirm} />
    </Dialog>
  )
}

/**
 * Kept apart from Confirm so that its hooks live inside the dialog's content. A question opened
 * again therefore starts without the notice of the last failure.
 */
function ConfirmBody({
  dialog,
  title,
  children = 'Are you sure?',
  cancel,
  confirm: onConfirm,
  cancelText = 'Cancel',
  confirmText = 'Confirm',
  confirmButton = 'primary',
  confirmComponent: Control = ConfirmButton,
}: LegacyConfirmProps) {
  // The close comes after the await, so a rejected onConfirm never reaches it: the question stays,
  // with the failure in `notice`, and can be answered again. Without onConfirm it closes at once.
  const { confirm, notice } = useConfirm(async (event) => {
    await onConfirm?.(event)
    dialog.close()
  })
  // Closes first and doesn't wait for `cancel`. Escape or a press outside goes through `leave` in
  // Dialog instead, and `cancel` isn't called then.
  function refuse(event: MouseEvent) {
    dialog.close()
    cancel?.(event)
  }
  return (
    <View role="alertdialog" style={['p-5', { width: 375, maxWidth: '100%' }]}>
      {title && <View style={['mb-2 font-semibold', { color: '#626975' }]}>{title}</View>}
      {children}
      {notice}
      <View style="flex items-center justify-end mt-5">
        <AutoFocusLink onClick={refuse} style={{ color: '#14234b' }}>
          {cancelText}
        </AutoFocusLink>
        <Control theme={confirmButton} onClick={confirm} style={{ marginLeft: 24 }}>
          {confirmText}
        </Control>
      </View>
    </View>
  )
}

interface DeleteProps extends LegacyConfirmProps {
  subtitle?: ReactNode
  extraChildren?: ReactNode
}

/**
 * The children are the name of what is deleted, set in bold within the sentence; further text
 * belongs in extraChildren. The subtitle serves the default title alone, so "Plan" gives "Deleting
 * Plan", and a title of one's own leaves it unused.
 */
const Delete = ({ subtitle, title = <>Deleting {subtitle}</>, children, extraChildren, ...rest }: DeleteProps) => (
  <Confirm {...rest} title={title}>
    Are you sure you want to delete <b>{children}</b>? This action cannot be undone.
    {extraChildren}
  </Confirm>
)

interface HeaderProps {
  dialog: DialogState
  title?: ReactNode
  headerContent?: ReactNode
  headerClassName?: string | undefined
  closeComponent?: ElementType | undefined
}

const Close = ({ dialog, component: Control = LinkIcon }: { dialog: DialogState; component?: ElementType }) => (
  <Control icon="new/cancel" size="lg" aria-label="Close" onClick={() => dialog.close()} />
)

/**
 * headerContent replaces the title but not the closing control. A null falls back to the title, an
 * empty string doesn't.
 */
const Header = ({ dialog, title, headerContent, headerClassName, closeComponent }: HeaderProps) => (
  <View
    className={headerClassName}
    style={['flex items-center justify-between p-5', { height: 48, color: '#fff', background: '#15191f' }]}
  >
    {headerContent ?? <span>{title}</span>}
    <Close dialog={dialog} {...(closeComponent && { component: closeComponent })} />
  </View>
)

/**
 * The dialog stays in the rest, from where both Dialog and Header get it, so the closing control
 * acts on the dialog around it.
 */
const WithHeader = ({
  title,
  headerContent,
  headerClassName,
  closeComponent,
  children,
  ...rest
}: HeaderProps & LegacyDialogProps) => (
  <Dialog {...rest}>
    <Header dialog={rest.dialog} {...{ title, headerContent, headerClassName, closeComponent }} />
    {children}
  </Dialog>
)

export const LegacyDialog = Object.assign(Dialog, {
  displayName: 'LegacyDialog',
  Anchor,
  Toggle,
  withDialog: ClassicDialog.withDialog,
  withAnchor: ClassicDialog.withAnchor,
  reflowsOnPropsChange: StayOnScreen.reflowsOnPropsChange,
  Permission,
  Confirm: Object.assign(Confirm, { Delete }),
  WithHeader: Object.assign(WithHeader, { Header: Object.assign(Header, { Close }) }),
})
