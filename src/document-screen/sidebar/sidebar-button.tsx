import type { ComponentProps } from 'react'
import { IconButton } from '@/ui/kit/button/icon-button'
import { cx } from '@/ui/style/class-names'

interface SidebarButtonProps extends Omit<ComponentProps<typeof IconButton>, 'isOn'> {
  readonly isOpen?: boolean
  /** Its panel stays open beside the pages. */
  readonly isPinned?: boolean
  /** Another panel is open: this one steps back. */
  readonly isMuted?: boolean
}

/** One of the square buttons at the left edge. Those that open a panel keep it open when they are pressed. */
export const SidebarButton = ({
  isOpen = false,
  isPinned = false,
  isMuted = false,
  className,
  ...rest
}: SidebarButtonProps) => (
  <IconButton
    data-sidebar-panel-toggle
    side="right"
    aria-expanded={isOpen}
    className={cx(
      'relative isolate size-[42px] rounded-none text-lg hover:bg-transparent hover:text-fore-100',
      'before:absolute before:inset-1 before:-z-10 before:rounded-xl',
      isPinned && 'after:absolute after:top-1.5 after:right-1.5 after:size-2 after:rounded-full after:bg-orange-400',
      !isOpen && 'hover:before:bg-back-300',
      isMuted ? 'text-fore-300' : 'text-fore-100',
      className,
    )}
    {...rest}
  />
)
