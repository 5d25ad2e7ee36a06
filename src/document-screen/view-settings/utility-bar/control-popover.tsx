import type { ComponentProps, ReactNode } from 'react'
import { Popover } from '@/ui/kit/popover'
import { ActionIconButton } from '../viewer-controls/action-icon-button'

/** Which of the viewer's controls shows its choices */
export type OpenControl = 'snapping' | 'view' | 'overlay' | null

export interface ControlProps {
  readonly open: OpenControl
  readonly setOpen: (open: OpenControl) => void
  readonly isInList?: boolean
}

interface ControlPopoverProps extends ControlProps, Omit<ComponentProps<typeof ActionIconButton>, 'children'> {
  readonly name: Exclude<OpenControl, null>
  readonly children: ReactNode
}

/** A button with choices behind it */
export function ControlPopover({ name, open, setOpen, children, ...button }: ControlPopoverProps) {
  return (
    <Popover.Root open={open === name} onOpenChange={(isOpen) => setOpen(isOpen ? name : null)}>
      <Popover.Trigger asChild>
        <ActionIconButton {...button} />
      </Popover.Trigger>
      <Popover.Content side="top" align="end" sideOffset={8}>
        {children}
      </Popover.Content>
    </Popover.Root>
  )
}
