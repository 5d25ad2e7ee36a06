import type { ReactNode } from 'react'
import { cx } from '../../style/class-names'
import { Button } from '../button/button'

/** The look of the button that does what a dialog is there for */
export const MAIN_BUTTON = {
  cta: true,
  plain: true,
  color: 'primary',
  shape: 'pill',
  size: 'sm',
  className: 'text-sm',
} as const

interface DialogButtonsProps {
  readonly onCancel: () => void
  readonly className?: string
  /** The main button */
  readonly children: ReactNode
}

/** The last line of a dialog: the way back, and the way on */
export const DialogButtons = ({ onCancel, className, children }: DialogButtonsProps) => (
  <div className={cx('flex justify-end gap-2', className)}>
    <Button cta size="sm" className="text-sm" onClick={onCancel}>
      Cancel
    </Button>
    {children}
  </div>
)
