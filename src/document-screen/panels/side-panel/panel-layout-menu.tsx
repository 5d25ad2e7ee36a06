/*
 * Builds the menu that moves a panel to another slot, splits its slot or undoes the split.
 * Everything offered derives from one `usePanelPlace` result, which two functions turn into
 * entries and `CommandItems` draws. Moves and splits run through the shared panel actions, which
 * also pin the slot; undoing a split goes straight to the layout store.
 */
import type { Command } from '@/ui/commands/command'
import { CommandItems, type CommandSubmenu } from '@/ui/commands/command-menu'
import { ICON_DEFINITIONS } from '@/ui/icons/icon-definitions'
import { DropdownMenu } from '@/ui/kit/menu'
import { translate } from '@/ui/messages/lookup'
import { canvasPanelLayoutStore } from '../panel-layout'
import { SLOT_POSITION_LABELS, SPLIT_POSITION_LABELS } from '../panel-registry'
import { movePanel, splitWith, usePanelPlace } from './panel-actions'
import { PanelHeaderButton } from './panel-header-button'

type PanelPlace = ReturnType<typeof usePanelPlace>
type Entry = Command | CommandSubmenu<undefined>

/**
 * The id is made from the label, so two commands with the same label would share an id.
 */
const command = (label: string, run: () => void): Command => ({ id: `panel ${label}`, label: `!${label}`, run })

function moveEntries(panelKey: string, { slot, moves }: PanelPlace): readonly Entry[] {
  const commands = moves.map((move) => {
    // Only moves into half of a split slot carry a `splitPosition`, and they are named after that
    // half.
    const place =
      'splitPosition' in move ? SPLIT_POSITION_LABELS[move.to][move.splitPosition] : SLOT_POSITION_LABELS[move.to]
    const name = translate(place)
    // A single move stands alone in the menu and needs the whole sentence, such as "Move to
    // Bottom". Several stand under a heading that says the rest, so the name of the place is
    // enough.
    const label = moves.length === 1 ? translate('canvas.panelLayout.moveTo').replace('{slot}', name) : name
    return command(label, () => movePanel({ panelKey, from: slot, ...move }))
  })
  // This covers no move at all as well as one; from two on they go into a submenu.
  if (commands.length < 2) return commands
  return [{ label: `!${translate('canvas.panelLayout.move.label')}`, groups: [commands] }]
}

/**
 * A slot holds two panels at most here: once it is split, undoing that replaces the choice of a
 * partner.
 */
function splitEntries({ slot, others, isSplit }: PanelPlace): readonly Entry[] {
  if (isSplit) return [command('Unsplit', () => void canvasPanelLayoutStore.unsplitSlot({ slot }))]
  if (others.length === 0) return []
  return [{ label: '!Split with', groups: [others.map(({ id, label }) => command(label, () => splitWith(slot, id)))] }]
}

/** Moves the panel to another side, or puts another one beside it. */
export function PanelLayoutMenu({ panelKey }: { readonly panelKey: string }) {
  const place = usePanelPlace(panelKey)
  const entries = [...moveEntries(panelKey, place), ...splitEntries(place)]
  // A trigger without entries would open an empty menu.
  if (entries.length === 0) return null
  return (
    <DropdownMenu.Root>
      <DropdownMenu.Trigger asChild>
        <PanelHeaderButton label="Panel settings" icon={ICON_DEFINITIONS.moreHoriz} />
      </DropdownMenu.Trigger>
      <DropdownMenu.Content>
        <CommandItems groups={[entries]} context={undefined} />
      </DropdownMenu.Content>
    </DropdownMenu.Root>
  )
}
