import { HISTORY_COMMANDS } from '@/canvas/viewer/viewer-commands'
import { useStoreSelector } from '@/core/store/access'
import type { DocumentKey } from '@/core/values/document-keys'
import { can } from '@/documents/store/role-permissions'
import { getDocumentRole } from '@/documents/worker/open-documents'
import { CommandButton } from '@/ui/commands/command-button'

/** Who may only read sees the buttons, but has nothing to take back. */
export function UndoRedo({ documentKey }: { readonly documentKey: DocumentKey }) {
  const canMarkup = can('document/markup', useStoreSelector(getDocumentRole(documentKey)))
  return (
    <div className="flex items-center gap-0.5" inert={!canMarkup}>
      <CommandButton command={HISTORY_COMMANDS.undo} context={{ documentKey }} />
      <CommandButton command={HISTORY_COMMANDS.redo} context={{ documentKey }} />
    </div>
  )
}
