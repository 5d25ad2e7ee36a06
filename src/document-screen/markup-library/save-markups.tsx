import { trackEvent } from '@/account/usage-events'
import { sortAnnotations } from '@/annotations/drawing-order'
import type { PastePayload } from '@/canvas/interaction/clipboard/payload'
import { placeAround } from '@/canvas/interaction/clipboard/placing'
import { canvasToolUpdate } from '@/canvas/toolbox/current-tool'
import { dispatchToolMenuUpdate, TOOL_MENU_ACTIONS } from '@/canvas/toolbox/tool-menu'
import { selectShowStandardToolbar } from '@/canvas/toolbox/toolbar-visibility'
import { TOOL_COMMANDS } from '@/canvas/tools/tool-commands'
import { getState } from '@/core/store/access'
import type { DocumentKey } from '@/core/values/document-keys'
import { createMarkupFromAnnotations } from '@/sync/markup-library/library-changes'
import type { LibraryMarkup } from '@/sync/markup-library/saved-markups'
import { runCommand } from '@/ui/commands/command'
import { showDialog } from '@/ui/kit/dialog/shown-dialog'
import { messageError } from '@/ui/toasts/toasts-slice'
import { UNTAGGED } from './library-groups'
import { changeLibraryView, selectLibraryView } from './library-view'
import { MarkupLibraryForm } from './markup-form'

const ORIGIN = { x: 0, y: 0 }

/** The new markup is in hand, and seen in the library. Whoever may only read can still keep it. */
async function showInLibrary({ id, tags }: LibraryMarkup, documentKey: DocumentKey): Promise<void> {
  const { collapsed } = selectLibraryView(getState())
  const titles: readonly string[] = tags.length > 0 ? tags : [UNTAGGED]
  changeLibraryView({ search: '', collapsed: collapsed.filter((title) => !titles.includes(title)) })
  canvasToolUpdate({ id: 'markupLibrary' }, { markupId: id })
  if (!(await runCommand(TOOL_COMMANDS.markupLibrary, { documentKey }))) return
  dispatchToolMenuUpdate({
    action: TOOL_MENU_ACTIONS.OPEN,
    location: selectShowStandardToolbar(getState()) ? 'standard' : 'favorites',
    isStandaloneTool: true,
    toolId: 'markupLibrary',
  })
}

/** Asks for a name, and keeps markups of a page as they look on it when it isn't turned. */
export function saveToMarkupLibrary(markups: PastePayload, documentKey: DocumentKey): void {
  trackEvent('UX.Canvas.SelectionMenu.MarkupLibrary')
  trackEvent('UX.Canvas.SelectionMenu.MarkupLibrary.SaveToPersonal')
  const annotations = sortAnnotations(placeAround(markups, ORIGIN, 0))
  showDialog((dialog) => (
    <MarkupLibraryForm
      {...dialog}
      isNew
      title="Create a markup"
      annotations={annotations}
      defaultValues={{ name: '', tags: [] }}
      onSubmit={async (info) => {
        try {
          const markup = await createMarkupFromAnnotations({ ...info, annotations })
          dialog.onClose()
          await showInLibrary(markup, documentKey)
        } catch (failure) {
          console.error('Saving markups failed', failure)
          messageError('Failed to create markup')
        }
      }}
    />
  ))
}
