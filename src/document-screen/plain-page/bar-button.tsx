import type { ReactNode } from 'react'
import type { IconDefinition } from '@/ui/icons/icon-definitions'
import { QlIcon } from '@/ui/icons/ql-icon'
import { Button, type ButtonProps } from '@/ui/kit/button/button'
import { Tooltip } from '@/ui/kit/tooltip'
import { cx } from '@/ui/style/class-names'

interface BarButtonProps extends Omit<ButtonProps, 'children'> {
  readonly label: string
  readonly icon?: IconDefinition
  readonly isChosen?: boolean
  readonly children?: ReactNode
}

/** A button of the bar: its picture, and its name for the pointer that rests and for those who can't see it */
export function BarButton({ label, icon, isChosen, children, className, ...rest }: BarButtonProps) {
  return (
    <Tooltip content={label} size="xs" asChild>
      <Button
        size={null}
        aria-label={label}
        aria-pressed={isChosen}
        className={cx(
          'size-8 justify-center rounded-md max-sm:size-9',
          isChosen ? 'bg-back-300 text-fore-100' : 'text-fore-200 hover:bg-back-200',
          className,
        )}
        {...rest}
      >
        {icon && <QlIcon icon={icon} width={16} />}
        {children}
      </Button>
    </Tooltip>
  )
}
