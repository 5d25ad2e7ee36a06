/*
 * Gathers the pieces that float above the page: popover, confirmation, menus and tooltips. The
 * section receives the theme mode and hands it to each floating piece explicitly, while the
 * triggers get none. Both menus share one list of commands, which is given the matching menu
 * namespace. No open state is kept here; roots and triggers handle it among themselves.
 */
import { ICON_DEFINITIONS } from '@/ui/icons/icon-definitions'
import { Button } from '@/ui/kit/button/button'
import { ContextMenu, DropdownMenu } from '@/ui/kit/menu'
import { PopConfirm, Popover } from '@/ui/kit/popover'
import { Tooltip } from '@/ui/kit/tooltip'
import { SampleProseExtract } from '../sample-prose'
import { Row, Section, type SectionProps, type ShowcaseMode } from '../section'
import type { SectionEntry } from '../section-table'

export const entry: SectionEntry = {
  group: 'molecules',
  id: 'popover',
  title: 'Popovers',
  words: 'menu tooltip PopConfirm DropdownMenu ContextMenu',
}

/**
 * Includes the Content element as well as the items, so a caller places it directly in the Root of
 * the same namespace, next to the trigger. The prop is renamed to a capitalised name for use in
 * the tags. The checkbox item has a fixed checked value and no handler, so Show grid stays ticked
 * whatever is picked.
 */
function Commands({ menu: Menu, mode }: { menu: typeof DropdownMenu | typeof ContextMenu; mode: ShowcaseMode }) {
  return (
    <Menu.Content mode={mode} className="w-52">
      <Menu.IconItem icon={ICON_DEFINITIONS.cut}>Cut</Menu.IconItem>
      <Menu.IconItem icon={ICON_DEFINITIONS.copy}>Copy</Menu.IconItem>
      <Menu.IconItem icon={ICON_DEFINITIONS.paste} disabled>
        Paste
      </Menu.IconItem>
      <Menu.Separator />
      <Menu.MenuItem type="checkbox" checked showIndicator select>
        Show grid
      </Menu.MenuItem>
      <Menu.MenuItem isActive>Snap to page content</Menu.MenuItem>
      <Menu.Separator />
      <Menu.IconItem icon={ICON_DEFINITIONS.delete} color="danger">
        Delete
      </Menu.IconItem>
    </Menu.Content>
  )
}

/**
 * Popover.Trigger uses asChild, so the Button itself becomes the trigger and no second button is
 * wrapped around it. PopConfirm instead takes its trigger as its child. It is given no callback,
 * so confirming deletes nothing here. The tooltip sizes are a const tuple because the size prop
 * needs the literal types, not plain strings.
 */
export default function Popovers({ id, mode }: SectionProps) {
  return (
    <Section title="Popovers" id={id}>
      <Row label="Popover">
        <Popover.Root>
          <Popover.Trigger asChild>
            <Button outline ghost size="sm">
              Open a popover?
            </Button>
          </Popover.Trigger>
          <Popover.Content mode={mode} aria-label="The surveyor" className="p-4 text-[1.5em]">
            <SampleProseExtract />
          </Popover.Content>
        </Popover.Root>
        <PopConfirm
          mode={mode}
          title="Delete layer?"
          description="Its 14 markups go with it."
          confirmText="Delete"
          className="p-4"
        >
          <Button outline ghost size="sm">
            Delete…
          </Button>
        </PopConfirm>
      </Row>
      <Row label="Menu">
        <DropdownMenu.Root>
          <DropdownMenu.Button outline ghost size="sm">
            Edit
            <DropdownMenu.Icon />
          </DropdownMenu.Button>
          <Commands menu={DropdownMenu} mode={mode} />
        </DropdownMenu.Root>
        <ContextMenu.Root>
          <ContextMenu.Trigger className="border-fore-400 rounded-md border border-dashed px-6 py-3 text-sm">
            Press here with the right button
          </ContextMenu.Trigger>
          <Commands menu={ContextMenu} mode={mode} />
        </ContextMenu.Root>
      </Row>
      <Row label="Tooltip">
        {(['xs', 'sm', 'md'] as const).map((size) => (
          <Tooltip key={size} content="Cloud" size={size} mode={mode}>
            <Button outline ghost size="sm">{`Size ${size}`}</Button>
          </Tooltip>
        ))}
      </Row>
    </Section>
  )
}
