import type { ReactNode } from 'react'
import { ConfirmDialog } from './confirm-dialog'
import { showDialog } from './shown-dialog'

interface Question {
  readonly title: string
  readonly description?: ReactNode
  /** What the button does that goes on */
  readonly confirmText: string
  readonly cancelText?: string
  /** By default, something is lost by it. */
  readonly color?: 'danger' | 'primary'
}

/** Asks before something is done that can't be taken back. */
export const askUser = ({
  title,
  description,
  confirmText,
  cancelText = 'Cancel',
  color = 'danger',
}: Question): Promise<boolean> =>
  new Promise((answer) =>
    showDialog(({ open, onClose }) => {
      // However it has closed; what was confirmed has been answered before.
      if (!open) answer(false)
      return (
        <ConfirmDialog.Root open={open} onOpenChange={(isOpen) => isOpen || onClose()}>
          <ConfirmDialog.Content className="w-80 rounded-lg" {...(!description && { 'aria-describedby': undefined })}>
            <ConfirmDialog.Title className="text-base wrap-anywhere">{title}</ConfirmDialog.Title>
            {description && (
              <ConfirmDialog.Description className="mt-1 text-fore-200 text-sm">
                {description}
              </ConfirmDialog.Description>
            )}
            <div className="mt-4 flex justify-end gap-2">
              <ConfirmDialog.DefaultCancelButton size="sm" className="text-sm">
                {cancelText}
              </ConfirmDialog.DefaultCancelButton>
              <ConfirmDialog.ActionButton
                shape="pill"
                size="sm"
                color={color}
                className="text-sm"
                onClick={() => answer(true)}
              >
                {confirmText}
              </ConfirmDialog.ActionButton>
            </div>
          </ConfirmDialog.Content>
        </ConfirmDialog.Root>
      )
    }),
  )
