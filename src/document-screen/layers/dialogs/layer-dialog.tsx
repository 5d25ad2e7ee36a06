/*
 * Wraps a dialog whose open state is simply whether there is a subject. Closing only calls
 * onClose, so the owner has to clear the subject for the dialog to go. Title and content are
 * functions of the subject, and get the last one while the dialog closes.
 */
import { type ReactNode, useRef } from 'react'
import { Dialog } from '@/ui/kit/dialog/dialog'
import { cx } from '@/ui/style/class-names'

interface LayerDialogProps<Subject> {
  /** What the dialog is about; without it, it is closed. */
  readonly subject: Subject | undefined
  readonly title: (subject: Subject) => string
  readonly onClose: () => void
  /**
   * Only an explicit false is passed on; otherwise the dialog content keeps its own default.
   */
  readonly focusTrap?: boolean
  readonly className?: string
  readonly children: (subject: Subject) => ReactNode
}

export function LayerDialog<Subject>({
  subject,
  title,
  onClose,
  focusTrap,
  className,
  children,
}: LayerDialogProps<Subject>) {
  // Its content stays while the dialog fades away.
  const shown = useRef(subject)
  // Written during render, so a new subject shows at once. Undefined is skipped, which keeps the
  // previous one; null would count as a subject and open the dialog.
  if (subject !== undefined) shown.current = subject
  const { current } = shown
  return (
    <Dialog.Root open={subject !== undefined} onOpenChange={(isOpen) => !isOpen && onClose()}>
      {current !== undefined && (
        <Dialog.Content
          aria-describedby={undefined}
          className={cx('w-90 p-5 pt-3', className)}
          {...(focusTrap === false && { focusTrap })}
        >
          <div className="mb-3 flex items-center justify-between gap-3">
            <Dialog.Title className="min-w-0 truncate text-lg">{title(current)}</Dialog.Title>
            <Dialog.Close className="-mr-2 shrink-0" />
          </div>
          {children(current)}
        </Dialog.Content>
      )}
    </Dialog.Root>
  )
}
