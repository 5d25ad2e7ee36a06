import type { ReactNode, RefObject } from 'react'
import { useBreakpoint } from '@/core/platform/screen-breakpoints'
import { Dialog } from '@/ui/kit/dialog/dialog'
import { Popover } from '@/ui/kit/popover'
import { cx } from '@/ui/style/class-names'
import { useMenuBounds } from '../menu-bounds'

export type MenuSide = 'left' | 'right' | 'bottom' | 'top'

interface ToolMenuContainerProps {
  readonly isOpen: boolean
  readonly onClose: () => void
  readonly side: MenuSide
  /** What it stands beside */
  readonly anchor: RefObject<HTMLElement | null>
  /** Open, but out of the way: the user picks something on the pages. */
  readonly isHidden: boolean
  /** It begins with a field to write in. */
  readonly takesFocus?: boolean
  readonly className: string
  readonly children: ReactNode
}

/** Whoever presses another button of a toolbar means that button, not the end of the menu. */
const isOnToolbar = ({ target }: Event) => target instanceof Element && target.closest('[data-toolbar-item]') !== null

/** What the menu has asked in a dialog belongs to it. */
const isAnswering = () => document.querySelector('[data-overlay]') !== null

/** What a toolbar opens beside itself; on small screens, a sheet at the lower edge */
export function ToolMenuContainer({
  isOpen,
  isHidden,
  takesFocus = false,
  onClose,
  side,
  anchor,
  className,
  children,
}: ToolMenuContainerProps) {
  const isLarge = useBreakpoint('lg')
  const bounds = useMenuBounds(isOpen && isLarge)
  const closeWhen = (isStillOpen: boolean) => !isStillOpen && onClose()
  if (!isLarge) {
    return (
      <Dialog.Root open={isOpen} onOpenChange={closeWhen}>
        <Dialog.Content
          aria-describedby={undefined}
          // A field would bring up the keyboard over the sheet.
          onOpenAutoFocus={(event) => {
            event.preventDefault()
            if (event.currentTarget instanceof HTMLElement) event.currentTarget.focus()
          }}
          className={cx('top-auto bottom-0 mx-0 mb-0 max-h-[70dvh] w-full max-w-none rounded-b-none', className)}
        >
          <Dialog.Title className="sr-only">Tool Menu</Dialog.Title>
          {children}
        </Dialog.Content>
      </Dialog.Root>
    )
  }
  return (
    <Popover.Root open={isOpen} isHidden={isHidden} onOpenChange={closeWhen}>
      <Popover.Anchor virtualRef={anchor as RefObject<HTMLElement>} />
      <Popover.Content
        side={side}
        sideOffset={10}
        {...bounds}
        aria-label="Tool Menu"
        className={cx(className, isHidden && 'hidden')}
        onOpenAutoFocus={(event) => {
          // Whoever came by the pointer goes on drawing, and the keys belong to the page.
          if (!takesFocus && document.activeElement === document.body) event.preventDefault()
        }}
        onEscapeKeyDown={() => requestAnimationFrame(() => anchor.current?.focus())}
        onInteractOutside={(event) =>
          (isOnToolbar(event.detail.originalEvent) || isAnswering()) && event.preventDefault()
        }
      >
        {children}
      </Popover.Content>
    </Popover.Root>
  )
}
