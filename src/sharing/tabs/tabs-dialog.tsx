import { useState } from 'react'
import { OpenCreateMenu } from '@/dashboard/late-parts'
import { ICON_DEFINITIONS } from '@/ui/icons/icon-definitions'
import { QlIcon } from '@/ui/icons/ql-icon'
import { Button } from '@/ui/kit/button/button'
import { Dialog } from '@/ui/kit/dialog/dialog'
import type { ShownDialogProps } from '@/ui/kit/dialog/shown-dialog'
import { Popover } from '@/ui/kit/popover'
import { useOpenTabs } from './open-tabs'
import { TabsList } from './tabs-list'

/** How many documents are open; shows them below. */
export function TabsCounter({ isCanvas }: { readonly isCanvas: boolean }) {
  const [isOpen, setIsOpen] = useState(false)
  const { length } = useOpenTabs()
  if (length === 0) return null
  return (
    <Popover.Root open={isOpen} onOpenChange={setIsOpen}>
      <Popover.Trigger asChild>
        <Button
          size={null}
          aria-label={`Open documents: ${length}`}
          className="group h-6 gap-1.5 rounded-full bg-back-300 px-2.5 font-semibold text-xs tabular-nums"
        >
          {length}
          <QlIcon
            icon={ICON_DEFINITIONS.chevronDown}
            width={8}
            className="text-fore-200 transition-[rotate] group-aria-expanded:rotate-180"
          />
        </Button>
      </Popover.Trigger>
      <Popover.Content
        aria-label="Open documents"
        sideOffset={8}
        className="flex max-h-[min(calc(100dvh-200px),var(--radix-popover-content-available-height))] w-[30rem] flex-col overflow-hidden rounded-xl p-0"
      >
        <TabsList isCanvas={isCanvas} onClose={() => setIsOpen(false)} />
      </Popover.Content>
    </Popover.Root>
  )
}

/** The same for phones, over the whole screen */
export const TabsDialog = ({ open, onClose }: ShownDialogProps) => (
  <Dialog.Root open={open} onOpenChange={(isOpen) => !isOpen && onClose()}>
    <Dialog.Content fullscreen aria-describedby={undefined} className="overflow-hidden">
      <Dialog.Title className="sr-only">Open documents</Dialog.Title>
      <div className="flex h-full flex-col">
        <TabsList isCanvas onClose={onClose} className="min-h-0 flex-1" />
        <OpenCreateMenu onDone={onClose}>
          <Button
            size={null}
            className="h-14 shrink-0 justify-center gap-2.5 border-fore-500 border-t font-semibold text-sm"
          >
            <span className="grid size-7 place-items-center rounded-full bg-ink-400 text-white">
              <QlIcon icon={ICON_DEFINITIONS.plus} width={12} />
            </span>
            Open / Create
          </Button>
        </OpenCreateMenu>
      </div>
    </Dialog.Content>
  </Dialog.Root>
)
