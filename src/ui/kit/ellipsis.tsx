import { type ComponentProps, useRef, useState } from 'react'
import { cx } from '../style/class-names'
import type { ThemeName } from '../style/style-values'
import { Tooltip } from './tooltip'

/** One line that ends in an ellipsis when it is cut; then a tooltip has the whole text. */
export function Ellipsis({ className, mode, children, ...rest }: ComponentProps<'span'> & { mode?: ThemeName }) {
  const text = useRef<HTMLSpanElement>(null)
  const [isOpen, setOpen] = useState(false)
  const isCut = () => Boolean(text.current && text.current.scrollWidth > text.current.clientWidth)
  return (
    <Tooltip
      content={isOpen && children}
      open={isOpen}
      onOpenChange={(open) => setOpen(open && isCut())}
      size="xs"
      mode={mode}
    >
      <span ref={text} className={cx('block min-w-0 truncate', className)} {...rest}>
        {children}
      </span>
    </Tooltip>
  )
}
