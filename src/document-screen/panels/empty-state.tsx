import type { ComponentProps } from 'react'
import type { IconDefinition } from '@/ui/icons/icon-definitions'
import { QlIcon } from '@/ui/icons/ql-icon'
import { cx } from '@/ui/style/class-names'

interface IconProps {
  readonly icon: IconDefinition
  readonly className?: string
}

/** What a panel shows while it has nothing to list */
export const EmptyState = {
  Root: ({ className, ...rest }: ComponentProps<'div'>) => (
    <div
      className={cx('flex min-h-0 flex-1 flex-col items-center justify-center gap-2.5 p-4 text-center', className)}
      {...rest}
    />
  ),
  Icon: ({ icon, className }: IconProps) => (
    <QlIcon icon={icon} width={32} className={cx('text-fore-300', className)} />
  ),
  Title: (props: ComponentProps<'p'>) => <p className="text-base font-semibold whitespace-pre-line" {...props} />,
  Description: (props: ComponentProps<'p'>) => <p className="text-xs whitespace-pre-line text-fore-200" {...props} />,
}
