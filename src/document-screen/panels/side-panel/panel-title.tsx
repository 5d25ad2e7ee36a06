/*
 * Shows a panel's name as a plain heading, or as a menu that swaps in another panel. The
 * alternatives come from `usePanelPlace`, and a choice goes directly to the layout store.
 */
import { DropdownMenu } from '@/ui/kit/menu'
import { canvasPanelLayoutStore } from '../panel-layout'
import { usePanelPlace } from './panel-actions'

interface PanelTitleProps {
  readonly panelKey: string
  readonly title: string
}

/** The panel's name. Where others may stand in its place, it is the menu to choose one. */
export function PanelTitle({ panelKey, title }: PanelTitleProps) {
  const { slot, others, canSwap } = usePanelPlace(panelKey)
  // `others` is empty on a small screen and without the split flag, so the heading is plain there
  // even if the panel may stand in several slots.
  if (!canSwap || others.length === 0) return <h2 className="whitespace-nowrap">{title}</h2>
  // The replaced panel is named along with the slot, since a split slot holds a second one.
  const swap = (panelId: string) =>
    canvasPanelLayoutStore.swapPanelInSlot({ slot, panelId, replacingPanelId: panelKey })
  return (
    <DropdownMenu.Root>
      <DropdownMenu.Button
        size={null}
        className="-ml-1.5 h-7 gap-1.5 whitespace-nowrap rounded-md px-1.5 font-semibold"
      >
        {title}
        <DropdownMenu.Icon />
      </DropdownMenu.Button>
      <DropdownMenu.Content align="start">
        {others.map(({ id, label }) => (
          <DropdownMenu.Item key={id} title={`Switch to ${label}`} onSelect={() => swap(id)}>
            {label}
          </DropdownMenu.Item>
        ))}
      </DropdownMenu.Content>
    </DropdownMenu.Root>
  )
}
