import type { ComponentProps } from 'react'
import { IconButton } from '@/ui/kit/button/icon-button'
import { cx } from '@/ui/style/class-names'

/** A button in the header of a panel */
export const PanelHeaderButton = ({ className, ...rest }: ComponentProps<typeof IconButton>) => (
  <IconButton className={cx('size-7 shrink-0 pointer-coarse:size-control', className)} {...rest} />
)
