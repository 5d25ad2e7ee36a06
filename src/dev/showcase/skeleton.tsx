import type { ComponentProps } from 'react'
import { cx } from '@/ui/style/class-names'

/** Stands where content will be. */
export function Skeleton({ className, ...rest }: ComponentProps<'div'>) {
  return <div className={cx('animate-pulse rounded-md bg-grey-200 dark:bg-grey-700', className)} {...rest} />
}
