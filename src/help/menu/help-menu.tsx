import { type ReactNode, useState } from 'react'
import { useAnnotationBlock } from '@/canvas/interaction/gestures/annotation-blocks'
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
  // The press that closes it must not draw.
  useAnnotationBlock('LearningHub', isOpen)
  return (
    <Popover.Root open={isOpen} onOpenChange={setIsOpen}>
      <Popover.Trigger asChild>{children}</Popover.Trigger>
      <Popover.Content side={side} align={align} sideOffset={8} aria-label="Help" className="w-[340px] p-1.5">
        <HelpItems onChoose={() => setIsOpen(false)} />
      </Popover.Content>
    </Popover.Root>
  )
}
