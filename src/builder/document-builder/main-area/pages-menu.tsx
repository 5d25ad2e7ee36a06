import { useState } from 'react'
import { ICON_DEFINITIONS } from '@/ui/icons/icon-definitions'
import { Button, type ButtonProps } from '@/ui/kit/button/button'
import { IconButton } from '@/ui/kit/button/icon-button'
import { Popover } from '@/ui/kit/popover'
import { translate } from '@/ui/messages/lookup'
import { useBuilder } from '../builder-state'
import { askForNewPages } from '../insert-pages'
import { type GridSize, PageSizeSlider } from '../layout/page-size-slider'

const Entry = (props: ButtonProps) => (
  <Button size={null} className="min-h-control w-full rounded-sm px-2 text-left text-sm" {...props} />
)

/** Where the header has no room for them: what can be done with the pages as a whole, and their size */
export function PagesMenu(size: GridSize) {
  const builder = useBuilder()
  const { cards, stacks, pageIds, setExpanded } = builder
  const [isOpen, setIsOpen] = useState(false)
  const choose = (run: () => void) => () => {
    setIsOpen(false)
    run()
  }
  return (
    <Popover.Root open={isOpen} onOpenChange={setIsOpen}>
      <Popover.Trigger asChild>
        <IconButton label="More" icon={ICON_DEFINITIONS.moreHoriz} />
      </Popover.Trigger>
      <Popover.Content align="end" className="w-56 p-1.5">
        <Entry onClick={choose(() => askForNewPages(builder))}>Insert Page</Entry>
        <Entry disabled={cards.length === pageIds.length} onClick={choose(() => setExpanded.addAll(pageIds))}>
          {translate('builder.action.expand')}
        </Entry>
        <Entry disabled={cards.length === stacks.length} onClick={choose(setExpanded.clear)}>
          {translate('builder.action.collapse')}
        </Entry>
        <div className="px-3 py-2">
          <PageSizeSlider {...size} />
        </div>
      </Popover.Content>
    </Popover.Root>
  )
}
