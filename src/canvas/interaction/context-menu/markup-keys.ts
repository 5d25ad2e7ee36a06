import { getState } from '@/core/store/access'
import { getPageAnnotationMap } from '@/documents/annotations/collection'
import { getPageSelection, hasAnySelection } from '@/documents/annotations/selection'
import { type KeyCommand, runCommand } from '@/ui/commands/command'
import { useCommandKeys } from '@/ui/commands/command-keys'
import type { InteractionState, PageInteraction } from '../gestures/page-interaction'
import { MARKUP_KEYS } from './markup-commands'
import { describeMarkups, type MarkupTarget } from './markup-target'

/** The selection of a page as it is now. What was hidden is among it, to be brought back. */
function selectedMarkups({ pageId: pageKey, canMarkup, markups }: InteractionState): MarkupTarget | null {
  const state = getState()
  const ids = getPageSelection(state, pageKey) ?? []
  // Another page answers. Without any selection the keys are ours all the same: browsers open windows of their own by some.
  if (ids.length === 0 && hasAnySelection(state)) return null
  return describeMarkups(getPageAnnotationMap(state, pageKey) ?? {}, {
    pageKey,
    ids,
    // Where some of it isn't the user's, all of it stays.
    editableIds: ids.length > 0 && markups.canEdit ? markups.selectedAnnotations.map(({ id }) => id) : [],
    canMarkup,
    canPaste: false,
    pastePoint: () => undefined,
  })
}

export function runOnSelection(interaction: PageInteraction, command: KeyCommand<MarkupTarget>): void {
  const target = selectedMarkups(interaction.state)
  if (target) void runCommand(command, target)
}

/** What can be done with markups is done with those that are selected, by the keys that the menus name. */
export const useMarkupKeys = (interaction: PageInteraction): void =>
  useCommandKeys(MARKUP_KEYS, () => selectedMarkups(interaction.state))
