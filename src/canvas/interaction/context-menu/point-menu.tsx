import type { ReactNode } from 'react'
import { UntilDone } from '@/ui/commands/command-menu'
import { DropdownMenu } from '@/ui/kit/menu'

export interface MenuPlace {
  /** In the window */
  readonly left: number
  readonly top: number
}

interface PointMenuProps {
  readonly at: MenuPlace
  readonly label: string
  readonly onClose: () => void
  readonly children: ReactNode
}

/** A menu that hangs from a point of the window. Another point gets a new one. */
export function PointMenu({ at: { left, top }, label, onClose, children }: PointMenuProps) {
  return (
    <DropdownMenu.Root key={`${left},${top}`} open modal={false} onOpenChange={(isOpen) => isOpen || onClose()}>
      <DropdownMenu.Trigger asChild>
        <span aria-hidden className="pointer-events-none fixed size-0" style={{ left, top }} />
      </DropdownMenu.Trigger>
      <DropdownMenu.Content
        data-context-menu
        aria-label={label}
        aria-labelledby={undefined}
        // Beside the point, a long menu may move up until all of it is seen.
        side="right"
        align="start"
        sideOffset={1}
        alignOffset={1}
        collisionPadding={8}
        className="w-max min-w-60 overflow-y-auto"
        // After a long press, the finger that is lifted gives the focus to the page.
        onFocusOutside={(event) => event.preventDefault()}
        // An open tooltip would take the key for itself.
        onKeyDown={({ key }) => key === 'Escape' && onClose()}
        onCloseAutoFocus={(event) => event.preventDefault()}
      >
        <UntilDone onDone={onClose}>{children}</UntilDone>
      </DropdownMenu.Content>
    </DropdownMenu.Root>
  )
}
