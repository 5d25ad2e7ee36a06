import { ICON_DEFINITIONS } from '@/ui/icons/icon-definitions'
import { QlIcon } from '@/ui/icons/ql-icon'
import { cx } from '@/ui/style/class-names'

interface DropHintProps {
  readonly message: string
  /** "PDF and PNG" */
  readonly types?: string | undefined
  readonly className: string
}

/** Covers what takes the dragged files. */
export const DropHint = ({ message, types, className }: DropHintProps) => (
  <div
    className={cx(
      'dark pointer-events-none inset-0 flex flex-col items-center justify-center gap-3 bg-black/80 text-white',
      className,
    )}
  >
    <QlIcon icon={ICON_DEFINITIONS.upload} width={36} />
    <p className="text-xl font-semibold">{message}</p>
    {types && <p className="text-sm">Supports {types}</p>}
  </div>
)
