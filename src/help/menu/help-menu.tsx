import { type ReactNode, useState } from 'react'
import { Popover } from '@/ui/kit/popover'
import { HelpItems } from './help-items'

interface HelpMenuProps {
  /** The button that opens it */
  readonly children: ReactNode
  readonly side?: 'bottom' | 'right'
  readonly align?: 'start' | 'end'
}

export function HelpMenu({ children, side = 'bottom', align = 'end' }: HelpMenuProps) {
  const [isOpen, setIsOpen] = useState(false)
  return (
    <Popover.Root open={isOpen} onOpenChange={setIsOpen}>
      <Popover.Trigger asChild>{children}</Popover.Trigger>
      <Popover.Content side={side} align={align} sideOffset={8} aria-label="Help" className="w-[340px] p-1.5">
        <HelpItems onChoose={() => setIsOpen(false)} />
      </Popover.Content>
    </Popover.Root>
  )
}
