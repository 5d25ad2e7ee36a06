/*
 * Draws the bar below the markup library. It swaps between two sets of controls: actions on the
 * selected markups, or the settings for how markups are laid out. Both read the library from the
 * context around them. The actions reuse the shared commands, and the layout settings are written
 * to the stored view, which comes back through that context.
 */
import type { ReactNode } from 'react'
import { CommandButton } from '@/ui/commands/command-button'
import { CommandItems } from '@/ui/commands/command-menu'
import { useCommand } from '@/ui/commands/use-command'
import { ICON_DEFINITIONS } from '@/ui/icons/icon-definitions'
import { IconButton } from '@/ui/kit/button/icon-button'
import { DropdownMenu } from '@/ui/kit/menu'
import { Popover } from '@/ui/kit/popover'
import { Slider } from '@/ui/kit/slider'
import { ColorMenu } from './color-menu'
import { MARKUP_COMMANDS } from './library-commands'
import { type LibraryTarget, useLibrary } from './library-context'
import { changeLibraryView } from './library-view'
import { TagsMenu } from './tags-menu'

interface BarWindowProps {
  readonly label: string
  readonly command: (typeof MARKUP_COMMANDS)['tags' | 'color']
  readonly target: LibraryTarget
  readonly children: ReactNode
}

/** A button with a window above it */
function BarWindow({ label, command, target, children }: BarWindowProps) {
  // Only the reason against the command is used, with its icon. Its run isn't called, since that
  // would open a window at a place, and here the popover does the opening.
  const { whyNot } = useCommand(command, target)
  return (
    <Popover.Root>
      <Popover.Trigger asChild>
        <IconButton label={label} icon={command.icon} whyNot={whyNot} side="top" />
      </Popover.Trigger>
      <Popover.Content side="top" aria-label={label} className="max-h-[50vh]">
        {children}
      </Popover.Content>
    </Popover.Root>
  )
}

/** What can be done with all that is selected */
function BulkActions() {
  const library = useLibrary()
  // The commands and menus take a list, so the set is spread anew on each render.
  const ids = [...library.selection]
  const target = { library, ids }
  return (
    <>
      <BarWindow label="Tags" command={MARKUP_COMMANDS.tags} target={target}>
        <TagsMenu ids={ids} />
      </BarWindow>
      <BarWindow label="Color" command={MARKUP_COMMANDS.color} target={target}>
        <ColorMenu ids={ids} />
      </BarWindow>
      <CommandButton command={MARKUP_COMMANDS.duplicate} context={target} side="top" />
      <DropdownMenu.Root modal={false}>
        <DropdownMenu.Trigger asChild>
          <IconButton label="More" icon={ICON_DEFINITIONS.moreHoriz} side="top" />
        </DropdownMenu.Trigger>
        <DropdownMenu.Content side="top" align="end">
          <CommandItems groups={[[MARKUP_COMMANDS.export, MARKUP_COMMANDS.remove]]} context={target} />
        </DropdownMenu.Content>
      </DropdownMenu.Root>
    </>
  )
}

/** Markups beside each other. A row in a list can't be as high as the largest tile. */
const SIZES = { most: 6, fewest: 2, fewestInList: 3 }

function ViewControls() {
  const { view, groups } = useLibrary()
  const { isListMode, itemSize } = view
  // itemSize counts the markups beside each other, so a smaller number means larger tiles. The
  // slider turns this round: in the grid an itemSize of 5 stands at 6 - 5 = 1 of at most 4, and
  // moving it to 4 gives 2 per row. In the list it ends at 3. Switching the view raises an
  // itemSize of 2 to 3, as the slider for the list can't show less.
  const fewest = isListMode ? SIZES.fewestInList : SIZES.fewest
  return (
    <>
      <IconButton
        label={isListMode ? 'Toggle grid view' : 'Toggle list view'}
        icon={isListMode ? ICON_DEFINITIONS.grid : ICON_DEFINITIONS.list}
        side="top"
        onClick={() => changeLibraryView({ isListMode: !isListMode, itemSize: Math.max(itemSize, SIZES.fewestInList) })}
      />
      <Slider
        label="Size of the markups"
        className="mx-1 w-20 shrink-0"
        // To the right, they grow.
        min={0}
        max={SIZES.most - fewest}
        value={SIZES.most - itemSize}
        disabled={groups.length === 0}
        onChange={(step) => changeLibraryView({ itemSize: SIZES.most - step })}
      />
    </>
  )
}

export function LibraryFooter({ hoveredName }: { readonly hoveredName: string | undefined }) {
  const { isSelecting, selection } = useLibrary()
  // While selecting with nothing selected yet, the layout controls stay, as the actions would have
  // no ids to work on.
  const isActing = isSelecting && selection.size > 0
  return (
    <footer className="flex h-10 shrink-0 items-center gap-1 border-shade-100 border-t pr-2 pl-4 pointer-coarse:h-12">
      <span className="min-w-0 flex-1 truncate text-fore-200 text-xs">
        {isActing ? `${selection.size} selected` : hoveredName}
      </span>
      {isActing ? <BulkActions /> : <ViewControls />}
    </footer>
  )
}
