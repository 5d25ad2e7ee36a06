import type { ReactNode } from 'react'
import { cx } from '../../style/class-names'
import { Dialog } from './dialog'

interface DrawerProps {
  readonly open: boolean
  readonly onClose: () => void
  /** Names it for assistive technology. */
  readonly label: string
  readonly withClose?: boolean
  readonly className?: string
  readonly children?: ReactNode
}

/** A sheet at the lower edge of the screen, where a thumb reaches everything */
export const Drawer = ({ open, onClose, label, withClose = false, className, children }: DrawerProps) => (
  <Dialog.Root open={open} onOpenChange={(isOpen) => !isOpen && onClose()}>
    <Dialog.Content
      aria-label={label}
      aria-describedby={undefined}
      className={cx(
        'top-auto m-0 max-h-[85dvh] w-full max-w-full rounded-b-none pb-[env(safe-area-inset-bottom)]',
        // Beside a keyboard it is lower at once, so that what is written can be found in it.
        'transition-none',
        'data-[state=open]:zoom-in-100 data-[state=open]:slide-in-from-bottom-6',
        'data-[state=closed]:zoom-out-100 data-[state=closed]:slide-out-to-bottom-6',
        className,
      )}
    >
      <Dialog.Title className="sr-only">{label}</Dialog.Title>
      {withClose && <Dialog.Close className="absolute top-2 right-2" />}
      {children}
    </Dialog.Content>
  </Dialog.Root>
)
