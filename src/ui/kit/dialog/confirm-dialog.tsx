import { AlertDialog as Primitive } from 'radix-ui'
import type { ComponentProps } from 'react'
import { ICON_DEFINITIONS } from '../../icons/icon-definitions'
import { QlIcon } from '../../icons/ql-icon'
import { cx } from '../../style/class-names'
import type { ThemeName } from '../../style/style-values'
import { Button, type ButtonProps } from '../button/button'
import { useThemeClass } from '../theme-class'
import { BODY_MOTION, CENTRED, OVERLAY_MOTION } from './dialog'
import { useFocusReturn } from './focus-return'

function Content({
  mode,
  className,
  children,
  onCloseAutoFocus,
  ...rest
}: ComponentProps<typeof Primitive.Content> & { mode?: ThemeName }) {
  const theme = useThemeClass(mode)
  const focus = useFocusReturn(onCloseAutoFocus)
  return (
    <Primitive.Portal>
      <Primitive.Overlay
        data-overlay=""
        className={cx('fixed inset-0 z-[1000] bg-shade-900/70 dark:bg-shade-100/70', OVERLAY_MOTION, theme)}
      />
      <Primitive.Content
        className={cx(
          theme,
          CENTRED,
          BODY_MOTION,
          'bg-back-100 text-fore-100 border-fore-400 elevation-lg max-h-[calc(100dvh-2rem)] max-w-[calc(100%-2rem)]',
          'overflow-x-hidden overflow-y-auto',
          'rounded-md border p-4 focus:outline-none',
          className,
        )}
        {...rest}
        onCloseAutoFocus={focus.onCloseAutoFocus}
      >
        {focus.note}
        {children}
      </Primitive.Content>
    </Primitive.Portal>
  )
}

function Title({ className, ...rest }: ComponentProps<typeof Primitive.Title>) {
  return <Primitive.Title className={cx(className, 'text-fore-100 text-xl font-semibold')} {...rest} />
}

const Close = (props: ButtonProps) => (
  <Primitive.Cancel asChild>
    <Button aria-label="Close" size={null} className="p-2 text-xl" {...props}>
      <QlIcon icon={ICON_DEFINITIONS.close} />
    </Button>
  </Primitive.Cancel>
)

const DefaultCancelButton = ({ className, ...rest }: ButtonProps) => (
  <Primitive.Cancel asChild>
    <Button cta text shape="pill" className={cx('text-md font-semibold no-underline', className)} {...rest} />
  </Primitive.Cancel>
)

const ActionButton = ({ color = 'primary', className, ...rest }: ButtonProps) => (
  <Primitive.Action asChild>
    <Button
      cta
      variant="plain"
      shape="pill"
      color={color}
      className={cx('text-md font-semibold', className)}
      {...rest}
    />
  </Primitive.Action>
)

/** A question that must be answered before anything else. */
export const ConfirmDialog = {
  Root: Primitive.Root,
  Trigger: Primitive.Trigger,
  Description: Primitive.Description,
  Cancel: Primitive.Cancel,
  Action: Primitive.Action,
  Content: Object.assign(Content, { displayName: 'ConfirmDialog.Content' }),
  Title,
  Close,
  DefaultCancelButton,
  ActionButton,
}
