import type { ComponentProps, ReactNode } from 'react'
import { ICON_DEFINITIONS, type IconDefinition } from '@/ui/icons/icon-definitions'
import { QlIcon } from '@/ui/icons/ql-icon'
import { Button, type ButtonProps } from '@/ui/kit/button/button'
import { ProgressBar } from '@/ui/kit/progress'
import { cx } from '@/ui/style/class-names'

function Container({ className, ...rest }: ComponentProps<'div'>) {
  return (
    <div
      className={cx(
        'border-fore-500 flex min-h-11 w-full items-center gap-2 rounded-md border px-3 py-2 text-sm',
        className,
      )}
      {...rest}
    />
  )
}

function IconButton({ icon, className, ...rest }: ButtonProps & { icon: IconDefinition }) {
  return (
    <Button size={null} className={cx('size-7 shrink-0 justify-center text-xl', className)} {...rest}>
      <QlIcon icon={icon} />
    </Button>
  )
}

const FileName = ({ className, children }: { className?: string; children: ReactNode }) => (
  <span className={cx('min-w-0 flex-1 truncate', className)}>{children}</span>
)

interface RowProps extends ComponentProps<'div'> {
  filename: string
}

/** A file that was chosen and is not on its way yet */
export function UploadUnstarted({ filename, onCancel, ...rest }: RowProps & { onCancel?: () => void }) {
  return (
    <Container {...rest}>
      <FileName className="text-fore-200">{filename}</FileName>
      {onCancel && <IconButton icon={ICON_DEFINITIONS.delete} aria-label={`Remove ${filename}`} onClick={onCancel} />}
    </Container>
  )
}

interface UploadInProgressProps extends RowProps {
  /** What `progress` counts up to */
  size: number
  progress: number
  onCancel?: () => void
}

export function UploadInProgress({ filename, size, progress, onCancel, ...rest }: UploadInProgressProps) {
  const percent = Math.round((progress * 100) / size)
  return (
    <Container {...rest}>
      <div className="min-w-0 flex-1">
        <FileName className="block">{filename}</FileName>
        <div className="mt-1 flex items-center gap-3">
          <ProgressBar
            progress={percent}
            aria-label={filename}
            className="min-w-0 flex-1 bg-back-300 dark:bg-back-300"
          />
          <span className="text-fore-200 text-xs tabular-nums">{percent} %</span>
        </div>
      </div>
      {onCancel && (
        <IconButton
          icon={ICON_DEFINITIONS.circleCross}
          color="danger"
          aria-label={`Cancel the upload of ${filename}`}
          onClick={onCancel}
        />
      )}
    </Container>
  )
}

export function UploadSuccessful({ filename, onDelete, ...rest }: RowProps & { onDelete?: () => void }) {
  return (
    <Container {...rest}>
      <QlIcon icon={ICON_DEFINITIONS.tickSymbol} className="shrink-0 text-xl text-primary-500" />
      <FileName>{filename}</FileName>
      {onDelete && <IconButton icon={ICON_DEFINITIONS.delete} aria-label={`Delete ${filename}`} onClick={onDelete} />}
    </Container>
  )
}

interface UploadFailedProps extends RowProps {
  /** What is wrong with the file itself */
  reason?: string | undefined
  onDismiss?: () => void
  onRetry?: () => void
}

export function UploadFailed({ filename, reason, onDismiss, onRetry, className, ...rest }: UploadFailedProps) {
  return (
    <Container role="alert" className={cx('text-negative border-negative flex-wrap', className)} {...rest}>
      <QlIcon icon={ICON_DEFINITIONS.circleCross} className="shrink-0 text-xl" />
      <FileName>{filename}</FileName>
      {reason ? <span className="order-last w-full min-w-0">{reason}</span> : <span>Error uploading.</span>}
      {onRetry && (
        <Button link size="xs" color="danger" onClick={onRetry}>
          Retry
        </Button>
      )}
      {onDismiss && (
        <IconButton
          icon={ICON_DEFINITIONS.cross}
          color="danger"
          aria-label={`Dismiss ${filename}`}
          onClick={onDismiss}
        />
      )}
    </Container>
  )
}
