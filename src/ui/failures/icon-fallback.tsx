import { ICON_DEFINITIONS } from '../icons/icon-definitions'
import { QlIcon } from '../icons/ql-icon'
import { Button, type ButtonProps } from '../kit/button/button'
import { Tooltip } from '../kit/tooltip'
import { cx } from '../style/class-names'
import type { FallbackProps } from './error-fallbacks'

const explanation = (
  <>
    <div className="text-md">Oops! an error occured.</div>
    <div className="text-xs font-normal">Our engineers are hard at work to fix this issue.</div>
    <div className="text-xs">Click to retry.</div>
  </>
)

/** Stands in for a button or an icon and is as large as that. */
export function IconFallback({
  resetError,
  withoutRouter: _,
  isPartMissing: _isPartMissing,
  className,
  ...rest
}: FallbackProps & ButtonProps) {
  return (
    <Tooltip content={explanation}>
      <Button
        variant="plain"
        size={null}
        aria-label="Something went wrong. Retry"
        className={cx(
          'group flex h-full !min-h-4 w-full !min-w-4 items-center justify-center bg-shade-600 !p-0',
          className,
        )}
        onClick={resetError}
        {...rest}
      >
        <QlIcon
          icon={ICON_DEFINITIONS.errorSymbol}
          width="100%"
          className="max-w-4 text-danger-500 group-hover:hidden"
        />
        <QlIcon icon={ICON_DEFINITIONS.refresh} width="100%" className="hidden max-w-4 group-hover:block" />
      </Button>
    </Tooltip>
  )
}
