/*
 * Shows a dropdown menu and a context menu with the same items, then one collapsible for each axis
 * of animation. The items are written once and receive the menu namespace as a prop, so each menu
 * is filled with its own item components. State is small and local: the collapsibles open by
 * default and look after themselves, and each set of items keeps its own checkbox.
 */
import { useState } from 'react'
import { ICON_DEFINITIONS } from '@/ui/icons/icon-definitions'
import { Button } from '@/ui/kit/button/button'
import { Collapsible } from '@/ui/kit/collapsible'
import { ContextMenu, DropdownMenu } from '@/ui/kit/menu'
import { Heading, Row, Section, type SectionProps } from '../section'
import type { SectionEntry } from '../section-table'

export const entry: SectionEntry = {
  group: 'molecules',
  id: 'menus',
  title: 'Menus and collapsible',
  words: 'DropdownMenu ContextMenu Collapsible',
}

/**
 * The const assertion makes each entry a pair of name and icon. Without it the entries would be
 * arrays of mixed type, and destructuring would no longer tell a string from an icon.
 */
const ITEMS = [
  ['Cut', ICON_DEFINITIONS.cut],
  ['Copy', ICON_DEFINITIONS.copy],
  ['Duplicate', ICON_DEFINITIONS.duplicate],
] as const

/**
 * Must be rendered inside the content of the same menu that is passed in, as both callers do. The
 * lower-case name works in JSX because a tag with a dot is read as a property access, not as an
 * HTML element.
 */
function SampleItems({ menu }: { menu: typeof DropdownMenu | typeof ContextMenu }) {
  // Belongs to this instance, so ticking Locked in one menu leaves the other as it was. It starts
  // ticked.
  const [isLocked, setIsLocked] = useState(true)
  return (
    <>
      {ITEMS.map(([name, icon]) => (
        <menu.IconItem key={name} icon={icon}>
          {name}
        </menu.IconItem>
      ))}
      <menu.Separator />
      <menu.MenuItem type="checkbox" select showIndicator checked={isLocked} onCheckedChange={setIsLocked}>
        Locked
      </menu.MenuItem>
      <menu.MenuItem isActive>Active</menu.MenuItem>
      <menu.MenuItem disabled>Disabled</menu.MenuItem>
    </>
  )
}

/**
 * Each value serves as key, button label and animatedAxis at once, and the const assertion keeps
 * the literal types that the last of these uses.
 */
const AXES = ['vertical', 'horizontal', 'both'] as const

export default function Menus({ id }: SectionProps) {
  return (
    <Section title="Menus and collapsible" id={id}>
      <Row label="DropdownMenu">
        <DropdownMenu.Root>
          <DropdownMenu.Button size="sm" variant="outline" ghost>
            Open a menu
            <DropdownMenu.Icon />
          </DropdownMenu.Button>
          <DropdownMenu.Content align="start" className="p-1">
            <SampleItems menu={DropdownMenu} />
          </DropdownMenu.Content>
        </DropdownMenu.Root>
      </Row>
      <Row label="ContextMenu">
        <ContextMenu.Root>
          <ContextMenu.Trigger className="border-fore-400 grid h-24 w-72 max-w-full place-items-center rounded-md border border-dashed text-sm">
            Right-click or press long
          </ContextMenu.Trigger>
          <ContextMenu.Content className="p-1">
            <SampleItems menu={ContextMenu} />
          </ContextMenu.Content>
        </ContextMenu.Root>
      </Row>
      <Heading title="Collapsible" />
      <div className="grid gap-4 sm:grid-cols-3">
        {AXES.map((axis) => (
          <Collapsible.Root key={axis} defaultOpen>
            <Collapsible.Trigger asChild>
              <Button size="sm" variant="outline" ghost>
                {axis}
              </Button>
            </Collapsible.Trigger>
            <Collapsible.Content animatedAxis={axis}>
              <p className="mt-2 w-56 rounded-md bg-back-next p-3 text-sm">This section slides open and shut.</p>
            </Collapsible.Content>
          </Collapsible.Root>
        ))}
      </div>
    </Section>
  )
}
