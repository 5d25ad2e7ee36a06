import type { ReactNode } from 'react'
import { ColoredIcon } from '@/ui/icons/colored-icon'
import type { IconDefinition } from '@/ui/icons/icon-definitions'
import { IconButton } from '@/ui/kit/button/icon-button'
import { takeFocusForKeys } from '@/ui/kit/key-focus'
import { Popover } from '@/ui/kit/popover'
import { PropertyLayout } from '@/ui/kit/property-panel'
import { useHistoryKeys } from './history-keys'
import { useSelectionMenu } from './menu/menu-context'

/** How the windows and menus of the bar hang from it: they never lie over the selection. */
export const BAR_WINDOW = {
  sideOffset: 8,
  collisionPadding: 8,
  avoidCollisions: true,
  updatePositionStrategy: 'always',
} as const

interface BarWindowProps {
  readonly label: string
  readonly icon: IconDefinition
  /** Something is missing: whoever opens it types that at once. */
  readonly isNamed?: boolean
  /** Of what it stands for */
  readonly color?: string | undefined
  readonly width?: number
  readonly onEscape?: () => void
  readonly children: ReactNode
}

/** A button of the bar that opens a small window */
export function BarWindow({ label, isNamed = false, icon, color, width = 260, onEscape, children }: BarWindowProps) {
  const { side } = useSelectionMenu()
  return (
    <Popover.Root>
      <Popover.Trigger asChild>
        <IconButton label={label} isNamed={isNamed} side={side}>
          <ColoredIcon icon={icon} width={16} color={color} />
        </IconButton>
      </Popover.Trigger>
      <Popover.Content
        {...BAR_WINDOW}
        side={side}
        aria-label={label}
        className="flex flex-col gap-3 p-3"
        style={{ width: `min(${width}px, calc(100vw - 16px))` }}
        onOpenAutoFocus={isNamed ? undefined : takeFocusForKeys}
        onEscapeKeyDown={onEscape}
        onKeyDown={useHistoryKeys()}
      >
        <PropertyLayout variant="popover">
          {/* What has an arrow can't be scrolled itself. */}
          <div className="-m-3 flex min-h-0 flex-col gap-3 overflow-auto p-3">{children}</div>
        </PropertyLayout>
        <Popover.Arrow />
      </Popover.Content>
    </Popover.Root>
  )
}
