/*
 * Shows two popups as they look in use: a colour picker behind a button with a swatch, and an edit
 * menu with shortcuts and a submenu. The picker's colour is held in state and feeds the swatch as
 * well. The menu is built from tables of names, icons and keys, with the Arrange submenu and
 * Delete written out after them; its items carry no handlers.
 */
import { useState } from 'react'
import { ICON_DEFINITIONS, type IconDefinition } from '@/ui/icons/icon-definitions'
import { QlIcon } from '@/ui/icons/ql-icon'
import { Button } from '@/ui/kit/button/button'
import { ColorField } from '@/ui/kit/color-picker/color-field'
import { ColorInput } from '@/ui/kit/color-picker/color-inputs'
import { ColorPicker } from '@/ui/kit/color-picker/color-picker-state'
import { ColorHue } from '@/ui/kit/color-picker/color-sliders'
import { ColorEyeDropper } from '@/ui/kit/color-picker/eye-dropper'
import { MultiKbd } from '@/ui/kit/kbd'
import { DropdownMenu } from '@/ui/kit/menu'
import { Popover } from '@/ui/kit/popover'
import type { ShowcaseMode } from '../section'

export function ColorPopover({ mode }: { mode: ShowcaseMode }) {
  // Shared by the swatch and the picker, so the button shows each change while the popover is
  // still open. It is kept outside the popover's content and therefore outlasts closing it.
  const [color, setColor] = useState('#E11D2E')
  return (
    <Popover.Root>
      <Popover.Trigger asChild>
        <Button outline ghost size="sm">
          <span className="size-4 rounded-full" style={{ background: color }} />
          Color
        </Button>
      </Popover.Trigger>
      <Popover.Content mode={mode} aria-label="Color" className="w-65 p-3.5">
        <ColorPicker.Root value={color} onValueChange={setColor} className="gap-3.5">
          <div className="h-33">
            <ColorField className="rounded-md" />
          </div>
          <div className="flex items-center gap-3">
            <ColorEyeDropper />
            <ColorHue />
            <ColorInput size="xs" outline ghost className="w-19 shrink-0" />
          </div>
        </ColorPicker.Root>
      </Popover.Content>
    </Popover.Root>
  )
}

/**
 * The keys are optional: a line without them, such as Lock, shows no shortcut at its right end.
 */
type MenuLine = readonly [name: string, icon: IconDefinition, keys?: readonly string[]]

/**
 * Each inner array becomes a group followed by a separator, the last one included, so the Arrange
 * line after them needs none of its own above it. A group's React key is the name of its first
 * command, here 'Cut' and 'Group', so those must differ between groups. Names within a group must
 * differ too.
 */
const GROUPS: readonly (readonly MenuLine[])[] = [
  [
    ['Cut', ICON_DEFINITIONS.cut, ['ctrl', 'x']],
    ['Copy', ICON_DEFINITIONS.copy, ['ctrl', 'c']],
    ['Duplicate', ICON_DEFINITIONS.duplicate, ['ctrl', 'd']],
  ],
  [
    ['Group', ICON_DEFINITIONS.groupAnnotations, ['ctrl', 'g']],
    ['Lock', ICON_DEFINITIONS.lock],
    ['Hide', ICON_DEFINITIONS.invisible],
  ],
]

/**
 * Listed from front to back, and shown in this order in the submenu. The names are also the React
 * keys.
 */
const ORDER = ['Bring to front', 'Bring forward', 'Send backward', 'Send to back']

export function EditMenu({ mode }: { mode: ShowcaseMode }) {
  // The submenu's content gets the mode just like the menu's own, since it is a separate popup.
  // Its trigger is a MenuItem rendered as SubTrigger, which combines the look of a line with the
  // opening of the submenu.
  return (
    <DropdownMenu.Root>
      <DropdownMenu.Button outline ghost size="sm">
        Markup
        <DropdownMenu.Icon />
      </DropdownMenu.Button>
      <DropdownMenu.Content mode={mode} align="start" className="w-56">
        {GROUPS.map((commands) => (
          <DropdownMenu.Group key={commands[0]?.[0]}>
            {commands.map(([name, icon, keys]) => (
              <DropdownMenu.IconItem key={name} icon={icon}>
                {name}
                {keys && <MultiKbd keys={keys} className="ml-auto" />}
              </DropdownMenu.IconItem>
            ))}
            <DropdownMenu.Separator />
          </DropdownMenu.Group>
        ))}
        <DropdownMenu.Sub>
          <DropdownMenu.MenuItem component={DropdownMenu.SubTrigger}>
            <QlIcon icon={ICON_DEFINITIONS.bringFront} className="text-fore-200 text-[0.9375rem]" />
            Arrange
            <QlIcon icon={ICON_DEFINITIONS.chevronRight} className="text-fore-300 ml-auto text-[0.625rem]" />
          </DropdownMenu.MenuItem>
          <DropdownMenu.SubContent mode={mode}>
            {ORDER.map((name) => (
              <DropdownMenu.Item key={name}>{name}</DropdownMenu.Item>
            ))}
          </DropdownMenu.SubContent>
        </DropdownMenu.Sub>
        <DropdownMenu.Separator />
        <DropdownMenu.IconItem icon={ICON_DEFINITIONS.delete} color="danger">
          Delete
          <MultiKbd keys={['del']} className="ml-auto" />
        </DropdownMenu.IconItem>
      </DropdownMenu.Content>
    </DropdownMenu.Root>
  )
}
