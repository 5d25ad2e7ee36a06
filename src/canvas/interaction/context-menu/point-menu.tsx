import { type PointerEvent, type ReactNode, useRef } from 'react'
import { useDocumentEvent } from '@/core/hooks/effects'
import { JITTER } from '@/core/hooks/long-press'
import { UntilDone } from '@/ui/commands/command-menu'
import { useMenuFocusReturn } from '@/ui/kit/dialog/focus-return'
import { chooseNothingByClick, DropdownMenu } from '@/ui/kit/menu'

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

/** Pixels between a menu and the edge of the window */
const EDGE = 8

/** The finger that has opened a menu by resting chooses nothing from it when it is lifted. */
function keepFromMenu(event: TouchEvent): void {
  const beganInMenu = event.target instanceof Element && event.target.closest('[data-context-menu]')
  if (!beganInMenu && event.cancelable) event.preventDefault()
}

/** A menu that hangs from a point of the window. Another point gets a new one. */
export function PointMenu({ at: { left, top }, label, onClose, children }: PointMenuProps) {
  const point = useRef<HTMLSpanElement>(null)
  const focus = useMenuFocusReturn()
  const isPressed = useRef(false)
  useDocumentEvent('touchend', keepFromMenu, { capture: true, passive: false })
  // Whoever has only rested before a drag wants no menu.
  useDocumentEvent('pointermove', ({ buttons, ctrlKey, clientX, clientY }) => {
    const isDragging = buttons === 1 && !ctrlKey && !isPressed.current
    if (isDragging && Math.hypot(clientX - left, clientY - top) > JITTER) onClose()
  })
  /** The press that has opened it by resting chooses nothing when it ends. On a Mac, Ctrl makes it a right click. */
  function keepRestFromMenu(event: PointerEvent) {
    chooseNothingByClick(event)
    if (event.button === 0 && !event.ctrlKey && !isPressed.current) event.stopPropagation()
  }

  /** In the middle of a phone, neither side of the point has room for the menu: then it covers the point. */
  function place(menu: HTMLElement | null) {
    focus.ref(menu)
    if (!menu || !point.current) return
    const farthest = window.innerWidth - EDGE - menu.offsetWidth - 1
    const fitsBeside = left <= farthest || left >= menu.offsetWidth + EDGE + 1
    if (!fitsBeside) point.current.style.left = `${Math.max(farthest, 0)}px`
  }
  return (
    <DropdownMenu.Root key={`${left},${top}`} open modal={false} onOpenChange={(isOpen) => isOpen || onClose()}>
      <DropdownMenu.Trigger asChild>
        <span ref={point} aria-hidden className="pointer-events-none fixed size-0" style={{ left, top }} />
      </DropdownMenu.Trigger>
      <DropdownMenu.Content
        ref={place}
        data-context-menu
        aria-label={label}
        aria-labelledby={undefined}
        // Beside the point, a long menu may move up until all of it is seen.
        side="right"
        align="start"
        sideOffset={1}
        alignOffset={1}
        collisionPadding={EDGE}
        className="w-max max-w-[calc(100vw-16px)] min-w-60 overflow-y-auto"
        onPointerDownCapture={() => (isPressed.current = true)}
        // Safari may miss the release of a quick right click. It then tells of the next press as a move.
        onPointerMoveCapture={({ button }) => (isPressed.current ||= button === 0)}
        onPointerUpCapture={keepRestFromMenu}
        // After a long press, the finger that is lifted gives the focus to the page.
        onFocusOutside={(event) => event.preventDefault()}
        onCloseAutoFocus={focus.onCloseAutoFocus}
      >
        <UntilDone onDone={onClose}>{children}</UntilDone>
      </DropdownMenu.Content>
    </DropdownMenu.Root>
  )
}
