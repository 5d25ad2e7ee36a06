import type { ReactNode } from 'react'
import { ICON_DEFINITIONS } from '@/ui/icons/icon-definitions'
import { QlIcon } from '@/ui/icons/ql-icon'
import { Button } from '@/ui/kit/button/button'
import { cx } from '@/ui/style/class-names'

interface SplitViewProps {
  readonly left: ReactNode
  readonly onBack?: () => void
  readonly children: ReactNode
}

/** A dialog in two columns; on phones one above the other */
export const SplitView = ({ left, onBack, children }: SplitViewProps) => (
  <div className="flex min-h-0 w-full flex-1 flex-col md:h-full md:flex-row">
    {/* What stands highest leaves room for the dialog's cross. */}
    <div className={cx('flex shrink-0 flex-col bg-back-200 md:w-[260px]', !onBack && 'max-md:pr-12')}>
      {onBack && (
        <Button
          size={null}
          className="m-3 mb-0 min-h-8 gap-2 self-start rounded-md px-2.5 text-sm text-fore-200 pointer-coarse:min-h-11"
          onClick={onBack}
        >
          <QlIcon icon={ICON_DEFINITIONS.arrowLeft} width={14} />
          Back
        </Button>
      )}
      {left}
    </div>
    <div className="flex min-h-0 min-w-0 flex-1 flex-col p-6 md:overflow-y-auto md:px-8">{children}</div>
  </div>
)
